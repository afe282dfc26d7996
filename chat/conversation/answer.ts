// The agent's answers. While one is written it comes whole, again and again.
import type { ChatItem, TextItem } from '../../src/shared/chat.ts';
import { el, icon, wrap } from '../element.ts';
import { post } from '../link.ts';
import { fromEngine } from '../markup.ts';
import { t } from '../texts.ts';
import { decorate } from './code-blocks.ts';
import { follow } from './follow.ts';

const COPIED_MS = 1500;

interface Answer {
  item: TextItem;
  readonly box: HTMLElement;
  actions: HTMLElement | null;
}

/**
 * Weakly keyed, so a record can go once nothing else holds its element.
 */
const answers = new WeakMap<HTMLElement, Answer>();

export function renderText(item: TextItem): HTMLElement {
  const box = el('div', 'md');
  const made = wrap('div', 'answer', box);
  const answer: Answer = { item, box, actions: null };
  answers.set(made, answer);
  fill(made, answer);
  return made;
}

/** Whether the element could take the item's new state as it stands. */
export function refreshAnswer(element: HTMLElement, item: ChatItem): boolean {
  const answer = answers.get(element);
  // On false, put draws the item anew; only elements made by renderText have a record here.
  if (!answer || item.kind !== 'text') return false;
  answer.item = item;
  fill(element, answer);
  return true;
}

function fill(element: HTMLElement, answer: Answer): void {
  const { item, box } = answer;
  const fresh = fromEngine(item.html ?? '');
  // Code is framed before the comparison, because the box already holds framed blocks and bare
  // ones would replace them.
  decorate(fresh);
  // follow compares attributes too, so a cursor class left on would get its element replaced
  // instead of grown.
  showCursor(box, false);
  follow(box, fresh);
  showCursor(box, Boolean(item.streaming));
  // True only on a mismatch: a finished answer without actions gets them, a streaming one that has
  // them loses them.
  if (Boolean(item.streaming) !== (answer.actions === null)) {
    answer.actions?.remove();
    answer.actions = item.streaming ? null : element.appendChild(answerActions(answer));
  }
}

/** At the end of the text, however deep that lies. */
function showCursor(box: HTMLElement, on: boolean): void {
  box.classList.remove('cursor');
  for (const old of [...box.getElementsByClassName('cursor')]) {
    old.classList.remove('cursor');
    if (old.className === '') old.removeAttribute('class'); // as it came
  }
  if (!on) return;
  // In a list this ends at the last item, in a framed code block at the code inside the PRE; an
  // empty box takes the cursor itself.
  let end: Element = box.lastElementChild ?? box;
  while (/^(OL|UL|BLOCKQUOTE|DIV)$/.test(end.tagName) && end.lastElementChild) end = end.lastElementChild;
  if (end.tagName === 'PRE') end = end.lastElementChild ?? end;
  end.classList.add('cursor');
}

function answerActions(answer: Answer): HTMLElement {
  const copy = el('button', 'quiet-button');
  copy.type = 'button';
  copy.title = copy.ariaLabel = t('Copiar a resposta');
  copy.append(icon('copy'));
  copy.addEventListener('click', () => {
    // Read at the click, since refreshAnswer may have put a newer item into the record after the
    // button was made.
    const { source, text } = answer.item;
    post({ type: 'copy', text: source ?? text ?? '' });
    copy.replaceChildren(icon('check', 'done'));
    setTimeout(() => copy.replaceChildren(icon('copy')), COPIED_MS);
  });
  return wrap('div', 'answer-actions', copy);
}
