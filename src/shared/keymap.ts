// The program's keyboard shortcuts. Every page and frame runs this table on its own key events, before anything else in
// the page hears them, because a key cannot wait for another process. Codes name physical keys, not letters.
//
// Beside plain chords there are a leader key (Ctrl+Shift+Space, then one key), a navigation mode in which bare arrows
// walk between cards, and a double tap of Ctrl that arms the digits for switching workspaces.

/** Fits the browser's own key event. */
export interface KeyInput {
  readonly type: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly shiftKey: boolean;
  readonly altKey: boolean;
  readonly metaKey: boolean;
  readonly repeat: boolean;
}

export type Direction = 'left' | 'right' | 'up' | 'down';

type PlainKind =
  | 'newTerminal'
  | 'deleteSelected'
  | 'newWorkspace'
  | 'toggleSidebar'
  | 'palette'
  | 'serverPalette'
  | 'paste'
  | 'selectAll'
  | 'quit'
  | 'devtools'
  | 'fullscreen'
  | 'group'
  | 'ungroup'
  | 'connect'
  | 'chatToggle'
  | 'allSessions'
  | 'history'
  | 'overview'
  | 'duplicate'
  | 'fileTree'
  | 'focusMode'
  | 'standardMode'
  | 'nextWorkspace'
  | 'prevWorkspace'
  | 'newNote'
  | 'shellBeside'
  | 'folderToggle'
  | 'nextAttention'
  | 'savedGroups'
  | 'cloud'
  | 'organize'
  | 'organizeReading'
  | 'focusSelected'
  | 'zoomSelection'
  | 'clearTerminal'
  | 'zoomIn'
  | 'zoomOut'
  | 'zoomFit'
  | 'zoomActual'
  | 'settings';

export type KeyAction =
  | { kind: PlainKind }
  | { kind: 'copy'; insert?: true }
  | { kind: 'find'; guest?: number }
  | { kind: 'workspace' | 'focusTerminal' | 'goToGroup'; index: number }
  | { kind: 'adjacentNode' | 'walkConnection'; step: 1 | -1 }
  | { kind: 'goToCard'; direction: Direction }
  | { kind: 'terminalFont'; delta: 1 | -1 }
  | { kind: 'leader'; armed: boolean };

export interface KeyMatch {
  action?: KeyAction;
  /** The page never hears of the key. */
  consume: boolean;
}

/** What all pages and frames of the window must agree on, since the focus moves between them. */
export interface KeymapState {
  /** Until when the leader is armed; 0 when it is not. */
  leaderUntil: number;
  /** Until when a bare digit switches workspaces. */
  digitsUntil: number;
  navigating: boolean;
  /** The front workspace is shown in tabs mode. */
  tabsMode: boolean;
}

type Table = Readonly<Record<string, KeyAction>>;

const CTRL_SHIFT: Table = {
  KeyT: { kind: 'newTerminal' },
  KeyW: { kind: 'deleteSelected' },
  KeyN: { kind: 'newWorkspace' },
  KeyS: { kind: 'toggleSidebar' },
  KeyP: { kind: 'palette' },
  KeyC: { kind: 'copy' },
  KeyV: { kind: 'paste' },
  KeyA: { kind: 'selectAll' },
  KeyQ: { kind: 'quit' },
  KeyI: { kind: 'devtools' },
  KeyG: { kind: 'group' },
  KeyL: { kind: 'connect' },
  KeyJ: { kind: 'chatToggle' },
  KeyH: { kind: 'allSessions' },
  KeyY: { kind: 'history' },
  KeyO: { kind: 'overview' },
  KeyD: { kind: 'duplicate' },
  KeyE: { kind: 'fileTree' },
  KeyF: { kind: 'find' },
  KeyK: { kind: 'serverPalette' },
  Enter: { kind: 'focusMode' },
  NumpadEnter: { kind: 'focusMode' },
  Tab: { kind: 'adjacentNode', step: -1 },
  PageDown: { kind: 'nextWorkspace' },
  BracketRight: { kind: 'nextWorkspace' },
  PageUp: { kind: 'prevWorkspace' },
  BracketLeft: { kind: 'prevWorkspace' },
};

const LEADER: Table = {
  KeyD: { kind: 'newNote' },
  KeyS: { kind: 'shellBeside' },
  KeyG: { kind: 'ungroup' },
  KeyP: { kind: 'folderToggle' },
  KeyJ: { kind: 'nextAttention' },
  KeyY: { kind: 'savedGroups' },
  KeyU: { kind: 'cloud' },
  KeyT: { kind: 'organize' },
  KeyR: { kind: 'organizeReading' },
  KeyE: { kind: 'focusSelected' },
  KeyZ: { kind: 'zoomSelection' },
  KeyK: { kind: 'clearTerminal' },
  Equal: { kind: 'terminalFont', delta: 1 },
  NumpadAdd: { kind: 'terminalFont', delta: 1 },
  Minus: { kind: 'terminalFont', delta: -1 },
  NumpadSubtract: { kind: 'terminalFont', delta: -1 },
  Digit0: { kind: 'zoomActual' },
  Enter: { kind: 'standardMode' },
  NumpadEnter: { kind: 'standardMode' },
};

const CTRL: Table = {
  Tab: { kind: 'adjacentNode', step: 1 },
  Equal: { kind: 'zoomIn' },
  NumpadAdd: { kind: 'zoomIn' },
  Minus: { kind: 'zoomOut' },
  NumpadSubtract: { kind: 'zoomOut' },
  Digit0: { kind: 'zoomFit' },
  Numpad0: { kind: 'zoomFit' },
  Comma: { kind: 'settings' },
  Insert: { kind: 'copy', insert: true },
};

/** Bare keys of the navigation mode, which the leader starts. */
const WALK: Table = {
  ArrowLeft: { kind: 'goToCard', direction: 'left' },
  ArrowRight: { kind: 'goToCard', direction: 'right' },
  ArrowUp: { kind: 'goToCard', direction: 'up' },
  ArrowDown: { kind: 'goToCard', direction: 'down' },
  Period: { kind: 'walkConnection', step: 1 },
  Comma: { kind: 'walkConnection', step: -1 },
};

/** Chords with Ctrl+Shift that a focused whiteboard page keeps for itself. */
const WHITEBOARD = new Set('KeyG KeyL BracketLeft BracketRight KeyZ KeyV KeyE KeyD KeyA KeyF Quote Slash'.split(' '));

/** A held chord repeats these. Of the others nobody wants more than one: each time another terminal would be closed. */
const STEPS: ReadonlySet<KeyAction['kind']> = new Set([
  ...(['adjacentNode', 'nextWorkspace', 'prevWorkspace', 'zoomIn', 'zoomOut', 'paste', 'leader'] as const),
]);

const LEADER_MS = 1500;
const DOUBLE_TAP_MS = 400;

const PASS: KeyMatch = { consume: false };
const SWALLOW: KeyMatch = { consume: true };
const take = (action: KeyAction): KeyMatch => ({ action, consume: true });

const find = (table: Table, code: string): KeyAction | undefined =>
  Object.hasOwn(table, code) ? table[code] : undefined;

/** 1 to 9, or 0 for any other key. The number pad does not count. */
const digit = (code: string): number => (/^Digit[1-9]$/.test(code) ? Number(code.slice(5)) : 0);

export function whiteboardKey(key: KeyInput): boolean {
  return key.type === 'keydown' && key.ctrlKey && key.shiftKey && !key.altKey && WHITEBOARD.has(key.code);
}

export class Keymap {
  private readonly platform: string;
  private leaderUntil = 0;
  private digitsUntil = 0;
  private navigating = false;
  private tabsMode = false;

  private ctrlDown = false;
  /** No other key came while Ctrl was held. */
  private cleanTap = false;
  private lastTap = 0;
  /** A key that was taken although it is typed without a chord; while it is held, its repeats are taken too. */
  private spent = '';

  constructor(platform: string) {
    this.platform = platform;
  }

  get state(): KeymapState {
    const { leaderUntil, digitsUntil, navigating, tabsMode } = this;
    return { leaderUntil, digitsUntil, navigating, tabsMode };
  }

  set state(next: KeymapState) {
    this.leaderUntil = next.leaderUntil;
    this.digitsUntil = next.digitsUntil;
    this.navigating = next.navigating;
    this.tabsMode = next.tabsMode;
  }

  get tabs(): boolean {
    return this.tabsMode;
  }

  set tabs(on: boolean) {
    this.tabsMode = on;
    if (on) this.navigating = false;
  }

  match(key: KeyInput, now = Date.now()): KeyMatch {
    const { code } = key;
    if (code === 'ControlLeft' || code === 'ControlRight') {
      this.watchCtrl(key, now);
      return PASS;
    }
    if (key.type !== 'keydown') {
      if (code === this.spent) this.spent = '';
      return PASS;
    }
    if (this.ctrlDown) this.cleanTap = false;
    if (/^(Shift|Alt|Meta)(Left|Right)$/.test(code)) return PASS;
    if (key.repeat && code === this.spent) return SWALLOW;
    return this.modes(key, now) ?? this.chords(key, now);
  }

  private modes(key: KeyInput, now: number): KeyMatch | null {
    const { code, repeat } = key;
    const bare = !key.ctrlKey && !key.altKey && !key.metaKey;
    const walk = bare && !key.shiftKey ? find(WALK, code) : undefined;

    if (now < this.digitsUntil && bare && digit(code)) {
      this.digitsUntil = 0;
      return this.spend(code, { kind: 'workspace', index: digit(code) });
    }
    if (now < this.leaderUntil) {
      if (repeat) return SWALLOW; // the leader's own chord is still held down
      this.leaderUntil = 0;
      if (walk?.kind === 'goToCard' && !this.tabsMode) {
        this.navigating = true;
        return take(walk);
      }
      return this.spend(code, walk ?? this.afterLeader(key));
    }
    if (!this.navigating) return null;
    if (walk) return take(walk);
    this.navigating = false;
    return bare && /^(Escape|Enter|NumpadEnter)$/.test(code) ? this.spend(code) : null;
  }

  private afterLeader({ code, ctrlKey, altKey }: KeyInput): KeyAction {
    const unarmed: KeyAction = { kind: 'leader', armed: false };
    if (ctrlKey || altKey || code === 'Escape') return unarmed;
    return digit(code) ? { kind: 'workspace', index: digit(code) } : (find(LEADER, code) ?? unarmed);
  }

  private spend(code: string, action?: KeyAction): KeyMatch {
    this.spent = code;
    return action ? take(action) : SWALLOW;
  }

  private chords({ code, ctrlKey, shiftKey, altKey, metaKey, repeat }: KeyInput, now: number): KeyMatch {
    let action: KeyAction | undefined;
    if (ctrlKey && !altKey) {
      if (shiftKey && code === 'Space') {
        this.leaderUntil = now + LEADER_MS;
        action = { kind: 'leader', armed: true };
      } else if (shiftKey) action = find(CTRL_SHIFT, code);
      else if (digit(code)) action = { kind: 'focusTerminal', index: digit(code) };
      else if (code === 'KeyV' && this.platform === 'win32') action = { kind: 'paste' };
      else action = find(CTRL, code);
    } else if (!ctrlKey && !metaKey) {
      if (shiftKey && !altKey && code === 'Insert') action = { kind: 'paste' };
      else if (altKey && !shiftKey && digit(code)) action = { kind: 'goToGroup', index: digit(code) };
      else if (!altKey && !shiftKey && code === 'F11') action = { kind: 'fullscreen' };
    }
    if (!action) return PASS;
    return repeat && !STEPS.has(action.kind) ? SWALLOW : take(action);
  }

  private watchCtrl(key: KeyInput, now: number): void {
    if (key.type === 'keydown') {
      if (key.repeat) return;
      this.ctrlDown = true;
      this.cleanTap = !key.shiftKey && !key.altKey && !key.metaKey;
      return;
    }
    if (!this.ctrlDown) return;
    this.ctrlDown = false;
    if (this.cleanTap && this.lastTap && now - this.lastTap < DOUBLE_TAP_MS) {
      this.digitsUntil = now + LEADER_MS;
      this.lastTap = 0;
    } else this.lastTap = this.cleanTap ? now : 0;
  }
}
