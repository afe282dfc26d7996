// What the voice does in other programs: it puts a text where their cursor is, reads what is selected, and holds keys back for a
// while. Each desktop has a way of its own.
import type { Disposer } from '../../shared/disposers.ts';

export interface FrontApp {
  readonly window: number;
  readonly process: number;
  readonly name: string;
  readonly terminal: boolean;
}

/** The field that a program writes in. */
export interface Caret {
  /** A password field. */
  readonly secret: boolean;
  /** The character before the cursor; empty at the start. */
  readonly before: string;
}

/** `unavailable`: nobody fetched the text; a menu may have the keyboard. In each case it stays copied. */
export type PasteResult = 'pasted' | 'secureField' | 'elevated' | 'notFrontmost' | 'notAllowed' | 'unavailable';

export interface OtherApps {
  /** Of the right Alt key alone. `isOurs`: the process is this program's. */
  watchTaps(tapped: () => void, isOurs: (process: number) => boolean): Promise<Disposer>;
  front(): Promise<FrontApp | null>;
  /** False when the program is no longer in front, or the person goes on holding keys that would change its meaning. */
  press(app: FrontApp, key: 'Return'): Promise<boolean>;
  /** Without pasting it anywhere. */
  copy(text: string): Promise<void>;
  paste(text: string, to: FrontApp): Promise<PasteResult>;
  /** Whether something may be selected there. */
  maySelect(app: FrontApp): Promise<boolean>;
  /** Empty when nothing is selected. */
  selection(app: FrontApp): Promise<string>;
  /** Return and Escape in that window come here when they are let go of, until the answer is called. */
  hold(app: FrontApp, heard: (key: 'Return' | 'Escape') => void): Disposer;
}
