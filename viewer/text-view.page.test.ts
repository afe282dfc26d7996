/*
 * Drives a TextView through texts from the disk, typing, undo and saves, and checks what it shows,
 * whether that counts as unsaved and which messages it posts. The tests play the window's part
 * themselves: `show` brings a text and `written` answers a save. No answer comes on its own, so a
 * save stays open until a test gives one. Each test starts with a new view and an empty list of
 * messages.
 */
import { undo } from '@codemirror/commands';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PaneFile, ViewerMessage } from '../src/shared/viewer.ts';
import { TextView } from './text-view.ts';

// What becomes of an edit when the disk, the window or the person does something at the same time.

let said: ViewerMessage[];
let text: TextView;

beforeEach(() => {
  said = [];
  text = new TextView({ post: (message) => said.push(message), picked: () => {}, dirtyChanged: () => {} });
  document.body.append(text.el);
});
afterEach(() => text.view.destroy());

/**
 * Later spreads win, so a test names just what matters to it. `text` has no default: without it,
 * `show` tells whether the held text is still good.
 */
const file = (fields: Partial<PaneFile>): PaneFile => ({
  ...{ path: '/p/a.txt', name: 'a.txt', dir: '', relative: 'a.txt', kind: 'text', size: '', limit: '', mode: 'file' },
  ...{ fontSize: 12, keepPosition: false, agents: [], branch: 'main', editable: true, version: '1:1' },
  ...fields,
});
/**
 * The view's listener runs within the dispatch, so the edit knows the new text before the next
 * line.
 */
const type = (insert: string, from = 0) => text.view.dispatch({ changes: { from, insert } });
const shown = () => text.view.state.doc.toString();
const last = (type: ViewerMessage['type']) => said.findLast((message) => message.type === type);

test('a newer text from the disk takes the place of a clean one, and never that of an edit', () => {
  text.show(file({ text: 'um\ndois\ntrês' }));
  text.view.dispatch({ selection: { anchor: 8 } });
  // The first 3 and the last 9 characters are equal, so just 'meio\n' is inserted at 3 and the
  // cursor moves by 5, from 8 to 13.
  text.show(file({ text: 'um\nmeio\ndois\ntrês', version: '2:2' }));
  expect(shown()).toBe('um\nmeio\ndois\ntrês');
  expect(text.view.state.selection.main.anchor).toBe(13); // still at the end of "dois"
  expect(text.isDirty).toBe(false);

  type('x');
  // The unsaved 'x' keeps this text out, and the base stays at 2:2, the version under the edit.
  text.show(file({ text: 'outro', version: '3:3' }));
  expect(shown()).toBe('xum\nmeio\ndois\ntrês');
  text.edit!.save();
  expect(last('save')).toMatchObject({ base: '2:2' });

  // Takes back the 'x' alone, because the disk's replacement was kept out of the history.
  undo(text.view);
  expect(last('dirty')).toMatchObject({ dirty: false });
  expect(text.show(file({ version: '3:3' }))).toBe(false); // what it holds is older: the text must come
});

test('an edit that was given up for the text on disk comes back with an undo, and is not saved over that unseen', () => {
  text.show(file({ text: 'um' }));
  type('x');
  text.giveUp();
  expect([text.isDirty, text.show(file({ version: '2:2' }))]).toEqual([false, false]);
  // This also unlocks the editor, which `giveUp` had locked; the undo below needs that.
  text.show(file({ text: 'dois', version: '2:2' }));
  expect([shown(), text.isDirty]).toEqual(['dois', false]);
  // The text equals the one given up, so its old base 1:1 returns with it.
  undo(text.view);
  expect([shown(), text.isDirty]).toEqual(['xum', true]);
  text.edit!.save();
  expect(last('save')).toMatchObject({ text: 'xum', base: '1:1' });
});

test('what is typed during a save stays unsaved, and the next save knows the version of the first', () => {
  text.show(file({ text: '' }));
  type('a');
  text.edit!.save();
  type('b', 1);
  text.edit!.save(); // waits for the answer
  expect(said.filter(({ type }) => type === 'save')).toEqual([
    { type: 'save', path: '/p/a.txt', text: 'a', base: '1:1' },
  ]);
  // The disk now has 'a' while the editor holds 'ab', so the waiting save goes out at once, on
  // base 2:2.
  text.written('2:2');
  expect(last('save')).toMatchObject({ text: 'ab', base: '2:2' });
  expect(text.isDirty).toBe(true);
  text.written('3:3');
  expect(last('dirty')).toMatchObject({ dirty: false });
});

test.each([
  ['the version that it began from', '1:1', true],
  ['an older version', '0:0', true],
])('an edit that the page had lost comes back over %s', (_, draftBase, dirty) => {
  // With equal versions the draft is compared with the disk's text. With 0:0 the saved text counts
  // as unknown, which is dirty whatever the draft says.
  text.show(file({ text: 'disco', draft: 'disco!', draftBase }));
  expect([shown(), text.isDirty]).toEqual(['disco!', dirty]);
  text.edit!.save();
  expect(last('save')).toMatchObject({ text: 'disco!', base: draftBase });
});

test('line ends that the window could not give back stay in the text', () => {
  // Lines are split at '\n' alone, so each '\r' stays as a character of its line.
  const mixed = 'um\r\ndois\ntrês\r';
  text.show(file({ text: mixed }));
  type('x', text.view.state.doc.length);
  text.edit!.save();
  expect(last('save')).toMatchObject({ text: `${mixed}x` });
});

test('a file that cannot be written takes no typing', () => {
  text.show(file({ text: 'a', editable: false }));
  expect(text.view.state.readOnly).toBe(true);
  text.show(file({ path: '/p/b.txt', text: 'b' }));
  expect(text.view.state.readOnly).toBe(false);
});

test('what was typed on the way back to the page stands before the keys that have overtaken it', () => {
  text.show(file({ text: 'um dois' }));
  text.view.dispatch({ selection: { anchor: 3 } });
  // Notes the cursor, 3, as the place where `type` will insert.
  dispatchEvent(new Event('focus'));
  text.view.dispatch(text.view.state.replaceSelection('c'));
  // Goes in at 3, before the 'c', and pushes the cursor from 4 to 6, where 'd ' follows.
  text.type('ab');
  text.view.dispatch(text.view.state.replaceSelection('d '));
  expect(shown()).toBe('um abcd dois');
});
