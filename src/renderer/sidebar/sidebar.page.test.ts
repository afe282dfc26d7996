import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/sidebar.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Summary } from '../../shared/answers.ts';
import { parseServer } from '../../shared/machine-records.ts';
import { setFeatures } from '../base/features.ts';
import { ServerBook } from '../machines/book.ts';
import { Sidebar, type SidebarCallbacks, type WorkspacesShown } from './sidebar.ts';

// The sidebar with a host that only writes down what it is asked.

const workspace = (id: string): Summary => ({ id, name: `Espaço ${id}`, icon: '', color: null });
const server = (id: string, group: string | null = null) => parseServer({ id, alias: id, name: id, group });

const asked: unknown[][] = [];
const callbacks = new Proxy({} as SidebarCallbacks, {
  get:
    (_, name: string) =>
    (...given: unknown[]) =>
      asked.push([name, ...given]),
});
let book: ServerBook;
let sidebar: Sidebar;

beforeEach(() => {
  asked.length = 0;
  setFeatures(['servers', 'serverGroups', 'reorder', 'workspaceEdit']);
  book = new ServerBook({ request: vi.fn() });
  book.servers = [server('a'), server('b', 'Um'), server('c', 'Um')];
  book.groups = ['Um', 'Dois'];
  sidebar = new Sidebar(callbacks, false);
  sidebar.mount(document.body);
  sidebar.setServers(book);
  show('x');
});

afterEach(() => document.body.replaceChildren());

function show(current: string, ids = ['x', 'y', 'z'], history?: WorkspacesShown['history']): void {
  const terminals = new Map([['y', 2]]);
  sidebar.update({ workspaces: ids.map(workspace), current, terminals, signals: new Map(), history });
}

const row = (key: string) => sidebar.el.querySelector<HTMLElement>(`[data-key="${key}"]`)!;
const keys = () =>
  [...sidebar.el.querySelectorAll<HTMLElement>('.side-scroll .side-row')].map(({ dataset }) => dataset.key);
const filter = (text: string) => userEvent.fill(sidebar.el.querySelector('.filter')!, text);

const below = { targetPosition: { x: 30, y: 25 } };

test('a workspace goes where it is dropped; beside the list it stays', async () => {
  await userEvent.dragAndDrop(row('x'), row('y'), below);
  expect(asked).toEqual([['onWorkspaceMove', 'x', 'z']]);
  const aside = document.body.appendChild(document.createElement('div'));
  aside.style.cssText = 'position: fixed; left: 400px; top: 200px; width: 20px; height: 20px';
  await userEvent.dragAndDrop(row('x'), aside);
  expect(asked).toHaveLength(1);
});

test('servers and groups are moved by dragging and by keyboard, but not while the filter narrows the list', async () => {
  await userEvent.dragAndDrop(row('s:a'), row('g:Um'), below);
  const [name, places] = asked[0]!;
  expect([name, places]).toEqual([
    'onServerOrder',
    [
      { id: 'a', group: 'Um' },
      { id: 'b', group: 'Um' },
      { id: 'c', group: 'Um' },
    ],
  ]);
  row('g:Dois').focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect(asked[1]!.at(-1)).toEqual(['Dois', 'Um']);
  await filter('a');
  row('s:a').focus();
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  expect(asked).toHaveLength(2);
});

test('a folder closes and opens; a drop on its head opens it', async () => {
  await userEvent.click(row('g:Um'));
  expect(keys()).toEqual(['x', 'y', 'z', 'local', 's:a', 'g:Um', 'g:Dois', 'e:Dois']);
  await userEvent.dragAndDrop(row('s:a'), row('g:Um'), below);
  sidebar.renderServers();
  expect(keys()).toContain('s:b');
});

const filters: [text: string, shown: string[]][] = [
  ['espaco y', ['y']],
  ['um', ['g:Um', 's:b', 's:c']],
  ['b', ['g:Um', 's:b']],
  ['   ', ['x', 'y', 'z', 'local', 's:a', 'g:Um', 'g:Dois', 'e:Dois']],
];

for (const [text, shown] of filters) {
  test(`the filter "${text}" with one folder closed`, async () => {
    await userEvent.click(row('g:Um'));
    await filter(text);
    expect(keys()).toEqual(shown);
  });
}

test('the filter also finds what stands in a folded section', async () => {
  const archived = [{ ...workspace('aurora'), archivedAt: 0 }];
  show('x', undefined, { closed: 0, panelOpen: false, archived });
  expect(row('aurora').checkVisibility()).toBe(false);
  await filter('aurora');
  expect(row('aurora').checkVisibility()).toBe(true);
  await filter('');
  expect(row('aurora').checkVisibility()).toBe(false);
});

test('a double click opens the workspace and nothing of what has moved under the pointer', async () => {
  const history = { closed: 1, panelOpen: false, archived: [] };
  show('x', undefined, history);
  document.addEventListener('click', () => show('y', undefined, history), { once: true });
  await userEvent.dblClick(row('y'));
  expect(asked).toEqual([['onOpen', 'y']]);
});

test('who is writing elsewhere goes on writing after a press on a row', async () => {
  const text = document.body.appendChild(document.createElement('textarea'));
  text.style.cssText = 'position: fixed; left: 400px; top: 200px';
  text.focus();
  await userEvent.dragAndDrop(row('x'), row('y'), below);
  await userEvent.click(row('z'));
  expect(document.activeElement).toBe(text);
  await filter('espaço');
  await userEvent.click(row('z'));
  expect(document.activeElement).toBe(row('z'));
});

test('the keyboard walks the rows, and stays on its row when they are drawn anew', async () => {
  row('y').focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(document.activeElement).toBe(row('z'));
  show('z');
  expect(document.activeElement).toBe(row('z'));
  await userEvent.keyboard('{Enter}');
  expect(asked).toEqual([['onOpen', 'z']]);
});

test('hidden, it leaves the way back, the workspace’s name and the buttons of its foot', async () => {
  show('y');
  sidebar.setHidden(true);
  expect([sidebar.el.checkVisibility(), sidebar.themeButton.checkVisibility(), sidebar.width]).toEqual([
    false,
    true,
    0,
  ]);
  const picker = document.querySelector('.capsule > button')!;
  expect(picker.textContent).toBe('Espaço y');
  await userEvent.click(picker);
  expect(asked).toEqual([['onWorkspaceList', picker]]);
  sidebar.setHidden(false);
  expect(sidebar.el.contains(sidebar.themeButton)).toBe(true);
});
