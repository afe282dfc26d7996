import { afterEach, assert, beforeEach, test, vi } from 'vitest';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import { Attention, type AlertSettings } from './attention.ts';
import type { Sign } from './signs.ts';
import { SERVES_MS, WAKES_MS } from './step.ts';

// An agent that has stopped while a command of its goes on: for whom does it wait?

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const CARD = { id: 'c', workspace: 'w', title: 'Loja', terminal: { target: { kind: 'local' } } } as TerminalCard;
const sign = (doing: Sign['doing'], turn: string): Sign => ({ doing, turn, reason: '' });

const CASES: [what: string, answer: boolean | null, judge: AlertSettings['judge'], alertsAfter: number | null][] = [
  ['one that waits for the person alerts at once', true, 'agent', 0],
  ['one that waits for its command does not alert', false, 'agent', null],
  ['without an answer the rules hold', null, 'agent', SERVES_MS],
  ['nobody is asked when the rules decide', true, 'rules', SERVES_MS],
];

test.each(CASES)('%s', async (_, answer, judge, alertsAfter) => {
  const attention = new Attention({
    signs: { read: async () => new Map(), ending: async () => null, forget: () => {} },
    reach: { keep: () => {} },
    cards: { get: () => CARD },
    events: { send: () => {} },
    kept: { read: () => [], write: () => {}, settings: null },
    judge: async (message) => (message === 'Posso publicar?' ? answer : null),
    node: () => undefined,
    screen: () => null,
    wasOpened: () => true,
    isConnected: () => true,
  });
  attention.set({ enabled: true, asking: true, done: true, background: true, judge });
  const ending = () => ({ reason: 'Terminou', text: 'Pronto…', message: 'Posso publicar?' });
  attention.followChat(CARD, sign('working', '1'), ending, { kind: 'work' });
  attention.followChat(CARD, sign('behind', '2'), ending, { kind: 'work' });
  if (alertsAfter) {
    await vi.advanceTimersByTimeAsync(alertsAfter - 1);
    assert.isEmpty(attention.items);
  }
  await vi.advanceTimersByTimeAsync(alertsAfter === null ? 10 * SERVES_MS : 1);
  assert.lengthOf(attention.items, alertsAfter === null ? 0 : 1);
  if (alertsAfter !== null) return;
  attention.followChat(CARD, sign('still', '3'), ending, { kind: 'work' }); // its command has ended, and it does not go on
  await vi.advanceTimersByTimeAsync(WAKES_MS);
  assert.lengthOf(attention.items, 1);
});
