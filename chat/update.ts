// Applies what the engine sends, and redraws the page in one fixed order. Whoever adds a part of the page adds its step
// here and nowhere else.
import type { ChatPayload, ChatRequest } from '../src/shared/chat.ts';
import { renderAside } from './around/aside.ts';
import { renderChrome } from './around/chrome.ts';
import { messagesShown } from './composer/stop.ts';
import { markAnswers } from './conversation/answers.ts';
import { maybeLoadEarlier, renderEarlier } from './conversation/earlier.ts';
import { applyGroup, removeGroup } from './conversation/groups.ts';
import { emptyConversation, isBeforeThePage, put, remove } from './conversation/items.ts';
import { atBottom, scrollToBottom, showJump } from './conversation/reading.ts';
import { renderEffort } from './menus/effort.ts';
import { renderUsage } from './menus/usage.ts';
import { keepCards, renderDock } from './requests/dock.ts';
import { state } from './state.ts';
import { renderAgents } from './work/background.ts';
import { renderTasks } from './work/tasks.ts';

export function applyPayload(payload: ChatPayload, reset: boolean): void {
  const stick = reset || atBottom();
  state.lastHeard = performance.now();
  if (reset) {
    emptyConversation();
    state.earlier = payload.earlier ?? 0;
    state.loadingEarlier = 0;
  }
  const { info, status, requests, removed = [], groups = [], items = [], removedGroups = [] } = payload;
  if (info) state.info = info;
  if (status) {
    const { busy, since = Infinity } = status;
    if (busy && !state.status.busy) state.busySince = performance.now() - Math.max(0, Date.now() - since);
    state.status = status;
  }
  const asksAnew = requests ? takeRequests(requests) : false;

  removed.forEach(remove);
  for (const group of groups) state.groups.set(group.id, group); // a step's group is drawn with its words
  let redrawn = reset || removed.length > 0;
  for (const item of items) if (reset || !isBeforeThePage(item)) redrawn = put(item) || redrawn;
  groups.forEach(applyGroup);
  removedGroups.forEach(removeGroup);

  if (redrawn) markAnswers();
  if (reset || items.length > 0 || requests) renderDock();
  renderTasks();
  if (reset || status) renderAgents();
  if (info || status) renderUsage();
  if (info) renderEffort();
  if (payload.aside !== undefined) {
    state.aside = payload.aside;
    renderAside();
  }
  renderChrome();
  messagesShown(items, reset);

  if (stick) scrollToBottom();
  else if (items.length > 0 || asksAnew) showJump();
  if (reset) {
    renderEarlier();
    maybeLoadEarlier();
  }
}

/** The rows of tools, and messages in the queue, show what waits for the person, so they follow the requests. Answers whether there
 *  is a new one. */
function takeRequests(requests: readonly ChatRequest[]): boolean {
  const before = state.requests;
  state.requests = requests;
  const without = (list: readonly ChatRequest[], others: readonly ChatRequest[]) =>
    list.filter(({ id }) => !others.some((other) => other.id === id));
  const came = without(requests, before);
  const went = without(before, requests);
  keepCards(requests);
  for (const { toolUseID } of [...came, ...went]) {
    const item = state.items.get(toolUseID ?? '');
    if (item) put(item);
  }
  if (before.length > 0 !== requests.length > 0) {
    for (const item of state.items.values()) if (item.kind === 'user' && item.queued) put(item);
  }
  return came.length > 0;
}
