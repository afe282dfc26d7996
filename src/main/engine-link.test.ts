import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { writeEngineScript } from '../../test/engine-script.ts';
import { FakeEngine, SILENT } from '../../test/fake-engine.ts';
import type { EngineStatus } from '../shared/bridge.ts';
import { EXIT_FULL } from '../shared/engine-fault.ts';
import { STILL_THERE } from '../shared/protocol.ts';
import { EngineLink, type EngineLinkOptions } from './engine-link.ts';
import { EngineProcess } from './engine-process.ts';

let engine: FakeEngine;
let link: EngineLink;
let heard: string[];
const log = vi.fn();

function newLink(options: Partial<EngineLinkOptions> = {}): EngineLink {
  const { socketPath, folder } = engine;
  const logFile = join(folder, 'logs', 'engine.log');
  link = new EngineLink({ socketPath, version: '1.2', variant: 'standard', bin: null, logFile, log, ...options });
  link.onStatus = ({ state }) => heard.push(state);
  link.onEvent = (name) => heard.push(name);
  return link;
}

const reached = (state: EngineStatus['state']): Promise<void> =>
  vi.waitFor(() => expect(link.status.state).toBe(state), { interval: 5 });

const starts = (): number[] => readFileSync(join(engine.folder, 'starts'), 'utf8').trim().split('\n').map(Number);
const alive = (pid: number): boolean =>
  existsSync(`/proc/${pid}`) && !/\) Z/.test(readFileSync(`/proc/${pid}/stat`, 'utf8'));

beforeEach(() => {
  heard = [];
  log.mockClear();
  engine = new FakeEngine();
});
afterEach(async () => {
  link.stop();
  await engine.close();
});

async function connected(): Promise<EngineLink> {
  await engine.listen();
  newLink().start();
  await reached('ready');
  return link;
}

test('the ready status comes before events that came with the handshake', async () => {
  engine.answers.hello = (_params, { id }) => {
    engine.send(engine.ok(id, { protocol: 1 }), engine.event('work.changed', {}));
    return SILENT;
  };
  await connected();
  await vi.waitFor(() => expect(heard).toEqual(['ready', 'work.changed']));
});

test('each side may ask its own methods only, and answers are values', async () => {
  engine.answers['workspace.open'] = () => Object.assign(new Error('não existe'), { code: 'missing' });
  newLink();
  const lost = { err: { code: 'lost', msg: 'sem conexão com o motor' } };
  expect([await link.request('workspace.list'), await link.mainRequest('owner.verify')]).toEqual([lost, lost]);
  await connected();
  expect(await link.request('workspace.open', { id: 'x' })).toEqual({ err: { code: 'missing', msg: 'não existe' } });
  expect(await link.request('secret.reveal')).toMatchObject({
    err: { code: 'unsupported', msg: 'a tela não pede secret.reveal por aqui' },
  });
  expect(await link.mainRequest('workspace.list')).toMatchObject({
    err: { code: 'unsupported', msg: 'o processo principal não pede workspace.list por aqui' },
  });
  expect(engine.requests.map(({ m }) => m)).toEqual(['hello.prove', 'hello', 'workspace.open']);
});

test('folder watches end with the page that asked for them', async () => {
  let next = 0;
  engine.answers['files.watch'] = () => ({ watch: `w${++next}` });
  await connected();
  await link.request('files.watch');
  await link.request('files.watch');
  await link.request('files.unwatch', { watch: 'w1' });
  const late = link.request('files.watch');
  link.pageReloading();
  await late;
  await vi.waitFor(() =>
    expect(engine.asked('files.unwatch')).toEqual([{ watch: 'w1' }, { watch: 'w2' }, { watch: 'w3' }]),
  );
  link.pageReloading();
  await link.request('workspace.list');
  expect(engine.asked('files.unwatch')).toHaveLength(3);
});

test('an attach that is answered too late is let go', async () => {
  engine.answers['terminal.attach'] = () => SILENT;
  await connected();
  await link.client!.result('terminal.attach', {}, 5);
  engine.send(engine.ok(3, { channel: 12 }));
  await vi.waitFor(() => expect(engine.asked('terminal.detach')).toEqual([{ channel: 12 }]));
});

test('a terminal whose end comes with the attach answer still tells its page', async () => {
  engine.answers['terminal.attach'] = (_params, { id }) => {
    const exit = engine.event('terminal.exit', { channel: 3, code: 127, reason: 'ended' });
    engine.send(engine.ok(id, { channel: 3 }), engine.terminal(3, 'no such program'), exit);
    return SILENT;
  };
  await connected();
  const posted: unknown[] = [];
  const port = {
    postMessage: (message: unknown) => posted.push(message),
    onmessage: null,
    onclose: null,
    ondrain: null,
    backlog: 0,
    close() {},
  };
  const request = { key: 'k', workspace: 'w', node: 'n', cols: 80, rows: 24 };
  await link.terminals.attach({ isDestroyed: () => false, openPort: () => port }, request);
  const all = [Buffer.from('no such program'), { t: 'exit', code: 127, reason: 'ended' }];
  await vi.waitFor(() => expect(posted).toEqual(all));
});

test('a lost connection is told and made again', async () => {
  await connected();
  engine.drop();
  await reached('lost');
  expect(link.client).toBeNull();
  await reached('ready');
  expect(heard).toEqual(['ready', 'lost', 'ready']);
});

test('a link is given up when its engine leaves a question without an answer and says nothing else either', async () => {
  engine.answers['workspace.open'] = () => SILENT;
  engine.answers[STILL_THERE] = () => ({});
  await connected();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const asked = async () => {
    const reply = link.request('workspace.open');
    await vi.advanceTimersByTimeAsync(30_000);
    expect(await reply).toMatchObject({ err: { code: 'timeout' } });
  };
  await asked();
  await vi.waitFor(() => expect(engine.requests.at(-1)!.m).toBe(STILL_THERE));
  expect(link.status.state).toBe('ready');
  engine.answers[STILL_THERE] = () => SILENT;
  await asked();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(link.status.state).toBe('lost');
});

test('it is counted how many connections an engine leaves without an answer', async () => {
  const prepare = vi.fn(async () => {});
  engine.answers['hello.prove'] = () => SILENT;
  await engine.listen();
  newLink({ prepare, timeoutMs: 20, bin: 'false' }).start();
  await vi.waitFor(() => expect(prepare.mock.calls.slice(0, 4).flat()).toEqual([0, 1, 2, 3]));
});

test('without an engine the reason is logged once', async () => {
  newLink().start();
  await reached('missing');
  link.stop();
  link.start();
  await vi.waitFor(() => expect(heard).toEqual(['missing', 'missing']));
  expect(log).toHaveBeenCalledOnce();
});

test('no engine is started against one that speaks another protocol', async () => {
  engine.answers.hello = () => ({ protocol: 2 });
  await engine.listen();
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await reached('incompatible');
  expect(link.status).toMatchObject({ reason: 'o motor fala o protocolo 2; esta tela, o 1' });
  expect(existsSync(join(engine.folder, 'starts'))).toBe(false);
});

test('a stop during an attempt leaves no connection and no process', async () => {
  let proven = () => {};
  engine.answers['hello.prove'] = (_params, { id }) => {
    proven = () => engine.send(engine.ok(id, {}));
    return SILENT;
  };
  await engine.listen();
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await vi.waitFor(() => expect(engine.requests).toHaveLength(1));
  link.stop();
  proven();
  await vi.waitFor(() => expect(engine.connections).toBe(0));
  await new Promise((done) => setTimeout(done, 30));
  expect([heard, existsSync(join(engine.folder, 'starts'))]).toEqual([[], false]);
});

test('the engine is started with its own surroundings, connected at once, and ended with the link', async () => {
  vi.stubEnv('KEST_ENVIRONMENT', 'dev');
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await reached('ready');
  expect(link.status).toMatchObject({ engine: '1.2', features: ['standard'] });
  expect(heard).toEqual(['starting', 'ready']);
  const [pid] = starts();
  link.stop();
  await vi.waitFor(() => expect(alive(pid!)).toBe(false));
  vi.unstubAllEnvs();
});

test('an engine that was left running is found by the next link', async () => {
  const bin = writeEngineScript(engine.folder);
  newLink({ bin }).start();
  await reached('ready');
  link.leaveEngine();
  link.stop();
  newLink({ bin }).start();
  await reached('ready');
  const [pid, ...others] = starts();
  expect([alive(pid!), others]).toEqual([true, []]);
  process.kill(pid!);
});

test('an engine killed during the work is back soon', async () => {
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await reached('ready');
  process.kill(starts()[0]!, 'SIGKILL');
  await reached('lost');
  await reached('ready');
  expect(starts()).toHaveLength(2);
});

test('an engine that ends at once is started three times, with code 75 more often', async () => {
  writeFileSync(join(engine.folder, 'mode'), '1');
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await reached('missing');
  expect(starts()).toHaveLength(3);
  link.stop();
  rmSync(join(engine.folder, 'starts'));
  writeFileSync(join(engine.folder, 'mode'), '75');
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await vi.waitFor(() => expect(starts().length).toBeGreaterThan(3));
  expect(link.status.state).toBe('starting');
});

test('an engine without room tells it although its log has none either, and starts soon after there is some', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const mode = join(engine.folder, 'mode');
  writeFileSync(mode, String(EXIT_FULL));
  newLink({ bin: writeEngineScript(engine.folder) }).start();
  await reached('missing');
  expect(link.status).toMatchObject({ fault: { kind: 'full', place: join(engine.folder, 'logs') } });
  vi.advanceTimersByTime(6000);
  await vi.waitFor(() => expect(starts()).toHaveLength(4));
  rmSync(mode);
  vi.advanceTimersByTime(6000);
  await reached('ready');
  expect(heard.lastIndexOf('starting')).toBe(0); // the person reads on what it needs
});

test('an engine that had to rest may start again after a minute, wherever the clock has gone', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const { folder, socketPath } = engine;
  const program = {
    bin: 'false',
    socketPath,
    version: '1',
    variant: 'standard',
    logFile: join(folder, 'log'),
  } as const;
  const started = new EngineProcess(program, log);
  while (started.mayStart()) {
    started.start();
    await vi.waitFor(() => expect(started.running).toBe(false));
  }
  vi.advanceTimersByTime(61_000);
  vi.setSystemTime(0);
  expect(started.mayStart()).toBe(true);
});

test('a program that does not exist is reported', async () => {
  newLink({ bin: '/nowhere/kest-engine --flag' }).start();
  await reached('missing');
  expect(log.mock.calls.flat()).toContain('o motor não iniciou: spawn /nowhere/kest-engine ENOENT');
});
