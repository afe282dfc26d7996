/*
 * Opens a window in a browser page with two trees and a terminal: `here` shows /p of this
 * computer, `there` shows /q of a server. The tests start an action through a card, its menu, a
 * key or a drop, answer the sheets that come up, and compare what the engine was asked for or what
 * the person gets to read. The engine's answers are read from `disk`, `git` and `clipboard`, so a
 * test that sets `git` has to refresh the listing before the card knows of it. One document serves
 * all tests, which is why sheets, menus and boards are cleared after each.
 */
import { page } from '@vitest/browser/context';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { card, terminal, workspaceOf } from '../../../test/cards.ts';
import { listing, repository, tree } from '../../../test/file-trees.ts';
import { ownTime } from '../../../test/pages/own-time.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { GitReport } from '../../shared/git.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import type { App } from '../app.ts';
import { noteTyping } from '../base/typing-watch.ts';
import { quickLook } from '../quicklook/quick-look.ts';
import type { TerminalCard } from '../terminals/card.ts';
import { closeMenu } from '../ui/menu.ts';
import { currentSheet } from '../ui/sheet.ts';
import type { FileTreeCard } from './card.ts';
import { GitRunner } from './git-runner.ts';
import { copyInto } from './operations/copy-items.ts';
import { moveTo } from './operations/move-items.ts';
import { makeItem } from './operations/new-item.ts';
import { DRAG_TYPE, treeDrag } from './tree-drag.ts';

// What a person does with files, against an engine that only notes what it is asked to do.

const HOST = { kind: 'host', alias: 'api' } as const;
const LOCAL = { kind: 'local' } as const;
/**
 * A slash at the end makes a folder. `A.txt` differs from `a.txt` by case alone, for the clash on
 * a server, and the last name has a line break and a closing space.
 */
const disk: Record<string, readonly string[]> = {
  '/p': ['src/', 'a.txt', 'b.txt'],
  '/p/src': ['a.txt'],
  '/q': ['A.txt', 'uma\nnota '],
};
let engine: PageEngine;
let app: App;
let here: FileTreeCard;
let there: FileTreeCard;
let git: GitReport | null;
let clipboard: string;

beforeEach(async () => {
  await page.viewport(1400, 900);
  // These outlive a test, so they are set back here; `disk` is not, and whoever changes it has to
  // restore it.
  git = null;
  clipboard = '';
  engine = new PageEngine();
  const frame = { x: 0, y: 0, w: 340, h: 460 };
  const nodes = [
    card('here', { kind: 'fileTree', frame, fileTree: tree({ expanded: ['/p/src'] }) }),
    card('there', { kind: 'fileTree', frame: { ...frame, x: 400 }, fileTree: tree({ root: '/q', target: HOST }) }),
    terminal('shell', { frame: { ...frame, x: 800 } }),
  ];
  engine.set(workspaceOf(nodes));
  // The listing is worked out at the time of the call, so later changes to `disk` and `git` show
  // in the next one. A folder that `disk` lacks comes back as null, and the git report goes along
  // only when it is asked for /p.
  Object.assign(engine.answers, {
    'files.list': ({ paths, git: asked }) => ({
      ok: {
        folders: Object.fromEntries(
          (paths as string[]).map((path) => [path, disk[path] ? listing(path, ...disk[path]) : null]),
        ) as object,
        ...(asked === '/p' && { git }),
      },
    }),
    'files.resolve': ({ paths }) => ({ ok: { paths } }),
    'files.op': () => ({ ok: {} }),
    'files.copy': () => ({ ok: {} }),
    'files.toTerminal': ({ items }) => ({ ok: { paths: (items as { path: string }[]).map(({ path }) => path) } }),
    'files.drops': () => ({ ok: { path: '/drops' } }),
  } satisfies PageEngine['answers']);
  // Files are refused here, so a copy has to fall back to paths as text, and a paste has to read
  // them from there.
  Object.assign(engine.native, {
    writeFilesClipboard: () => Promise.reject(new Error('no files here')),
    clipboardFiles: async () => [],
    writeClipboard: (text: string) => void (clipboard = text),
    readClipboard: async () => clipboard,
  });
  app = await openWindow(engine);
  // `attachments` is left out: the drop on the canvas is tested without it first.
  engine.ready(['files', 'copyProgress', 'dropsFolder']);
  // Four rows in `here`, with /p/src open, and two in `there`.
  await vi.waitFor(() => expect(document.querySelectorAll('.ft-row')).toHaveLength(6));
  const { trees } = app.extras.now!;
  [here, there] = [trees.card('here')!, trees.card('there')!];
});

afterEach(() => {
  // What `currentSheet` knows is shared by the whole page, so a sheet left open would be taken for
  // that of the next test.
  currentSheet()?.close();
  closeMenu();
  for (const id of app.canvas.boards.keys()) app.canvas.removeBoard(id);
  document.body.replaceChildren();
});

/**
 * Works only for paths that were listed before, as the items come from the model.
 */
const item = (card: FileTreeCard, path: string) => card.model.items.get(path)!;
const refs = (card: FileTreeCard, ...paths: string[]) => paths.map((path) => card.ref(item(card, path)));
const asked = (method: string) => engine.of(method);
const sheet = async (name: string) => {
  await vi.waitFor(() => expect(currentSheet()?.name).toBe(name));
  return currentSheet()!.el;
};
async function answer(name: string, button: string): Promise<string> {
  const el = await sheet(name);
  // Read before the click, which may take the sheet away.
  const text = el.textContent;
  el.querySelector<HTMLButtonElement>(`[name=${button}]`)!.click();
  return text;
}
/**
 * For what must not happen there is nothing to wait for, so a wrong request gets 50 ms to show
 * itself.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve, 50));
/**
 * The menu comes only after the clipboard was asked, so its labels cannot be read right after the
 * call.
 */
const openMenu = async (card: FileTreeCard, path: string | null) => {
  card.actions.contextMenu(path === null ? null : item(card, path), { x: 300, y: 100 });
  await vi.waitFor(() => expect(document.querySelector('[data-menu=tree]')).not.toBeNull());
  return [...document.querySelectorAll<HTMLElement>('[data-menu=tree] .label')];
};
const menuLabels = async (card: FileTreeCard, path: string | null) => {
  const labels = (await openMenu(card, path)).map((el) => el.textContent);
  // An open menu would satisfy the wait of the next `openMenu` at once, with the old labels.
  closeMenu();
  return labels;
};

test('the menu is about the row under the pointer, or about all chosen ones when it is among them', async () => {
  here.selection.select(['/p/a.txt', '/p/b.txt']);
  // This row is not among the chosen ones, so the two files do not count.
  expect(await menuLabels(here, '/p/src')).toContain('Entrar na pasta');
  const several = await menuLabels(here, '/p/b.txt');
  expect(several).not.toContain('Renomear');
  expect(several).toContain('Mover para a Lixeira');
  expect(await menuLabels(here, null)).toEqual(['Colar', 'Nova pasta…', 'Novo arquivo…', 'Mostrar na pasta']);
  expect(await menuLabels(there, null)).toEqual(['Colar', 'Nova pasta…', 'Novo arquivo…']);
  expect(await menuLabels(there, '/q/A.txt')).toContain('Excluir…');
  engine.native.clipboardFiles = () => new Promise(() => {}); // the program that copied last hangs
  // Only the limit of 500 ms lets this menu open; it then takes the paste for possible.
  expect(await menuLabels(there, null)).toContain('Colar');
});

test('a deleted file can only be looked at and brought back', async () => {
  // The ignored file is for the last line: git tells of it, yet it has no change to discard.
  git = repository({ 'gone.txt': 'deleted', 'a.txt': 'ignored' });
  await here.listing.refresh();
  const ghost = here.rows.all.find(({ item: { ghost } }) => ghost)!.item;
  here.actions.contextMenu(ghost, { x: 300, y: 100 });
  await vi.waitFor(() => expect(document.querySelector('[data-menu=tree]')).not.toBeNull());
  const labels = [...document.querySelectorAll('[data-menu=tree] .label')].map((el) => el.textContent);
  closeMenu();
  // Paste and the new items are about the folder that held the file, so they stay. Copying,
  // renaming and removing need a file that is there.
  expect(labels.filter((label) => !['Ver diff', 'Abrir no painel'].includes(label))).toEqual([
    'Colar',
    'Nova pasta…',
    'Novo arquivo…',
    'Descartar mudanças…',
  ]);
  expect(await menuLabels(here, '/p/a.txt')).not.toContain('Descartar mudanças…');
});

/**
 * The button pressed, and the copies asked for after it. /p/src has an `a.txt` already, so the
 * pasted one clashes, and `a 2.txt` is the next free name.
 */
const conflicts: [button: string, copies: object[]][] = [
  ['cancel', []],
  ['replace', [{ name: 'a.txt', replace: true }]],
  ['keep-both', [{ name: 'a 2.txt', replace: false }]],
];
for (const [button, copies] of conflicts) {
  test(`a paste over a file: ${button}`, async () => {
    here.actions.copy(refs(here, '/p/a.txt', '/p/src'));
    await vi.waitFor(() => expect(clipboard).toBe('/p/a.txt\n/p/src')); // the desktop takes no files
    here.actions.paste('/p/src'); // the folder itself stays out
    await answer('file-conflict', button);
    // With no copies expected the next wait would pass at once on the empty list, before a wrong
    // copy could come.
    if (copies.length === 0) await settled();
    await vi.waitFor(() => expect(asked('files.copy')).toHaveLength(copies.length));
    expect(asked('files.copy')).toMatchObject(copies);
  });
}

test('copies beside the item take the next free name without a question', async () => {
  here.actions.duplicate(refs(here, '/p/a.txt', '/p/src'));
  // The number goes before the extension, and at the end of a folder's name.
  await vi.waitFor(() => expect(asked('files.copy').map(({ name }) => name)).toEqual(['a 2.txt', 'src 2']));
});

test('on a server nothing is deleted without a yes', async () => {
  there.actions.remove(refs(there, '/q/A.txt'));
  expect(await answer('delete-files', 'cancel')).toContain('Num servidor não há Lixeira');
  await settled();
  expect(asked('files.op')).toEqual([]);
  there.actions.remove(refs(there, '/q/A.txt'));
  await answer('delete-files', 'confirm');
  // The whole list is compared, so this also shows that the cancelled round sent nothing late.
  await vi.waitFor(() => expect(asked('files.op')).toEqual([{ op: 'delete', target: HOST, paths: ['/q/A.txt'] }]));
});

test('what the trash refuses is asked about, and only that', async () => {
  const refusal: EngineReply = { err: { code: 'notrash', msg: 'x', paths: ['/p/b.txt'] } };
  // The trash refuses `b.txt` alone, so `a.txt` counts as gone and must not turn up in the
  // question or in the deletion.
  engine.answers['files.op'] = ({ op }) => (op === 'trash' ? refusal : { ok: {} });
  here.actions.remove(refs(here, '/p/a.txt', '/p/b.txt'));
  expect(await answer('delete-files', 'confirm')).toContain('“b.txt”');
  await vi.waitFor(() =>
    expect(asked('files.op').map(({ op, paths }) => [op, paths])).toEqual([
      ['trash', ['/p/a.txt', '/p/b.txt']],
      ['delete', ['/p/b.txt']],
    ]),
  );
});

/** Answers what the person reads afterwards. */
async function move(path: string, machine: string, folder: string): Promise<string | undefined> {
  // A fixed list, so that the picker has exactly the two labels the test looks for.
  vi.spyOn(here.host, 'machines').mockReturnValue([
    { value: '', label: 'Este computador' },
    { value: 'api', label: 'API' },
  ]);
  const done = moveTo(here, refs(here, path));
  const el = await sheet('move-files');
  el.querySelector<HTMLButtonElement>('[name=where]')!.click();
  const machines = [...document.querySelectorAll<HTMLElement>('[data-picker=where] .kest-menu-item')];
  machines.find(({ textContent }) => textContent === machine)!.click();
  const field = el.querySelector<HTMLInputElement>('[name=folder]')!;
  field.value = folder;
  // Setting a value from code fires no event, so the sheet would not learn of the folder without
  // this one.
  field.dispatchEvent(new Event('input'));
  el.querySelector<HTMLButtonElement>('[name=confirm]')!.click();
  await done;
  // The newest message of the window, which may stem from an earlier move when this one says
  // nothing.
  return app.toasts.texts.at(-1);
}

test('an item leaves its machine only after its copy is whole', async () => {
  engine.answers['files.copy'] = () => ({ err: { code: 'failed', msg: 'sem espaço' } });
  const kept = 'A cópia de b.txt não chegou inteira; o original ficou onde estava.';
  expect(await move('/p/b.txt', 'API', '/q')).toBe(kept);
  expect(await move('/p/a.txt', 'API', '/q')).toBe('Já existe “a.txt” em api:/q.'); // servers may not tell a from A
  // Neither the failed copy nor the clash of names may cost the original.
  expect(asked('files.op')).toEqual([]);
  engine.answers['files.copy'] = () => ({ ok: {} });
  // The engine only notes the deletion and `disk` keeps `b.txt`, so the same file can be moved
  // once more below.
  await move('/p/b.txt', 'API', '/q');
  await move('/p/b.txt', 'Este computador', '/p/src');
  // To another machine a move is a copy and then a deletion here; within one machine it is a
  // single `move`.
  expect(asked('files.op')).toEqual([
    { op: 'delete', target: LOCAL, paths: ['/p/b.txt'] },
    { op: 'move', target: LOCAL, path: '/p/b.txt', into: '/p/src', name: 'b.txt' },
  ]);
});

/**
 * Null means that the engine is asked for nothing: after Escape, for the old name with spaces
 * around it, for an empty name and for one with a slash.
 */
const names: [typed: string, key: string, name: string | null][] = [
  ['c.txt', 'Enter', 'c.txt'],
  ['c.txt', 'Escape', null],
  [' a.txt ', 'Enter', null],
  ['', 'Enter', null],
  ['x/y', 'Enter', null],
];
for (const [typed, key, name] of names) {
  test(`renaming to “${typed}” with ${key}`, async () => {
    here.actions.rename(item(here, '/p/a.txt'));
    const field = document.querySelector<HTMLInputElement>('.ft-rename')!;
    // The name is selected without its extension, so typing over it keeps `.txt`.
    expect(field.value.slice(field.selectionStart!, field.selectionEnd!)).toBe('a');
    field.value = typed;
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    // The field goes at once, also when the name was not taken.
    expect(document.querySelector('.ft-rename')).toBeNull();
    if (name === null) await settled();
    await vi.waitFor(() => expect(asked('files.op').map((params) => params.name)).toEqual(name === null ? [] : [name]));
  });
}

test.each([
  ['what was typed before its row came is its name', 'api\n', null, ['nova pasta', 'api']],
  ['whoever went on elsewhere is not called back', '', 'there', ['nova pasta']],
  ['nor is who closed its folder', '', 'closed', ['nova pasta']],
])('a new folder: %s', async (_, text, gone, names) => {
  const before = disk['/p/src']!;
  // Runs when the test fails too; otherwise the new folder would stay in `disk` for the tests
  // after it.
  onTestFinished(() => void (disk['/p/src'] = before));
  here.filter.focus();
  document.execCommand('insertText', false, 'b'); // among the rows that were found it would not show
  const making = makeItem(here, '/p/src', 'mkdir');
  // The folder is still being made and has no row. What is typed now has to be kept for it, and
  // the line break at the end of `api` counts as Enter.
  document.execCommand('insertText', false, text);
  if (gone === 'there') there.focusContent();
  if (gone === 'closed') here.folds.toggle(item(here, '/p/src'));
  // Changed before the test first waits, so the listing after the `mkdir` finds the folder.
  disk['/p/src'] = [...before, 'nova pasta/'];
  await making;
  // Opened again only so that the new row can be found below.
  if (gone === 'closed') here.folds.toggle(item(here, '/p/src'));
  await vi.waitFor(() => expect(here.rows.indexOf('/p/src/nova pasta')).toBeGreaterThan(0));
  expect(here.renaming).toBeNull();
  // The folder is made under its default name in all three cases; the typed name follows as a
  // second request.
  expect(asked('files.op').map(({ name }) => name)).toEqual(names);
});

test('a name that nobody touched stays, also one that no field can show', async () => {
  there.actions.rename(item(there, '/q/uma\nnota '));
  // A field of one line strips the line break from its value, so it differs from the real name
  // from the start. Leaving it must not take that difference for a new name.
  document.querySelector<HTMLInputElement>('.ft-rename')!.blur();
  expect(document.querySelector('.ft-rename')).toBeNull();
  await settled();
  expect(asked('files.op')).toEqual([]);
});

test('a merge is not taken back without a question, also when one of its files was settled and is staged', async () => {
  engine.answers['git.run'] = () => ({ ok: { ok: true } });
  // `marked` lists `b.txt` alone, so `a.txt` is the file that was settled already.
  git = repository({ 'a.txt': 'modified', 'b.txt': 'conflicted' }, { merging: 'dev', marked: ['b.txt'] });
  await here.listing.refresh();
  here.actions.runGit({ kind: 'abortMerge' });
  await answer('abort-merge', 'cancel');
  await settled();
  expect(asked('git.run')).toEqual([]);
  here.actions.runGit({ kind: 'abortMerge' });
  await answer('abort-merge', 'confirm');
  await vi.waitFor(() => expect(asked('git.run')).toHaveLength(1));
});

test('a side is chosen in the menu for a submodule in conflict', async () => {
  engine.answers['git.run'] = () => ({ ok: { ok: true } });
  // A folder that git itself tells of as changed is a submodule. It has to be in `marked` as well,
  // or the menu would offer no side.
  git = repository({ src: 'conflicted' }, { merging: 'dev', marked: ['src'] });
  await here.listing.refresh();
  expect(here.model.change(item(here, '/p/src'))).toBe('conflicted');
  const entries = await openMenu(here, '/p/src');
  expect(entries.map(({ textContent }) => textContent)).not.toContain('Descartar mudanças…'); // its own repository's
  entries.find(({ textContent }) => textContent === 'Ficar com dev')!.click();
  await vi.waitFor(() => expect(asked('git.run')).toHaveLength(1));
  // `dev` is the branch being merged, hence `theirs`, and the path is the one inside the
  // repository, not /p/src.
  expect(asked('git.run')).toMatchObject([{ action: { kind: 'keep', side: 'theirs', path: 'src' } }]);
});

test('who commits while the engine ends is told that git may have done it', async () => {
  git = repository({ 'a.txt': 'modified' });
  await here.listing.refresh();
  // The engine went without an answer, so nobody knows whether git finished the commit.
  engine.answers['git.run'] = () => ({ err: { code: 'lost', msg: '' } });
  const { context } = new GitRunner(here);
  const failure = await context.run({ kind: 'commit', paths: ['a.txt'], message: 'a', all: false });
  expect(failure).toBe('O git pode ter continuado sozinho: confira antes de tentar de novo.');
});

// In the second case `A.txt` is copied first, without a question; `a.txt` out of /p/src then meets
// the one in /p, and that question is the one that has to wait.
test.each([
  ['a look at it', () => there.actions.quickLook(refs(there, '/q/A.txt')), () => quickLook.shown],
  [
    'the question about the next one',
    () => void copyInto(here, [...refs(there, '/q/A.txt'), ...refs(here, '/p/src/a.txt')], '/p'),
    () => currentSheet()?.name === 'file-conflict',
  ],
])('after a long copy %s waits for whoever writes elsewhere', async (_, start, shows) => {
  const pass = ownTime();
  let arrived = false;
  engine.answers['files.copy'] = async () => {
    pass(1000);
    // The typing is noted just before the copy answers, so the person counts as busy at the moment
    // the result arrives.
    noteTyping();
    arrived = true;
    return { ok: {} };
  };
  engine.answers['files.resolve'] = () => ({ ok: { paths: ['/home/ana'] } });
  engine.native.lookURL = async () => 'data:,text';
  start();
  await vi.waitFor(() => expect(arrived).toBe(true));
  await settled();
  expect(shows()).toBe(false);
  // Nobody asks again: it has to come by itself once the typing has paused.
  await vi.waitFor(() => expect(shows()).toBe(true));
  // The clearing after each test does not close this view, so the test does it.
  if (quickLook.shown) quickLook.close();
});

test('Ctrl+Z after a change to files takes nothing else back', async () => {
  const undo = () =>
    here.rows.el.dispatchEvent(
      new KeyboardEvent('keydown', { code: 'KeyZ', key: 'z', ctrlKey: true, bubbles: true, cancelable: true }),
    );
  const beyond = vi.fn(); // where the canvas hears it
  // The card's element lies around the rows, so it hears the key only when the rows let it bubble.
  here.el.addEventListener('keydown', beyond);
  here.actions.remove(refs(here, '/p/a.txt'));
  await vi.waitFor(() => expect(here.filesChanged).toBe(true));
  undo();
  expect(beyond).not.toHaveBeenCalled();
  undo(); // now the person knows, and means the canvas
  expect(beyond).toHaveBeenCalledOnce();
});

function drop(on: Element, items: object[], owned = true): void {
  const payload = JSON.stringify(items);
  const dataTransfer = new DataTransfer();
  dataTransfer.setData(DRAG_TYPE, payload);
  // The payload alone is not enough: a drop counts as the window's own only while `treeDrag` knows
  // of it.
  if (owned) treeDrag.started(payload);
  on.dispatchEvent(
    new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer, clientX: 700, clientY: 700 }),
  );
  treeDrag.ended();
}

test('items dropped on a terminal come as paths of its machine', async () => {
  const shell = app.canvas.current!.cards.get('shell') as TerminalCard;
  const typed: string[] = [];
  // Replaced so that the test sees the text that would go into the terminal.
  shell.input.paste = (text) => void typed.push(text);
  const [near] = refs(here, '/p/a.txt');
  const [far] = refs(there, '/q/A.txt');
  drop(shell.content, [near!], false); // a drag of another program
  await settled();
  expect(typed).toEqual([]);
  // The last path has a line break and is refused, but the other two still come.
  drop(shell.content, [near!, far!, { ...near, path: '/p/x\ny' }]);
  await vi.waitFor(() => expect(typed).toHaveLength(1));
  // The local path stays as it is. The server's file is typed as its copy in the drops folder,
  // with eight hex digits before the name; both are quoted and a space follows.
  expect(typed[0]).toMatch(/^'\/p\/a\.txt' '\/drops\/[\da-f]{8}-A\.txt' $/);
  // The dot matches no line break, so the message has to show another character in its place.
  expect(app.toasts.texts.at(-1)).toMatch(/^Não colei o caminho de “x.y”/);
});

test('on the canvas folders become trees and files cards, a step apart; those of a server are copied here first', async () => {
  const [folder] = refs(here, '/p/src');
  const [file] = refs(here, '/p/a.txt');
  const [far] = refs(there, '/q/A.txt');
  drop(app.canvas.viewport, [file!]);
  await vi.waitFor(() =>
    expect(app.toasts.texts).toEqual(['Este tipo de cartão ainda não aparece no Kestrun Desktop.']),
  );
  engine.ready(['files', 'copyProgress', 'dropsFolder', 'attachments']);
  drop(app.canvas.viewport, [folder!, file!, { ...folder!, path: '/p' }, far!]);
  await vi.waitFor(() => expect(engine.intents.filter(({ kind }) => kind === 'createFileTree')).toHaveLength(2));
  const [first, second] = engine.intents.flatMap((intent) => (intent.kind === 'createFileTree' ? [intent] : []));
  // The step is 30 for a place in the drop: /p/src is at 0, the file at 1 and /p at 2, which puts
  // 60 between the two trees.
  expect([first!.root, second!.root, second!.frame.x - first!.frame.x]).toEqual(['/p/src', '/p', 60]);
  const [added] = engine.intents.flatMap((intent) => (intent.kind === 'addFiles' ? [intent] : []));
  expect(added!.at.x - first!.frame.x).toBe(30);
  // Both files come in one intent; the one of the server keeps its own ref and gets the path of
  // its copy beside it.
  expect(added!.items).toEqual([
    file,
    { ...far, copy: expect.stringMatching(/^\/drops\/[\da-f]{8}-A\.txt$/) as string },
  ]);
});
