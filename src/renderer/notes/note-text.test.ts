/*
 * Plays the person, the store and the clock around one NoteText and checks what ends up in the
 * editor, what is sent and whether the notice shows. Typing changes the string and reports it, and
 * sending leaves a promise open until the test answers it. Echoes are separate calls, so a test
 * can let them come before, after or between the answers. Fake timers make the pause before
 * sending exact.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { NoteText, SEND_MS } from './note-text.ts';

// An editor that is a string, and a store that answers when the test lets it.

let editor: string;
let notice: boolean;
let sent: string[];
/**
 * One entry for each unanswered send, oldest first.
 */
let answers: ((taken: boolean) => void)[];
let note: NoteText;

const type = (text: string) => {
  editor = text;
  note.typed();
};

/**
 * Advancing by 0 ms lets the promise callbacks run, so the note has settled before the test goes
 * on.
 */
const answer = async (taken = true) => {
  answers.shift()!(taken);
  await vi.advanceTimersByTimeAsync(0);
};

beforeEach(() => {
  vi.useFakeTimers();
  [editor, notice, sent, answers] = ['a', false, [], []];
  note = new NoteText(editor, {
    read: () => editor,
    write: (text) => (editor = text),
    whenWhole: (run) => run(),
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
  await answer();
  vi.advanceTimersByTime(SEND_MS);
  note.arrived('abcd');
  note.arrived('abc'); // the engine's patch of the first change, before the answer to the second
  // The older echo was not written, because a send was still under way; it only raised the notice.
  // This one matches the editor and lowers it again.
  note.arrived('abcd');
  await answer();
  expect([editor, sent, notice]).toEqual(['abcd', ['abc', 'abcd'], false]);
});

// Later keys do not restart the timer. With a key every 100 ms it fires at 300 ms, after three
// letters; if each key put it off, nothing would be sent here.
test('who types without a pause has at most a few letters that are not sent', () => {
  for (let turn = 0; turn < 50; turn++) {
    type(`${editor}.`);
    expect(editor.length - (sent.at(-1) ?? 'a').length).toBeLessThanOrEqual(4);
    vi.advanceTimersByTime(100);
  }
});

test('a change from elsewhere shows at once, and joins what is being typed', async () => {
  note.arrived('lista\n- pão');
  expect([editor, notice]).toEqual(['lista\n- pão', false]);

  // This is not sent yet, so the next arrival is merged with it instead of replacing it, and the
  // notice stays until the store shows the merged text.
  type('lista:\n- pão');
  note.arrived('lista\n- pão\n- café');
  expect([editor, notice]).toEqual(['lista:\n- pão\n- café', true]);
  type(`${editor}!`);
  note.arrived('lista\n- pão\n- café\n- leite'); // both add at the end
  expect(editor).toBe('lista:\n- pão\n- café!\n- leite');
  void note.flush();
  note.arrived(editor);
  await answer();
  expect([notice, sent]).toEqual([false, [editor]]);
});

test.each([
  [
    '- [ ] pão\n- ca\n\nfim',
    '- [ ] pão\n- café\n\nfim',
    '- [x] pão\n- ca\n\nfim\ntchau',
    '- [x] pão\n- café\n\nfim\ntchau',
  ],
  ['- pão\n', '- pão\n- café com lei', '- pão\n- ovos\n', '- pão\n- ovos\n- café com lei'],
])('a change around the line that the person writes in leaves them there: %j', (before, mine, theirs, both) => {
  // Nothing is unsent at this point, so this text simply replaces the editor's and becomes the
  // base of the merge.
  note.arrived(before);
  type(mine);
  note.arrived(theirs);
  expect(editor).toBe(both);
});

test('of words that both have changed, those of the person stay', async () => {
  type('b');
  note.arrived('x');
  expect([editor, notice]).toEqual(['b', true]);
  void note.flush();
  note.arrived('b');
  await answer();
  expect([editor, notice, sent]).toEqual(['b', false, ['b']]);
  // The person's text has been sent and answered, so a change from elsewhere replaces it again.
  note.arrived('a');
  expect(editor).toBe('a');
});

test('a refused text stays in the editor and is tried again', async () => {
  type('ab');
  const flushed = note.flush();
  note.arrived('ab');
  note.arrived('a'); // taken back by the store
  // The refusal puts the base back to "a", which the store shows too, and counts "ab" as unsent.
  // That is why the next flush sends it a second time.
  await answer(false);
  await flushed;
  expect([editor, notice]).toEqual(['ab', false]);
  void note.flush();
  note.arrived('ab');
  await answer();
  expect([editor, sent]).toEqual(['ab', ['ab', 'ab']]);
});

test('a refused text joins what others have written meanwhile', async () => {
  type('ab');
  void note.flush();
  note.arrived('ab');
  note.arrived('a\n- feito'); // taken back, and changed
  // The merge starts from "a", the last text known to be taken. Measured from the refused "ab",
  // the person's "b" would look like something the others had removed.
  await answer(false);
  expect(editor).toBe('ab\n- feito');
});
