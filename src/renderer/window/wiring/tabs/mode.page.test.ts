/*
 * Opens the real window in a browser page, with PageEngine giving the engine's answers, and checks
 * tabs mode through the page, the keys and the app's own objects. One window serves all the tests,
 * and they run in order: each starts with the open tab, group and features that the one before it
 * left. A test moved or run alone may therefore find another card open than it expects.
 */
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../../../test/pages/window-stage.ts';
import type { IntentOf } from '../../../../shared/intents.ts';
import type { App } from '../../../app.ts';
import { setFeatures } from '../../../base/features.ts';
import { TerminalCard } from '../../../terminals/card.ts';
import { commands } from '../../commands.ts';
import type { TabsMode } from './mode.ts';

// The whole window on a workspace that was left as tabs. “login” and “api” are the group “Loja”, “solto” has no group.

const engine = new PageEngine();
let app: App;
let tabs: TabsMode;

/**
 * The alias has to match the one in the server list that the renaming test answers with, or the
 * tab would not find its server's name.
 */
const onServer = { target: { kind: 'host' as const, alias: 'web' }, agent: null, chat: false, color: null };
/**
 * Frames are 400 wide and begin 500 apart, so the cards stand in a row with gaps of 100.
 */
const frame = (x: number) => ({ x, y: 0, w: 400, h: 300 });

beforeAll(async () => {
  await page.viewport(1280, 800);
  const nodes = [
    terminal('login', { title: 'Login', group: 'g', frame: frame(0) }),
    terminal('api', { title: 'API', group: 'g', frame: frame(500) }),
    terminal('solto', { title: 'Solto', frame: frame(1000), terminal: onServer }),
  ];
  // The workspace is set before the window opens, so that tabs are its first view; the features
  // come after, and the tabs mode is taken only once the canvas has its workspace.
  engine.set(workspaceOf(nodes, { id: 'a', name: 'Loja', groups: { g: 'Loja' }, view: 'tabs' }));
  engine.answers['view.state'] = () => ({ ok: {} });
  app = await openWindow(engine);
  engine.ready(['tabs', 'groups', 'attention', 'undo', 'dock']);
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  tabs = app.extras.now!.tabs;
});

/**
 * Only the shown group has chips, so this list also tells which group is in view.
 */
const chips = () => [...document.querySelectorAll('.tab-chip')].map((chip) => chip.querySelector('.cut')!.textContent);
const open = () => tabs.screen.activeTabCard;

test('the workspace comes up as tabs at once', () => {
  expect(document.body.classList.contains('tabs-mode')).toBe(true);
  expect(chips()).toEqual(['Login', 'API']);
  expect(open()).toBe('login');
});

test('the terminals of closed tabs begin with the size of an open one', () => {
  // Only login is open here. The other two have not been shown in a pane yet, but must already
  // have its size.
  const sizes = ['login', 'api', 'solto'].map((id) => app.canvas.current!.cards.get(id)!.shownSize);
  expect(sizes).toEqual([sizes[0], sizes[0], sizes[0]]);
});

test('the engine hears which cards the person sees', () => {
  // In tabs the open pane counts as lifted and its card as the selection, while no visible part of
  // the canvas is told.
  expect(app.viewReport.read()).toMatchObject({
    workspace: 'a',
    lifted: ['login'],
    standard: [],
    selection: ['login'],
    visible: null,
  });
});

test('a group is shown by its number or from the sidebar; one that is not there changes nothing', () => {
  // The last row is the one for cards without a group.
  const row = [...document.querySelectorAll<HTMLElement>('.tabs-group-row > .side-row')].at(-1)!;
  expect(row.textContent).toContain('Sem grupo');
  row.click();
  expect([chips(), open()]).toEqual([['Solto'], 'solto']);
  // There are two rows, so 5 points past the end and solto stays open. Index 1 below is the first
  // row, which means that counting starts at 1.
  app.keys.run({ kind: 'goToGroup', index: 5 });
  expect(open()).toBe('solto');
  app.keys.run({ kind: 'goToGroup', index: 1 });
  expect(open()).toBe('login');
});

test('the palette offers what can be done with tabs', () => {
  const offered = new Map(commands(app).map((command) => [command.id, command]));
  expect(offered.get('delete')!.label).toBe('Fechar aba');
  for (const gone of ['fit', 'organize', 'align-left', 'group']) expect(offered.has(gone)).toBe(false);
  // Only real groups get a command; the cards without a group have none.
  expect([...offered.keys()].filter((id) => id.startsWith('group-'))).toEqual(['group-g']);
  // Goes from login to its neighbour in the same group, which leaves api open for the tests that
  // follow.
  offered.get('nextNode')!.run();
  expect(open()).toBe('api');
});

test('a tab says that its card holds an unsaved edit, until it is saved', async () => {
  const card = app.canvas.current!.cards.get('login')!;
  const unsaved = () => document.querySelectorAll('.tab-chip .unsaved').length;
  for (const count of [1, 0]) {
    card.setUnsaved(count > 0);
    await vi.waitFor(() => expect(unsaved()).toBe(count));
  }
});

test('going to a card opens its tab, whatever group it is in', async () => {
  app.goTo('a', 'solto');
  await vi.waitFor(() => expect(open()).toBe('solto'));
  // The card must open as a tab and not by way of the canvas's standard mode.
  expect(app.canvas.standard.isInStandardMode('solto')).toBe(false);
});

test('a renamed server has its new name on its tabs', async () => {
  setFeatures(['tabs', 'groups', 'attention', 'undo', 'dock', 'servers']);
  // The first round gives the tab a name and the second changes it. The alias stays the same, so
  // only the event and the new answer can bring the change.
  for (const name of ['Web', 'Vitrine']) {
    engine.answers['server.list'] = () => ({
      ok: { groups: [], servers: [{ id: '1', alias: 'web', name, group: null }] },
    });
    engine.event('servers.changed', {});
    await vi.waitFor(() => expect(document.querySelector('.tab-chip-server')?.textContent).toBe(name));
  }
});

test('while the sidebar is hidden a capsule names the group and sums up the others', () => {
  const since = new Date().toISOString();
  // The waiting card is in Loja while the group in view is the one without a name. The capsule's
  // text is therefore that group's label and, with no space between, a 1 for the other group.
  app.attention.setItems([{ node: 'api', workspace: 'a', kind: 'asking', reason: '', text: '', since }]);
  app.sidebar.toggle();
  const capsule = document.querySelector<HTMLElement>('.tabs-group-capsule')!;
  expect([capsule.hidden, capsule.textContent]).toEqual([false, 'Sem grupo1']);
  app.sidebar.toggle();
  expect(capsule.isConnected).toBe(false);
});

test('back on the canvas the open card is chosen, and the tabs come back with the group in view', () => {
  tabs.setView('canvas');
  expect(document.body.classList.contains('tabs-mode')).toBe(false);
  expect([...app.canvas.current!.chosen.selection]).toEqual(['solto']);
  expect(document.querySelector('.tabs-groups-folder')).toBeNull();
  // With a card selected, setView would open that card's group, here solto's. An empty selection
  // makes it go by the group in view on the canvas instead.
  app.canvas.select([]);
  app.canvas.view.set({ x: 300, y: 100, zoom: 1 }, true);
  tabs.setView('tabs');
  expect(chips()).toEqual(['Login', 'API']);
});

test('for a docked card the canvas stays where it is', () => {
  const { focus, view } = app.canvas;
  tabs.setView('canvas');
  const card = app.canvas.current!.cards.get('login')!;
  focus.dock(card, 'left');
  // The camera is sent far off, so that any move made to show the card would change the x checked
  // below.
  view.set({ x: -5000, y: 0, zoom: 1 }, true);
  app.canvas.select(['login']);
  tabs.setView('tabs');
  tabs.setView('canvas');
  expect([focus.dockSide('login'), view.goal.x, view.goal.zoom]).toEqual(['left', -5000, 1]);
  // Undocks the card and returns to tabs, which the next test needs.
  focus.putBackCard(card);
  tabs.setView('tabs');
});

test('of agents that come late, the one asked for last has the keyboard, and each what was typed for it', async () => {
  setFeatures(['tabs', 'agents', 'setup']);
  // Holds back each agent check until the test releases it, in the order of asking: 0 is Ana, 1 is
  // Bia and 2 is Caio.
  const comes: (() => void)[] = [];
  const late = { err: { code: 'timeout', msg: '' } };
  engine.answers['agents.check'] = () => new Promise((answer) => comes.push(() => answer(late)));
  const { store } = app.canvas.current!;
  engine.answers['workspace.intent'] = ({ intent }) => {
    const { kind, title: id } = intent as IntentOf<'createTerminal'>;
    const rev = store.rev + 1;
    // Other intents only get a higher revision. For a new terminal the title serves as the card's
    // id, so the checks below can name the card by it.
    if (kind !== 'createTerminal') return { ok: { rev } };
    const nodes = [...store.base.nodes, terminal(id, { frame: frame(2000) })];
    engine.set({ ...store.base, nodes, tabs: { groups: { none: { tabs: [], active: id } } } }, rev); // its tab opens
    return { ok: { rev, node: id } };
  };
  // The spy still runs the real method; it only keeps the text that each terminal was handed.
  const typed = vi.spyOn(TerminalCard.prototype, 'goOnTyping');
  // The title is also what is typed while the agent is awaited, so each text shows whom it was
  // meant for.
  const ask = async (title: string) => {
    app.terminals.create({ target: { kind: 'local' }, agent: 'claude', title });
    await userEvent.keyboard(title);
  };
  const hasKeyboard = () => document.activeElement!.closest<HTMLElement>('.card')?.dataset.id;

  await new Promise(requestAnimationFrame); // the tabs have only just come
  await ask('Ana');
  await ask('Bia');
  comes[0]!();
  await vi.waitFor(() => expect(open()).toBe('Ana'));
  // Ana's tab is open by now, but Bia was asked for last and is still to come. The key is kept for
  // her, so she gets “Bia!” and Ana only “Ana”.
  await userEvent.keyboard('!');
  comes[1]!();
  await vi.waitFor(() => expect(hasKeyboard()).toBe('Bia'));
  expect(typed.mock.calls.map(([text]) => text)).toEqual(['Ana', 'Bia!']);

  // Now the engine refuses the new terminal: its message has to show as a toast, and the keyboard
  // has to return to the card that had it.
  engine.answers['workspace.intent'] = () => ({ err: { code: 'refused', msg: 'não agora' } });
  await ask('Caio');
  comes[2]!();
  await vi.waitFor(() => expect(app.toasts.shown).toContain('não agora'));
  await vi.waitFor(() => expect(hasKeyboard()).toBe('Bia')); // nobody comes
});
