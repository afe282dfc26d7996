// How far the bars over the canvas reach into it, in window pixels. `styles/app.css` places them; a test of the whole window
// sees that both agree.

/** From the top: the tool bar. */
export const TOP_BAND = 62;
/** Below it: the action bar. */
export const ACTION_BAND = 36;
/** From the foot: the group bar and the zoom bar. */
export const FOOT_BAND = 52;
/** The least that both take there, from the right edge. */
export const FOOT_BARS = 460;
