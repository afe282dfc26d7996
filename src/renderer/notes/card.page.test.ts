/*
 * Checks note cards in a real browser: how markdown is drawn, where clicks and typed keys land,
 * and how text set from outside mixes with the person's own editing and undo. Most tests call
 * `open`, which puts one note on a fresh stage and waits for its editor; the helpers then read
 * lines and letter positions from the shared `card`. The style sheets are loaded because several
 * tests depend on real layout.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/canvas.css';
import '../styles/find-bar.css';
import '../styles/notes.css';
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { node, openStage, workspace, type Stage } from '../../../test/pages/canvas-stage.ts';
import { accent } from '../../../test/pages/hand.ts';
import { setFeatures } from '../base/features.ts';
import { installCards } from '../window/known-cards.ts';
import type { NoteCard } from './card.ts';
import { toggleInline } from './markdown-edits.ts';
import type { NoteEditor } from './note-editor.ts';

// Notes on a real canvas, under the browser's own mouse and keys.

let stage: Stage;
let card: NoteCard;

/**
 * Fills the shared `stage` and `card`. The editor is not there as soon as the card is, so this
 * waits until it is no longer null.
 */
async function open(text: string): Promise<NoteEditor> {
  const note = { text, color: null };
  stage = openStage(workspace([node('n', { x: 100, y: 100, w: 340, h: 300 }, { kind: 'note', note })]));
  card = stage.board.cards.get('n') as NoteCard;
  await vi.waitFor(() => expect(card.editor).not.toBeNull());
  return card.editor!;
}

const lines = () => [...card.area.querySelectorAll<HTMLElement>('.cm-line')];
/**
 * The text as it is displayed, without hidden signs. A line break at the end of a line's text is
 * cut off, so that an empty line compares as an empty string.
 */
const drawn = () => lines().map((line) => line.innerText.replace(/\n$/, ''));

/** The middle of a text's letters on the page. */
function lettersAt(text: string): DOMRect {
  // Searches one text node at a time and takes the first hit. Text that is split by formatting,
  // such as a bold word and what follows it, is not found and ends in the error.
  const walker = document.createTreeWalker(card.area, NodeFilter.SHOW_TEXT);
  for (let found = walker.nextNode(); found; found = walker.nextNode()) {
    const at = found.textContent!.indexOf(text);
    if (at < 0) continue;
    const range = document.createRange();
    range.setStart(found, at);
    range.setEnd(found, at + text.length);
    return range.getBoundingClientRect();
  }
  throw new Error(`“${text}” is not drawn`);
}

beforeAll(() => page.viewport(1200, 800));
// Set again before each test, because one of them switches the features off.
beforeEach(() => {
  setFeatures(['notes.edit', 'notes.style']);
  installCards();
});

test('markdown reads as written text; its signs show around the cursor, and all of them on request', async () => {
  const text = '# Título\numa **palavra** forte\n- pão\n- [x] café\n```js\nlet a\n```\n1. um';
  const editor = await open(text);
  // The two code fences are drawn as empty lines, while the number of an ordered item stays
  // visible.
  const written = ['Título', 'uma palavra forte', 'pão', 'café', '', 'let a', '', '1. um'];
  await vi.waitFor(() => expect(drawn()).toEqual(written));
  expect(lines()[0]!.classList).toContain('md-h1');
  editor.focus();
  // The cursor is now inside the bold word: its asterisks appear, but the heading two lines up in
  // the source keeps its sign hidden.
  editor.select(text.indexOf('lavra'));
  expect(drawn().slice(0, 2)).toEqual(['Título', 'uma **palavra** forte']);
  editor.raw = true;
  expect(drawn()).toEqual(text.split('\n'));
});

test('no line begins with the comma after a bold word', async () => {
  // Twelve lines with 58 to 69 narrow letters before the bold word, so that the point where a line
  // wraps falls at a different place in each.
  await open(Array.from({ length: 12 }, (_, wide) => `${'i'.repeat(58 + wide)} **forte**,`).join('\n'));
  await vi.waitFor(() => expect(drawn()[0]).toMatch(/forte,$/));
  for (const line of lines()) {
    const comma = document.createRange();
    comma.selectNodeContents(line.lastChild!);
    const word = line.querySelector('.md-bold')!.getBoundingClientRect();
    // The comma must start where the bold word ends, to within half a pixel. Had it wrapped alone,
    // its left edge would be back at the start of a line.
    expect(comma.getBoundingClientRect().left, line.innerText).toBeCloseTo(word.right, 0);
  }
});

test('a click on a task ticks it', async () => {
  const editor = await open('- [ ] pão\n- [ ] café');
  await userEvent.click(card.area.querySelectorAll('.md-task')[1]!);
  expect(editor.text).toBe('- [ ] pão\n- [x] café');
});

test('without the feature a note is only read, and a press on it belongs to the canvas', async () => {
  setFeatures([]);
  const editor = await open('- [ ] pão');
  expect([card.editable, card.ownsPointer(lines()[0]!), editor.view.contentDOM.isContentEditable]).toEqual([
    false,
    false,
    false,
  ]);
  setFeatures(['notes.edit']);
  // The features are read again when the board renders; the same editor then becomes editable
  // without being reopened.
  stage.board.render();
  expect([card.ownsPointer(lines()[0]!), editor.view.contentDOM.isContentEditable]).toEqual([true, true]);
});

test('what is typed before the editor has come is kept, and goes on in it', async () => {
  const note = { text: '', color: null };
  // Does not use `open`, which would wait for the editor: the text has to be typed into the plain
  // field that stands there first.
  stage = openStage(workspace([node('n', { x: 100, y: 100, w: 340, h: 300 }, { kind: 'note', note })]));
  card = stage.board.cards.get('n') as NoteCard;
  card.focusContent();
  const field = document.activeElement as HTMLTextAreaElement;
  field.value = 'ab';
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  // The caret goes between the two letters. The `c` typed later gives `acb` only if the editor
  // takes over the caret as well as the text.
  field.setSelectionRange(1, 1);
  await vi.waitFor(() => expect(card.editor?.view.hasFocus).toBe(true));
  await userEvent.keyboard('c');
  expect(card.text).toBe('acb');
});

test('what an agent writes in the middle of an accent waits for its letter', async () => {
  const editor = await open('dois');
  editor.focus();
  editor.select(4);
  const letter = await accent();
  card.update({ ...card.node, note: { text: 'um\ndois\ntrês', color: null } });
  // The accent is still being composed, so the outside text is held back. Once the letter is
  // there, both are merged: the new lines stand around `doisé`.
  expect(editor.text).toBe('dois´');
  await letter('é');
  await vi.waitFor(() => expect(editor.text).toBe('um\ndoisé\ntrês'));
});

test('a format is one step for undo, and a text from the workspace is none', async () => {
  const editor = await open('um dois');
  editor.select(3, 7);
  editor.perform(toggleInline('**'));
  expect([editor.text, editor.selectedText]).toEqual(['um **dois**', 'dois']);
  // Comes after the format and adds `zero ` in front. Undo must then remove only the asterisks and
  // leave that addition in place.
  editor.setText('zero um **dois**');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.text).toBe('zero um dois');
});

test('who is about to begin a line begins it after what an agent has just written there', async () => {
  const editor = await open('Ata\n');
  editor.focus();
  // Position 4 is the empty line after `Ata`. Text inserted exactly there pushes the cursor along,
  // so `um` follows it.
  editor.select(4);
  editor.setText('Ata\n- feito\n');
  await userEvent.keyboard('um');
  expect(editor.text).toBe('Ata\n- feito\num');
  // This time the cursor stands at the end of a line with text. What is added behind it leaves the
  // cursor where it was, and `!` still joins `um`.
  editor.setText('Ata\n- feito\num\n- mais');
  await userEvent.keyboard('!');
  expect(editor.text).toBe('Ata\n- feito\num!\n- mais');
});

test('Ctrl+Z brings back what an agent has deleted', async () => {
  const text = 'Ata: o que todos decidiram na reunião de sexta';
  const editor = await open(text);
  editor.focus();
  // Replaces everything the note held. Unlike an addition, such a loss can be undone by the
  // person.
  editor.setText('resumo');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.text).toBe(text);
});

test('finding counts the hits, goes round, and selects them', async () => {
  const editor = await open('Pão, pão e PÃO');
  expect(editor.find('pão', true, true)).toEqual({ index: 1, count: 3 });
  // Searching backwards from the first of three hits goes round to the third. Case is ignored, so
  // `PÃO` counts too.
  expect(editor.find('pão', false, false)).toEqual({ index: 3, count: 3 });
  expect([editor.selectedText, editor.find('queijo', true, true)]).toEqual(['PÃO', { index: 0, count: 0 }]);

  editor.focus();
  await userEvent.keyboard('{Control>}f{/Control}pão');
  // The unchanged text shows that the keys after Ctrl+F went to the find bar and not into the
  // note.
  expect([editor.text, document.querySelector('.cf-count')!.textContent]).toEqual(['Pão, pão e PÃO', '3 de 3']);
});

test.each([0.5, 1, 2])('at zoom %s a click lands at the letter under the pointer', async (zoom) => {
  const text = '# Título\n\numa **palavra** e outras coisas que vão até a outra linha';
  const editor = await open(text);
  stage.canvas.view.set({ x: 80, y: 60, zoom }, true);
  const { left, top, height } = lettersAt('coisas');
  const origin = document.body.getBoundingClientRect();
  // The click position is measured from the body's corner, while the rectangles are measured from
  // the viewport.
  const position = { x: left - origin.x, y: top + height / 2 - origin.y };
  await userEvent.click(document.body, { position });
  // The offset counts hidden signs as well: `coisas` begins at 35 in the source, although the
  // heading sign and four asterisks before it take up space only when shown.
  expect([editor.selection.from, card.hasFocus, card.active]).toEqual([text.indexOf('coisas'), true, true]);
  // Measured anew, since the first click moved the cursor and may have changed what is drawn.
  const bold = lettersAt('lavra');
  await userEvent.click(document.body, {
    position: { x: bold.left - origin.x, y: bold.top + bold.height / 2 - origin.y },
  });
  expect(editor.selection.from).toBe(text.indexOf('lavra'));
});
