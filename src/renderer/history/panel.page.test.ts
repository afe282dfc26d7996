/*
 * Drives the real HistoryPanel in a browser page with a made-up host. `told` is what the host
 * answers as its list, and `asked` gathers the calls the panel makes back. A test sets `told`
 * before open(), or calls render() afterwards, then compares the drawn texts and the recorded
 * calls.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, expect, test } from 'vitest';
import { card, terminal } from '../../../test/cards.ts';
import { parseHistoryList, type HistoryList } from '../../shared/history.ts';
import { HistoryPanel, type HistoryPanelHost } from './panel.ts';
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/history.css';

/**
 * `fields` is spread last, so a test can replace even the node.
 */
const closed = (id: string, fields: object = {}) => ({
  node: terminal(id, { title: `Cartão ${id}` }),
  archivedAt: new Date().toISOString(),
  ...fields,
});
/**
 * Cards m and r form one round, leaving k and e loose. Both were kept running, but only k is still
 * listed as running.
 */
const list = parseHistoryList({
  workspace: 'w',
  cards: [
    closed('m', { maestro: true }),
    closed('r', { recruiter: 'm', preview: 'corrigi a busca' }),
    closed('k', { keptRunning: true }),
    closed('e', { keptRunning: true }),
  ],
  running: ['k'],
});

const asked: unknown[][] = [];
let told: HistoryList | null = null;

function open(): HistoryPanel {
  const given = {
    workspaceName: () => 'Loja',
    list: () => told,
    others: () => [{ id: 'o', name: 'Site', icon: '', color: null }],
    placeName: () => 'Aqui',
  };
  // Names in `given` answer for real. Any other name yields a function that records its name and
  // arguments, so new host actions need no stub.
  const host = new Proxy(given as unknown as HistoryPanelHost, {
    get: (own, name: keyof typeof given) => own[name] ?? ((...args: unknown[]) => asked.push([name, ...args])),
  });
  const panel = new HistoryPanel(host);
  panel.mount(document.body);
  return panel;
}

// `asked` is emptied in place because the proxy's functions hold on to that same array.
afterEach(() => {
  document.body.replaceChildren();
  asked.length = 0;
  told = null;
});

const texts = (selector: string) => [...document.querySelectorAll(selector)].map((el) => el.textContent);
/**
 * The `!` is for the type checker only: a missing button still gives null, which a test below
 * relies on.
 */
const button = (row: string, name: string) => document.querySelector(`[data-node="${row}"] [data-action="${name}"]`)!;

test('the list comes in, with rounds whole and running cards by themselves', async () => {
  const panel = open();
  expect(texts('.empty')).toHaveLength(1);
  told = list;
  panel.render();
  // Four cards minus the two in the round leave 2 loose ones.
  expect(texts('.history-chips button')).toEqual(['Tudo · 4', 'Rodadas · 1', 'Cartões · 2']);
  expect(texts('.history-title')).toEqual(['Rodada de Cartão m', 'Cartão k', 'Cartão e']);
  await userEvent.click(button('round:m', 'round-cards'));
  expect(texts('.history-title')).toEqual(['Rodada de Cartão m', 'Cartão m', 'Cartão r', 'Cartão k', 'Cartão e']);
  await userEvent.click(button('k', 'stop'));
  expect(button('e', 'stop')).toBeNull(); // its session has ended
  await userEvent.click(button('e', 'reopen'));
  await userEvent.click(button('round:m', 'round'));
  // Unfolding the round is missing here because the panel handles it without the host.
  expect(asked.map(([name]) => name)).toEqual(['stop', 'reopen', 'reopenRound']);
});

test('a note without a name is known, and found, by how it begins', async () => {
  const note = { text: '# Alíquotas\n\nSP-MG 12', color: null, fontSize: 14 };
  told = parseHistoryList({
    workspace: 'w',
    cards: [closed('n', { node: card('n', { note }) }), closed('a')],
    running: [],
  });
  open();
  // Typed without clicking first, so this also needs the search field to have the keyboard once
  // the panel opens. The missing accent and capital must still match.
  await userEvent.keyboard('aliquotas');
  expect([texts('.history-title'), texts('.history-preview')]).toEqual([['Sem título'], ['Alíquotas SP-MG 12']]);
});

test('a search finds a round by one of its recruits; Escape closes', async () => {
  told = list;
  open();
  await userEvent.fill(document.querySelector('input')!, 'BÚSCA');
  // The word stands only in r's preview, yet the round is shown under its maestro's title.
  expect(texts('.history-title')).toEqual(['Rodada de Cartão m']);
  await userEvent.keyboard('{Escape}');
  // Escape merely asks the host to close; the panel does not remove itself.
  expect(asked).toEqual([['close']]);
});
