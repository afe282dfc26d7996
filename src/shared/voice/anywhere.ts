// A dictation into another program: the app window's page hears, and the main process puts the words where they belong.

/** `inline`: phrase by phrase, as they are said. `bar`: the whole text once the person presses Enter. */
export type AnywhereMode = 'inline' | 'bar';

/** What the main process tells the page. */
export type AnywhereEvent =
  /** This window is in front itself: the voice writes into its selected card. */
  | { kind: 'here' }
  | { kind: 'start'; mode: AnywhereMode; name: string }
  /** What is selected in that program is to be polished. */
  | { kind: 'polish'; name: string; text: string }
  /** The person asked for the voice again, or pressed one of the keys that are held back. */
  | { kind: 'tap' | 'return' }
  /** The main process has ended it. */
  | { kind: 'gone' };

/** How a desktop that keeps its programs apart lets this one write into others. */
export interface LinuxAnywhere {
  /** The program can set a shortcut by itself. */
  gnome: boolean;
  /** The shortcut as a person reads it; null without one. */
  binding: string | null;
  /** What a shortcut has to run. */
  command: string;
  /** The desktop lets this program press keys in others. */
  allowed: boolean;
}

export type AllowAnswer = { granted: boolean; refused?: true; error?: string };
