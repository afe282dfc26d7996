import { textWidth } from './text-width.ts';

// How wide a card's tab wants to be, in canvas units. The numbers are those of the style sheet: 12 of space at the left
// and 30 at the right, where the close button stands, an icon box of 17.5 with 6 after it, the title with 4 after it.

const FRAME = 12 + 17.5 + 6 + 4 + 30;
const TEXT_SPACE = 3.5 + 2;
const NAME_BUTTON = 16 + 4;
const UNSAVED_DOT = 7 + 4;
const MICROPHONE = 16 + 4;
const BADGE_SPACE = 4;
/** A tab that comes this near to the card's width takes all of it. */
export const FULL_TAB_REST = 12;
/** Badges leave before the title gets shorter than this: four letters. */
const FEW_LETTERS = 56;

export interface TabContent {
  title: string;
  status: string;
  signal: string;
  unsaved: boolean;
  /** The card offers a name written by AI. */
  name: boolean;
  /** A microphone stands beside the close button. */
  mic?: boolean;
  /** Laid-out widths, in order. */
  badges: readonly number[];
}

export interface TabFit {
  width: number;
  /** Whether the button for the AI's name has room. */
  name: boolean;
  /** How many badges have room. */
  badges: number;
}

export function fitTab(content: TabContent, cardWidth: number): TabFit {
  const title = textWidth(content.title, '600 14px');
  const small = (text: string) => (text ? textWidth(text, '400 12px') + TEXT_SPACE : 0);
  const badgeWidths = content.badges.map((badge) => badge + BADGE_SPACE);
  const marks = (content.unsaved ? UNSAVED_DOT : 0) + (content.mic ? MICROPHONE : 0);
  const bare = FRAME + title + small(content.status) + small(content.signal) + marks;
  let width = bare + badgeWidths.reduce((sum, badge) => sum + badge, 0);
  const name = content.name && width + NAME_BUTTON <= cardWidth - FULL_TAB_REST;
  if (name) width += NAME_BUTTON;
  let badges = badgeWidths.length;
  while (badges > 0 && width - title + Math.min(title, FEW_LETTERS) > cardWidth) {
    badges--;
    width -= badgeWidths[badges]!;
  }
  return { width, name, badges };
}
