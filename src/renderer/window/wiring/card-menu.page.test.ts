/*
 * Opens the window in a browser page against a PageEngine and reads its menus from the DOM as
 * lists of strings, so that entries and their order are checked together. One engine and one
 * window serve all tests, and only the open menu and the selection are cleared between them.
 * Links, the agent policy and what was heard about outside agents stay as a test left them, so the
 * order of the tests matters.
 */
import { page } from '@vitest/browser/context';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../../test/pages/window-stage.ts';
import type { TerminalSpec } from '../../../shared/workspace.ts';
import type { App } from '../../app.ts';
import { closeMenu } from '../../ui/menu.ts';

// Which entries the menus of cards and groups have, in which order, and what they do.

const spec = (agent: string | null, more: Partial<TerminalSpec> = {}) => ({
  terminal: { target: { kind: 'local' as const }, agent, chat: false, color: null, ...more },
});

const engine = new PageEngine();
// Claude and maestro share group g, where maestro is the pinned one. Top and under lie in folder
// f, with top as the card it shows. Shell starts out linked to claude, which the "Desligar de"
// entries below rely on. Top has no title and so reads "Sem título". The last card takes the
// terminal's shape but overrides its kind, so it gets the menu of a text.
engine.set(
  workspaceOf(
    [
      terminal('shell', { title: 'Shell', at: [0, 0] }),
      terminal('claude', { title: 'Login', at: [200, 0], group: 'g', ...spec('claude') }),
      terminal('maestro', {
        title: 'Chefe',
        at: [400, 0],
        group: 'g',
        pinned: true,
        ...spec('claude', { maestro: true }),
      }),
      terminal('top', { at: [0, 200], ...spec(null) }),
      terminal('under', { title: 'Embaixo', at: [0, 200] }),
      { ...terminal('text', { at: [400, 200] }), kind: 'text' },
    ],
    {
      id: 'a',
      groups: { g: 'Pagamentos' },
      folders: { f: { active: 'top', order: ['under', 'top'], frame: { x: 0, y: 200, w: 100, h: 100 } } },
      connections: [{ id: 'k', from: 'shell', to: 'claude', kind: 'agentLink' }],
    },
  ),
);
engine.set(workspaceOf([], { id: 'b', name: 'Loja' }));

/**
 * A later call of engine.ready replaces the features of the earlier one: the Maestro case below
 * runs after ALL and yet expects no entries for linking, moving or blurring.
 */
const BASIC = ['folders', 'groups', 'cables', 'move', 'blur'];
const ALL = [...BASIC, 'groupPin', 'chatNaming', 'editors', 'resumeCommand', 'alertDiagnostic', 'terminal.cwd'];
let app: App;

beforeAll(async () => {
  await page.viewport(1280, 800);
  app = await openWindow(engine);
  engine.ready(BASIC);
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
});
// A selection left behind would change the next menu, because a menu opened on one of several
// selected cards is for all of them.
afterEach(() => {
  closeMenu();
  app.canvas.select([]);
});

/** What the menu on screen reads: "›" leads to a submenu, "✓" is checked, brackets are disabled, "—" divides. */
function menu(name: string): string[] {
  // With no such menu on screen the list is empty, which is how tests assert that a menu did not
  // open.
  const entries = [...(document.querySelector(`.kest-menu[data-menu=${name}]`)?.children ?? [])] as HTMLButtonElement[];
  return entries.map((entry) => {
    // An entry without a label is a divider.
    const label = entry.querySelector('.label')?.textContent ?? '—';
    const marked = entry.classList.contains('checked') ? `✓${label}` : label;
    // The marks nest in a fixed order: a checked, disabled entry with a submenu would read
    // "[✓Label ›]".
    const text = entry.ariaHasPopup ? `${marked} ›` : marked;
    return entry.disabled ? `[${text}]` : text;
  });
}

/**
 * The event must bubble, so that a handler on an element further up hears it too.
 */
const rightClick = (el: Element) =>
  el.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: 300, clientY: 100 }));
const tabOf = (id: string) => app.canvas.current!.cards.get(id)!.tab;

/**
 * The menu is put together asynchronously, since it may wait for the list of editors, so it is not
 * there yet when the event returns.
 */
async function cardMenu(id: string): Promise<string[]> {
  rightClick(tabOf(id));
  await vi.waitFor(() => expect(menu('card')).not.toEqual([]));
  return menu('card');
}

/** Opens the submenus on the way, and runs the last entry. */
function choose(...labels: string[]): void {
  // Labels are compared bare, without the marks that menu() adds: 'Conta' finds what reads "Conta
  // ›".
  for (const label of labels) {
    const open = [...document.querySelectorAll<HTMLElement>('.kest-menu-item')];
    // A submenu is open together with the menu it came from, so the last match in the document is
    // taken.
    open.findLast((item) => item.querySelector('.label')!.textContent === label)!.click();
  }
}

const READ = 'Organizar para leitura';
/**
 * The pieces follow the order in which the menu is built, so the cases can cut ONE where extra
 * entries belong: slice(0, 3) ends before the folder entries, and slice(0, -1) leaves room for
 * "Renomear com IA" before "Duplicar".
 */
const ONE = ['Focar', 'Modo foco', 'Modo padrão', '—', READ, 'Renomear…', 'Duplicar'];
const MANY = ['Focar', 'Modo padrão', '—', READ, 'Organizar', 'Alinhar ›', 'Reconectar', '—'];
const END = ['—', 'Mover para workspace ›', 'Desfocar', 'Excluir…'];
const LINK = ['—', 'Ligar a ›'];
const SESSION = ['Copiar ID da sessão', 'Copiar caminho da pasta', 'Copiar diagnóstico dos alertas'];

/**
 * In each row the menu is opened on the first selected card, with just the listed features on.
 */
const menus: [what: string, features: string[], selected: string[], entries: string[]][] = [
  ['a linked shell', BASIC, ['shell'], [...ONE, 'Reconectar', ...LINK, 'Desligar de ›', ...END]],
  [
    "a folder's open card, which runs a program of its own",
    BASIC,
    ['top'],
    [...ONE.slice(0, 3), 'Tirar da pasta', 'Espalhar', ...ONE.slice(3), 'Shell ao lado', 'Reconectar', ...LINK, ...END],
  ],
  [
    'an agent that the engine can do everything for',
    ALL,
    ['claude'],
    [
      ...ONE.slice(0, -1),
      ...['Renomear com IA', 'Duplicar', 'Shell ao lado', 'Abrir no editor ›', 'Fixar no grupo', 'Reconectar'],
      ...['Copiar comando para retomar', '—', ...SESSION, ...LINK, 'Desligar de ›', ...END],
    ],
  ],
  [
    'a pinned Maestro: it is not named by AI',
    ['groupPin', 'chatNaming'],
    ['maestro'],
    [...ONE, 'Shell ao lado', 'Desafixar do grupo', 'Reconectar', '—', 'Excluir…'],
  ],
  ['a text', BASIC, ['text'], ['Focar', '—', READ, 'Renomear…', '—', 'Mover para workspace ›', 'Excluir…']],
  [
    'three cards',
    BASIC,
    ['shell', 'claude', 'text'],
    [...MANY, 'Mover 3 cartões para workspace ›', 'Desfocar', 'Excluir 3 terminais…'],
  ],
];

for (const [what, features, selected, entries] of menus) {
  test(`the menu of ${what}`, async () => {
    // Even when no editor is found, the "Abrir no editor" entry is expected wherever the feature
    // is on.
    engine.native.editors = async () => [];
    engine.ready(features);
    app.canvas.select(selected);
    expect(await cardMenu(selected[0]!)).toEqual(entries);
  });
}

test('an agent started by hand in a shell has a session to copy', async () => {
  engine.ready(['alertDiagnostic']);
  engine.answers['attention.session'] = () => ({ ok: { session: 'abc-1' } });
  // The feature alone is not enough: until the window hears of an agent in it, a plain shell has
  // no session to offer.
  expect(await cardMenu('shell')).not.toContain('Copiar ID da sessão');
  // Tells the window that claude now runs in the shell, though the card's own settings still name
  // no such agent.
  app.outside.receive({ cards: new Map([['shell', 'claude']]), converting: new Map() });
  expect(await cardMenu('shell')).toContain('Copiar ID da sessão');
  const copied = (engine.native.writeClipboard = vi.fn());
  choose('Copiar ID da sessão');
  // The session is asked of the engine first, so the clipboard is written some time after the
  // click.
  await vi.waitFor(() => expect(copied).toHaveBeenCalledWith('abc-1'));
});

test('the person says in a shell’s menu whether agents may use it', async () => {
  engine.ready(['agentCommands']);
  // The feature is on here, so it is the kind of card that keeps the entry away: an agent's own
  // card does not get it.
  expect(await cardMenu('claude')).not.toContain('Comandos de agentes ›');
  app.canvas.select(['shell']);
  await cardMenu('shell');
  choose('Comandos de agentes');
  expect(menu('agent-commands')).toEqual(['✓Livre', 'Perguntar', 'Bloqueado']);
  choose('Perguntar');
  expect(engine.intents.at(-1)).toEqual({ kind: 'setAgentCommands', node: 'shell', policy: 'ask' });
  await cardMenu('shell');
  choose('Comandos de agentes');
  // Opening the menu again shows the tick moved from "Livre" to "Perguntar", so the entries are
  // made from the card's present policy.
  expect(menu('agent-commands')).toEqual(['Livre', '✓Perguntar', 'Bloqueado']);
});

test("a card's agent moves to another account, with or without its conversation", async () => {
  const account = { id: 'work', agent: 'claude', target: { kind: 'local' }, name: 'Trabalho' };
  engine.answers['agents.accounts.list'] = () => ({ ok: { accounts: [account] } });
  engine.ready(['agentAccounts']);
  // The menu reads the accounts that are already loaded and does not fetch them, so this has to
  // finish before it opens.
  await app.accounts.load();
  expect(await cardMenu('shell')).not.toContain('Conta ›');
  app.canvas.select(['claude']);
  await cardMenu('claude');
  choose('Conta');
  // The card names no account yet, so the tick is on "Principal", which is not in the engine's
  // list.
  expect(menu('account')).toEqual(['✓Principal', 'Trabalho']);
  choose('Trabalho');
  const sheet = document.querySelector('[data-sheet=account-switch]')!;
  expect([...sheet.querySelectorAll('.sheet-foot button')].map((button) => button.textContent)).toEqual([
    'Cancelar',
    'Começar uma nova',
    'Levar a conversa',
  ]);
  // Choosing an account sends nothing by itself; the button in the sheet decides whether the
  // intent says carry true.
  sheet.querySelector<HTMLElement>('[name=carry]')!.click();
  const intent = { kind: 'setTerminalAccount', node: 'claude', account: 'work', carry: true };
  await vi.waitFor(() => expect(engine.intents.at(-1)).toEqual(intent));
});

test('a menu that comes late does not show once other cards are selected', async () => {
  engine.ready(['editors']);
  let answer: (editors: []) => void;
  // The promise stays open until answer is called, which holds the menu back while the selection
  // changes. Answer is set as soon as the right click has asked for the editors.
  engine.native.editors = () => new Promise((resolve) => (answer = resolve));
  rightClick(tabOf('shell'));
  app.canvas.select(['claude']);
  answer!([]);
  // That something does not appear cannot be waited for: waitFor would pass at once, before a late
  // menu had its chance. So the test lets some time go by first.
  await new Promise((later) => setTimeout(later, 20));
  expect(menu('card')).toEqual([]);
});

test('a card is linked and unlinked from its menu', async () => {
  engine.ready(BASIC);
  await cardMenu('shell');
  choose('Ligar a');
  // "Login" is missing because the shell is already linked to it, and the text card is not
  // offered. "Embaixo" is, although its folder shows another card.
  expect(menu('link-to')).toEqual(['Chefe', 'Sem título', 'Embaixo']);
  choose('Chefe');
  expect(engine.intents.at(-1)).toMatchObject({ kind: 'connectNodes', to: 'maestro', connectionKind: 'agentLink' });
  await cardMenu('shell');
  choose('Desligar de');
  // Now both links are listed, the one from the fixture and the one just made.
  expect(menu('unlink-from')).toEqual(['Login', 'Chefe', '—', 'Todas']);
  choose('Todas');
  // This leaves the workspace without links, so cases that expect "Desligar de" have to run before
  // this test.
  await vi.waitFor(() => expect(app.canvas.current!.store.base.connections).toEqual([]));
});

test('the menu of a group, from its name and from the group bar', async () => {
  engine.ready([...BASIC, 'groupPin']);
  const entries = ['Mover grupo para ›', '—', 'Renomear grupo…', 'Modo padrão do grupo', 'Cartão fixado ›'];
  rightClick(document.querySelector('.group-badge')!);
  expect(menu('group')).toEqual([...entries, 'Juntar em pasta', '—', 'Desagrupar']);
  choose('Cartão fixado');
  // The tick comes from the fixture, where maestro is pinned; "Nenhum" stands for a group without
  // a pinned card.
  expect(menu('pinned')).toEqual(['Nenhum', 'Login', '✓Chefe']);
  choose('Juntar em pasta');
  // Once the group is a folder, its pinned card is the selected one, and the menu below offers
  // "Espalhar" where it had "Juntar em pasta".
  expect([...app.canvas.current!.chosen.selection]).toEqual(['maestro']);

  rightClick(document.querySelector('#groupbar [data-group=g]')!);
  expect(menu('group')).toEqual([...entries, 'Espalhar', '—', 'Desagrupar']);
  closeMenu();
  rightClick([...document.querySelectorAll('#groupbar .gb-item')].at(-1)!); // the cards without a group
  expect(menu('group')).toEqual([]);
});

test('the "+" of a folder makes a tab like its terminal', async () => {
  engine.ready(BASIC);
  // The menu is opened directly, without the button, so the anchor is a made-up rectangle. Top has
  // no title, hence "Sem título" in the first entry.
  app.folders.newTabMenu(app.canvas.current!.cards.get('top')!, new DOMRect(200, 100, 20, 20));
  expect(menu('new-tab')).toEqual(['Terminal como “Sem título”', 'Shell na mesma pasta', 'Nota']);
});
