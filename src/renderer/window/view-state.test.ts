import assert from 'node:assert/strict';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { EngineReply } from '../../shared/protocol.ts';
import { setFeatures } from '../base/features.ts';
import { canvasViewState, ViewReport, type SeenCanvas } from './view-state.ts';

const frame = { x: 0, y: 0, w: 800, h: 600 };
/**
 * Ids that begin with ~ are the ones a report must leave out; d stands before b so that the
 * sorting shows.
 */
const seen: SeenCanvas = {
  workspace: 'w',
  lifted: null,
  standard: ['d', 'b'],
  selection: ['c', '~1', 'a'],
  visible: frame,
  area: frame,
  resting: { b: frame },
};

test('the report names only cards that the engine knows, and agent teams only where there are any', () => {
  setFeatures(['attention']);
  const plain = canvasViewState(true, { ...seen, lifted: '~2' });
  // Compared as text because the order of the members counts, which deepEqual would not notice.
  assert.equal(
    JSON.stringify(plain),
    JSON.stringify({
      frontmost: true,
      workspace: 'w',
      lifted: [],
      standard: ['b', 'd'],
      selection: ['c', 'a'],
      visible: frame,
    }),
  );
  setFeatures(['attention', 'maestro']);
  assert.deepEqual(Object.keys(canvasViewState(true, seen)).slice(-2), ['area', 'resting']);
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function reporting(answers: EngineReply[] = []) {
  setFeatures(['attention']);
  const window = { ready: true, selection: ['a'] };
  const sent: unknown[] = [];
  const api = {
    request: async (_method: string, state: unknown): Promise<EngineReply> => {
      sent.push((state as { selection: string[] }).selection);
      // Once the prepared answers are used up, every request succeeds.
      return answers.shift() ?? { ok: {} };
    },
  };
  const report = new ViewReport(
    api,
    () => window.ready,
    () => canvasViewState(true, { ...seen, selection: window.selection }),
  );
  const quiet = () => vi.advanceTimersByTimeAsync(150);
  return { window, report, sent, quiet };
}

test('a burst of changes is one report, and an unchanged screen none', async () => {
  const { report, sent, quiet } = reporting();
  // Twenty calls 5 ms apart take 100 ms, and each starts the 150 ms wait again, so nothing has
  // been sent when the loop ends.
  for (let change = 0; change < 20; change++) {
    report.schedule();
    await vi.advanceTimersByTimeAsync(5);
  }
  assert.equal(sent.length, 0);
  await quiet();
  report.schedule();
  await quiet();
  assert.deepEqual(sent, [['a']]);
});

test('the same screen is reported again after a refusal and after the engine was lost', async () => {
  const { window, report, sent, quiet } = reporting([{ err: { code: 'failed', msg: 'não' } }]);
  report.schedule();
  await quiet();
  report.schedule();
  await quiet();
  assert.equal(sent.length, 2);
  report.schedule();
  window.ready = false;
  // This drops the report that is waiting and the memory of the last one, so the same selection
  // counts as new later.
  report.forget();
  await quiet();
  assert.equal(sent.length, 2);
  window.ready = true;
  report.schedule();
  await quiet();
  assert.equal(sent.length, 3);
});
