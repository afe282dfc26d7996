// A long conversation comes from its end. Its earlier part is asked for piece by piece, as the person nears the top or
// looks for a text.
import type { ChatEarlierPart } from '../../src/shared/chat.ts';
import { byId, el } from '../element.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { renderTasks } from '../work/tasks.ts';
import { markAnswers } from './answers.ts';
import { applyGroup, moveToFirstStep } from './groups.ts';
import { put } from './items.ts';
import { intoHolder, log } from './places.ts';
import { noteReading, scroller } from './reading.ts';

/** An ask without an answer is repeated after this time, at the next occasion. */
const ASK_AGAIN_MS = 5000;

const line = byId('earlier');

/** While nothing loads, the line keeps its room, so that nothing moves when it lights up. */
export function renderEarlier(): void {
  line.hidden = state.earlier === 0;
  line.classList.toggle('loading', state.loadingEarlier !== 0);
}

export function maybeLoadEarlier(): void {
  const { clientHeight, scrollTop } = scroller;
  const now = Date.now();
  if (state.earlier === 0 || now - state.loadingEarlier < ASK_AGAIN_MS) return;
  if (document.hidden || clientHeight === 0 || (scrollTop > clientHeight && !state.searched)) return;
  state.loadingEarlier = now;
  renderEarlier();
  post({ type: 'earlier', before: state.earlier });
}

/** Puts an earlier part above what the page has; the view does not move. */
export function prepend({ before, earlier = 0, items = [], groups = [] }: ChatEarlierPart): void {
  if (before !== state.earlier) return; // it answers another request
  state.loadingEarlier = 0;
  const toEnd = scroller.scrollHeight - scroller.scrollTop;
  const holder = el('div');
  log.prepend(holder);
  try {
    intoHolder(holder, () => {
      for (const group of groups) state.groups.set(group.id, group);
      for (const item of items) put(item);
      groups.forEach(applyGroup);
      for (const { id } of groups) moveToFirstStep(id, before);
    });
  } finally {
    holder.replaceWith(...holder.childNodes);
  }
  state.earlier = earlier;
  markAnswers();
  renderTasks();
  renderEarlier();
  scroller.scrollTop = scroller.scrollHeight - toEnd;
  noteReading();
  requestAnimationFrame(maybeLoadEarlier);
}

export function watchForEarlier(): void {
  scroller.addEventListener('scroll', maybeLoadEarlier, { passive: true });
  document.addEventListener('visibilitychange', maybeLoadEarlier);
}
