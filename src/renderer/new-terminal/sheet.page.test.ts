/*
 * Drives the real panel in a browser page, with its stylesheets, against an engine that answers
 * from memory. The setup before a test renews the recording arrays, the server book and the
 * accounts, and `openSheet` builds a new panel from them. What the sheet does is then read from
 * the page and from those arrays: calls to the engine, requests for cards, text passed along and
 * cards gone to. Accounts start out unloaded, so a test that needs them known loads them before
 * opening.
 */
import '../styles/tokens.css';
import '../styles/kit.css';
import '../styles/forms.css';
import '../styles/sheets.css';
import '../styles/new-terminal.css';
import { userEvent } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EngineReply } from '../../shared/protocol.ts';
import type { Target } from '../../shared/target.ts';
import { AgentAccounts } from '../agents/accounts.ts';
import { setFeatures } from '../base/features.ts';
import { ServerBook } from '../machines/book.ts';
import { currentSheet } from '../ui/sheet.ts';
import type { NewTerminalRequest } from './create.ts';
import { NewTerminalPanel } from './sheet.ts';

// The sheet as a person at the keyboard meets it: no test here touches the mouse.

const api: Target = { kind: 'host', alias: 'api' };
const server = { id: 'S', alias: 'api', name: 'API', host: '10.0.0.1', user: 'ana' };

/**
 * Method and parameters of the engine calls in the order they were made; `of` picks out those of
 * one method.
 */
let asked: [method: string, params: Record<string, unknown>][];
let created: NewTerminalRequest[];
let went: string[];
/**
 * The saved conversations that the engine lists. The variable is read when the request comes, so a
 * test fills it before opening the sheet.
 */
let rows: object[];
let book: ServerBook;
let typed: (string | undefined)[];
let accounts: AgentAccounts;
let openSheet: (target?: Target) => void;

beforeEach(async () => {
  // The folder last used outlives a sheet, as the second test shows, so leftovers from one test
  // could change where the next one starts.
  localStorage.clear();
  // 'files' is left out here; the two tests in which the machine looks for the folder set a list
  // that has it.
  setFeatures(['agents', 'terminalOptions', 'resumeSessions', 'servers', 'agentAccounts']);
  [asked, created, typed, went, rows] = [[], [], [], [], []];
  const engine = {
    async request(method: string, params: unknown): Promise<EngineReply> {
      asked.push([method, params as Record<string, unknown>]);
      // The answer is the same whatever was asked, but its error names '~/nao' alone, so '~/loja'
      // counts as a folder that exists.
      if (method === 'files.list')
        return { ok: { folders: {}, errors: { '~/nao': 'A pasta ~/nao não existe mais.' } } };
      if (method === 'server.list') return { ok: { servers: [server], groups: [] } };
      if (method === 'agents.accounts.list') return { ok: { accounts: [] } };
      if (method === 'conversations.list') return { ok: { conversations: rows } };
      if (method === 'conversations.locate') return { ok: { reached: true, folder: '/loja', inFolder: true } };
      return { ok: {} };
    },
  };
  book = new ServerBook(engine);
  await book.load();
  accounts = new AgentAccounts(engine);
  openSheet = (target) =>
    void new NewTerminalPanel(
      {
        api: engine,
        servers: book,
        accounts,
        machineName: () => 'Este computador',
        goToCard: (workspace, card) => went.push(`${workspace}/${card}`),
      },
      { target, create: (request, _, text) => void (created.push(request), typed.push(text)) },
    ).open();
});

// A sheet left open would still be the current one when the next test begins.
afterEach(() => currentSheet()?.close());

const keys = (text: string) => userEvent.keyboard(text);
const focused = () => (document.activeElement as HTMLInputElement).name;
/**
 * Keys go to whatever has the focus, so a test that types waits until the sheet has put it in the
 * title.
 */
const ready = () => vi.waitFor(() => expect(focused()).toBe('title'));
const of = (method: string) => asked.filter(([name]) => name === method).map(([, params]) => params);

// Enter comes before the accounts are loaded, and the request then carries no `account` at all.
// The load brings the same empty list with which the next test, having loaded first, gets
// 'principal'.
test('before the accounts are known none has been chosen', async () => {
  openSheet();
  await ready();
  await keys('{Enter}');
  await accounts.load();
  await vi.waitFor(() => expect(created).toHaveLength(1));
  expect(created[0]).not.toHaveProperty('account');
});

test('Enter at once opens the agent; the next sheet starts in the same folder', async () => {
  await accounts.load();
  openSheet();
  await ready();
  // Five Tabs lead from the title to the folder, so a new control between them changes this count.
  await keys('Loja{Tab}{Tab}{Tab}{Tab}{Tab}');
  expect(focused()).toBe('directory');
  await keys('{Control>}a{/Control}~/loja{Enter}');
  expect(currentSheet()).toBeUndefined();
  expect(created[0]).toMatchObject({ agent: 'claude', title: 'Loja', directory: '~/loja', account: 'principal' });
  openSheet();
  await ready();
  await keys('{Enter}');
  // The folder carries over but the title does not: 'Loja' has given way to the agent's own name.
  expect(created[1]).toMatchObject({ title: 'Claude Code', directory: '~/loja' });
});

test('a folder that does not exist is told before anything opens, and a second Enter opens in the home', async () => {
  setFeatures(['agents', 'terminalOptions', 'files']);
  openSheet();
  const folder = document.querySelector<HTMLInputElement>('[name=directory]')!;
  await userEvent.fill(folder, '~/nao');
  await keys('{Enter}');
  await vi.waitFor(() =>
    expect(document.querySelector('.kest-note.warn')?.textContent).toMatch('Não achei a pasta ~/nao'),
  );
  // The first Enter has created nothing and the focus is still in the folder's field, ready for a
  // correction.
  expect([created, document.activeElement]).toEqual([[], folder]);
  await keys('{Enter}');
  await vi.waitFor(() => expect(created).toEqual([expect.objectContaining({ directory: '~' })]));
});

test('what is typed while the machine looks for the folder goes to the new card', async () => {
  setFeatures(['agents', 'terminalOptions', 'files']);
  openSheet();
  const folder = document.querySelector<HTMLInputElement>('[name=directory]')!;
  await userEvent.fill(folder, '~/loja');
  // Dispatched directly rather than through `userEvent`, whose awaited call would give the engine
  // time to answer. This way the text on the next line is inserted in the same turn, while the
  // search is still open.
  folder.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  document.execCommand('insertText', false, 'git push'); // before the machine can answer
  await vi.waitFor(() => expect(typed).toEqual(['git push']));
  expect(created[0]).toMatchObject({ title: 'Claude Code', directory: '~/loja' });
});

test('a plain shell is one key away', async () => {
  openSheet(api);
  await ready();
  await keys('{Shift>}{Enter}{/Shift}');
  // An exact comparison: a plain shell has null for its agent, and the request must carry no
  // account or conversation.
  expect(created).toEqual([{ target: api, agent: null, title: 'Shell', directory: '~', count: 1 }]);
});

test('the arrows choose another agent, and Enter goes on from there', async () => {
  openSheet();
  await ready();
  await keys('{Shift>}{Tab}{/Shift}{ArrowRight}');
  expect(document.activeElement!.textContent).toBe('Codex');
  await keys('{Enter}');
  expect(created[0]).toMatchObject({ agent: 'codex', title: 'Codex' });
});

test('Escape in the panel of icons and colours leaves the sheet open', async () => {
  openSheet();
  await ready();
  document.querySelector<HTMLElement>('[name=appearance]')!.focus();
  await keys('{Enter}');
  expect(document.activeElement!.closest('.appearance-panel')).not.toBeNull();
  await keys('{Escape}');
  expect(document.querySelector('.appearance-panel')).toBeNull();
  // Escape has closed the panel alone, and the focus is back on the button that opened it.
  expect([currentSheet()?.name, focused()]).toEqual(['new-terminal', 'appearance']);
});

test('a conversation is chosen in the list, and one that is open leads to its card', async () => {
  rows = [{ id: 'aaa', title: 'Login', updated: '', owner: { title: 'Login', workspace: 'w', node: 'n' } }];
  openSheet();
  await ready();
  // Two rows for one saved conversation, because the first stands for a new one. The wait covers
  // the delay before the list is asked for.
  await vi.waitFor(() => expect(document.querySelectorAll('.conversation')).toHaveLength(2));
  document.querySelector<HTMLElement>('.conversation')!.focus();
  await keys('{ArrowDown}{Enter}');
  const row = document.activeElement as HTMLElement;
  expect([row.dataset.key, row.ariaChecked]).toEqual(['aaa', 'true']);
  expect(document.querySelector('[name=create]')!.textContent).toBe('Ir para o cartão');
  (document.querySelector('[name=title]') as HTMLElement).focus();
  await keys('{Enter}');
  // The owner in the saved row makes Enter lead to card 'n' in workspace 'w' instead of creating a
  // second card for the same conversation.
  expect([went, created]).toEqual([['w/n'], []]);
});

test('a pasted id is looked for on the first Enter and resumed on the next', async () => {
  openSheet();
  await ready();
  document.querySelector<HTMLElement>('[name=session]')!.focus();
  // A whole command line is accepted in place of the bare id, and 'ccc' is read out of it. Enter
  // does not wait out the typing delay: the search has already been sent when the next lines check
  // for it.
  await keys('claude --resume ccc{Enter}');
  expect(created).toEqual([]);
  expect(of('conversations.locate')).toMatchObject([{ agent: 'claude', id: 'ccc', directory: '~' }]);
  // The button is disabled while the search runs, so its return marks the moment when a second
  // Enter can resume.
  await vi.waitFor(() => expect(document.querySelector<HTMLButtonElement>('[name=create]')!.disabled).toBe(false));
  await keys('{Enter}');
  expect(created).toMatchObject([{ agent: 'claude', conversation: 'ccc' }]);
});

test('a machine that is not connected is connected, and its state shows as it changes', async () => {
  openSheet(api);
  expect(of('server.connect')).toEqual([{ id: 'S' }]);
  book.statusEvent({ alias: 'api', state: 'connected' });
  expect(currentSheet()!.subtitleEl.textContent).toBe('Conectado · ana@10.0.0.1');
  // Kept in a variable because `currentSheet` no longer gives it once it is closed.
  const sheet = currentSheet()!;
  sheet.close();
  book.statusEvent({ alias: 'api', state: 'failed' });
  expect(sheet.subtitleEl.textContent).toBe('Conectado · ana@10.0.0.1'); // a closed sheet hears no more
});
