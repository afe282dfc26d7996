/*
 * Drives Attention through signs, looks at terminals and the window's focus, and checks which
 * alerts stand afterwards. Everything around it is a stub, and the clock is fake, so waiting times
 * pass at once and can be checked to the millisecond. The stubs leave what Attention last sent and
 * kept in variables that the tests share, and each new Attention overwrites them.
 */
import { afterEach, assert, beforeEach, test, vi } from 'vitest';
import type { Work } from '../../shared/attention.ts';
import type { AgentInCard } from '../agents/running-agents.ts';
import type { TerminalCard } from '../sessions/terminal-cards.ts';
import type { ViewState } from '../workspaces/view-state.ts';
import { Attention, type AlertSettings } from './attention.ts';
import type { KeptCard } from './kept-alerts.ts';
import type { Sign } from './signs.ts';
import { SERVES_MS, WAKES_MS } from './step.ts';

// Who is told of an agent that has stopped, and when. A command of its may go on: for whom does it wait then?

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const CARD = { id: 'c', workspace: 'w', title: 'Loja', terminal: { target: { kind: 'local' } } } as TerminalCard;
const sign = (doing: Sign['doing'], turn: string): Sign => ({ doing, turn, reason: '' });

/**
 * In `alertsAfter`, 0 is at once, a number is the milliseconds until the alert, and null means
 * that time alone never raises it.
 */
const CASES: [what: string, answer: boolean | null, judge: AlertSettings['judge'], alertsAfter: number | null][] = [
  ['one that waits for the person alerts at once', true, 'agent', 0],
  ['one that waits for its command does not alert', false, 'agent', null],
  ['without an answer the rules hold', null, 'agent', SERVES_MS],
  ['nobody is asked when the rules decide', true, 'rules', SERVES_MS],
];

/**
 * The card is in none of the lists, so it does not count as seen even with the window in front.
 * What isInFront holds back is the call of a request, which looks at `frontmost` alone.
 */
const SCREEN = { workspace: null, lifted: [], standard: [], selection: [], visible: null } as unknown as ViewState;
let isInFront = false;
let written: readonly KeptCard[] = [];
/**
 * The last payload by event name. Badge, notice and sound share "effect", so of these just the
 * latest remains.
 */
const told: Record<string, unknown> = {};
/**
 * `message` differs from `text` on purpose: the stubbed judge answers for the message alone, so a
 * case with an answer also shows that the message is preferred.
 */
const ending = () => ({ reason: 'Terminou', text: 'Pronto…', message: 'Posso publicar?' });

/** `looks`: what the agents in terminals are found to do. `kept`: by an earlier run of this program. */
const attentionOf = (
  judge: AlertSettings['judge'],
  answer: boolean | null,
  looks: Sign[] = [],
  kept: KeptCard[] = [],
): Attention => {
  // Each look takes the next sign from the queue, so a test must queue one for every call of
  // follow.
  const attention = new Attention({
    signs: { read: async () => new Map([[CARD.id, looks.shift()!]]), ending: async () => ending(), forget: () => {} },
    reach: { keep: () => {} },
    cards: { get: () => CARD },
    events: { send: (name, payload) => void (told[name] = payload) },
    kept: { read: () => kept, write: (cards) => void (written = cards), settings: null },
    judge: async (message) => (message === 'Posso publicar?' ? answer : null),
    node: () => undefined,
    screen: () => ({ ...SCREEN, frontmost: isInFront }),
    wasOpened: () => true,
    isConnected: () => true,
  });
  // Nothing is kept as settings, so the defaults would hold with "agent" as judge. This also tells
  // and writes once before the test begins.
  attention.set({ enabled: true, asking: true, done: true, background: true, judge });
  return attention;
};

test.each(CASES)('%s', async (_, answer, judge, alertsAfter) => {
  const attention = attentionOf(judge, answer);
  attention.followChat(CARD, sign('working', '1'), ending, { kind: 'work' });
  // Going from working to behind ends the turn: it starts the timer of the rules and, with
  // "agent", asks the judge.
  attention.followChat(CARD, sign('behind', '2'), ending, { kind: 'work' });
  // Skipped for 0 and for null. For SERVES_MS it stops one millisecond short, and the next advance
  // crosses the limit.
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

test('an agent that takes the place of another one has not finished anything', async () => {
  const attention = attentionOf('rules', null, [sign('still', '10'), sign('still', '20'), sign('still', '30')]);
  const look = (pid: number) =>
    attention.follow(CARD.terminal.target, [{ card: CARD, running: { pids: [pid] } } as unknown as AgentInCard]);
  // A changed pid makes Attention forget the agent it followed, so the new turn is not compared
  // with the old one. The chat has no pid and replaces the second agent in the same way.
  await look(1);
  await look(2);
  attention.followChat(CARD, sign('still', '0'), ending, { kind: 'work' });
  await vi.advanceTimersByTimeAsync(WAKES_MS);
  assert.isEmpty(attention.items);
  // While a chat is followed, looks at the terminal skip its card; without this the third look
  // would test nothing.
  attention.leaveChat(CARD.id);
  await look(3);
  await vi.advanceTimersByTimeAsync(WAKES_MS);
  assert.isEmpty(attention.items);
});

test.each([
  ['the same agent', 1, 1],
  ['another one, since the computer was off', 2, 0],
])('who worked when this program ended has finished, if it is %s', async (_, pid, alerts) => {
  // The kept sign counts if the pid is the same: pid 1 went from working to still and alerts,
  // while pid 2 starts with no past.
  const kept = { card: CARD.id, alert: null, sign: { ...sign('working', '10'), pid: 1 } };
  const attention = attentionOf('rules', null, [sign('still', '20')], [kept]);
  await attention.follow(CARD.terminal.target, [{ card: CARD, running: { pids: [pid] } } as unknown as AgentInCard]);
  await vi.advanceTimersByTimeAsync(1);
  assert.lengthOf(attention.items, alerts);
});

test.each([
  ['could not go on', 'still', 1],
  ['has asked something', 'asking', 0],
] as const)('whether it holds that an agent %s, once it or this program has ended', async (_, doing, alerts) => {
  const attention = attentionOf('rules', null);
  // Any reason other than "Terminou" gives an alert of kind "asking", so both cases look alike in
  // the items. The sign tells them apart: an alert is kept, and outlives its agent, unless the
  // sign is "asking".
  const stopped = () => ({ reason: 'Parou: limite de uso', text: '' });
  attention.followChat(CARD, sign('working', '1'), stopped, { kind: 'turn' });
  attention.followChat(CARD, sign(doing, '1'), stopped, { kind: 'turn' });
  await vi.advanceTimersByTimeAsync(1);
  assert.lengthOf(attention.items, 1);
  // The list is copied before the second Attention is made, which overwrites `written` as it
  // starts.
  assert.lengthOf(attentionOf('rules', null, [], [...written]).items, alerts); // its question is found again by itself
  attention.leaveChat(CARD.id);
  assert.lengthOf(attention.items, alerts);
});

test('an agent is at work as long as its subagents are, and has finished when they have', async () => {
  const attention = attentionOf('rules', null);
  const atWork = (): readonly string[] => (told['work.changed'] as Work).cards;
  attention.followChat(CARD, sign('working', '1'), ending, { kind: 'turn' });
  // With "agents" as its work, a card that is behind gets no timer and still counts as working, so
  // even ten times SERVES_MS raises nothing.
  attention.followChat(CARD, sign('behind', '1'), ending, { kind: 'agents', count: 2 });
  await vi.advanceTimersByTimeAsync(10 * SERVES_MS);
  assert.deepEqual([attention.items.length, atWork()], [0, [CARD.id]]);
  attention.followChat(CARD, sign('still', '1'), ending, { kind: 'turn' });
  await vi.advanceTimersByTimeAsync(WAKES_MS);
  assert.deepEqual([attention.items.length, atWork()], [1, []]);
});

test('a conversation that waits for an answer is known to be in the middle of something', () => {
  const attention = attentionOf('rules', null);
  // A status is sent for cards that work or ask. It goes out within followChat itself, so no time
  // has to pass here.
  const begun = (): readonly string[] => Object.keys((told['work.changed'] as Work).status ?? {});
  attention.followChat(CARD, sign('working', '1'), ending, { kind: 'turn' });
  attention.followChat(CARD, sign('asking', '1'), ending, { kind: 'turn' });
  assert.deepEqual(begun(), [CARD.id]);
  attention.followChat(CARD, sign('still', '1'), ending, { kind: 'turn' });
  assert.isEmpty(begun());
});

test('what only the person may allow calls them when they leave without an answer, and once', () => {
  const attention = attentionOf('rules', null);
  isInFront = true;
  // The window is in front, so the wish is noted without an alert and stays open for the next time
  // the person looks away.
  const answered = attention.request(CARD.id, 'npm publish');
  attention.looked();
  assert.isEmpty(attention.items);
  isInFront = false;
  attention.looked();
  // This second wish is raised and withdrawn at once. The card shows one alert at a time, and the
  // first wish must be the one that is left.
  attention.request(CARD.id, 'npm test')(); // the agent itself gives it up
  assert.deepInclude(attention.items[0], { kind: 'asking', text: 'npm publish' });
  // The wish stays open but is marked as answered to, so looking away again does not raise it a
  // second time.
  attention.clear(CARD.id);
  attention.looked();
  assert.isEmpty(attention.items);
  answered();
});
