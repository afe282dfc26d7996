/*
 * Runs the real controller, panel and sheets in a browser page against a fake host. The fake
 * engine writes down each request in `asked` and replies from `answers`, where a test can swap in
 * another reply. Messages, shown cards and the undo function land in variables of their own. These
 * are all set anew before each test, and the tests check them together with what the page shows.
 * Several tests start an action without awaiting it, because it ends only once its sheet has been
 * answered.
 */
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { card, terminal, workspaceOf } from '../../../test/cards.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import type { Board } from '../canvas/board.ts';
import { closeMenu } from '../ui/menu.ts';
import { currentSheet } from '../ui/sheet.ts';
import { SavedController } from './controller.ts';
import type { SavedGroupsHost } from './host.ts';
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/forms.css';
import '../styles/menus.css';
import '../styles/sheets.css';
import '../styles/panels.css';
import '../styles/history.css';
import '../styles/saved-groups.css';

const summary = (id: string, name: string) => ({ id, name, icon: '', color: null });
/**
 * Keys in `more` win over the ones before it, so a test can put a group in another workspace or
 * give it a description.
 */
const saved = (id: string, name: string, more = {}) => ({
  ...{ id, name, workspace: 'w', savedAt: new Date().toISOString() },
  nodes: [terminal('t', { title: 'API' })],
  ...more,
});

let asked: [method: string, params: Record<string, unknown>][];
/**
 * Replies by method name. They are functions, so they see the variables as they are when the
 * request comes. A method without an entry gets an empty ok.
 */
let answers: Record<string, () => EngineReply>;
let groups: object[];
let told: string[];
let workspaces: ReturnType<typeof summary>[];
let undo: (() => void) | undefined;
let shown: unknown[];
let controller: SavedController;

/**
 * One group with two cards and one cable between them, which the save sheet is expected to count.
 */
const view = workspaceOf([terminal('a', { group: 'g' }), card('b', { group: 'g', at: [300, 0] })], {
  groups: { g: 'Loja' },
  connections: [{ id: 'c', from: 'a', to: 'b', kind: 'context' }],
});
/**
 * Only the id and the store's view are filled in, hence the cast. Both cards are in the view from
 * the start, so opening finds them at the first look.
 */
const board = { id: 'w', store: { view } } as unknown as Board;

beforeEach(async () => {
  [asked, told, shown, undo] = [[], [], [], undefined];
  groups = [saved('s', 'Equipe')];
  workspaces = [summary('w', 'Loja'), summary('x', 'Site')];
  // Links group g on the canvas to the saved group s, so the save sheet offers to update it.
  const links = [{ workspace: 'w', group: 'g', saved: 's' }];
  answers = {
    'savedGroups.list': () => ({ ok: { groups, links } }),
    'savedGroups.save': () => ({ ok: { id: 's' } }),
    'savedGroups.open': () => ({ ok: { workspace: 'x', nodes: ['a', 'b'], group: 'n' } }),
  };
  const host: SavedGroupsHost = {
    api: {
      async request(method, params) {
        asked.push([method, params as Record<string, unknown>]);
        return answers[method]?.() ?? { ok: {} };
      },
    },
    parent: document.body,
    toast: (text) => void told.push(text),
    cardsToast: { show: (options) => void (undo = options.undo) },
    placeName: () => 'Aqui',
    settle: () => Promise.resolve(true),
    current: () => 'w',
    board: () => board,
    workspaces: () => workspaces,
    workspaceName: () => 'Site',
    open: () => Promise.resolve(board),
    // Fractions on purpose: the request should carry whole points.
    visible: () => ({ x: 0.4, y: 0, w: 99.8, h: 50 }),
    show: (_board, cards) => void shown.push(cards),
    changed: () => {},
    closeOthers: () => {},
  };
  controller = new SavedController(host);
  controller.setEnabled(true);
  await controller.load();
});

afterEach(() => {
  // Menus and sheets hang in the page that the tests share, so one left open would be found by the
  // next test.
  closeMenu();
  currentSheet()?.close();
  controller.setEnabled(false);
});

const press = (selector: string) => userEvent.click(document.querySelector(selector)!);
const names = () => [...document.querySelectorAll('.saved-name')].map((el) => el.textContent);
/**
 * The parameters of each request with this method, in the order they were sent.
 */
const of = (method: string) => asked.filter(([name]) => name === method).map(([, params]) => params);

test('four groups can be searched; one row is open at a time', async () => {
  controller.openPanel();
  // One group is at or below the limit of three, so the search field is hidden.
  expect(document.querySelector<HTMLElement>('.hp-filter')!.hidden).toBe(true);
  // Pushed into the array that the list reply returns, so the next load() brings them. Four of the
  // five then belong to workspace w, one more than the limit; "Longe" is in x and must not be
  // listed.
  groups.push(
    saved('c', 'Café'),
    saved('r', 'Rio', { details: 'cafeteira' }),
    saved('o', 'Outro'),
    saved('l', 'Longe', { workspace: 'x' }),
  );
  await controller.load();
  await userEvent.fill(document.querySelector('.hp-filter input')!, 'cafe');
  // "cafe" finds "Café" without its accent and "Rio" through "cafeteira" in the description.
  expect(names()).toEqual(['Café', 'Rio']);
  await press('[data-saved=c] > .saved-head');
  await press('[data-saved=r] > .saved-head');
  expect([...document.querySelectorAll<HTMLElement>('.saved-row.open')].map((row) => row.dataset.saved)).toEqual(['r']);
  // The click redrew the rows, so the focus has to have moved to the new button of the same row.
  expect(document.activeElement!.closest<HTMLElement>('.saved-row')!.dataset.saved).toBe('r');
  await userEvent.fill(document.querySelector('.hp-filter input')!, 'nada');
  expect(document.querySelector('.saved-list')!.textContent).toBe('Nada com esse texto.');
  await userEvent.keyboard('{Escape}');
  expect(controller.panelOpen).toBe(false);
});

test('with a single workspace there is nowhere else to open or move to', async () => {
  const entries = async () => {
    controller.openPanel();
    controller.toggleRow('s');
    await press('[name=more]');
    const labels = [...document.querySelectorAll('[role=menuitem]')].map((el) => el.textContent);
    closeMenu();
    controller.closePanel();
    return labels;
  };
  expect(await entries()).toEqual(['Abrir em', 'Editar nome e descrição…', 'Mover para', 'Excluir…']);
  // Leaves only w, which is both the workspace on screen and the group's own, so both submenus
  // would be empty and are left out.
  workspaces.pop();
  expect(await entries()).toEqual(['Editar nome e descrição…', 'Excluir…']);
});

test('a linked group is updated, unless the person wants a new one; Enter also closes it', async () => {
  const first = controller.save(board, 'g');
  expect(document.querySelector('.sheet')!.textContent).toContain('2 cartões, 1 cabo entre eles');
  // Enter counts only once the sheet has the focus.
  await vi.waitFor(() => expect(document.activeElement).toBe(document.querySelector('[name=name]')));
  await userEvent.keyboard('{Enter}');
  await first;
  expect(told).toEqual(['“Equipe” está em Grupos salvos.']);
  const second = controller.save(board, 'g');
  await press('[data-value=new]');
  await press('[name=save]');
  await second;
  const common = { workspace: 'w', group: 'g', name: 'Equipe', details: '', listedIn: 'w' };
  // The second request replaces nothing. toEqual treats an undefined key like an absent one, so
  // either form would pass.
  expect(of('savedGroups.save')).toEqual([
    { ...common, close: true, replacing: 's' },
    { ...common, close: false },
  ]);
  // From here on saving fails, and the engine's own message should reach the person.
  answers['savedGroups.save'] = () => ({ err: { code: 'failed', msg: 'O disco está cheio.' } });
  const third = controller.save(board, 'g');
  await press('[name=save]');
  await third;
  expect(told.at(-1)).toBe('O disco está cheio.');
});

test('a double click opens once, in view, and offers to take it back', async () => {
  const [group] = controller.list!.groups;
  // Both calls start in the same tick; the second finds the id already under way and returns.
  await Promise.all([controller.opening.open(group!), controller.opening.open(group!)]);
  // The host's 0.4 and 99.8 come out as 0 and 100.
  expect(of('savedGroups.open')).toEqual([{ id: 's', workspace: 'w', visible: { x: 0, y: 0, w: 100, h: 50 } }]);
  expect(shown).toEqual([['a', 'b']]);
  answers['savedGroups.undoOpen'] = () => ({ err: { code: 'refused', msg: '' } });
  undo!();
  await vi.waitFor(() => expect(told.at(-1)).toBe('Não dá mais para desfazer: os cartões mudaram desde então.'));
});

test('a group that is open somewhere is shown there, or opened as a copy', async () => {
  answers['savedGroups.live'] = () => ({ ok: { workspace: 'x', nodes: ['b'] } });
  const [group] = controller.list!.groups;
  const first = controller.opening.open(group!);
  // The sheet appears only after the engine's reply, so the press is tried again until the button
  // is there.
  await vi.waitFor(() => press('[data-sheet=saved-already-open] [name=show]'));
  await first;
  // Only the card that is live is shown, not the two that an opening would bring.
  expect(shown).toEqual([['b']]);
  const second = controller.opening.open(group!, 'x');
  await vi.waitFor(() => press('[data-sheet=saved-already-open] [name=copy]'));
  await second;
  // The one request is that of the copy; showing sent none. It has no `visible`, since x is not
  // the workspace on screen.
  expect(of('savedGroups.open')).toEqual([{ id: 's', workspace: 'x', asCopy: true }]);
});

test('a deleted workspace may hand its groups to another one', () => {
  // No saved group is listed in x, so there is nothing to hand over. For w the only other
  // workspace is x, and without x there is nobody to take the group.
  expect(controller.deletePicker('x')).toBeNull();
  expect(controller.deletePicker('w')!.value()).toBe('x');
  workspaces.pop();
  expect(controller.deletePicker('w')).toBeNull();
});
