import { expect, test, vi } from 'vitest';
import { claimInstance, type InstanceHost, type Successor } from './instance.ts';

const host = (build: string) =>
  ({ build, startedAgain: vi.fn(), replaced: vi.fn(), waiting: vi.fn() }) satisfies InstanceHost;

test('only the first start for a folder goes on, and it hears of the others', async () => {
  const folder = `/tmp/kest-instance-${process.pid}`;
  const first = host('a');
  expect(await claimInstance(folder, first)).toBe(true);
  expect(await claimInstance(folder, host('a'))).toBe(false);
  expect(await claimInstance(`${folder}-other`, host('a'))).toBe(true);
  expect([first.startedAgain.mock.calls.length, first.replaced.mock.calls.length]).toEqual([1, 0]);
});

test('another build waits for the answer of the first copy', async () => {
  const folder = `/tmp/kest-build-${process.pid}`;
  const first = host('a');
  const second = host('b');
  expect(await claimInstance(folder, first)).toBe(true);
  const refused = claimInstance(folder, second);
  await vi.waitFor(() => expect(second.waiting).toHaveBeenCalledOnce());
  expect(first.startedAgain).not.toHaveBeenCalled();
  (first.replaced.mock.calls[0]![0] as Successor).leave();
  expect(await refused).toBe(false);
});
