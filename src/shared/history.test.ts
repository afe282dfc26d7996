/*
 * Feeds hand-made engine answers and closed cards to the history parsers and helpers, and checks
 * results and exact error texts, whose paths name the field that failed.
 */
import { expect, test } from 'vitest';
import { card, terminal } from '../../test/cards.ts';
import {
  historyMatches,
  parseHistoryList,
  parseHistorySessions,
  rounds,
  shortFolder,
  type HistoryCard,
} from './history.ts';

const at = '2026-03-01T12:00:00Z';
/**
 * Leaves out `folder` and `account`, so that the defaults show; the tests spread it and override
 * single fields.
 */
const entry = { id: 'e', title: 'T', agent: 'claude', target: { kind: 'local' }, updated: at, status: 'outside' };

/**
 * `fields` is spread last, so it wins over the defaults.
 */
const closed = (id: string, fields: Partial<HistoryCard> = {}): HistoryCard => ({
  ...{ node: card(id, { title: id }), archivedAt: 0, preview: null, groupName: null, keptRunning: false },
  ...{ maestro: false, recruiter: null, role: null, ...fields },
});

test('an answer is read whole or not at all, but for the conversations of unknown agents', () => {
  const cards = [{ node: card('a'), archivedAt: at }, { node: card('b') }];
  expect(parseHistoryList({ workspace: 'w' })).toMatchObject({ archivedAt: null, cards: [], running: [] });
  expect(() => parseHistoryList({ workspace: 'w', cards })).toThrow('result.cards[1].archivedAt: esperava texto');
  expect(() => parseHistoryList({ workspace: 'w', archivedAt: 'ontem' })).toThrow('result.archivedAt: data inválida');

  // The first is dropped for its agent; the second stays, and its empty account leaves no field.
  const entries = [
    { ...entry, agent: 'newest' },
    { ...entry, account: '' },
  ];
  const [read, ...others] = parseHistorySessions({ entries }).entries;
  expect([read!.folder, read!.account, others]).toEqual(['~', undefined, []]);
  // The dropped entry still counts in the path, so the bad status is reported at index 1.
  const broken = {
    entries: [
      { ...entry, agent: 'newest' },
      { ...entry, status: 'lost' },
    ],
  };
  expect(() => parseHistorySessions(broken)).toThrow('result.entries[1].status: estado desconhecido "lost"');
});

test('a Maestro makes a round with those of its recruits that are still kept', () => {
  const [one, two, three] = [
    closed('m', { maestro: true }),
    closed('r', { recruiter: 'm' }),
    closed('n', { maestro: true }),
  ];
  // `n` recruited nobody and `gone` is not in the list, so neither makes a round.
  expect(rounds([two!, one!, three!, closed('s', { recruiter: 'gone' })])).toEqual([{ maestro: one, recruits: [two] }]);
});

test('a search finds words without their accents, also in the folder', () => {
  const node = terminal('a', { title: 'Loja' });
  const there = closed('a', { node: { ...node, terminal: { ...node.terminal!, directory: '/srv/São' } } });
  // The blank query is trimmed to an empty one, which matches every card.
  expect(['sao', ' LÓJA ', '  ', 'site'].map((query) => historyMatches(there, query))).toEqual([
    true,
    true,
    true,
    false,
  ]);
});

// "~" counts as a piece: `~/dev/api` has three and stays whole, `~/a/b/c` has four and keeps its
// last two.
test.each([
  ['/home/ana', '~'],
  ['/Users/ana/dev/api', '~/dev/api'],
  ['/home/ana/a/b/c', '…/b/c'],
  ['/opt/tool', '/opt/tool'],
  ['tool', 'tool'],
])('%s is shown as %s', (folder, shown) => {
  expect(shortFolder(folder)).toBe(shown);
});
