// For tests of how long somebody has not typed: a busy computer would put rests between their keys.
import { onTestFinished, vi } from 'vitest';

/** Until the end of the test no time passes by itself. Answers how to let it pass, in milliseconds. */
export function ownTime(): (rest: number) => void {
  vi.useFakeTimers({ toFake: ['performance'] });
  const stamp = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => performance.now());
  onTestFinished(() => {
    stamp.mockRestore();
    vi.useRealTimers();
  });
  return (rest) => void vi.advanceTimersByTime(rest);
}
