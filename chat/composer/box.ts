// The message box. Whatever changes its text for the person does it as typing would, so that one undo takes it back; the
// engine is told of every change, so that an unsent text outlives a quit or a reload.
import { findHasKeyboard } from '../conversation/find.ts';
import { byId } from '../element.ts';
import { heldWords } from '../held.ts';
import { post } from '../link.ts';
import { withoutHeard } from '../voice/state.ts';
import { renderSend } from './send-button.ts';

export const input = byId<HTMLTextAreaElement>('input');

/** Of the page's height; beyond it the box scrolls. */
const TALLEST = 0.4;

let savedDraft = '';

/** When the text in the box was begun. */
let begunAt: number | null = null;

export const isBegunBefore = (moment: number): boolean => begunAt !== null && begunAt < moment;

/** Half-written answers belong to it: when their question comes back in a new page, its fields are empty. */
export function saveDraft(): void {
  if (input.value.length < 2) begunAt = null; // also one that is typed over another
  if (input.value !== '') begunAt ??= performance.now();
  const typed = withoutHeard(input.value);
  const text = [...heldWords(), ...(typed === '' ? [] : [typed])].join('\n\n');
  if (text === savedDraft) return;
  savedDraft = text;
  post({ type: 'draft', text: savedDraft });
}

/** An empty box has one line, however long its placeholder is. */
export function autosize(): void {
  const { style } = input;
  style.height = '';
  if (input.value === '') {
    style.overflowY = 'hidden';
    return;
  }
  const limit = Math.floor(innerHeight * TALLEST);
  const height = input.scrollHeight;
  style.height = `${Math.min(height, limit)}px`;
  style.overflowY = height > limit ? 'auto' : 'hidden';
}

/** After every change of the text. */
export function boxChanged(): void {
  saveDraft();
  autosize();
  renderSend();
}

export function emptyBox(): void {
  input.value = '';
  boxChanged();
}

const withLineFeeds = (text: string): string => text.replace(/\r\n?/g, '\n');

/** Replaces the characters from `from` up to `to`; the caret stands after the new text. */
export function typeOver(from: number, to: number, text: string): void {
  const { value } = input;
  const typed = withLineFeeds(text);
  const expected = withLineFeeds(value.slice(0, from)) + typed + value.slice(to);
  if (expected === value) return;
  input.focus();
  input.setSelectionRange(from, to);
  document.execCommand(typed ? 'insertText' : 'delete', false, typed); // the only way into the box's own undo
  if (input.value !== expected) input.value = expected;
  input.setSelectionRange(from + typed.length, from + typed.length);
}

/** For the window. Its wish may come before the keyboard does, or after the person has gone on to another card. */
export function focusInput(): void {
  if (findHasKeyboard()) return;
  if (document.hasFocus()) input.focus();
  else addEventListener('focus', focusInput, { once: true });
}

/** The text typed before a quit or a reload; it never replaces what was typed since. */
export function restoreDraft(text: string): void {
  if (input.value !== '' || !text || text === savedDraft) return;
  input.value = savedDraft = text;
  begunAt = 0;
  autosize();
  renderSend();
}

/** What was written and did not arrive stands before what is being written now. */
export function returnText(text: string): void {
  if (!text) return;
  input.setRangeText(input.value === '' ? text : `${text}\n\n`, 0, 0, input.value === '' ? 'end' : 'preserve');
  boxChanged();
}

/** Apart from the word before it. */
const apart = (text: string, at: number): string =>
  /\S$/.test(input.value.slice(0, at)) && /^\S/.test(text) ? ` ${text}` : text;

/** To type would bring the keyboard along. */
function putIn(text: string, at: number): void {
  input.setRangeText(text, at, at, 'end');
  input.dispatchEvent(new Event('input'));
}

/** Types a text in at the caret. One that comes late, such as the path of a file, leaves the keyboard where it is. */
export function insertText(text: string): void {
  const at = input.selectionStart;
  if (!document.hasFocus()) return putIn(apart(text, at), at);
  typeOver(at, at, apart(text, at));
  input.focus();
  boxChanged();
}

/** What the person types for the box while the window still has the keyboard. It comes in pieces, and each changes the draft. */
export function takeTyped({ text, goesOn }: { text: string; goesOn: boolean }): void {
  const at = input.selectionStart;
  putIn(goesOn ? text : apart(text, at), at);
}
