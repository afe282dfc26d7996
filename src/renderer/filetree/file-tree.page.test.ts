/*
 * Drives file tree cards in a browser page against a PageEngine that answers from the disk and git
 * variables. Tests change those variables or swap an answer, act through pointer events, keys,
 * engine events or the card's own methods, and then read the rows from the document or the record
 * from the canvas store. The setup fills the shared variables anew each time. Expectations that
 * hang on an answer nobody awaited sit in vi.waitFor; bare ones follow an awaited call or pin down
 * what must hold at once.
 */
import { page } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { card, terminal, workspaceOf } from '../../../test/cards.ts';
import { listing, repository, tree } from '../../../test/file-trees.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { FileTree } from '../../shared/card-specs.ts';
import type { GitReport } from '../../shared/git.ts';
import { LOCAL } from '../../shared/target.ts';
import type { App } from '../app.ts';
import { closeMenu } from '../ui/menu.ts';
import { currentSheet } from '../ui/sheet.ts';
import '../styles/kit.css';
import '../styles/canvas.css';
import '../styles/file-tree.css';
import type { FileTreeCard } from './card.ts';
import { showOnlyChanged } from './view-menu.ts';

// File trees in their window, with an engine whose disk is a table.

const HOST = { kind: 'host', alias: 'api' } as const;
let engine: PageEngine;
let app: App;
let treeCard: FileTreeCard;
/**
 * Maps a folder's path to its entries, where a trailing slash makes a folder. A path without a key
 * cannot be listed, so deleting a key makes that folder fail.
 */
let disk: Record<string, readonly string[]>;
let git: GitReport | null;

/**
 * Answers each asked path with its listing, or with null when the disk has no such key. The git
 * report is added only when the request has a git field, and it is read at that moment, so a test
 * that reassigns git sees it from the next listing on.
 */
const answerList = ({ paths, git: asked }: Record<string, unknown>) => {
  const folders = (paths as string[]).map((path) => [path, disk[path] ? listing(path, ...disk[path]) : null]);
  return { ok: { folders: Object.fromEntries(folders) as object, ...(asked !== undefined && { git }) } };
};

beforeEach(async () => {
  await page.viewport(1400, 900);
  disk = { '/p': ['src/', 'Émile.txt:1200', 'leia.md'], '/p/src': ['app.ts', 'zoo/'], '/q': ['x'], '/': ['p/', 'q/'] };
  git = null;
  engine = new PageEngine();
  const frame = { x: 20, y: 20, w: 340, h: 460 };
  const nodes = [
    card('t', { kind: 'fileTree', frame, title: 'p', fileTree: tree() }),
    terminal('shell', { frame: { x: 500, y: 20, w: 400, h: 300 } }),
    terminal('menu', {
      at: [900, 400],
      title: 'Menu',
      terminal: { target: LOCAL, agent: 'claude', chat: false, color: null },
    }),
    terminal('far', { at: [500, 400], terminal: { target: HOST, agent: 'shell', chat: false, color: null } }),
  ];
  engine.set(workspaceOf(nodes));
  // Starts again at zero for each test, so the first watch is w1 and the second w2. Tests that
  // send files.changed rely on these ids.
  let watches = 0;
  Object.assign(engine.answers, {
    'files.list': answerList,
    'files.watch': () => ({ ok: { watch: `w${++watches}` } }),
    'files.resolve': () => ({ ok: { paths: ['/home/ana'] } }),
  });
  app = await openWindow(engine);
  engine.ready(['files', 'files.watch', 'cables']);
  // The first listing has to be on screen before a test begins, since row() looks up drawn rows.
  // The names come without the slash and the “:1200” of the disk entries.
  await vi.waitFor(() => expect(rows()).toEqual(['src', 'Émile.txt', 'leia.md']));
  treeCard = app.extras.now!.trees.card('t')!;
  app.canvas.view.set({ x: 300, y: 60, zoom: 1 }, true);
});

// The helpers below search the whole document, so a sheet, menu or row left over would be found by
// the next test.
afterEach(() => {
  currentSheet()?.close();
  closeMenu();
  for (const id of app.canvas.boards.keys()) app.canvas.removeBoard(id);
  document.body.replaceChildren();
});

const names = (selector: string) =>
  [...document.querySelectorAll(`${selector} > .ft-name`)].map((el) => el.textContent);
const rows = () => names('.ft-row');
const chosen = () => names('.ft-row[aria-selected=true]');
/**
 * Pairs rows and names by index, which holds while each row has exactly one .ft-name as a direct
 * child. An absent name gives index -1 and so undefined, which the “!” hides until the element is
 * used.
 */
const row = (name: string) => [...document.querySelectorAll<HTMLElement>('.ft-row')][rows().indexOf(name)]!;
const key = (name: string, more: KeyboardEventInit = {}) =>
  treeCard.rows.el.dispatchEvent(new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true, ...more }));
const pointer = (el: Element, type: string, more: PointerEventInit = {}) =>
  el.dispatchEvent(new PointerEvent(type, { bubbles: true, cancelable: true, button: 0, ...more }));
/**
 * Sends the three events in the order a browser does, with the same modifiers on each. Tests that
 * hold a button send pointerdown alone instead.
 */
function click(el: Element, more: PointerEventInit = {}) {
  pointer(el, 'pointerdown', more);
  pointer(el, 'pointerup', more);
  el.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1, ...more }));
}
/**
 * Reads the record in the canvas store rather than the drawn rows. The two can differ for a
 * moment, as rows may change before the record does.
 */
const spec = (): FileTree => app.canvas.current!.store.view.nodes.find(({ id }) => id === 't')!.fileTree!;

test('a click opens a folder, the record keeps it, and another one closes what lies in it too', async () => {
  click(row('src'));
  await vi.waitFor(() => expect(rows()).toEqual(['src', 'zoo', 'app.ts', 'Émile.txt', 'leia.md']));
  // Has to be on the disk before the click on zoo, or the listing would come back null and the
  // folder would close again.
  disk['/p/src/zoo'] = ['lion'];
  click(row('zoo'));
  await vi.waitFor(() => expect(rows()).toContain('lion'));
  expect(spec().expanded).toEqual(['/p/src', '/p/src/zoo']);
  click(row('src'));
  // Closing draws at once, so no wait is needed here; the record follows later. Both paths leave
  // it, because /p/src/zoo lies within /p/src.
  expect(rows()).toEqual(['src', 'Émile.txt', 'leia.md']);
  await vi.waitFor(() => expect(spec().expanded).toEqual([]));
});

test('a folder that does not open stays closed, and the person hears of it', async () => {
  // The listing of /p/src now comes back null. The folder is first put among the expanded ones,
  // then the failed load brings the toast and the path is taken out again.
  delete disk['/p/src'];
  click(row('src'));
  await vi.waitFor(() => expect(app.toasts.texts).toEqual(['Não consegui abrir /p/src.']));
  await vi.waitFor(() => expect(spec().expanded).toEqual([]));
});

test('of thousands of rows those in sight are drawn, and a listing without news writes nothing', async () => {
  disk['/p'] = Array.from({ length: 5000 }, (_, index) => `file${index}`);
  await treeCard.listing.refresh();
  expect(treeCard.rows.all).toHaveLength(5000);
  await vi.waitFor(() => expect(rows()[0]).toBe('file0'));
  const written: MutationRecord[] = [];
  const watch = new MutationObserver((records) => written.push(...records));
  // Watches the whole body for every kind of change, so even an attribute written again with the
  // same value would count as a write.
  watch.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  await treeCard.listing.refresh();
  expect(written).toEqual([]);
  watch.disconnect();

  // Far beyond the end on purpose: the browser clamps scrollTop to the last possible position,
  // which brings file4999 into view.
  treeCard.rows.el.scrollTop = 1e6;
  await vi.waitFor(() => expect(rows().at(-1)).toBe('file4999'));
  expect(rows().length).toBeLessThan(60);
  key('f');
  expect(chosen()).toEqual(['file0']); // it came into sight
});

test('rows stay where they are while a button is held on them', async () => {
  const held = row('leia.md');
  // Only the press is sent, so the button counts as held while the new listing arrives. The
  // refresh is awaited, yet the old rows must still be there; the release lets the new ones be
  // drawn.
  pointer(held, 'pointerdown');
  disk['/p'] = ['a', 'leia.md'];
  engine.event('files.changed', { watch: 'w1', folders: ['/p'] });
  await treeCard.listing.refresh();
  expect(rows()).toEqual(['src', 'Émile.txt', 'leia.md']);
  pointer(held, 'pointerup');
  await vi.waitFor(() => expect(rows()).toEqual(['a', 'leia.md']));
  // The very same element is kept for a path that is still listed, not a new one with the same
  // name.
  expect(row('leia.md')).toBe(held);
});

test('late answers change nothing', async () => {
  // Holds one function per files.list request, in the order they were asked, so the test decides
  // which request is answered first. Calling it with names settles that request.
  const answers: ((names: readonly string[] | null) => void)[] = [];
  engine.answers['files.list'] = ({ paths }) =>
    new Promise((settle) => {
      const [path] = paths as string[];
      const listed = (found: readonly string[] | null) => ({ [path!]: found && listing(path!, ...found) });
      answers.push((found) => settle({ ok: { folders: listed(found) } }));
    });
  const both = [treeCard.listing.load(['/p']), treeCard.listing.load(['/p'])];
  // The second request is answered before the first. The older answer, arriving last, must not
  // replace the rows of the newer one.
  answers[1]!(['new']);
  answers[0]!(['old']);
  await Promise.all(both);
  expect(rows()).toEqual(['new']);

  const late = treeCard.listing.load(['/p']);
  treeCard.travel.go('/q');
  // Request 2 is the load of /p and request 3 comes from travel.go, which has to ask at once for
  // this index to exist. The answer for /p then arrives after the tree has left that folder.
  answers[3]!(['there']);
  await vi.waitFor(() => expect(rows()).toEqual(['there']));
  answers[2]!(['old']);
  await late;
  expect(rows()).toEqual(['there']);
});

test('keys choose rows, and none of them reaches the canvas', async () => {
  // Loads the children ahead of time, so that ArrowRight can open src and the next ArrowDown finds
  // zoo without waiting for an answer.
  await treeCard.listing.load(['/p/src']);
  key('ArrowDown');
  expect(chosen()).toEqual(['src']);
  key('ArrowRight');
  key('ArrowDown');
  key('ArrowDown', { shiftKey: true });
  expect(chosen()).toEqual(['zoo', 'app.ts']);
  // From inside a folder ArrowLeft goes to the folder itself; pressed again on the open folder, it
  // closes it.
  key('ArrowLeft');
  expect(chosen()).toEqual(['src']);
  key('ArrowLeft');
  expect(rows()).toEqual(['src', 'Émile.txt', 'leia.md']);
  // The letters add up to one search that ignores case and accents, so “emi” finds Émile.txt.
  for (const letter of 'emi') key(letter);
  expect(chosen()).toEqual(['Émile.txt']);
  key('a', { code: 'KeyA', ctrlKey: true });
  expect(chosen()).toHaveLength(3);
  // With the card selected, a Delete or Backspace that got through to the canvas would have
  // something to act on. Neither a sheet nor a request may follow.
  app.canvas.select(['t']);
  const asked = engine.asked.length;
  key('Delete');
  key('Backspace');
  expect(currentSheet()).toBeUndefined();
  expect(engine.asked).toHaveLength(asked);
});

test('Ctrl and Shift choose several, and a plain click leaves one', () => {
  click(row('leia.md'));
  click(row('src'), { shiftKey: true });
  expect(chosen()).toHaveLength(3);
  // Ctrl takes a row that is already chosen out of the range, leaving the two around it.
  click(row('Émile.txt'), { ctrlKey: true });
  expect(chosen()).toEqual(['src', 'leia.md']);
  expect(rows()).toHaveLength(3); // no folder was opened
  // Pressing on one of several chosen rows keeps them all; the choice shrinks to one row only with
  // the complete click.
  pointer(row('leia.md'), 'pointerdown');
  expect(chosen()).toHaveLength(2);
  click(row('leia.md'));
  expect(chosen()).toEqual(['leia.md']);
});

test('the filter lists what it finds with its folder, and Escape takes it back', async () => {
  await treeCard.listing.load(['/p/src']);
  key('f', { code: 'KeyF', ctrlKey: true });
  const field = document.activeElement as HTMLInputElement;
  // Of the names loaded so far, src, Émile.txt, leia.md, app.ts and zoo, only two contain an e
  // once case and accents are ignored.
  field.value = 'E';
  field.dispatchEvent(new InputEvent('input'));
  expect(rows()).toEqual(['Émile.txt  —  /p', 'leia.md  —  /p']);
  field.value = 'nada';
  field.dispatchEvent(new InputEvent('input'));
  expect(document.querySelector('.ft-empty')!.textContent).toBe('Nenhum nome assim nas pastas abertas');
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  expect(rows()).toHaveLength(3);
  // Escape gives the focus back to the rows, so that the arrow keys work on them again.
  expect(document.activeElement).toBe(treeCard.rows.el);
});

test('the tree goes up, back and forward, and a typed path is trimmed', async () => {
  const press = (title: string) => click(document.querySelector(`.ft-bar [data-tip="${title}"]`)!);
  press('Pasta de cima');
  await vi.waitFor(() => expect(rows()).toEqual(['p', 'q']));
  expect(document.querySelector<HTMLButtonElement>('.ft-bar [data-tip="Pasta de cima"]')!.disabled).toBe(true);
  const path = document.querySelector<HTMLInputElement>('.ft-path > input')!;
  path.focus();
  path.value = ' /q ';
  path.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(document.activeElement).toBe(treeCard.rows.el);
  await vi.waitFor(() => expect(rows()).toEqual(['x']));
  // The places visited are /p, / and /q. Two steps back reach /p without waiting in between, and
  // one step forward leads to / again.
  press('Voltar');
  press('Voltar');
  await vi.waitFor(() => expect(rows()).toContain('leia.md'));
  press('Avançar');
  expect(spec().root).toBe('/p'); // stored once the click has been handled
  await vi.waitFor(() => expect(spec().root).toBe('/'));

  // The parent of ~ can be told only from its real path, /home/ana, which files.resolve gives.
  // That leads to /home, which the disk lacks: the tree still moves there and shows the failure.
  disk['~'] = ['doc'];
  press('Pasta pessoal');
  press('Pasta de cima');
  await vi.waitFor(() => expect(spec().root).toBe('/home'));
  await vi.waitFor(() => expect(treeCard.message.text).toBe('Não consegui abrir /home.'));
});

test('a cable holds the tree to the machine of its terminal, and brings it to that folder', async () => {
  engine.answers['terminal.cwd'] = () => ({ ok: { directory: '/q' } });
  // Announces terminal.cwd, which the setup leaves out, before the cable is made.
  engine.ready(['files', 'cables', 'terminal.cwd']);
  app.intents.send(app.canvas.current!, { kind: 'connectNodes', from: 'shell', to: 't', connectionKind: 'context' });
  await vi.waitFor(() => expect(rows()).toEqual(['x']));
  // The cable ties the tree to the local machine, so a move to HOST is refused with a toast and
  // the target stays as it was.
  treeCard.travel.go('~', HOST);
  expect(app.toasts.texts.at(-1)).toContain('ligada a um terminal em Este computador');
  expect(treeCard.spec.target).toEqual({ kind: 'local' });
  const shell = { id: 'shell', title: '', kind: 'Terminal', linked: true };
  const menu = { id: 'menu', title: 'Menu', kind: 'Claude Code', linked: false };
  // Only the cabled terminal is among the agents, while askable also holds the uncabled one on the
  // same machine. The terminal far, on HOST, is in neither.
  expect([treeCard.host.agents('t'), treeCard.host.askable('t')]).toEqual([[shell], [menu, shell]]);
});

test('a cable to a terminal of another machine takes the tree there, where it moves freely', async () => {
  engine.answers['terminal.cwd'] = () => ({ ok: { directory: '/q' } });
  engine.ready(['files', 'cables', 'terminal.cwd']);
  // The cable starts at the tree this time, and the tree still follows the terminal. The later
  // move names no machine and stays on HOST.
  app.intents.send(app.canvas.current!, { kind: 'connectNodes', from: 't', to: 'far', connectionKind: 'context' });
  await vi.waitFor(() => expect(spec()).toMatchObject({ root: '/q', target: HOST }));
  treeCard.travel.go('/p');
  await vi.waitFor(() => expect(spec()).toMatchObject({ root: '/p', target: HOST }));
});

test('another machine closes the open file, and the card is as wide as before', async () => {
  const width = () => app.canvas.current!.store.view.nodes.find(({ id }) => id === 't')!.frame.w;
  await treeCard.filePane.open('/p/leia.md');
  // Opening a file widens the card from the 340 of the setup to 1100; leaving the machine closes
  // the file and brings back 340.
  await vi.waitFor(() => expect(width()).toBe(1100));
  treeCard.travel.go('/q', HOST);
  await vi.waitFor(() => expect(spec()).toMatchObject({ openFile: null, target: HOST }));
  expect(width()).toBe(340);
});

test('a server whose key waits for the person is asked about from its tree, which opens then', async () => {
  const hostKey = { alias: 'api', name: 'API', host: 'h', fingerprint: 'SHA256:x', keyType: 'ED25519' };
  // Finds the button only while it is shown, so null at the end means that it is hidden again.
  const check = () => treeCard.message.el.querySelector<HTMLElement>('button:not([hidden])');
  engine.answers['files.list'] = () => ({ err: { code: 'refused', msg: 'A chave de “API” mudou.' } });
  // Listings are refused until the key is accepted; from then on the normal answers return, which
  // lets the tree open without another step by the test.
  engine.answers['server.trustHost'] = () => {
    engine.answers['files.list'] = answerList;
    return { ok: {} };
  };
  engine.event('server.status', { alias: 'api', state: 'failed', hostKey });
  treeCard.travel.go('/q', HOST);
  await vi.waitFor(() => expect(treeCard.message.text).toBe('A chave de “API” mudou.'));
  click(check()!);
  // Throws and is tried again while no sheet is open, so the click lands once, when the sheet is
  // there.
  await vi.waitFor(() => currentSheet()!.el.querySelector<HTMLElement>('.primary')!.click());
  await vi.waitFor(() => expect(rows()).toEqual(['x']));
  expect(engine.of('server.trustHost')).toEqual([{ alias: 'api', fingerprint: 'SHA256:x' }]);
  expect([treeCard.message.text, check()]).toEqual(['', null]);
});

test('a file that could not be read is read once its machine answers again', async () => {
  const lost = () => ({ err: { code: 'failed', msg: 'Sem resposta.' } });
  // The read and the listing both fail, as for a machine that does not answer. Only the listing is
  // mended later by hand; its success has to cause the second read.
  Object.assign(engine.answers, { 'files.read': lost, 'files.list': lost });
  await treeCard.filePane.open('/p/leia.md');
  await treeCard.listing.refresh();
  expect(treeCard.message.text).toBe('Sem resposta.');
  engine.answers['files.list'] = answerList;
  await treeCard.listing.refresh();
  await vi.waitFor(() => expect(engine.of('files.read')).toHaveLength(2));
});

test('the watch follows what the tree shows, and takes only its own events', async () => {
  const asked = () => engine.of('files.watch').map(({ folders }) => folders);
  await vi.waitFor(() => expect(treeCard.watch.isLive).toBe(true));
  click(row('src'));
  await vi.waitFor(() => expect(asked()).toEqual([['/p'], ['/p', '/p/src']]));
  // A new watch replaces the old one, and w1 is given back. Its late event must be ignored, while
  // the one from w2 counts, which makes one event in all.
  expect(engine.of('files.unwatch')).toEqual([{ watch: 'w1' }]);
  await vi.waitFor(() => expect(treeCard.watch.isLive).toBe(true));
  disk['/p/src'] = ['new.ts'];
  engine.event('files.changed', { watch: 'w1', folders: ['/p/src'] });
  engine.event('files.changed', { watch: 'w2', folders: ['/p/src', '/elsewhere'] });
  await vi.waitFor(() => expect(rows()).toContain('new.ts'));
  expect(treeCard.stats.watchEvents).toBe(1);

  engine.answers['files.watch'] = () => ({ err: { code: 'failed', msg: 'demais' } });
  click(row('src'));
  await vi.waitFor(() => expect(asked()).toHaveLength(3));
  await vi.waitFor(() => expect(treeCard.watch.isLive).toBe(false));
  // The same folders were just refused, so another sync must not ask for them again; the count
  // stays at three.
  treeCard.watch.sync();
  expect(asked()).toHaveLength(3);
  // Moves the card out of sight. Although the watch is not live, a polling round must then ask for
  // nothing.
  app.canvas.view.set({ x: -4000, y: 0, zoom: 1 }, true);
  const lists = engine.of('files.list').length;
  treeCard.poll.round();
  expect(engine.of('files.list')).toHaveLength(lists);
});

test('a tree whose folder is gone looks by itself until it is back', async () => {
  await vi.waitFor(() => expect(treeCard.watch.isLive).toBe(true));
  const there = disk['/p']!;
  delete disk['/p'];
  // The event makes the tree list a folder that is gone, and its watch ends. No further event can
  // tell of the return, so a polling round has to find it.
  engine.event('files.changed', { watch: 'w1', folders: ['/p'] });
  await vi.waitFor(() => expect(treeCard.watch.isLive).toBe(false));
  disk['/p'] = [...there, 'new.ts'];
  treeCard.poll.round();
  await vi.waitFor(() => expect(rows()).toContain('new.ts'));
  await vi.waitFor(() => expect(treeCard.watch.isLive).toBe(true));
});

test('git colours the rows, and its chip and banner tell the state', async () => {
  const chip = document.querySelector<HTMLElement>('.ft-chip[name=git]')!;
  expect(chip.hidden).toBe(true);
  git = repository({ 'leia.md': 'modified', 'src/new.ts': 'untracked' }, {}, { ahead: 1, behind: 2 });
  await treeCard.listing.refresh();
  expect(chip.textContent).toBe('main 2 ↑1 ↓2');
  expect(chip.dataset.tip).toBe('Branch main: 2 mudanças, 1 para enviar, 2 para trazer');
  expect(row('leia.md').title).toBe('Zero KB · modificado (M)');
  showOnlyChanged(treeCard, true);
  // Only changed files and the folders leading to them are left. The row new.ts comes from the git
  // report alone, for the disk has no such file and src was never opened.
  expect(rows()).toEqual(['src', 'new.ts', 'leia.md']);

  git = repository({ 'leia.md': 'conflicted' }, { merging: 'dev', marked: ['leia.md'] }, { branch: null });
  await treeCard.listing.refresh();
  expect(chip.textContent).toBe('1234567 · merge');
  expect(document.querySelector('.ft-banner')!.textContent).toContain('Merge de dev com conflito em 1 arquivo.');
});

test('the tree tool asks where, and makes the tree where it was drawn', async () => {
  const frame = { x: 0, y: 600, w: 400, h: 500 };
  app.tools.draw('fileTree', frame);
  await vi.waitFor(() => expect(currentSheet()?.name).toBe('new-tree'));
  const folder = document.querySelector<HTMLInputElement>('.sheet [name=folder]')!;
  expect(folder.value).toBe('~');
  folder.value = ' /q ';
  currentSheet()!.options.onSubmit!();
  await vi.waitFor(() =>
    expect(engine.intents.at(-1)).toEqual({ kind: 'createFileTree', frame, target: { kind: 'local' }, root: '/q' }),
  );
  // The four cards of the setup and the new one.
  await vi.waitFor(() => expect(app.canvas.current!.cards.size).toBe(5));
});

test('Ctrl+Shift+E puts the folder of the terminal beside it, linked by a cable', async () => {
  app.canvas.select(['shell']);
  app.keys.run({ kind: 'fileTree' });
  await vi.waitFor(() => expect(app.canvas.current!.store.view.connections).toHaveLength(1));
  const [made, cable] = engine.intents.slice(-2);
  // The tree stands 20 to the right of the terminal: 500 + 400 + 20 = 920. It takes over the
  // terminal's top and height. The intent that makes it goes out before the cable's, which needs
  // both ends.
  expect(made).toMatchObject({ kind: 'createFileTree', root: '~', frame: { x: 920, y: 20, w: 380, h: 300 } });
  expect(cable).toMatchObject({ kind: 'connectNodes', from: 'shell', connectionKind: 'context' });
});
