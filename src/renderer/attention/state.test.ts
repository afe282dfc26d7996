/*
 * Checks the attention state without a window or an engine: lists and work are put in directly,
 * and the answers are read back. The cases cover dismissed alerts, alerts that hide work, the
 * order of waiting, and the texts for working cards.
 */
import { assert, test } from 'vitest';
import type { AttentionItem, Work } from '../../shared/attention.ts';
import { AttentionState } from './state.ts';
import { elapsed, workingText } from './texts.ts';

const item = (node: string, more: Partial<AttentionItem> = {}): AttentionItem => ({
  ...{ node, workspace: 'w', kind: 'asking', reason: 'Perguntou', text: '', since: '2026-01-01T10:00:00Z' },
  ...more,
});

function state(items: readonly AttentionItem[] = [], work: Partial<Work> = {}): AttentionState {
  const made = new AttentionState();
  made.setItems(items);
  made.setWork({ cards: [], groups: [], workspaces: [], ...work });
  return made;
}

const LATER = '2026-01-01T11:00:00Z';
/**
 * Each list arrives after a is dismissed but before the engine answers. Only an alert with the
 * very `since` that was dismissed is held back; a later one is new and must show.
 */
const lists: [what: string, list: AttentionItem[], shows: boolean][] = [
  ['a list made before the clear', [item('a')], false],
  ['a new alert of the same card', [item('a', { since: LATER })], true],
  ['a list without the card', [], false],
];

test.each(lists)('after the person has dismissed an alert: %s', (_, list, shows) => {
  const alerts = state([item('a'), item('b')]);
  assert.equal(alerts.clearLocal('a')?.node, 'a');
  assert.isNull(alerts.clearLocal('a'));
  alerts.setItems(list);
  assert.equal(alerts.alert('a') !== null, shows);
  // Once the answer is in, even an alert with the old time shows again, which is what a refused
  // clear relies on.
  alerts.cleared('a');
  alerts.setItems([item('a')]);
  assert.isNotNull(alerts.alert('a'), 'nothing is hidden for ever');
});

test('an alert wins over work, card by card', () => {
  const both = state([item('a', { kind: 'done' })], { cards: ['a', 'b'], groups: ['g', 'h'], workspaces: ['w', 'x'] });
  assert.deepEqual(both.workingCards, ['b']);
  assert.equal(both.signal('a')?.kind, 'done');
  assert.equal(both.signal('b')?.kind, 'working');
  // In g the engine names a and b as working, but the alert of a hides its work, so g works only
  // while b is a member. No member of h is known to work, so the engine's own list of groups
  // decides.
  const groups: [members: string[], group: string, shown: [asking: number, done: number, working: boolean]][] = [
    [['a', 'b'], 'g', [0, 1, true]],
    [['a'], 'g', [0, 1, false]],
    [['c'], 'h', [0, 0, true]], // only the engine knows what works there
    [['c'], 'i', [0, 0, false]],
  ];
  for (const [members, group, [asking, done, working]] of groups) {
    assert.deepEqual(both.group(group, members), { asking, done, working }, `${group}: ${members}`);
  }
  // The engine lists w as working, yet its one known card has an alert, so the answer is no. For x
  // no cards are given, and the engine's list decides.
  assert.isFalse(both.workspaceWorking('w', ['a']));
  assert.isTrue(both.workspaceWorking('x'));
});

test('the card that waits longest comes first, one without a time last', () => {
  // An empty time counts as now and so sorts last. Equal times keep their list order, and "still",
  // which has no alert, drops out.
  const items = [item('none', { since: '' }), item('late', { since: LATER }), item('one'), item('two')];
  assert.deepEqual(state(items).waiting(['none', 'still', 'late', 'two', 'one']), ['one', 'two', 'late', 'none']);
});

test('how long a card works, and what it does', () => {
  // Negative time shows as zero, parts of a unit are cut off rather than rounded, and a full hour
  // leaves out its zero minutes.
  const times: [milliseconds: number, shown: string][] = [
    [-5, '0 s'],
    [59_999, '59 s'],
    [60_000, '1 min'],
    [3_600_000, '1 h'],
    [3_660_000, '1 h 1 min'],
  ];
  for (const [milliseconds, shown] of times) assert.equal(elapsed(milliseconds), shown);
  assert.equal(workingText(null), 'Trabalhando no terminal');
  assert.equal(workingText({ kind: 'agents', count: 1 }), '1 agente em segundo plano');
  assert.equal(workingText({ kind: 'activity', activity: { kind: 'run', subject: 'make' } }), 'Rodando make');
  assert.equal(workingText({ kind: 'turn' }), 'Trabalhando');
});
