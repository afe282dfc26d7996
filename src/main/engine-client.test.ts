import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeEngine, SILENT } from '../../test/fake-engine.ts';
import { PATIENCE } from '../../test/patience.ts';
import { EngineClient } from './engine-client.ts';

let engine: FakeEngine;
beforeEach(async () => {
  engine = await new FakeEngine().listen();
});
afterEach(() => engine.close());

const connect = (timeoutMs = PATIENCE) =>
  EngineClient.connect({ socketPath: engine.socketPath, version: '1.2', variant: 'standard', timeoutMs });

test('the handshake proves the engine before it sends the token', async () => {
  const client = await connect();
  expect(engine.requests.map(({ id, m }) => `${id} ${m}`)).toEqual(['1 hello.prove', '2 hello']);
  expect(JSON.stringify(engine.requests[0])).not.toContain(engine.token);
  expect(engine.asked('hello')).toEqual([{ token: engine.token, protocol: 1, client: 'desktop', version: '1.2' }]);
  expect(client.hello).toMatchObject({ engine: '9.9', features: ['undo'] });
});

const refusals: [what: string, prepare: () => void, error: object][] = [
  ['no token file', () => rmSync(join(engine.folder, 'engine.token')), { code: 'no_token' }],
  ['no socket', () => rmSync(engine.socketPath), { code: 'no_engine', message: expect.stringMatching(/^ENOENT: /) }],
  ['a wrong proof', () => (engine.answers['hello.prove'] = () => ({ proof: 'f'.repeat(64) })), { code: 'untrusted' }],
  ['no proof', () => (engine.answers['hello.prove'] = () => ({})), { code: 'untrusted' }],
  [
    'silence',
    () => (engine.answers['hello.prove'] = () => SILENT),
    { code: 'timeout', message: 'o motor não respondeu a hello.prove em 50 ms' },
  ],
  [
    'another protocol',
    () => (engine.answers.hello = () => ({ protocol: 2 })),
    { code: 'incompatible', message: 'o motor fala o protocolo 2; esta tela, o 1' },
  ],
  ['a malformed answer', () => (engine.answers.hello = () => ({})), { name: 'ProtocolError' }],
];

test.each(refusals)('%s: no connection is left', async (_what, prepare, error) => {
  prepare();
  const code = 'code' in error && error.code;
  await expect(connect(code === 'timeout' ? 50 : PATIENCE)).rejects.toMatchObject(error);
  await vi.waitFor(() => expect(engine.connections).toBe(0));
  if (code === 'untrusted') expect(engine.asked('hello')).toEqual([]);
});

test('events read together with the answer to hello reach the first listener, later ones without a listener nobody', async () => {
  engine.answers.hello = (_params, { id }) => {
    const events = Array.from({ length: 1001 }, (_, index) => engine.event('e', index));
    engine.send(engine.ok(id, { protocol: 1 }), ...events);
    return SILENT;
  };
  const client = await connect();
  await new Promise((done) => setTimeout(done, 50));
  const heard: unknown[] = [];
  client.onEvent = (_name, payload) => heard.push(payload);
  expect(heard).toEqual([]); // the code that installs the listener goes first
  await Promise.resolve();
  expect(heard).toEqual(Array.from({ length: 1000 }, (_, index) => index));
  client.onEvent = null;
  engine.send(engine.event('e', 'unheard'));
  await client.request('ping');
  client.onEvent = (_name, payload) => heard.push(payload);
  await Promise.resolve();
  expect(heard).toHaveLength(1000);
});

test('answers come in any order, and errors keep what the engine attached', async () => {
  engine.answers.slow = (_params, { id }) => {
    setTimeout(() => engine.send(engine.ok(id, 'slow')), 20);
    return SILENT;
  };
  engine.answers.bad = () => Object.assign(new Error('mudou'), { code: 'stale' });
  const client = await connect();
  const slow = client.result('slow', {}, 0);
  expect(await client.result('bad')).toEqual({ err: { code: 'stale', msg: 'mudou' } });
  expect(await slow).toEqual({ ok: 'slow' });
  const loop: { self?: unknown } = {};
  loop.self = loop;
  expect(await client.result('never', loop)).toMatchObject({
    err: { code: 'failed', msg: expect.stringMatching(/^TypeError: /) },
  });
  expect(engine.asked('never')).toEqual([]);
});

test('what came together with an answer does not overtake it, nor does the end of the connection', async () => {
  const client = await connect();
  const heard: unknown[] = [];
  client.onEvent = (_name, payload) => heard.push(payload);
  client.onClose = () => heard.push('closed');
  engine.answers.first = () => SILENT;
  engine.answers.last = (_params, { id }) => {
    engine.send(engine.ok(id - 1, 1), engine.event('e', 2), engine.ok(id, 3), engine.event('e', 4));
    engine.drop();
    return SILENT;
  };
  for (const method of ['first', 'last'])
    void client.result(method).then((reply) => heard.push('ok' in reply && reply.ok));
  await vi.waitFor(() => expect(heard).toEqual([1, 2, 3, 4, 'closed']));
});

test('a late success reaches the owner once', async () => {
  engine.answers.late = () => SILENT;
  const client = await connect();
  const late = vi.fn();
  client.onLateReply = late;
  expect(await client.result('late', {}, 10)).toMatchObject({ err: { code: 'timeout' } });
  engine.send(engine.ok(3, { channel: 5 }), engine.ok(3, { channel: 5 }));
  await client.request('ping');
  expect(late.mock.calls).toEqual([['late', { channel: 5 }]]);
});

test('the end of the connection fails every waiting request and is told once', async () => {
  engine.answers.a = engine.answers.b = () => SILENT;
  const client = await connect();
  const closed = vi.fn();
  client.onClose = closed;
  const waiting = [client.result('a'), client.result('b', {}, 0)];
  await vi.waitFor(() => expect(engine.requests).toHaveLength(4));
  engine.send(engine.terminal(1, 'x'), Uint8Array.of(0, 0, 0, 0));
  expect(await Promise.all(waiting)).toEqual([
    { err: { code: 'lost', msg: 'a conexão com o motor caiu durante a' } },
    { err: { code: 'lost', msg: 'a conexão com o motor caiu durante b' } },
  ]);
  await vi.waitFor(() => expect(engine.connections).toBe(0));
  expect(closed).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ name: 'ProtocolError' }));
  expect(await client.result('a')).toEqual({ err: { code: 'lost', msg: 'sem conexão com o motor' } });
});

test('input larger than a frame arrives whole', async () => {
  const client = await connect();
  const input = new Uint8Array(17 * 1024 * 1024);
  input[input.length - 1] = 9;
  client.sendTerminal(4, input);
  await client.request('ping');
  const pieces = engine.frames.map((frame) => ('data' in frame ? frame.data : new Uint8Array()));
  expect(pieces.map((piece) => piece.length)).toEqual([16777211, input.length - 16777211]);
  expect(pieces[1]!.at(-1)).toBe(9);
});

test('a request that no frame can carry is answered in words for the person, and the connection goes on', async () => {
  const client = await connect();
  const answer = await client.result('ping', { text: 'x'.repeat(17 * 1024 * 1024) });
  expect(answer).toMatchObject({ err: { code: 'failed', said: { text: 'Isto é grande demais: passa de 16 MB.' } } });
  await client.request('ping');
});
