// Decides each key before the page hears of it. The page and the frames in it each have a keymap of their own, which
// agree on what the next key means: whoever changes that tells the others through the main process. What a shortcut does must not
// wait for another process, since the letters that are typed next may belong elsewhere: frames tell the page itself.
import { pageOrigin } from '../shared/addresses.ts';
import { Keymap, whiteboardKey, type KeyAction, type KeymapState } from '../shared/keymap.ts';
import { isDeveloperCopy } from './browser-habits.ts';
import { push, say, subscribe } from './link.ts';

/** Stands before what the watcher of a frame tells the page. No page knows it. */
declare const kestPass: string;

/** Done by the main process; the app page does all others. */
const FOR_MAIN: readonly string[] = ['quit', 'fullscreen'];
/** Opens a window, for which a press in a frame does not count unless the main process helps. */
const WINDOW = 'settings';

interface Told {
  readonly action: KeyAction;
  readonly state: KeymapState;
}

export interface PageKeymap {
  setTabs(on: boolean): void;
}

const platform = navigator.userAgent.includes('Windows') ? 'win32' : 'linux';

/** They lead from one place to the next, and undo may as well. */
const LEADING = /^(Tab|Arrow|Page|Home|End)/;

/**
 * A held key goes on only where it was pressed. Elsewhere, in a card that has the keyboard since a question was answered, it
 * would write, stop an agent, or allow what that one asks.
 */
function strayKeys(): (key: KeyboardEvent) => boolean {
  const pressedIn = new Map<string, EventTarget | null>();
  return ({ type, code, repeat, ctrlKey, target }) => {
    if (type === 'keyup') pressedIn.delete(code);
    else if (!repeat) pressedIn.set(code, target);
    if (!repeat || LEADING.test(code)) return false;
    return pressedIn.get(code) !== target && !(ctrlKey && /^Key[ZY]$/.test(code));
  };
}

function watch(own: (key: KeyboardEvent) => boolean, act: (told: Told) => boolean): PageKeymap {
  const keymap = new Keymap(platform);
  let shared = JSON.stringify(keymap.state);
  const tell = (action: KeyAction | null): void => {
    const state = JSON.stringify(keymap.state);
    if (!action && state === shared) return;
    shared = state;
    say('key', action, keymap.state);
  };
  subscribe('keys', (state) => {
    keymap.state = state as KeymapState;
    shared = JSON.stringify(keymap.state);
  });
  const strays = strayKeys();
  const hear = (key: KeyboardEvent): void => {
    const isStray = strays(key);
    if (!key.isTrusted || key.isComposing || own(key)) return;
    const { action, consume } = keymap.match(key);
    if (action?.kind === 'devtools' && isDeveloperCopy) return; // the browser opens them
    if (consume || isStray) {
      key.preventDefault();
      key.stopImmediatePropagation();
    }
    tell(action && action.kind !== 'devtools' && !act({ action, state: keymap.state }) ? action : null);
  };
  addEventListener('keydown', hear, true);
  addEventListener('keyup', hear, true);
  return {
    setTabs(on) {
      keymap.tabs = on;
      tell(null);
    },
  };
}

export function watchPageKeys(): PageKeymap {
  addEventListener('message', (event: MessageEvent<Record<string, Told> | null>) => {
    const told = event.data?.[kestPass];
    if (!told) return;
    event.stopImmediatePropagation();
    push('keys', told.state);
    push('app:action', told.action);
  });
  return watch(
    () => false,
    ({ action }) => {
      if (FOR_MAIN.includes(action.kind)) return false;
      push('app:action', action);
      return true;
    },
  );
}

export function watchFrameKeys(): void {
  const whiteboard = location.origin === pageOrigin('draw');
  watch(
    (key) => whiteboard && whiteboardKey(key),
    ({ action, state }) => {
      // while arrows lead from card to card, the next frame must know of it before it has the keyboard
      if (FOR_MAIN.includes(action.kind) || action.kind === WINDOW || state.navigating) return false;
      top!.postMessage({ [kestPass]: { action, state } }, pageOrigin('app'));
      return true;
    },
  );
}

/** The second window has only the keys that close it. */
export function watchPopupKeys(): void {
  const closes = ({ code, ctrlKey, shiftKey, altKey }: KeyboardEvent): boolean =>
    ctrlKey && (code === 'F4' || (code === 'KeyW' && !shiftKey && !altKey));
  const hear = (key: KeyboardEvent): void => {
    if (!closes(key)) return;
    key.preventDefault();
    key.stopImmediatePropagation();
    window.close();
  };
  addEventListener('keydown', hear, true);
}
