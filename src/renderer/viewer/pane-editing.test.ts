/*
 * Plays the page's messages to PaneEditing and checks what it asks of the page and of the engine,
 * both of them mocks. Each test starts with an editor that has read one text file and heard that
 * it is dirty. A save with a live page goes in turns: saveNow asks for the text, the page's save
 * message starts the write, and a dirty message with false settles the promise. Drafts held by an
 * editor are known to the whole module, so editors here affect each other.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ViewerContent } from '../../shared/files.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { LOCAL } from '../../shared/target.ts';
import { setFeatures } from '../base/features.ts';
import { PaneEditing, type PaneEditingHost } from './pane-editing.ts';

// The window's end of an edit, with a page and an engine that answer as they are told.

const content: ViewerContent = {
  ...{ kind: 'text', size: 2, text: 'a\n', version: '2:1', writable: true },
  ...{ encoding: 'latin1', eol: 'crlf' },
};
const path = '/p/a.txt';
const edit = { path, text: 'ab\n', base: '2:1' };
const calls = vi.fn();
const request = vi.fn<(method: string, params: unknown) => Promise<EngineReply>>();
let ready: boolean;
let editing: PaneEditing;

const host: PaneEditingHost = {
  ...{ request, target: LOCAL, path, call: calls, reload: () => {} },
  ...{ dirtyChanged: () => {}, focusChanged: () => {}, saved: () => {} },
  // A getter, so that the editor sees the value of the moment and not the one at creation.
  get ready() {
    return ready;
  },
};

beforeEach(() => {
  ready = true;
  calls.mockReset();
  request.mockReset().mockResolvedValue({ ok: { version: '3:9', size: 3 } });
  setFeatures([]);
  editing = new PaneEditing(host);
  // read comes first: it sets the path that messages must name, and a dirty message for any other
  // path is ignored.
  editing.read(content, path);
  editing.message({ type: 'dirty', path, dirty: true });
});

test('a save writes over the version that the edit began from, in the format of the file', async () => {
  const saved = editing.saveNow();
  expect(calls).toHaveBeenLastCalledWith('save', null);
  // Ignored, as the edit is dirty and the path is the same: base stays 2:1 and eol stays crlf in
  // the write below.
  editing.read({ ...content, version: '5:5', eol: 'lf' }, path); // the disk changed meanwhile
  editing.message({ type: 'save', ...edit });
  await vi.waitFor(() => expect(calls).toHaveBeenLastCalledWith('saved', { version: '3:9' }));
  const file = { target: LOCAL, path, text: 'ab\n', base: '2:1', encoding: 'latin1', eol: 'crlf' };
  expect(request).toHaveBeenCalledExactlyOnceWith('files.write', file);
  // The write alone does not settle saveNow; the page may hold newer text, so its word is awaited.
  editing.message({ type: 'dirty', path, dirty: false });
  expect(await saved).toBe(true);
});

test.each([
  [{ code: 'stale', msg: '', current: { version: '4:4' } }, 'changed', {}],
  [{ code: 'stale', msg: '', current: { missing: true } }, 'changed', { missing: true }],
  [{ code: 'failed', msg: 'disco cheio' }, 'notSaved', { message: 'disco cheio' }],
])('a refused save stays unsaved, and the page says why: %o', async (err, fn, arg) => {
  request.mockResolvedValue({ err });
  const saved = editing.saveNow();
  editing.message({ type: 'save', ...edit });
  expect(await saved).toBe(false);
  expect(calls).toHaveBeenLastCalledWith(fn, arg);
  expect(editing.dirty).toBe(true);
});

test('the edit of a page that is gone is saved from what the window kept', async () => {
  editing.message({ type: 'draft', ...edit });
  // With the page's text lost, saveNow writes the kept draft itself and clears dirty without any
  // message from the page.
  editing.lost = true;
  expect(await editing.saveNow()).toBe(true);
  expect(request.mock.lastCall?.[1]).toMatchObject({ text: 'ab\n', base: '2:1' });
  expect(editing.dirty).toBe(false);
});

test('what the page still says of the last file is not taken for the new one', () => {
  editing.reset();
  editing.read({ ...content, version: '7:7' }, '/p/b.txt');
  editing.message({ type: 'dirty', path, dirty: true });
  editing.message({ type: 'save', ...edit });
  expect([editing.dirty, request.mock.calls.length]).toEqual([false, 0]);
});

test('an edit that its editor leaves unsettled goes on in the next one, and in no other', async () => {
  setFeatures(['files.drafts']);
  editing.message({ type: 'draft', ...edit });
  // reset sends the draft at once instead of after the pause, so the request is already in the
  // mock on the next line.
  editing.reset();
  const [method, kept] = request.mock.lastCall as [string, { id: string }];
  expect([method, kept]).toEqual(['files.keepDraft', { ...edit, id: kept.id, target: LOCAL }]);

  const read = { ...content, text: 'outra\n', version: '6:6', drafts: [{ ...kept, ...edit }] };
  const [next, other] = [new PaneEditing(host), new PaneEditing(host)];
  // The first to read takes the draft and holds its id, so the second finds none left.
  for (const editor of [next, other]) editor.read(read, path);
  expect([next.dirty, other.dirty]).toEqual([true, false]);
  // The draft keeps base 2:1 although the disk is at 6:6, so that saving it can still be refused
  // as stale.
  expect(next.showDraft({} as never)).toEqual({ draft: 'ab\n', draftBase: '2:1' });
  await next.discard();
  expect(request).toHaveBeenLastCalledWith('files.dropDraft', { id: kept.id });

  // discard has released the id, and reset lets this editor look for drafts again. The draft now
  // equals the text on the disk, so it is dropped and not taken for an edit.
  other.reset();
  other.read({ ...read, text: edit.text }, path); // it was saved, and the page ended before it could say so
  expect(other.dirty).toBe(false);
});
