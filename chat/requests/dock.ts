// What the agent asks of the person, as cards at the end of the conversation. A card lives as long as its request, with
// all that the person chose and typed in it.
import type { ChatRequest } from '../../src/shared/chat.ts';
import { isBegunBefore, returnText, saveDraft } from '../composer/box.ts';
import { scroller } from '../conversation/reading.ts';
import { byId } from '../element.ts';
import { hold } from '../held.ts';
import { state } from '../state.ts';
import { permissionCard } from './permission-card.ts';
import { questionCard } from './question-card.ts';
import type { RequestCard } from './request-card.ts';

const dock = byId('dock');
/** So much of a card's margin may be out of view. */
const EDGE = 8;
/** A key this soon after a request was meant for something else. */
const UNSEEN_MS = 800;

interface Shown {
  readonly asked: string;
  readonly card: RequestCard;
  readonly since: number;
}

const cards = new Map<string, Shown>();

/** Forgets the cards of all other requests; the next drawing takes them out of the dock. */
export function keepCards(requests: readonly ChatRequest[]): void {
  for (const [id, { asked, card }] of cards) {
    if (requests.some((request) => request.id === id && JSON.stringify(request) === asked)) continue;
    cards.delete(id);
    hold(id, false);
    returnText(card.written?.() ?? '');
    saveDraft();
  }
}

const DOUBLE_CLICK_MS = 500;

let clickedAt = -Infinity;

/** Of a double click: it may meet another request, or another question, than the first. A quick series of clicks goes on. */
function leaveSecondClick(event: MouseEvent, since: number): void {
  const now = performance.now();
  if (event.detail < 2 || now - Math.max(clickedAt, since) > DOUBLE_CLICK_MS) {
    clickedAt = now;
    return;
  }
  event.preventDefault();
  event.stopPropagation();
}

function requestCard(request: ChatRequest): RequestCard {
  const known = cards.get(request.id);
  if (known) return known.card;
  const card = request.kind === 'question' ? questionCard(request) : permissionCard(request);
  card.el.dataset.request = request.id;
  const since = performance.now();
  card.el.addEventListener('click', (event) => leaveSecondClick(event, since), true);
  cards.set(request.id, { asked: JSON.stringify(request), card, since });
  return card;
}

/** One card for each of `state.requests`, in the order in which they came. */
export function renderDock(): void {
  const wanted = state.requests.map((request) => requestCard(request).el);
  for (const card of wanted) if (card.parentElement !== dock) dock.append(card);
  for (const card of [...dock.children]) {
    if (wanted.includes(card as HTMLElement)) continue;
    const hadKeyboard = card.contains(document.activeElement);
    card.remove();
    if (hadKeyboard) byId('input').focus({ preventScroll: true }); // the person goes on writing
  }
  const keyed = pendingPermission()?.id;
  for (const [id, { card }] of cards) card.el.classList.toggle('keyed', id === keyed);
}

export const pendingPermission = (): ChatRequest | undefined =>
  state.requests.find(({ kind }) => kind === 'permission');

/** The one that the text in the box answers. What was begun before it came is meant for the agent's work. */
export function answeredPermission(): ChatRequest | undefined {
  const request = pendingPermission();
  const shown = cards.get(request?.id ?? '');
  return shown && !isBegunBefore(shown.since) ? request : undefined;
}

/** In the box a digit is text, which may go on. Alone, and sent, it is the number of a choice. */
export const isChoice = (text: string): boolean => /^[1-9]$/.test(text.trim()) && answeredPermission() !== undefined;

/** Nobody allows by key what they cannot have read: that press only shows it, and is answered with true. */
export function showPermission(): boolean {
  const shown = cards.get(pendingPermission()?.id ?? '');
  if (!shown) return false;
  const card = shown.card.el;
  const view = scroller.getBoundingClientRect();
  const { top, bottom } = card.getBoundingClientRect();
  const startsAbove = top < view.top - EDGE;
  const goesOnBelow = bottom > view.bottom + EDGE && top > view.top + EDGE;
  if (startsAbove || goesOnBelow) card.scrollIntoView({ block: 'start' });
  return startsAbove || goesOnBelow || performance.now() - shown.since < UNSEEN_MS;
}

export function answerPermission(key: string): boolean {
  const request = pendingPermission();
  return request !== undefined && (cards.get(request.id)?.card.key(key) ?? false);
}

export function answerQuestion(key: string): boolean {
  const request = state.requests.find(({ kind }) => kind === 'question');
  return request !== undefined && (cards.get(request.id)?.card.key(key) ?? false);
}
