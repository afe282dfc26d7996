/*
 * Opens real editors in the page, dictates into them and compares the text they hold with what
 * they draw. Text and cursor are read from the editor's state, heard and polished phrases from its
 * DOM. The editors share one list, which is emptied and disposed of after each test.
 */
import { undo } from '@codemirror/commands';
import { afterEach, expect, test } from 'vitest';
import { NoteEditor } from './note-editor.ts';

const editors: NoteEditor[] = [];
afterEach(() => editors.splice(0).forEach((editor) => editor.dispose()));

/**
 * Without a range the cursor stands at the end. The selection made here carries no user event, so
 * the editor still counts as one where nobody has chosen a place.
 */
function open(text: string, from = text.length, to = from): NoteEditor {
  const place = document.body.appendChild(document.createElement('div'));
  const editor = new NoteEditor(place, text, { note: 'Nota', task: 'Tarefa' }, () => {});
  editors.push(editor);
  editor.select(from, to);
  return editor;
}

test.each([
  ['', 'Olá', 'Olá'],
  ['Olá', 'mundo', 'Olá mundo'],
  ['Olá', ', mundo', 'Olá, mundo'],
  ['- ', 'pão', '- pão'],
  ['Fim.', 'Outra', 'Fim. Outra'],
  ['Olá', ' mundo ', 'Olá mundo'],
])('after %j comes %j', (before, phrase, text) => {
  const editor = open(before);
  const written = editor.dictation.insertAtCursor(phrase)!;
  expect(editor.text).toBe(text);
  expect(editor.text.slice(written.at)).toBe(written.text);
  undo(editor.view);
  expect(editor.text).toBe(before);
});

test('the phrase being heard is shown and never part of the text', () => {
  const editor = open('Olá');
  editor.dictation.showInterim('mundo');
  const shown = () => editor.view.contentDOM.querySelector('.note-heard')?.textContent;
  expect([shown(), editor.text]).toEqual([' mundo', 'Olá']);
  editor.dictation.insertAtCursor('mundo');
  expect([shown(), editor.text]).toEqual([undefined, 'Olá mundo']);
});

test('a phrase is replaced only where it still stands, and the cursor stays where the person is', () => {
  // The cursor at 7 is where the old phrase (2 to 7) ends, so it goes to the end of the new one, 2
  // + 2 = 4. Later, at 9, it stands behind the phrase and is only shifted by the three added
  // characters, to 12.
  const editor = open('um dois três', 7);
  expect(editor.dictation.replaceDictated(2, ' dois', ' 2')).toBe(true);
  expect([editor.text, editor.selection.from]).toEqual(['um 2 três', 4]);
  editor.select(9);
  expect(editor.dictation.replaceDictated(2, ' 2', ' dois')).toBe(true);
  expect([editor.text, editor.selection.from]).toEqual(['um dois três', 12]);
  expect(editor.dictation.replaceDictated(2, ' 2', '')).toBe(false);
  expect(editor.dictation.replaceDictated(50, 'x', '')).toBe(false);
});

test('polished words are marked inside the polished text alone', () => {
  const editor = open('o arquivo e o outro arquivo');
  // The first "arquivo" lies before 10. The search finds the second, skips "nada", and then looks
  // for "o" only behind that hit, where the text ends.
  editor.dictation.markPolished(10, 27, ['arquivo', 'nada', 'o']);
  const marked = [...editor.view.contentDOM.querySelectorAll('.note-polished')].map((el) => el.textContent);
  expect(marked).toEqual(['arquivo']);
});

test('the voice goes on where the person is, and at the end while they are nowhere yet', () => {
  const editor = open('# Plano\num', 0);
  editor.dictation.begin();
  expect(editor.selection.from).toBe(10);
  // The user event is what tells this cursor at 0 from the one that open() set.
  editor.view.dispatch({ selection: { anchor: 0 }, userEvent: 'select.pointer' });
  editor.dictation.begin();
  expect(editor.selection.from).toBe(0);
});
