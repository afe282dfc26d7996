// Which of a pane's buttons find room in its header. The first of the list are used most and stay longest.

/** The name keeps at least this much. */
const NAME_LEAST = 80;
const GAP = 8;
const PADDING = 14;
export const BUTTON = 28;

export interface HeaderRoom {
  readonly width: number;
  /** Of the buttons that the card offers, most used first. */
  readonly buttons: readonly number[];
  /** The tab holds other panes too: there are buttons to take this one out and to close it. */
  readonly split: boolean;
  /** There is a microphone. */
  readonly voice: boolean;
}

export interface HeaderFit {
  /** How many of the buttons show. */
  readonly shown: number;
  readonly unsplit: boolean;
}

export function fitHeader({ width, buttons, split, voice }: HeaderRoom): HeaderFit {
  const always = 1 + Number(voice) + (split ? 2 : 0);
  const needed = (count: number): number => {
    const own = buttons.slice(0, count).reduce((sum, button) => sum + button, 0);
    const children = 2 + count + always; // the name, the room behind it, and the buttons
    return PADDING + NAME_LEAST + GAP + own + always * BUTTON + GAP * (children - 1);
  };
  for (let count = buttons.length; count >= 0; count--) {
    if (needed(count) <= width) return { shown: count, unsplit: split };
  }
  return { shown: 0, unsplit: false };
}
