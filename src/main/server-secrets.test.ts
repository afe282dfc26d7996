import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ClipboardFormats } from './desktop.ts';
import { clearDelay, SecretClipboard } from './secret-clipboard.ts';
import { ServerSecrets } from './server-secrets.ts';

let held: ClipboardFormats;
let refusesMarks: boolean;
let answers: Record<string, unknown>;
let asked: [method: string, params: unknown][];
const log = vi.fn();
const hide = vi.fn();
const clipboard = {
  readText: async () => String(held['text/plain'] ?? ''),
  readSelectionText: async () => '',
  read: async () => null,
  write: async (formats: ClipboardFormats) => {
    if (refusesMarks && Object.keys(formats).length > 1) throw new Error('no marks');
    held = formats;
  },
  clear: async () => void (held = {}),
};
const ask = async (method: string, params?: unknown) => {
  asked.push([method, params]);
  const answer = answers[method];
  return answer instanceof Error ? { err: { code: answer.name, msg: answer.message } } : { ok: answer ?? {} };
};
let secretClipboard: SecretClipboard;
let secrets: ServerSecrets;

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  [held, refusesMarks, asked] = [{}, false, []];
  answers = { 'owner.verify': { ok: true, method: 'x' }, 'secret.reveal': { value: 's3cret' } };
  secretClipboard = new SecretClipboard(clipboard, 'linux', 60_000, log);
  const t = (source: string, ...args: readonly unknown[]): string => source.replace('%@', String(args[0]));
  secrets = new ServerSecrets({ link: { request: ask, mainRequest: ask }, clipboard: secretClipboard, t, log, hide });
});
afterEach(() => vi.useRealTimers());

const fetch = (copy: boolean, change: object = {}) =>
  secrets.fetch({ id: 'srv', kind: 'password', name: ' Web ', confirmed: undefined, ...change }, copy);

test('a secret is asked for only after its owner was proven', async () => {
  expect(await fetch(false)).toEqual({ value: 's3cret' });
  expect(asked).toEqual([
    ['owner.verify', { reason: 'mostrar a senha de “Web”' }],
    ['secret.reveal', { scope: 'server', id: 'srv', kind: 'password' }],
  ]);
});

const refusals: [what: string, answers: object, request: object, answer: object, requests: number][] = [
  ['the prompt dismissed', { 'owner.verify': named('cancelled', 'x') }, {}, { cancelled: true }, 1],
  ['no prompt here', { 'owner.verify': { ok: false, available: false } }, {}, { needsConfirm: true }, 1],
  ['a refusal', { 'secret.reveal': named('refused', 'cofre fechado') }, {}, { error: 'cofre fechado' }, 2],
  ['no such secret', { 'secret.reveal': { value: null } }, {}, { missing: true }, 2],
  ['an unknown kind', {}, { kind: 'toString' }, { error: expect.stringContaining('não entendeu o pedido') }, 0],
  ['no server', {}, { id: '' }, { error: expect.stringContaining('não entendeu o pedido') }, 0],
];

function named(name: string, message: string): Error {
  return Object.assign(new Error(message), { name });
}

test.each(refusals)('%s shows no secret', async (_what, change, request, answer, requests) => {
  Object.assign(answers, change);
  expect(await fetch(false, request)).toEqual(answer);
  expect(asked).toHaveLength(requests);
  expect(JSON.stringify(log.mock.calls)).not.toContain('s3cret');
});

test('a malformed proof is no proof', async () => {
  answers['owner.verify'] = { ok: 'yes' };
  await expect(fetch(false)).rejects.toThrow('result.ok');
  expect(asked).toHaveLength(1);
});

test('a copied secret is marked and leaves the clipboard after a minute', async () => {
  expect(await fetch(true)).toEqual({ copied: true });
  expect(held).toEqual({ 'text/plain': 's3cret', 'x-kde-passwordManagerHint': 'secret' });
  await vi.advanceTimersByTimeAsync(59_999);
  expect(held).not.toEqual({});
  await vi.advanceTimersByTimeAsync(1);
  expect(held).toEqual({});
});

test('what was copied over a secret stays', async () => {
  refusesMarks = true;
  await fetch(true);
  expect(held).toEqual({ 'text/plain': 's3cret' });
  held = { 'text/plain': 'mine' };
  await vi.advanceTimersByTimeAsync(60_000);
  expect(held).toEqual({ 'text/plain': 'mine' });
});

test('a secret that the engine copied by itself is cleared at the end too', async () => {
  answers['secret.reveal'] = { copied: true };
  held = { 'text/plain': 's3cret' };
  expect(await fetch(false)).toEqual({ copied: true });
  await secretClipboard.clearIfOurs();
  expect(held).toEqual({});
});

test('a locked screen ends the proof and hides what is shown', () => {
  secrets.revoke();
  expect([asked[0]![0], hide.mock.calls.length]).toEqual(['owner.forget', 1]);
});

test('an account key reaches the vault trimmed, or not at all', async () => {
  const id = '01234567-89ab-cdef-0123-456789abcdef';
  expect(await secrets.setAccountKey(id, ' key ')).toEqual({ ok: {} });
  expect(asked).toEqual([['agents.accounts.setKey', { id, key: 'key' }]]);
  for (const [account, key] of [
    [id.replace('f', 'g'), 'key'],
    [id, '  '],
    [id, 'x'.repeat(4097)],
    [id.slice(1), 'key'],
  ]) {
    expect(await secrets.setAccountKey(account, key)).toMatchObject({ err: { code: 'bad_request' } });
  }
  expect(asked).toHaveLength(1);
});

test('the delay takes only positive numbers', () => {
  const delays = ['5', '0.5', '0', '-1', 'soon', '', undefined].map((value) =>
    clearDelay({ KEST_CLIPBOARD_CLEAR_SECONDS: value }),
  );
  expect(delays).toEqual([5000, 500, 60_000, 60_000, 60_000, 60_000, 60_000]);
});
