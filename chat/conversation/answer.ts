// The agent's answers. While one is written it comes whole, again and again: only the blocks that differ are replaced, so
// what stands above the last line keeps its layout and the person's selection.
import type { ChatItem, TextItem } from '../../src/shared/chat.ts';
import { el, icon, wrap } from '../element.ts';
import { post } from '../link.ts';
import { fromEngine } from '../markup.ts';
import { t } from '../texts.ts';
import { decorate } from './code-blocks.ts';

const COPIED_MS = 1500;

interface Answer {
  item: TextItem;
  readonly box: HTMLElement;
  /** The markup of each block in the box, as it came. */
  blocks: readonly string[];
  actions: HTMLElement | null;
}

const answers = new WeakMap<HTMLElement, Answer>();

export function renderText(item: TextItem): HTMLElement {
  const box = el('div', 'md');
  const made = wrap('div', 'answer', box);
  const answer: Answer = { item, box, blocks: [], actions: null };
  answers.set(made, answer);
  fill(made, answer);
  return made;
}

/** Whether the element could take the item's new state as it stands. */
export function refreshAnswer(element: HTMLElement, item: ChatItem): boolean {
  const answer = answers.get(element);
  if (!answer || item.kind !== 'text') return false;
  answer.item = item;
  fill(element, answer);
  return true;
}

const markupOf = (node: Node): string => (node instanceof Element ? node.outerHTML : (node.textContent ?? ''));

function fill(element: HTMLElement, answer: Answer): void {
  const { item, box } = answer;
  const fresh = fromEngine(item.html ?? '');
  const nodes = [...fresh.childNodes];
  const blocks = nodes.map(markupOf);
  const differs = blocks.findIndex((block, index) => block !== answer.blocks[index]);
  const same = differs < 0 ? blocks.length : differs;
  for (const node of nodes.slice(0, same)) node.remove();
  decorate(fresh);
  for (const node of [...box.childNodes].slice(same)) node.remove();
  box.append(fresh);
  answer.blocks = blocks;
  showCursor(box, Boolean(item.streaming));
  if (Boolean(item.streaming) !== (answer.actions === null)) {
    answer.actions?.remove();
    answer.actions = item.streaming ? null : element.appendChild(answerActions(answer));
  }
}

/** At the end of the text, however deep that lies. */
function showCursor(box: HTMLElement, on: boolean): void {
  for (const old of [...box.getElementsByClassName('cursor')]) old.classList.remove('cursor');
  box.classList.remove('cursor');
  if (!on) return;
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
    const { source, text } = answer.item;
    post({ type: 'copy', text: source ?? text ?? '' });
    copy.replaceChildren(icon('check', 'done'));
    setTimeout(() => copy.replaceChildren(icon('copy')), COPIED_MS);
  });
  return wrap('div', 'answer-actions', copy);
}
