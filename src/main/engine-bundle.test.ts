import { spawn, type ChildProcess } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeEngineScript } from '../../test/engine-script.ts';
import { EngineHandover, isEngineCommand, isRunning, WindowsEngineHandover } from './engine-bundle.ts';

let folder: string;
let engine: ChildProcess | undefined;
const pidPath = (): string => join(folder, 'engine.pid');
beforeEach(() => {
  folder = mkdtempSync('/tmp/kh-');
});
afterEach(() => {
  engine?.kill('SIGKILL');
  rmSync(folder, { recursive: true });
});

async function running(mode = ''): Promise<ChildProcess> {
  writeFileSync(join(folder, 'mode'), mode);
  const env = { ...process.env, KEST_ENGINE_SOCKET: join(folder, 'e.sock') };
  engine = spawn(writeEngineScript(folder), { env, stdio: 'ignore' });
  await vi.waitFor(() => expect(existsSync(join(folder, 'e.sock'))).toBe(true));
  return engine;
}

test('an engine of another build is ended, one of this build goes on', async () => {
  const { pid } = await running();
  expect(await new EngineHandover(pidPath(), 'old-build', vi.fn()).prepare()).toBe(false);
  const handover = new EngineHandover(pidPath(), 'new-build', vi.fn());
  expect(await handover.prepare()).toBe(true);
  expect(handover.replaced).toMatchObject([{ pid, build: 'old-build' }]);
  await vi.waitFor(() => expect(engine!.signalCode).toBe('SIGTERM'));
});

test('an engine of this build is ended too when it answers nobody, also later', async () => {
  await running();
  const handover = new EngineHandover(pidPath(), 'old-build', vi.fn(), 60);
  expect(await handover.prepare()).toBe(false);
  engine!.kill('SIGSTOP');
  await pause(100);
  for (const silent of [1, 2, 3]) expect(await handover.prepare(silent)).toBe(false);
  expect(await handover.prepare(4)).toBe(true);
  await vi.waitFor(() => expect(engine!.signalCode).toBe('SIGKILL'));
});

test('an engine that answers nobody while it works is only busy, for some minutes', async () => {
  const { pid } = await running('busy');
  const used = () => readFileSync(`/proc/${pid}/stat`, 'utf8').split(' ').slice(13, 15).join(' ');
  const handover = new EngineHandover(pidPath(), 'old-build', vi.fn(), 60);
  for (let silent = 1; silent < 30; silent++) {
    expect(await handover.prepare(silent)).toBe(false);
    await expect.poll(used, { interval: 10 }).not.toBe(used()); // others may have the processor
  }
  expect(await handover.prepare(30)).toBe(true);
});

test('where nothing tells of processes, an engine is known by its address', async () => {
  const start = () => new WindowsEngineHandover(join(folder, 'e.sock'), pidPath(), 'new-build', vi.fn()).prepare();
  writeFileSync(pidPath(), `${process.pid} old-build`);
  expect(await start()).toBe(false);
  await running();
  expect(await start()).toBe(true);
  await vi.waitFor(() => expect(engine!.signalCode).toBe('SIGTERM'));
});

test('an engine that does not end is killed', async () => {
  await running('deaf');
  expect(await new EngineHandover(pidPath(), 'new-build', vi.fn(), 60).prepare()).toBe(true);
  await vi.waitFor(() => expect(engine!.signalCode).toBe('SIGKILL'));
});

test('a process that is no engine is left alone, whatever the file says', async () => {
  for (const text of [`${process.pid} old-build`, '0 old-build', '-1 old-build', 'x', '']) {
    writeFileSync(pidPath(), text);
    expect(await new EngineHandover(pidPath(), 'new-build', vi.fn()).prepare()).toBe(false);
  }
});

test('engines are known by their program, ended ones by their state', () => {
  expect(isEngineCommand(['/usr/bin/node', '/opt/kestrun/kest-engine'])).toBe(true);
  expect(isEngineCommand(['vim', '/opt/kest-engine.log'])).toBe(false);
  expect(isRunning('12 (a) Z b) S 1 12')).toBe(true);
  expect(isRunning('12 (kest-engine) Z 1 12')).toBe(false);
});
