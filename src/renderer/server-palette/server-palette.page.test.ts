/*
 * Runs the whole window in a browser page against a scripted engine, types as a person would, and
 * then compares the state of the palette, the document and the intents that reached the engine.
 * One window serves all tests in turn, so those that turn on further features turn them off again
 * at the end.
 */
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { Target } from '../../shared/target.ts';
import type { App } from '../app.ts';
import type { ServerPalette } from './server-palette.ts';

// By keyboard alone, in the whole window. Its workspace “Loja” is open; “Rascunhos” has never been.

const host = (alias: string): Target => ({ kind: 'host', alias });
/**
 * The part of a card that says where its terminal runs; an agent of null stands for a plain shell.
 */
const spec = (target: Target, agent: string | null, directory: string) => ({
  terminal: { target, agent, directory, chat: false, color: null },
});

const engine = new PageEngine();
engine.set(
  workspaceOf([terminal('login', { title: 'Login', group: 'g', ...spec({ kind: 'local' }, 'claude', '~/loja') })], {
    id: 'a',
    name: 'Loja',
    groups: { g: 'Pagamentos' },
  }),
);
engine.set(
  workspaceOf([terminal('deploy', { title: 'Publicação', ...spec(host('web'), null, '~/www') })], {
    id: 'b',
    name: 'Rascunhos',
  }),
);
// “api” has neither name nor group: its alias becomes the title, and it is listed before the
// grouped servers.
engine.answers['server.list'] = () => ({
  ok: {
    groups: ['Produção'],
    servers: [
      { id: '1', alias: 'web', name: 'Web', group: 'Produção' },
      { id: '2', alias: 'api', name: '', group: null },
      { id: '3', alias: 'banco', name: 'Banco', group: 'Produção' },
    ],
  },
});

let app: App;
let palette: ServerPalette;

beforeAll(async () => {
  await page.viewport(1280, 800);
  app = await openWindow(engine);
  engine.ready(['servers', 'agents', 'chatNaming']);
  // The tests read the open workspace and the three servers at once, so both have to be there
  // first.
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  await vi.waitFor(() => expect(app.servers.servers).toHaveLength(3));
  palette = app.serverPalette;
  await app.extras.load(); // the folder browser comes with them
});

beforeEach(() => {
  // Engine and window outlive each test. What was asked before is dropped, and a palette left open
  // is closed, since the next toggle would otherwise close it instead of opening it.
  engine.asked.length = 0;
  if (palette.shown) palette.toggle();
});

const toggle = () => app.keys.run({ kind: 'serverPalette' });
const state = () => palette.state;
/**
 * Each section as its title followed by the titles of its rows.
 */
const rows = () => state().sections.map(({ title, rows: all }) => [title, ...all.map((row) => row.title)]);

/**
 * The keys follow the toggle without a wait, so this also needs the field to have the keyboard as
 * soon as the palette opens.
 */
async function search(text: string): Promise<void> {
  toggle();
  await userEvent.keyboard(text);
}

// Two cards run, but without a search only those that wait or work are listed, and empty sections
// are left out. So the machines stand alone here.
test('it lists every machine, this computer first, and says where a terminal opens', () => {
  toggle();
  expect(rows()).toEqual([['Servidores', 'Este computador', 'api', 'Web', 'Banco']]);
  expect(state()).toMatchObject({ destination: 'Loja', chosen: 'server:local' });
  expect(state().footer).toEqual(['Shell', 'Claude Code', 'Codex', 'Fechar']);
});

// “producao” finds Web and Banco by their group, and one step down reaches Banco. “api” leaves a
// single row, so both steps down are ignored. A key written with “>” stays held until its closing
// “/” form, which makes Enter a Control or Alt chord.
test.each([
  ['a shell on this computer', '{Enter}', { target: { kind: 'local' }, agent: null, title: 'Shell' }],
  ['a shell on a server', 'banco{Enter}', { target: host('banco'), agent: null, title: 'Shell' }],
  ['by the name of its group, without accents', 'producao{ArrowDown}{Enter}', { target: host('banco') }],
  ['beyond the last row stands nothing', 'api{ArrowDown}{ArrowDown}{Enter}', { target: host('api') }],
  ['Claude Code', 'web{Control>}{Enter}{/Control}', { target: host('web'), agent: 'claude', title: 'Claude Code' }],
  ['Codex', 'web{Alt>}{Enter}{/Alt}', { target: host('web'), agent: 'codex', title: 'Codex' }],
])('a new terminal: %s', async (_what, keys, wanted) => {
  await search(keys);
  expect(state().shown).toBe(false);
  // Exactly one intent may have been sent; of its fields only those named are compared.
  expect(engine.intents).toEqual([expect.objectContaining({ kind: 'createTerminal', autoName: true, ...wanted })]);
});

test('Tab chooses the folder in which terminals of that machine open', async () => {
  engine.ready(['servers', 'agents', 'chatNaming', 'files']);
  // Whatever path is asked for first is answered with an empty folder, which brings up the notice
  // awaited below.
  engine.answers['files.list'] = ({ paths }) => ({
    ok: { folders: { [(paths as string[])[0]!]: { resolved: '/srv', entries: [] } } },
  });
  await search('banco{Tab}');
  await vi.waitFor(() => expect(document.querySelector('.fb-notice')?.textContent).toBe('Nenhuma pasta aqui'));
  // While a folder is being chosen, the list is empty and no row is selected.
  expect(state()).toMatchObject({ chosen: null, choosingFolder: 'host:banco', sections: [] });
  await userEvent.keyboard('{Enter}');
  // The palette returns with the name of the machine as its query, so the same row is selected and
  // a second Enter opens a terminal there.
  await vi.waitFor(() => expect(state()).toMatchObject({ query: 'Banco', chosen: 'server:host:banco' }));
  // Two blanks part the group from the folder.
  expect(state().sections[0]!.rows[0]!.detail).toBe('Produção  › ~');
  expect(state()).toMatchObject({ choosingFolder: null, folders: { 'host:banco': '~' } });
  await userEvent.keyboard('{Enter}');
  expect(engine.intents).toMatchObject([{ target: host('banco'), directory: '~' }]);
  engine.ready(['servers', 'agents', 'chatNaming']);
});

test('it begins with the machines, where terminals were closed lately, and who waits or works', async () => {
  // The moment that many days before now, in ISO form.
  const day = (number: number) => new Date(Date.now() - number * 86_400_000).toISOString();
  const closed = (id: string, agent: string | null, directory: string, archivedAt: string) => ({
    ...{ node: terminal(id, spec(host('web'), agent, directory)), archivedAt, keptRunning: false, maestro: false },
  });
  // Cards 1 and 2 share machine and folder, so only the later one, Codex, is listed. Nine days
  // hold one whole week, hence “semana passada” for the third.
  const cards = [
    closed('1', null, '~/www', day(3)),
    closed('2', 'codex', '~/www', day(1)), // the same place, later
    closed('3', 'claude', '~/antigo', day(9)),
  ];
  engine.answers['history.list'] = ({ workspace }) => ({
    ok: { workspace, cards: workspace === 'b' ? cards : [], running: [] },
  });
  engine.ready(['servers', 'agents', 'chatNaming', 'history', 'attention']);
  const asks = { kind: 'asking', node: 'deploy', workspace: 'b', since: day(0) };
  // The card that asks comes before the one that works, and the expected rows below keep that
  // order.
  engine.event('attention.changed', { items: [asks] });
  engine.event('work.changed', { cards: ['login'], groups: [], workspaces: [] });
  toggle();
  // The closed cards and the events arrive on their own time, so the open palette has to take them
  // in.
  await vi.waitFor(() =>
    expect(rows().slice(1)).toEqual([
      ['Recentes', 'Codex · Web', 'Claude Code · Web'],
      ['Rodando agora', 'Publicação · Web', 'Login · Este computador'],
    ]),
  );
  const [, recent, running] = state().sections;
  expect(recent!.rows.map(({ trailing }) => trailing)).toEqual(['ontem', 'semana passada']);
  expect(running!.rows.map(({ badge, trailing }) => [badge, trailing])).toEqual([
    [{ kind: 'waiting', text: 'esperando você' }, 'Rascunhos'],
    [{ kind: 'working' }, 'Pagamentos'],
  ]);
  // Claude ran in this folder, yet plain Enter opens a shell there: the key decides on the
  // program, not the closed terminal.
  await userEvent.keyboard('antigo{Enter}');
  expect(engine.intents).toMatchObject([{ target: host('web'), directory: '~/antigo', agent: null }]);
  engine.event('attention.changed', { items: [] });
  engine.event('work.changed', { cards: [], groups: [], workspaces: [] });
  engine.ready(['servers', 'agents', 'chatNaming']);
});

test('a search finds the terminals of all workspaces, and Enter goes to one', async () => {
  await search('www');
  // “www” stands only in the folder of the card, in a workspace that is not the open one.
  await vi.waitFor(() => expect(rows()).toEqual([['Rodando agora', 'Publicação · Web']]));
  // A running row offers a single action besides closing, so the three programs are gone from the
  // footer.
  expect(state().footer).toEqual(['Ir para o cartão', 'Fechar']);
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect([...app.canvas.current!.chosen.selection]).toEqual(['deploy']));
  // Going to the card switched the workspace; the tests after this one share the window.
  await app.switching.open('a');
});

test('what was searched for is lit, letter by letter', async () => {
  // No row has these letters in this order, so the list gives way to the text for an empty result.
  await search('pagloja');
  expect(state()).toMatchObject({ sections: [], empty: 'Nada com “pagloja”' });
  await userEvent.keyboard('{Enter}{Tab}'); // there is nothing to open, and the field keeps the keyboard
  // Control and A select the old query, so typing replaces it. In “Produção” the first four
  // letters touch and share one mark; the “u” is not lit, so “ç”, found by a plain “c”, gets its
  // own.
  await userEvent.keyboard('{Control>}a{/Control}prodc');
  const lit = [...document.querySelectorAll('.current mark')].map((mark) => mark.textContent);
  expect(lit).toEqual(['Prod', 'ç']);
});

test('a change of state shows by itself and leaves the selection where it is', async () => {
  toggle();
  // Two steps down from this computer pass “api” and reach Web, the row whose state then changes.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  engine.event('server.status', { alias: 'web', state: 'connecting' });
  await vi.waitFor(() => expect(document.querySelector('.current .presence')?.textContent).toBe('conectando'));
  expect(state().chosen).toBe('server:host:web');
});

test('Escape gives the keyboard back to where it was', async () => {
  const before = document.createElement('input');
  document.getElementById('app')!.append(before);
  // Focused before the palette opens, as this is the element that Escape has to return to.
  before.focus();
  toggle();
  before.focus(); // something tries to take it meanwhile
  await vi.waitFor(() => expect(document.activeElement).toBe(document.querySelector('.server-palette input')));
  await userEvent.keyboard('{Escape}');
  expect(state().shown).toBe(false);
  expect(document.activeElement).toBe(before);
  before.remove();
});
