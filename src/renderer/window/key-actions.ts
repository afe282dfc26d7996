import type { KeyAction } from '../../shared/keymap.ts';
import { closeMenu } from '../ui/menu.ts';
import { currentSheet } from '../ui/sheet.ts';
import { modalOpen } from '../ui/undo-owner.ts';

type Kind = KeyAction['kind'];

/** They are about the cards in use: whoever presses them in a sheet or a palette means something there. */
const ON_CARDS: ReadonlySet<Kind> = new Set([
  ...(['deleteSelected', 'duplicate', 'shellBeside', 'fileTree', 'chatToggle', 'clearTerminal'] as const),
  ...(['group', 'ungroup', 'folderToggle', 'connect', 'organize', 'organizeReading'] as const),
]);

/** They open something over the canvas, or take the keyboard there. Under a sheet nobody would see what they type into. */
const OVER_CANVAS: ReadonlySet<Kind> = new Set([
  ...(['palette', 'history', 'overview', 'savedGroups', 'cloud'] as const),
  ...(['newNote', 'focusMode', 'adjacentNode', 'walkConnection', 'goToCard'] as const),
]);

/** These take the sheet's place, or lead to a card that has the keyboard once the sheet is closed. */
const PAST_SHEETS: ReadonlySet<Kind> = new Set([
  ...(['newTerminal', 'newWorkspace', 'allSessions'] as const),
  ...(['focusTerminal', 'focusSelected', 'goToGroup', 'nextAttention'] as const),
]);

/** They mean no workspace, or lead to one. All others wait for the one that the person is on the way to. */
const ANYWHERE: ReadonlySet<Kind> = new Set([
  ...(['leader', 'workspace', 'nextWorkspace', 'prevWorkspace'] as const),
  ...(['newWorkspace', 'toggleSidebar', 'settings'] as const),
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
  private readonly uncover: () => void;
  private readonly whenThere: (run: () => void) => void;

  /**
   * `tabs` is asked first: it answers whether the key means something else while tabs show. `uncover` closes what lies over
   * the window, but for sheets. `whenThere` runs what is about the workspace that the person is in, or on the way to.
   */
  constructor(
    handlers: KeyHandlers,
    leaderHint: (armed: boolean) => void,
    tabs: (action: KeyAction) => boolean,
    uncover: () => void,
    whenThere: (run: () => void) => void,
  ) {
    this.handlers = handlers;
    this.leaderHint = leaderHint;
    this.tabs = tabs;
    this.uncover = uncover;
    this.whenThere = whenThere;
  }

  handles(kind: Kind): boolean {
    return this.handlers[kind] !== undefined;
  }

  readonly run = (action: KeyAction): void => {
    this.leaderHint(false);
    if (ANYWHERE.has(action.kind)) this.act(action);
    else this.whenThere(() => this.act(action));
  };

  private act(action: KeyAction): void {
    if (ON_CARDS.has(action.kind) && modalOpen()) return;
    if (OVER_CANVAS.has(action.kind) && currentSheet(window)) return;
    if (OVER_CANVAS.has(action.kind) || PAST_SHEETS.has(action.kind)) this.uncover();
    if (action.kind !== 'leader') closeMenu(); // it would take the letters that are typed next
    if (this.tabs(action)) return;
    if (action.kind === 'leader') return this.leaderHint(action.armed);
    const handler = this.handlers[action.kind] as ((action: KeyAction) => void) | undefined;
    handler?.(action);
  }
}
