import type { KeyAction } from '../../shared/keymap.ts';
import { modalOpen } from '../ui/undo-owner.ts';

type Kind = KeyAction['kind'];

/** They are about the cards in use: whoever presses them in a sheet or a palette means something there. */
const ON_CARDS: ReadonlySet<Kind> = new Set([
  ...(['deleteSelected', 'duplicate', 'shellBeside', 'fileTree', 'chatToggle', 'clearTerminal'] as const),
  ...(['group', 'ungroup', 'folderToggle', 'connect', 'organize', 'organizeReading'] as const),
]);

/** What the window does for each kind of key action. A kind without a handler does nothing. */
export type KeyHandlers = { readonly [K in Kind]?: (action: KeyAction & { kind: K }) => void };

/**
 * Runs the shortcuts that the page's key map took from the keyboard. The palette runs its commands through here too, so a
 * command and its shortcut cannot drift apart.
 */
export class KeyActions {
  private readonly handlers: KeyHandlers;
  private readonly leaderHint: (armed: boolean) => void;
  private readonly tabs: (action: KeyAction) => boolean;

  /** `tabs` is asked first: it answers whether the key means something else while tabs show. */
  constructor(
    handlers: KeyHandlers,
    leaderHint: (armed: boolean) => void,
    tabs: (action: KeyAction) => boolean = () => false,
  ) {
    this.handlers = handlers;
    this.leaderHint = leaderHint;
    this.tabs = tabs;
  }

  handles(kind: Kind): boolean {
    return this.handlers[kind] !== undefined;
  }

  readonly run = (action: KeyAction): void => {
    this.leaderHint(action.kind === 'leader' && action.armed);
    if (ON_CARDS.has(action.kind) && modalOpen()) return;
    if (this.tabs(action)) return;
    const handler = this.handlers[action.kind] as ((action: KeyAction) => void) | undefined;
    handler?.(action);
  };
}
