// `window.__kest`: what the window shows and holds, as plain records, and the ways to drive it as a person would. No part
// of the system calls it; an automation client that is attached to the page does.
import type { WindowParts } from '../window/parts.ts';
import { actionReaders } from './actions.ts';
import { agentReaders } from './agents.ts';
import { appReaders } from './app.ts';
import { attentionReaders } from './attention.ts';
import { boardItemReaders } from './board-items.ts';
import { canvasReaders } from './canvas.ts';
import { chatReaders } from './chat.ts';
import { cloudReaders } from './cloud.ts';
import { drawReaders } from './draws.ts';
import { filePaneReaders } from './file-pane.ts';
import { historyReaders } from './history.ts';
import { noteReaders } from './notes.ts';
import { operations } from './operations.ts';
import { portalReaders } from './portals.ts';
import { savedGroupReaders } from './saved-groups.ts';
import { setupReaders } from './setup.ts';
import { sidebarReaders } from './sidebar.ts';
import { tabsReaders } from './tabs.ts';
import { terminalReaders } from './terminals.ts';
import { treeReaders } from './trees.ts';
import { voiceReaders } from './voice.ts';

export { watchPolicy } from './policy.ts';

export function installInspection(app: WindowParts): void {
  const kest = {
    ...appReaders(app),
    ...canvasReaders(app),
    ...actionReaders(app),
    ...agentReaders(app),
    ...attentionReaders(app),
    ...historyReaders(app),
    ...savedGroupReaders(app),
    ...cloudReaders(app),
    ...tabsReaders(app),
    ...terminalReaders(app),
    ...treeReaders(app),
    ...noteReaders(app),
    ...portalReaders(app),
    ...boardItemReaders(app),
    ...chatReaders(app),
    ...drawReaders(app),
    ...filePaneReaders(app),
    ...setupReaders(app),
    ...sidebarReaders(app),
    ...voiceReaders(app),
    ...operations(app),
  };
  Object.defineProperty(kest, 'status', { get: () => app.engine.status.state, enumerable: true });
  Object.assign(window, { __kest: kest });
}
