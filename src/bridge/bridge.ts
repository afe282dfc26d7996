// Runs before every page's own script, in one of these roles:
//
//   page    the app window's own page: gets `kestNative`, and its keys are decided here
//   popup   a window that the app page opened and fills itself
//   frame   a page inside a card, watched from a script world that it cannot reach: only its keys and hints are decided here
//   ports   no page, but the worker that carries the message ports of one
import { HEAR } from '../shared/page-link.ts';
import { holdBackBrowser } from './browser-habits.ts';
import { Hints } from './hints.ts';
import { watchFrameKeys, watchPageKeys, watchPopupKeys } from './keys.ts';
import { listen, say } from './link.ts';
import { makeNative } from './native.ts';
import { carryPorts } from './port-worker.ts';
import { makeUpdates } from './updates.ts';
import { moveByStrips, resizeByEdges, zoomByStrips } from './window-frame.ts';

declare const kestRole: 'page' | 'popup' | 'frame' | 'ports';

function begin(): void {
  const isFrame = window.top !== window;
  if (HEAR in window || isFrame !== (kestRole === 'frame')) return;
  listen();
  holdBackBrowser();
  const hints = new Hints();
  for (const event of ['focus', 'blur']) addEventListener(event, () => say('look'));
  if (kestRole === 'frame') {
    watchFrameKeys();
    hints.tellWindow();
  } else {
    document.addEventListener('visibilitychange', () => say('look'));
    say('look'); // a page that loads in a window in front hears of no change
    moveByStrips();
  }
  if (kestRole === 'popup') watchPopupKeys();
  if (kestRole === 'page') {
    addEventListener('beforeunload', (event) => event.preventDefault()); // the main process answers, unseen
    zoomByStrips();
    if (new URLSearchParams(location.search).get('frame') !== 'system') resizeByEdges();
    const keymap = watchPageKeys();
    Object.defineProperty(window, 'kestNative', { value: Object.freeze(makeNative(keymap)) });
    Object.defineProperty(window, 'kestUpdate', { value: Object.freeze(makeUpdates()) });
  }
}

if (kestRole === 'ports') carryPorts();
else begin();
