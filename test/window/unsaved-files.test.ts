/*
 * Types `café e ` before the `leite` of a file, does something that can close its editor, and
 * checks that the text and the unsaved mark are there afterwards. `roads` lists these ways, and
 * each is tried with the editor beside a tree and in a card. A road with `back` closes without a
 * question and the edit must return; one without it must raise the sheet, which is cancelled. All
 * tests share one app, whose note and second workspace serve as partner and destination. The last
 * test kills the processes in turn, once the engine has the edits.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Intent } from '../../src/shared/intents.ts';
import { WholeApp } from './whole-app.ts';

// Whatever can close a file's editor asks about an unsaved edit first, or the edit is there again with the file.

const target = { kind: 'local' } as const;
const frame = { x: 0, y: 0, w: 700, h: 460 };
let app: WholeApp;
let workspace: string;
let note: string;
let folder: string;
/**
 * Gives each file a folder of its own, so that an edit kept for an earlier path cannot turn up in
 * a later test. The last test also counts back from it to find its folders.
 */
let count = 0;

beforeAll(async () => {
  app = await WholeApp.start();
  folder = join(app.folder, 'loja');
  workspace = await app.firstWorkspace('Loja');
  await app.workspace('Outro');
  [note = ''] = await send({ kind: 'createNote', frame: { x: 0, y: 600, w: 300, h: 200 }, text: 'nota' });
  // Sets the view that `onCanvas` relies on when it clicks at a fixed point.
  await app.run(`__kest.setCam({ x: 290, y: 110, zoom: 1 })`);
});
// The note stays because later tests fold and group with it. The deletion is sent to the engine
// directly, so no question about leftover edits stands in its way.
afterEach(async () => {
  const cards = (await app.cards()).map(({ id }) => id);
  await send({ kind: 'deleteNodes', nodes: cards.filter((id) => id !== note) });
  await app.run(`__kest.select([])`);
});
afterAll(() => app?.stop());

/** Past the window, as an agent or another program would. */
const send = (...intents: Intent[]) => app.send(workspace, intents);
const page = (card: string) => app.page.locator(`.card[data-id="${card}"]`).frameLocator('iframe');
const content = (card: string) => page(card).locator('.cm-content:visible');
const isUnsaved = (card: string) => app.page.locator(`.card[data-id="${card}"]`).getByLabel('Não salvo').first();

type Place = 'beside its tree' | 'in its card';

/**
 * Two ways to the same file: as a card of its own, dropped at the middle of `frame` (350 is half
 * of 700, 230 half of 460), or through a tree of its folder.
 */
const create = (place: Place, root: string): Intent =>
  place === 'in its card'
    ? { kind: 'addFiles', at: { x: 350, y: 230 }, items: [{ target, path: join(root, 'lista.txt'), isFolder: false }] }
    : { kind: 'createFileTree', frame, target, root };

/**
 * Finds the new card as the one id that was not there before, so nothing else may add a card
 * meanwhile. With only the note on the canvas it waits for two cards.
 */
async function make(place: Place): Promise<string> {
  const root = join(folder, `${++count}`);
  mkdirSync(root, { recursive: true });
  writeFileSync(join(root, 'lista.txt'), 'leite\n');
  const before = new Set((await app.cards()).map(({ id }) => id));
  await send(create(place, root));
  await expect.poll(async () => (await app.cards()).length).toBe(before.size + 1);
  return (await app.cards()).find(({ id }) => !before.has(id))!.id;
}

/**
 * A card turns into an editor by an intent, a tree opens the file by a double click. Waiting for
 * `leite` makes sure that the text has loaded before anybody types.
 */
async function open(card: string, place: Place): Promise<void> {
  if (place === 'in its card') await send({ kind: 'setFileView', node: card, editor: true });
  else await app.page.locator(`.card[data-id="${card}"] .ft-row`, { hasText: 'lista.txt' }).dblclick();
  await expect.poll(() => content(card).innerText()).toContain('leite');
}

/** At the start of the file. */
async function type(card: string, text = 'café e '): Promise<void> {
  await content(card).click();
  // Keys pressed before the editor has the focus would go elsewhere.
  await page(card).locator('.cm-focused').waitFor();
  // The click may put the caret anywhere; from the start, `leite` becomes `café e leite`.
  await app.page.keyboard.press('Control+Home');
  await app.page.keyboard.type(text);
  await expect.poll(() => content(card).innerText()).toContain(text);
  await isUnsaved(card).waitFor(); // nobody is as quick as this test
}

/**
 * The click takes the keyboard out of the editor; otherwise Control+Z would undo the typing and
 * Delete would remove text. The point has to be free of cards.
 */
const onCanvas = async (keys: string): Promise<void> => {
  await app.page.mouse.click(900, 700);
  await app.page.keyboard.press(keys);
};
/**
 * `cardMenu` finds a card by its title, while the tests know it by id.
 */
const title = async (card: string): Promise<string> => (await app.cards()).find(({ id }) => id === card)!.title;

interface Road {
  /**
   * Runs before the file is opened, so there is nothing unsaved yet.
   */
  before?(card: string): Promise<unknown>;
  go(card: string, place: Place): Promise<unknown>;
  /** How the file comes into sight again, where nobody is asked. */
  back?(card: string, place: Place): Promise<unknown>;
}

const openTab = (node: string) => send({ kind: 'openTab', node });

const roads: Record<string, Road> = {
  'another tab of its folder': {
    // The card is the active tab, so that it can be edited before the note covers it.
    before: (card) => send({ kind: 'fold', nodes: [card, note], active: card }),
    go: () => openTab(note),
    back: openTab,
  },
  'joining it with a card that stays on top': {
    // Here the fold itself covers the card, with the edit already made.
    go: (card) => send({ kind: 'fold', nodes: [card, note], active: note }),
    back: openTab,
  },
  'the tabs and back': {
    go: () => app.page.locator('[data-test=canvas-corner]').getByText('Abas').click(),
    back: () => app.page.locator('[data-test=tabs-corner]').getByText('Canvas').click(),
  },
  'taking back that it was made': { go: () => onCanvas('Control+KeyZ') },
  'doing its deletion again': {
    // Deleting and undoing leaves a deletion that can be done again, while the card stands there
    // for the edit.
    before: async (card) => {
      await send({ kind: 'deleteNodes', nodes: [card] });
      await onCanvas('Control+KeyZ');
    },
    go: () => onCanvas('Control+Shift+KeyZ'),
  },
  'a record from elsewhere': {
    go: async (card, place) => {
      if (place === 'in its card') return send({ kind: 'setFileView', node: card, editor: false });
      // The intent carries the whole tree, so the present one is read first and only its open file
      // is changed.
      const tree = await app.run<Extract<Intent, { kind: 'setFileTree' }>['tree']>(`__kest.tree('${card}').spec`);
      return send({ kind: 'setFileTree', node: card, tree: { ...tree, openFile: null } });
    },
    // Beside its tree nothing is done: the edit has to be seen without anybody opening the file
    // again.
    back: async (card, place) =>
      place === 'in its card' && (await send({ kind: 'setFileView', node: card, editor: true })),
  },
  'a deletion from elsewhere': {
    go: (card) => send({ kind: 'deleteNodes', nodes: [card] }),
    back: async (card, place) => {
      await onCanvas('Control+KeyZ');
      await app.page.locator(`.card[data-id="${card}"]`).waitFor();
      // The folder holds one file, so one name means that the tree has been read again.
      if (place === 'beside its tree') await app.until(`__kest.tree('${card}')?.names.length === 1`);
    },
  },
  'its deletion': {
    async go(card) {
      await onCanvas('Escape');
      await app.run(`__kest.select(['${card}'])`);
      await app.page.keyboard.press('Delete');
    },
  },
  'another workspace': { go: async (card) => app.cardMenu(await title(card), 'Mover para workspace', 'Outro') },
  'saving its group': {
    before: (card) => send({ kind: 'groupNodes', nodes: [card, note], name: 'Compras' }),
    async go(card) {
      await onCanvas('Escape');
      await app.run(`__kest.select(['${card}'])`);
      // The entry is found by typing its name and run by Enter; the sheet that follows has to be
      // saved before the question about the edit comes.
      await app.page.keyboard.press('Control+Shift+KeyP');
      await app.page.keyboard.type('Salvar grupo');
      await app.page.keyboard.press('Enter');
      await app.page.locator('.sheet [name=save]').click();
    },
  },
  'archiving its workspace': {
    async go() {
      await app.page.locator('.sidebar').getByText('Loja', { exact: true }).click({ button: 'right' });
      await app.page.getByRole('menuitem', { name: 'Arquivar workspace…' }).click();
    },
  },
  'Ctrl+C in the terminal that started the app': { go: async () => app.interrupt() },
  'leaving the app': { go: () => app.page.keyboard.press('Control+Shift+KeyQ') },
};

test('an unsaved edit is all that is left of a file that went from the disk meanwhile', async () => {
  const card = await make('beside its tree');
  const file = join(folder, `${count}`, 'lista.txt');
  await send({ kind: 'fold', nodes: [card, note], active: card });
  await open(card, 'beside its tree');
  await type(card);
  await openTab(note);
  // The file goes while the note covers its editor, so coming back finds the edit but no file.
  rmSync(file);
  await openTab(card);
  await expect.poll(() => content(card).innerText()).toContain('café e leite');
  await page(card).locator('header').getByRole('button', { name: 'Salvar' }).click();
  // With the file gone, saving takes this second, explicit step.
  await page(card).getByRole('button', { name: 'Salvar de novo' }).click();
  // Looks for the file first, since reading a missing one throws. The line break of the old
  // content must be there too.
  await expect.poll(() => existsSync(file) && readFileSync(file, 'utf8')).toBe('café e leite\n');
});

test('an unsaved edit behind another tab of its folder is asked about before it goes', async () => {
  const card = await make('in its card');
  const file = app.page.locator(`.card[data-id="${card}"]`);
  await send({ kind: 'fold', nodes: [card, note], active: card });
  await open(card, 'in its card');
  await type(card);
  await app.page.locator(`.ftab[data-tab="${note}"]`).click();
  // The editor has to be out of sight before the app is asked to quit, or this would test the
  // plain case.
  await file.waitFor({ state: 'hidden' });
  await app.page.keyboard.press('Control+Shift+KeyQ');
  await app.page.locator('.sheet[data-sheet=unsaved] [name=cancel]').click();
  await app.run(`__kest.select(['${note}'])`);
  await app.page.locator(`.ftab[data-tab="${card}"]`).click();
  await file.waitFor();
  await content(card).press('Control+KeyZ'); // the page has been there all the time
  await expect.poll(() => content(card).innerText()).not.toContain('café');
});

// Two places times 13 roads make 26 tests.
for (const place of ['beside its tree', 'in its card'] as const) {
  test.each(Object.entries(roads))(`an unsaved edit ${place} survives %s`, async (_, { before, go, back }) => {
    const card = await make(place);
    await before?.(card);
    await open(card, place);
    await type(card);
    await go(card, place);
    if (back) {
      // Gives the closing time to happen; going back at once could find the editor still open and
      // prove nothing.
      await app.page.waitForTimeout(300);
      await back(card, place);
    } else await app.page.locator('.sheet[data-sheet=unsaved] [name=cancel]').click();
    // After a cancelled question this also shows that the app, its workspace and the card are
    // still there.
    await expect.poll(() => content(card).innerText()).toContain('café e leite');
    await isUnsaved(card).waitFor();
  });
}

test('an unsaved edit is there again whichever process is killed', async () => {
  const places = {
    'beside its tree': await make('beside its tree'),
    'in its card': await make('in its card'),
  } as const;
  const [tree, card] = Object.values(places) as [string, string];
  // Both are 460 high, so y 500 leaves 40 between them. Together they span 960, which at zoom 0.7
  // is 672 pixels of a window 900 high.
  await send({ kind: 'moveNodes', moves: [{ node: card, frame: { ...frame, y: 500 } }] });
  await app.run(`__kest.setCam({ x: 290, y: 110, zoom: 0.7 })`);
  for (const place of ['beside its tree', 'in its card'] as const) {
    await open(places[place], place);
    await type(places[place]);
  }
  // After the page, the browser or the engine is killed, the app itself has to bring it back; only
  // the main process is started again by the test.
  const kills: Record<string, () => Promise<unknown>> = {
    page: () => app.loseWindow('page'),
    'main process': async () => {
      await app.end('SIGKILL');
      await app.again();
    },
    browser: () => app.loseWindow('browser'),
    engine: async () => {
      // Read once and kept: the getter reads the pid file anew, and a different number there tells
      // that another engine runs.
      const { enginePid } = app;
      process.kill(enginePid, 'SIGKILL');
      await expect.poll(() => app.enginePid).not.toBe(enginePid);
      await app.until(`__kest.status === 'ready'`);
    },
  };
  // The card's edits are kept under the path that the engine names here, not under the one the
  // file was added from.
  const { path: copy } = await app.ask<{ path: string }>('attachments.locate', { workspace, node: card });
  // The tree was made just before the card, hence the folder one count back.
  const paths = [join(folder, `${count - 1}`, 'lista.txt'), copy];
  let written = 'café e leite';
  for (const [killed, kill] of Object.entries(kills)) {
    for (const node of [tree, card]) await type(node, `${killed}, `);
    // The text grows with each kill: after two it is `main process, page, café e leite`, so a
    // later round also shows that earlier edits lasted.
    written = `${killed}, ${written}`;
    // An edit that the engine does not have yet could be lost with the kill, so the kill waits for
    // both files.
    for (const path of paths) await expect.poll(() => app.keptEdits(path)).toContain(written);
    await kill();
    // the view is there again too
    await expect.poll(() => app.run('__kest.current()?.cam.zoom'), { message: killed }).toBe(0.7);
    for (const node of [tree, card]) {
      await expect.poll(() => content(node).innerText(), { message: killed }).toContain(written);
      await isUnsaved(node).waitFor();
    }
  }
});
