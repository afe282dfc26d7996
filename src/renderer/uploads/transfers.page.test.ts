/*
 * Starts three copies against a fake host and follows their rows in the page. The host keeps each
 * `files.copy` open in `answers`, so the test can look at rows under way and then settle them in
 * an order of its own: one is cancelled, one fails, one arrives.
 */
import { expect, test, vi } from 'vitest';
import type { EngineReply } from '../../shared/protocol.ts';
import { setFeatures } from '../base/features.ts';
import { Transfers } from './transfers.ts';

const LOCAL = { kind: 'local' } as const;

test('each copy has its row until it has arrived, was stopped, or its failure was read', async () => {
  // Without this feature Transfers.copy makes no row at all.
  setFeatures(['copyProgress']);
  const answers: ((reply: EngineReply) => void)[] = [];
  const asked: [string, { transfer?: string }][] = [];
  const transfers = new Transfers(document.body, {
    machineName: () => 'Areia',
    request: (method, params) => {
      asked.push([method, params as { transfer: string }]);
      return new Promise((settle) => void (method === 'files.copy' && answers.push(settle)));
    },
  });
  const copy = (path: string) => transfers.copy({ target: LOCAL, path, isFolder: false }, LOCAL, '/x', 'a', false);
  const copies = ['/a', '/b', '/c'].map(copy);
  const [a] = asked.map(([, { transfer }]) => transfer!);
  const rows = () => [...transfers.el.querySelectorAll('.transfer')];
  expect(rows()[0]!.textContent).toBe('a → Areia:/x');

  transfers.progress({ transfer: a!, bytes: 30, total: 0 });
  expect(rows()[0]!.querySelector('.unknown')).not.toBeNull();
  transfers.progress({ transfer: a!, bytes: 30, total: 20 });
  expect(rows()[0]!.querySelector<HTMLElement>('.progress > i')!.style.width).toBe('100%');
  // An unknown id must pass without an error and touch no row.
  transfers.progress({ transfer: 'of another window', bytes: 1, total: 2 });

  rows()[1]!.querySelector('button')!.click();
  expect(asked.at(-1)).toEqual(['files.cancel', { transfer: asked[1]![1].transfer }]);
  // The click only asks for the stop; the row stays until the copy itself answers 'cancelled'.
  expect(rows()).toHaveLength(3);
  answers[1]!({ err: { code: 'cancelled', msg: '' } });
  answers[2]!({ err: { code: 'failed', msg: 'O disco está cheio.' } });
  answers[0]!({ ok: {} });
  // The results follow the order of the copies, not that of the answers.
  expect(await Promise.all(copies)).toEqual([true, false, false]);
  expect(rows().map((row) => row.textContent)).toEqual(['a → Areia:/x', 'c → Areia:/xO disco está cheio.']);
  await vi.waitFor(() => expect(rows()).toHaveLength(1));
  // The failed row waits for this press; with the last row gone the whole group hides.
  rows()[0]!.querySelector('button')!.click();
  expect(transfers.el.hidden).toBe(true);
});
