import { beforeEach, expect, test, vi } from 'vitest';
import { NoteText, SEND_MS } from './note-text.ts';

// An editor that is a string, and a store that answers when the test lets it.

let editor: string;
let focused: boolean;
let notice: boolean;
let sent: string[];
let answers: ((taken: boolean) => void)[];
let note: NoteText;

const type = (text: string) => {
  editor = text;
  note.typed();
};

const answer = async (taken = true) => {
  answers.shift()!(taken);
  await vi.advanceTimersByTimeAsync(0);
};

beforeEach(() => {
  vi.useFakeTimers();
  [editor, focused, notice, sent, answers] = ['a', true, false, [], []];
  note = new NoteText(editor, {
    read: () => editor,
    write: (text) => (editor = text),
    hasKeyboard: () => focused,
    send: (text) => {
      sent.push(text);
      return new Promise((taken) => answers.push(taken));
    },
    notice: (on) => (notice = on),
  });
});

test('typing is sent after a pause, and late echoes of it change nothing', async () => {
  type('ab');
  type('abc');
  vi.advanceTimersByTime(SEND_MS);
  note.arrived('abc');
  type('abcd');
  focused = false;
  await answer();
  vi.advanceTimersByTime(SEND_MS);
  note.arrived('abcd');
  note.arrived('abc'); // the engine's patch of the first change, before the answer to the second
  note.arrived('abcd');
  await answer();
  expect([editor, sent, notice]).toEqual(['abcd', ['abc', 'abcd'], false]);
});

test('who types without a pause is not kept waiting for one', () => {
  for (let turn = 0; turn < 20; turn++) {
    type(`${editor}.`);
    vi.advanceTimersByTime(SEND_MS / 2);
  }
  expect(sent.length).toBeGreaterThan(0);
});

test('a change from elsewhere waits until the person has left, and what they type wins over it', async () => {
  note.arrived('x');
  expect([editor, notice]).toEqual(['a', true]);
  focused = false;
  note.left();
  expect([editor, notice, sent]).toEqual(['x', false, []]);

  focused = true;
  type('xy');
  note.arrived('z');
  expect([editor, notice]).toEqual(['xy', true]);
  focused = false;
  note.left();
  note.arrived('xy');
  await answer();
  expect([editor, notice, sent]).toEqual(['xy', false, ['xy']]);
  note.arrived('a');
  expect(editor).toBe('a');
});

test('a refused text stays in the editor and is tried again', async () => {
  type('ab');
  const flushed = note.flush();
  note.arrived('ab');
  focused = false;
  note.arrived('a'); // taken back by the store
  await answer(false);
  await flushed;
  expect([editor, notice]).toEqual(['ab', false]);
  note.left();
  note.arrived('ab');
  await answer();
  expect([editor, sent]).toEqual(['ab', ['ab', 'ab']]);
});
