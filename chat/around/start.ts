// What stands around the conversation: task list, background work, requests, status line, message box, menus. Each
// concern has a file in this folder. `update.ts` calls their drawing functions in its fixed order, `kest.ts` what the
// window asks of them; listeners and clocks start here.
import { installComposer } from '../composer/composer.ts';
import { installMenu } from '../menus/menu.ts';
import { installMenus } from '../menus/menus.ts';
import { state } from '../state.ts';
import { installBackground, tickBackground } from '../work/background.ts';
import { renderChrome } from './chrome.ts';
import { installKeys } from './page-keys.ts';
import { installPresses } from './presses.ts';
import { installStatus, renderStatus } from './status.ts';

/** Moves what tells a time. A page out of sight catches up when it shows again. */
function tick(): void {
  if (document.hidden) return;
  if (state.status.busy) renderStatus();
  tickBackground();
}

export function startAround(): void {
  installComposer();
  installMenu();
  installMenus();
  installKeys();
  installPresses();
  installBackground();
  installStatus();
  renderChrome();
  setInterval(tick, 1000);
  document.addEventListener('visibilitychange', tick);
}
