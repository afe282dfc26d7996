import { expect, test, vi } from 'vitest';
import { askAhead } from './ahead.ts';
import { api } from './api.ts';

// The engine counts its answers, so each tells when it was asked for.

const asked = { count: 0 };
const heard: (() => void)[] = [];
let there = true;
const answer = async () => (there ? { ok: ++asked.count } : { err: { code: 'offline', msg: '' } });
const hears = (run: () => void) => heard.push(run);
vi.stubGlobal('window', { kestNative: { request: answer, onEvent: hears, onStatus: hears } });

const ask = async (id = 'a') => api.request('workspace.open', { id });
const ahead = () => askAhead([['workspace.open', { id: 'a' }]]);

test('an answer that was asked ahead is used once, for its own question', async () => {
  ahead();
  expect(await ask('b')).toEqual({ ok: 2 });
  expect(await ask()).toEqual({ ok: 1 });
  expect(await ask()).toEqual({ ok: 3 });
});

test('what the engine has told since may have changed the answer, so it is asked again', async () => {
  ahead();
  heard.forEach((run) => run());
  expect(await ask()).toEqual({ ok: 5 });
});

test('an engine that was not there yet is asked again', async () => {
  there = false;
  ahead();
  there = true;
  expect(await ask()).toEqual({ ok: 6 });
});
