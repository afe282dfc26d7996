/*
 * Shows the file tree of the Site repository with its panes, git sheets and move sheets, and the
 * quick look at files on the Desk. Most helpers start from the tree card, act on a row or a chip,
 * and return the part that opened. Panes and transfers outlast their screen, so they are ended in
 * stage.after. The screens run again for each look and work on the same files, so some must cope
 * with what an earlier run changed.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame, Locator } from 'playwright';
import { LONG_NAME } from './desk.ts';
import type { Language } from './looks.ts';
import type { Screens, Stage } from './stage.ts';

async function site(stage: Stage): Promise<Locator> {
  await stage.show('Site');
  const { id } = await stage.app.card('site');
  // The chip appears once git has been read; the git menu is opened from it.
  await stage.app.until(`__kest.tree('${id}')?.gitChip`);
  return stage.near(id);
}

/**
 * Matches a part of the row's text and takes the first, so readme finds readme.md.
 */
const row = (card: Locator, name: string) => card.locator('.ft-row', { hasText: name }).first();

/** A file beside its tree. It is closed again afterwards. */
async function opened(stage: Stage, name: string): Promise<Frame> {
  const card = await site(stage);
  const id = await card.getAttribute('data-id');
  await row(card, name).dblclick();
  await stage.app.until(`__kest.filePane('${id}')?.ready`);
  // The newest of the viewer's frames, as there may be more than one.
  const frame = stage.page.frames().findLast((one) => one.url().includes('//viewer.'))!;
  // Ready means that the spinner is hidden and the title is exactly this name; otherwise the wait
  // could end on a file that is still loading.
  await frame.locator(`.title:has(.spinner[hidden]) .name:text-is('${name}')`).waitFor();
  stage.after = async () => {
    await frame.locator('header button').last().click();
    // Closing either succeeds or asks about unsaved text. The wait accepts both, the sheet is
    // answered with discard if the file is still open, and then the pane must really be closed.
    // Pane-draft, which has typed text, may come this way.
    const closed = `!__kest.filePane('${id}')?.path`;
    const answer = '.sheet[data-sheet=unsaved] [name=discard]';
    await stage.app.until(`${closed} || document.querySelector('${answer}')`);
    if (!(await stage.app.run<boolean>(closed))) await stage.page.locator(answer).click();
    await stage.app.until(closed);
  };
  await stage.near(id!);
  return frame;
}

/**
 * The entry is a position in the menu counted from 0, so reordering the menu changes which sheet
 * opens. A negative one returns the menu itself.
 */
async function fromGit(stage: Stage, entry: number): Promise<Locator> {
  const card = await site(stage);
  await card.locator('.ft-chip[name=git]').click();
  const menu = stage.page.locator('[data-menu=tree-git]');
  await menu.waitFor();
  if (entry < 0) return menu;
  await menu.locator('.kest-menu-item').nth(entry).click();
  await stage.sheet().waitFor();
  await stage.page.waitForTimeout(300);
  return stage.sheet();
}

/**
 * The entry is found by its visible words, so they must match the menu in each language.
 */
const MOVE = { 'pt-BR': 'Mover para…', en: 'Move to…', es: 'Mover a…' };

const DISCARD = { 'pt-BR': 'Descartar mudanças…', en: 'Discard changes…', es: 'Descartar cambios…' };

/** The sheet that an entry of a file's menu opens. */
async function asked(stage: Stage, name: string, entry: Readonly<Record<Language, string>>): Promise<Locator> {
  const card = await site(stage);
  await row(card, name).click({ button: 'right' });
  await stage.page.getByRole('menuitem', { name: entry[stage.language] }).click();
  await stage.sheet().waitFor();
  return stage.sheet();
}

async function looked(stage: Stage, name: string): Promise<Locator> {
  await stage.show('Desk');
  await stage.select(name);
  // The space key opens the look at the selected card, if the canvas has the focus.
  await stage.page.locator('#viewport').focus();
  await stage.page.keyboard.press('Space');
  await stage.app.until('__kest.quickLook()');
  await stage.page.waitForTimeout(200);
  return stage.page.locator('.ql-panel');
}

/**
 * The two plain panes drop the frame they get, because a screen gives back a part or a window.
 */
export const files: Screens = {
  'pane-text': (stage) => opened(stage, 'menu.ts').then(() => {}),
  'pane-diff': (stage) => opened(stage, 'prices.ts').then(() => {}),
  'pane-conflict': async (stage) => {
    // On later runs the file already differs from its commit and may open as a diff; the first
    // segment then leads to the text, and on the first run the short timeout passes.
    const frame = await opened(stage, 'index.html');
    await frame
      .locator('.segment:visible')
      .first()
      .click({ timeout: 400 })
      .catch(() => {}); // changed before: not its diff
    await frame.locator('.cm-content:visible').click();
    await stage.page.keyboard.type('<p>mine</p>');
    // The file changes on disk while the pane holds other text, so saving meets a conflict. The
    // time in the title makes the content new in each run.
    writeFileSync(join(stage.agents.path, 'site/index.html'), `<!doctype html>\n<title>${Date.now()}</title>\n`);
    await stage.page.waitForTimeout(400);
    await stage.page.keyboard.press('Control+KeyS');
    await stage.page.waitForTimeout(400);
  },
  'pane-draft': async (stage) => {
    const frame = await opened(stage, 'menu.ts');
    await frame.locator('.cm-content:visible').click();
    await stage.page.keyboard.type('// mine');
    await stage.page.waitForTimeout(200);
    // The reload can tear down the page before the call returns, and that error is expected. The
    // notice shows that the draft survived.
    await frame.evaluate('location.reload()').catch(() => {});
    await frame.locator('.notice:visible').waitFor();
  },
  'git-menu': (stage) => fromGit(stage, -1),
  'git-commit': (stage) => fromGit(stage, 0),
  'git-switch': (stage) => fromGit(stage, 3),
  'git-new': (stage) => fromGit(stage, 4),
  'git-merge': (stage) => fromGit(stage, 5),
  'git-stash': (stage) => fromGit(stage, 7),
  'look-picture': (stage) => looked(stage, 'beach.svg'),
  'look-other': (stage) => looked(stage, LONG_NAME),
  'look-text': (stage) => looked(stage, 'orders.csv'),
  'files-move': (stage) => asked(stage, 'readme', MOVE),
  'files-copying': async (stage) => {
    // The file is 2 GiB long so that the copy is still running when the picture is taken.
    await asked(stage, 'film.bin', MOVE);
    await stage.sheet().locator('[name=where]').click();
    await stage.page.getByRole('menuitem', { name: 'Areia' }).click();
    await stage.sheet().locator('[name=confirm]').click();
    // Waits for the first bytes, so the picture shows progress and not just a beginning.
    await stage.app.until('__kest.transfers().some(({ bytes }) => bytes > 0)');
    stage.after = async () => {
      // Stops the copy, which would otherwise go on under the next screens.
      await stage.page.locator('.transfer button').first().click();
      await stage.page.locator('.sheet, #toast:not([hidden])').first().waitFor(); // it tells that the original stays
    };
    return stage.page.locator('.transfers');
  },
  folders: async (stage) => {
    await asked(stage, 'readme', MOVE);
    // The folder browser is reached from the move sheet, and the sheet is left unconfirmed, so the
    // file stays where it is.
    await stage.sheet().locator('[name=browse]').click();
    await stage.page.locator('.fb').waitFor();
    await stage.page.waitForTimeout(400);
    return stage.page.locator('.fb');
  },
  'files-discard': (stage) => asked(stage, 'prices', DISCARD),
};
