import { afterEach, assert, beforeEach, test, vi } from 'vitest';
import { watchNetwork } from './network-watch.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a network that comes is told once, one that goes is not', () => {
  let addresses = ['192.0.2.7', '172.17.0.1'];
  let told = 0;
  watchNetwork(
    () => told++,
    () => addresses,
  );
  const afterwards = (now: string[]): number => {
    addresses = now;
    vi.advanceTimersByTime(60_000);
    return told;
  };
  assert.equal(afterwards(['172.17.0.1']), 0);
  assert.equal(afterwards(['172.17.0.1', '192.0.2.7']), 1);
  assert.equal(afterwards(['198.51.100.3']), 2);
});
