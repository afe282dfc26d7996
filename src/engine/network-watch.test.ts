/*
 * Drives the periodic check with fake timers over an address list that the test swaps. The timers
 * must be faked before `watchNetwork` sets its interval, or advancing them would run no check.
 */
import { afterEach, assert, beforeEach, test, vi } from 'vitest';
import { watchNetwork } from './network-watch.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a network that comes is told once, and whether it took the place of another; one that goes is not', () => {
  let addresses = ['192.0.2.7', '172.17.0.1'];
  const told: boolean[] = [];
  watchNetwork(
    (moved) => told.push(moved),
    () => addresses,
  );
  const afterwards = (now: string[]): boolean[] => {
    addresses = now;
    vi.advanceTimersByTime(60_000);
    return told.splice(0);
  };
  assert.deepEqual(afterwards(['172.17.0.1']), []);
  assert.deepEqual(afterwards(['172.17.0.1', '192.0.2.7']), [false]);
  assert.deepEqual(afterwards(['172.17.0.1', '192.0.2.7', '203.0.113.9']), [false]);
  assert.deepEqual(afterwards(['172.17.0.1']), []);
  // Both addresses lost in the step before are still remembered as gone, so this newcomer counts
  // as a move.
  assert.deepEqual(afterwards(['172.17.0.1', '198.51.100.3']), [true]);
});
