// The engine as the main process meets it: a program behind a socket.
import { createConnection } from 'node:net';
import { rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { encodeJSON, FrameDecoder } from '../src/shared/frames.ts';
import { RENDERER_METHODS } from '../src/main/engine-methods.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { PATIENCE } from './patience.ts';
import { randomBelow } from './random-numbers.ts';

/**
 * Shared by the tests of this file. Those that kill an engine or delete its socket start one of
 * their own.
 */
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  engine = await new TestEngine().start();
  client = await engine.connect();
});
afterAll(() => engine.dispose());

/** What a stranger gets for these bytes, until the engine closes the connection or has been silent for so long. */
function sent(silence: number, ...parts: Uint8Array[]): Promise<{ frames: unknown[]; closed: boolean }> {
  return new Promise((resolve) => {
    const socket = createConnection(engine.socketPath);
    const decoder = new FrameDecoder();
    const frames: unknown[] = [];
    // After a silence this runs twice, since destroying the socket also brings its `close`. The
    // first call settles the promise, so `closed` stays false.
    const end = (closed: boolean): void => {
      socket.destroy();
      resolve({ frames, closed });
    };
    socket.on('data', (chunk) => frames.push(...decoder.push(chunk)));
    // The engine may close while parts are still being written. Without a listener that error
    // would end the test process; `close` follows it and gives the result.
    socket.on('error', () => {});
    socket.on('close', () => end(true));
    socket.setTimeout(silence, () => end(false));
    for (const part of parts) socket.write(part);
  });
}

const request = (m: string, p: unknown = {}): Uint8Array => encodeJSON({ t: 'req', id: 1, m, p });

test('nothing is answered before the token has let the client in', async () => {
  const list = request('workspace.list');
  expect(await sent(PATIENCE, list)).toEqual({ frames: [], closed: true });
  // The length 6 fits the bytes after it, but the frame's type is 2 where JSON has 0. It too
  // closes the connection without an answer.
  expect(await sent(PATIENCE, Uint8Array.from([0, 0, 0, 6, 2, 0, 0, 0, 1, 0]))).toEqual({ frames: [], closed: true });
  const wrong = request('hello', { token: 'x'.repeat(64), protocol: 1, client: 'desktop', version: '1' });
  // The list is sent right behind the wrong token. The single frame expected shows that the
  // refusal is answered and the list is not.
  const { frames } = await sent(PATIENCE, wrong, list);
  expect(frames).toMatchObject([{ message: { id: 1, err: { code: 'refused' } } }]);
  // The engine signs no text of the caller's choosing: this nonce is turned down, and the request
  // behind it gets no answer.
  const { frames: signed } = await sent(PATIENCE, request('hello.prove', { nonce: 'kestrun-engine-v1:' }), list);
  expect(signed).toMatchObject([{ message: { err: { code: 'bad_request' } } }]);
  // The mask keeps the rights of the group and of others: 0o600 gives 0, while 0o644 would give
  // 0o044.
  for (const file of ['engine.token', 'e.sock']) expect(statSync(join(engine.folder, file)).mode & 0o077).toBe(0);
  expect(statSync(join(engine.folder, 'engine')).mode & 0o077).toBe(0);
});

test('unknown methods and random parameters get an error, and the engine goes on', async () => {
  await expect(client.ask('workspace.nothing')).rejects.toMatchObject({ code: 'unsupported' });
  // Every plain object inherits this name, so a careless look-up in a table of methods would find
  // a function.
  await expect(client.ask('constructor')).rejects.toMatchObject({ code: 'unsupported' });
  await expect(client.ask('terminal.attach', { workspace: 1 })).rejects.toMatchObject({ code: 'bad_request' });
  const values = [null, 0, -1, 1e99, '', '../..', [], [[]], {}, true, { kind: 'host' }, 'x'.repeat(70_000)];
  const names = [
    'id',
    'workspace',
    'node',
    'nodes',
    'rev',
    'intent',
    'channel',
    'cols',
    'rows',
    'lines',
    'ids',
    'name',
  ];
  const random = randomBelow(7);
  const pick = <T>(list: readonly T[]): T => list[random(list.length)]!;
  const methods = [...RENDERER_METHODS, 'terminal.attach', 'terminal.resize', 'terminal.detach'];
  // All 2000 go out at once on one connection. `result` hands errors back instead of throwing, so
  // one refusal does not hide the other replies. About half the parameters are objects of up to
  // five fields, the others bare values.
  const asked = Array.from({ length: 2000 }, () => {
    const fields = Array.from({ length: 1 + random(5) }, () => [pick(names), pick(values)] as const);
    return client.link.result(pick(methods), pick([Object.fromEntries(fields), pick(values)]), 20_000);
  });
  const codes = new Set((await Promise.all(asked)).map((reply) => ('err' in reply ? reply.err.code : 'ok')));
  // Any refusal will do. These two codes would mean that a request got no answer or that the
  // connection went.
  expect(codes).not.toContain('timeout');
  expect(codes).not.toContain('lost');
  expect(await client.ask('workspace.list')).toHaveProperty('workspaces');
});

test('random and cut frames end at most their own connection', async () => {
  const random = randomBelow(3);
  const frame = (): Uint8Array => {
    const whole = request('hello.prove', { nonce: 'ab'.repeat(16) });
    const bytes = random(2) ? whole : Uint8Array.from({ length: random(60) }, () => random(256));
    // For an empty array `random` is still given 1, and the write to index 0 of nothing is
    // ignored.
    if (random(2)) bytes[random(bytes.length || 1)] = random(256);
    // Puts a length from 0 to 8 at the front, which seldom fits what follows. The slice matters
    // for arrays under four bytes, where `set` would throw.
    if (random(3) === 0) bytes.set([0, 0, 0, random(9)].slice(0, bytes.length));
    return bytes.subarray(0, random(bytes.length + 1));
  };
  // In all 1000 connections with ten frames each, 50 at a time. Each may be closed or left silent;
  // what counts is that the older client is still answered afterwards.
  for (let round = 0; round < 20; round++) {
    await Promise.all(Array.from({ length: 50 }, () => sent(100, ...Array.from({ length: 10 }, frame))));
  }
  expect(await client.ask('workspace.list')).toHaveProperty('workspaces');
});

test('a slow method holds up no other', async () => {
  const card = await client.card();
  await client.attach(card);
  const order: string[] = [];
  // Asked first but expected last: each name is noted when its answer arrives.
  const slow = client.ask('terminal.clear', card).then(() => order.push('slow'));
  await client.ask('workspace.list').then(() => order.push('quick'));
  await slow;
  expect(order).toEqual(['quick', 'slow']);
});

test('what was answered survives the end of the process', async () => {
  const other = await new TestEngine().start();
  try {
    const before = await other.connect();
    const ids: string[] = [];
    const { id } = await before.ask<{ id: string }>('workspace.create', { name: 'A', icon: '', color: null });
    let ended = false;
    const frame = { x: 0, y: 0, w: 100, h: 100 };
    try {
      // Each answered note raises the revision by one, and only an answered one adds its id. The
      // loop has no other end than the request that fails when the engine dies.
      for (let rev = 0; ; rev++) {
        // The kill comes 5 ms after 20 notes were answered, while more are being written. SIGKILL
        // leaves the engine no chance to save anything on its way out.
        if (rev === 20) setTimeout(() => void other.stop('SIGKILL').then(() => (ended = true)), 5);
        const intent = { kind: 'createNote', frame, text: String(rev) };
        ids.push((await before.ask<{ node: string }>('workspace.intent', { id, rev, intent })).node);
      }
    } catch {
      // The connection can fail before the process has been seen to exit. If the loop broke for
      // another reason before revision 20, no kill was planned and this wait fails the test.
      await until('the end', () => ended);
    }
    await other.start(); // its socket file is still there
    const { workspace } = await (
      await other.connect()
    ).ask<{ workspace: { nodes: { id: string }[] } }>('workspace.open', { id });
    expect(ids.length).toBeGreaterThan(10);
    // The engine may have stored one more note whose answer was lost, so only as many as were
    // answered are compared, in their order.
    expect(workspace.nodes.map((node) => node.id).slice(0, ids.length)).toEqual(ids);
    expect(await other.stop()).toBe(0);
  } finally {
    await other.dispose();
  }
});

test('a second engine on the same socket or the same data leaves the first alone', async () => {
  const { token } = engine;
  const sameSocket = new TestEngine({ KEST_ENGINE_SOCKET: engine.socketPath });
  const sameData = new TestEngine({ KEST_USER_DATA: engine.folder });
  // The taken socket gives 75, the taken data 1.
  expect(await Promise.all([sameSocket.run(), sameData.run()])).toEqual([75, 1]);
  await Promise.all([sameSocket.dispose(), sameData.dispose()]);
  // The getter reads the file again, so this shows that neither newcomer wrote a new token over
  // it.
  expect(engine.token).toBe(token);
  expect(await client.ask('workspace.list')).toHaveProperty('workspaces');
});

test('an engine whose socket was deleted makes room for the next one', async () => {
  const lost = await new TestEngine().start();
  const { link } = await lost.connect();
  link.close();
  rmSync(lost.socketPath);
  // This starts a second process on the same data without ending the first. As the test above
  // shows, that works only once the first has let go of the data, which it must do by itself.
  await lost.start();
  expect(await (await lost.connect()).ask('workspace.list')).toHaveProperty('workspaces');
  await lost.dispose();
});
