// The chip that has a selected text polished: ready → working → undo, or → error. The window does the polishing.
import { boxChanged, input, typeOver } from '../composer/box.ts';
import { byId, el, icon } from '../element.ts';
import { post } from '../link.ts';
import { isChoice } from '../requests/dock.ts';
import { t } from '../texts.ts';
import { partRect } from './copy.ts';
import { renderVoice } from './mirror.ts';
import { voice } from './state.ts';

const HIDE_MS = 250;
const ERROR_MS = 2600;
const UNDO_MS = 2500;
const MARKED_MS = 4000;

interface Stretch {
  readonly a: number;
  readonly b: number;
  readonly text: string;
}

type ChipState = 'ready' | 'working' | 'error' | 'undo';

const composer = byId('composer');
const chip = el('button', 'voice-polish-chip');
chip.id = 'polish-chip';
chip.type = 'button';
chip.hidden = true;

/** The polish under way. */
let asked: Stretch | null = null;
/** The selection that the chip stands over: a press may take the selection away. */
let offer: Stretch | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function show(state: ChipState, drawing: 'spark' | 'undo' | 'warning', label: string, hint = ''): void {
  clearTimeout(timer);
  chip.dataset.state = state;
  chip.replaceChildren(icon(drawing), label, ...(hint ? [el('kbd', '', hint)] : []));
  chip.hidden = false;
}

export function hidePolishChip(): void {
  clearTimeout(timer);
  chip.hidden = true;
  chip.dataset.state = '';
}

const hideAfter = (ms: number): void => {
  clearTimeout(timer);
  timer = setTimeout(hidePolishChip, ms);
};

/** The selection, when there is something to polish in it. */
function polishable(): Stretch | null {
  if (!voice.offered || voice.on || document.activeElement !== input) return null;
  const { selectionStart: a, selectionEnd: b, value } = input;
  const text = value.slice(a, b);
  return /[\p{L}\p{N}]/u.test(text) && !isChoice(value) ? { a, b, text } : null;
}

function updateChip(): void {
  const { state } = chip.dataset;
  if (state === 'undo' || state === 'working') return;
  const selected = polishable();
  if (!selected) {
    if (state === 'ready') hideAfter(HIDE_MS);
    return;
  }
  offer = selected;
  show('ready', 'spark', t('Arrumar'));
  place(selected);
}

/** Over the place where the text begins, inside the composer. */
function place({ a, b }: Stretch): void {
  const text = partRect(a, b);
  const around = composer.getBoundingClientRect();
  const line = Math.max(text.y, input.getBoundingClientRect().y);
  const left = Math.min(text.x - around.x - 16, around.width - chip.offsetWidth - 4);
  Object.assign(chip.style, { left: `${Math.max(4, left)}px`, top: `${line - around.y - 38}px` });
}

function ask(): void {
  const stretch = polishable() ?? offer;
  if (!stretch || input.value.slice(stretch.a, stretch.b) !== stretch.text) {
    hidePolishChip();
    return;
  }
  const { a, b, text } = stretch;
  input.focus();
  input.setSelectionRange(a, b);
  asked = stretch;
  show('working', 'spark', t('Arrumando…'));
  const { x, y, width: w, height: h } = partRect(a, b);
  post({ type: 'polish', text, x, y, w, h, vw: innerWidth });
}

function undo(): void {
  input.focus();
  document.execCommand('undo');
  voice.marks = null;
  hidePolishChip();
  boxChanged();
  renderVoice();
}

/** What was dictated and polished without being asked for stands last in the box. */
function lastOf(text: string): Stretch | null {
  const a = input.value.lastIndexOf(text);
  return a < 0 || text === '' ? null : { a, b: a + text.length, text };
}

interface Answer {
  readonly old: string;
  readonly text?: string;
  readonly added?: readonly string[];
  readonly error?: string;
}

export function polished({ old, text, added = [], error }: Answer): void {
  const isAsked = asked?.text === old; // dictated text is polished without being asked for
  const isInPlace = isAsked && input.value.slice(asked!.a, asked!.b) === old;
  const stretch = isInPlace ? asked : lastOf(old);
  if (isAsked) asked = null;
  if (!stretch) {
    if (!asked) hidePolishChip();
    return;
  }
  if (text === undefined) {
    show('error', 'warning', error || t('Não deu para arrumar agora.'));
    place(stretch);
    hideAfter(ERROR_MS);
    return;
  }
  const [before] = /^\s*/.exec(stretch.text)!;
  const [after] = /\s*$/.exec(stretch.text)!;
  const piece = before + text.trim() + after;
  typeOver(stretch.a, stretch.b, piece);
  mark(stretch.a, stretch.a + piece.length, added);
  boxChanged();
  renderVoice();
  show('undo', 'undo', t('Desfazer'), 'Ctrl+Z');
  place({ a: stretch.a, b: stretch.a + piece.length, text: piece });
  hideAfter(UNDO_MS);
}

/** The words that the polish put in, each looked for behind the one before. */
function mark(from: number, to: number, words: readonly string[]): void {
  const ranges: [number, number][] = [];
  let at = from;
  for (const word of words) {
    const start = input.value.indexOf(word, at);
    if (start < 0 || start >= to) continue;
    at = start + word.length;
    ranges.push([start, at]);
  }
  voice.marks = { ranges, until: Date.now() + MARKED_MS };
  setTimeout(renderVoice, MARKED_MS + 100);
}

/** The person goes on: what was polished is theirs. */
export function settlePolish(): void {
  if (chip.dataset.state === 'undo') hidePolishChip();
}

export function installPolish(): void {
  composer.append(chip);
  chip.addEventListener('click', () => {
    if (chip.dataset.state === 'ready') ask();
    else if (chip.dataset.state === 'undo') undo();
  });
  document.addEventListener('selectionchange', updateChip);
}
