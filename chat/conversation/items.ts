import type { ChatItem } from '../../src/shared/chat.ts';
import { el } from '../element.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { refreshAnswer } from './answer.ts';
import { forgetGroups, groupSteps } from './groups.ts';
import { noticeLine } from './notice.ts';
import { containerFor, elements, log, place, setPosition, stepsOf } from './places.ts';
import { renderItem } from './render-item.ts';
import { carryView } from './row.ts';

/** Items without a place come after all others. */
const WITHOUT_PLACE = 1e12;

export function emptyConversation(): void {
  log.replaceChildren();
  elements.clear();
  forgetGroups();
  for (const part of [state.items, state.groups, state.order, state.sending]) part.clear();
  state.todoID = null;
}

/** It comes in with its earlier part, in its state of that time. */
export const isBeforeThePage = ({ id, pos }: ChatItem): boolean =>
  !elements.has(id) && typeof pos === 'number' && pos < state.earlier;

const isTaskList = (item: ChatItem): boolean => item.kind === 'tool' && item.tool?.name === 'TodoWrite';

const isSending = (item: ChatItem): boolean =>
  item.kind === 'user' && Boolean(item.streaming) && !(item.received || item.queued || item.failed || item.dropped);

/** Stores an item and draws it in its place. Answers false when its element could take the change as it stands. */
export function put(item: ChatItem): boolean {
  const { id, group, pos } = item;
  note(item);
  const old = elements.get(id);
  const container = group === undefined ? containerFor(item) : groupSteps(group, item);
  if (old?.parentElement === container && refreshAnswer(old, item)) return false;

  const next = isTaskList(item) ? el('div', 'unseen') : safeRender(item);
  next.dataset.id = id;
  setPosition(next, pos);
  elements.set(id, next);
  if (old) carry(old, next);
  if (old?.parentElement === container) {
    next.classList.toggle('far', old.classList.contains('far'));
    old.replaceWith(next);
  } else {
    old?.remove();
    place(container, next);
  }
  return true;
}

function note(item: ChatItem): void {
  const { id, pos } = item;
  const { items, order, sending } = state;
  items.set(id, item);
  if (!order.has(id)) order.set(id, typeof pos === 'number' ? pos : WITHOUT_PLACE + state.seq++);
  if (isSending(item)) sending.add(id);
  else sending.delete(id);
  if (!isTaskList(item) || item.parent !== undefined) return;
  const shown = state.todoID;
  if (shown === null || order.get(id)! > (order.get(shown) ?? -1)) state.todoID = id;
}

/** What a redraw leaves as it was: a subagent's steps, and where the person was in the row. */
function carry(old: HTMLElement, next: HTMLElement): void {
  const steps = stepsOf.get(old);
  const place = stepsOf.get(next);
  if (steps && place) {
    place.replaceWith(steps);
    stepsOf.set(next, steps);
  }
  carryView(old, next);
}

export function remove(id: string): void {
  state.items.delete(id);
  state.sending.delete(id);
  elements.get(id)?.remove();
  elements.delete(id);
}

/** One item that cannot be drawn never stops the conversation. */
function safeRender(item: ChatItem): HTMLElement {
  try {
    return renderItem(item);
  } catch (error) {
    const tool = item.kind === 'tool' ? String(item.tool?.name ?? '') : '';
    const message = error instanceof Error ? error.message : String(error);
    post({ type: 'jsError', text: `${item.kind} ${tool}: ${message}` });
    return noticeLine('warning', t('Não consegui mostrar este item ({0}).', tool || item.kind));
  }
}
