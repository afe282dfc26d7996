/*
 * Closes, undoes and archives terminals in a running window and checks that the session behind a
 * card outlives the card. The tests share one path: create a terminal, leave a trace in it, take
 * it away by key, undo or archive, bring it back and look for the same trace. Clicks and keys go
 * in through the page, while results are read by polling expressions on its `__kest` object. Most
 * waits stand for a state that the next step needs, so their order matters.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

// Each in a window of its own: a question left open would stand in the way of the others.
let app: WholeApp;
let workspace: string;

// The locators below look for Portuguese labels such as "Desfazer", so the language is set here.
// The workspace starts without cards; each test creates its own.
beforeEach(async () => {
  app = await WholeApp.start({ env: { KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  workspace = await app.firstWorkspace('Loja');
});
// The optional call covers a start that failed before `app` was first set.
afterEach(() => app?.stop());

/**
 * A function, so that each use looks at the page anew. A hidden notice doesn't match, and a count
 * of 0 therefore means that none is showing.
 */
const notice = () => app.page.locator('#archive-toast:not([hidden])');

/** Marks the terminal's shell, and later tells whether it is the same one. */
async function marked(card: string): Promise<string> {
  // The mark lives in a variable of the shell process, so a newly started shell would not know it.
  const mark = `marca${Math.floor(Math.random() * 1e9)}`;
  await app.type(card, `M=${mark}`);
  return mark;
}
/**
 * With the mark marca42 the shell prints [marca42], where a new shell would print []. The brackets
 * tell this output from the typed line M=marca42, which may stand among the same lines.
 */
async function isSame(card: string, mark: string): Promise<void> {
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  await app.type(card, 'echo "[$M]"');
  await app.until(`__kest.terminal('${card}').lines.some((line) => line.includes('[${mark}]'))`);
}

/** A terminal that has shown something in the last seconds counts as working, and would make the window ask. */
async function rested(card: string): Promise<void> {
  await app.until(`__kest.terminal('${card}').quiet > 3000`);
}

/**
 * The shortcut names no card, so the click on the tab has to come first and choose which one is
 * closed.
 */
async function close(title: string): Promise<void> {
  await (await app.tab(title)).click({ position: { x: 12, y: 6 } });
  await app.page.keyboard.press('Control+Shift+KeyW');
}

test('a closed terminal comes back with its session: by its notice, by Ctrl+Z, and after the engine was killed', async () => {
  const id = await app.terminal(workspace, 'Servidor');
  const mark = await marked(id);
  await rested(id);
  await close('Servidor');
  await notice().getByText('“Servidor” foi fechado.').waitFor();
  await notice().getByRole('button', { name: 'Desfazer' }).click();
  await isSame(id, mark);

  await rested(id);
  await close('Servidor');
  await notice().waitFor();
  await app.page.keyboard.press('Control+KeyZ');
  await isSame(id, mark);
  // The undo by key has to take the notice away too, though its button was not used.
  expect(await notice().count()).toBe(0);

  await rested(id);
  await close('Servidor');
  await notice().waitFor();
  const closed = { workspace: { nodes: [] } };
  await expect.poll(() => app.ask('workspace.open', { id: workspace })).toMatchObject(closed); // else it may be undone
  // SIGKILL can't be caught, so the engine gets no chance to save anything on its way out. What
  // the undo needs afterwards must already be kept.
  process.kill(app.enginePid, 'SIGKILL');
  // Waiting for the loss first is necessary: the old 'ready' would satisfy the next line at once,
  // before the engine had gone.
  await app.until(`__kest.status !== 'ready'`);
  await app.until(`__kest.status === 'ready'`);
  await notice().getByRole('button', { name: 'Desfazer' }).click();
  await isSame(id, mark);
});

test('Ctrl+Z that takes a terminal away asks when a program runs in it, and offers to bring it back', async () => {
  const id = await app.terminal(workspace, 'Editor');
  await app.type(id, 'cat');
  // The next step to undo must be the creation of the card, since that is what Ctrl+Z is meant to
  // take back here.
  await app.until(`__kest.undo().undo === 'create'`);
  const undo = async () => {
    // With the keyboard still in the terminal, Ctrl+Z would be meant for the program there and not
    // for the window.
    await app.page.mouse.click(1300, 700); // the canvas
    await app.page.keyboard.press('Control+KeyZ');
  };
  // The question depends on a running program, so the engine has to report `cat` before the undo
  // is pressed.
  await expect
    .poll(() => app.ask('sessions.list', { target: { kind: 'local' } }))
    .toMatchObject({ sessions: [{ command: 'cat' }] });
  await undo();
  await app.page.getByRole('button', { name: 'Cancelar' }).click();
  await app.type(id, 'ainda aqui');
  // Two equal lines are expected: one is the terminal's echo of the typing, the other is what
  // `cat` writes back. A shell in its place would not repeat the line, so the count also shows
  // that cancelling left the program running.
  await app.until(`__kest.terminal('${id}').lines.filter((line) => line === 'ainda aqui').length === 2`);

  await undo();
  await app.page.getByRole('button', { name: 'Fechar e parar' }).click();
  await notice().getByText('“Editor” foi fechado.').waitFor();
  await notice().getByRole('button', { name: 'Desfazer' }).click();
  await app.until(`__kest.terminal('${id}')?.lines.filter((line) => line === 'ainda aqui').length === 2`);
});

test('a quiet program asks too, since it may hold what was never saved', async () => {
  const id = await app.terminal(workspace, 'Editor', { x: 700, y: 0, w: 500, h: 300 });
  // With `exec` the program takes the place of the shell, so no shell is left beneath it.
  await app.type(id, 'exec cat');
  await rested(id);
  await close('Editor');
  await app.page.getByRole('button', { name: 'Cancelar' }).click();
  await app.type(id, 'ainda aqui');
  await app.until(`__kest.terminal('${id}').lines.filter((line) => line === 'ainda aqui').length === 2`);

  // also when its workspace is archived, and this window has never opened it
  const other = await app.workspace('Site');
  await app.run(`__kest.open('${other}')`);
  await app.until(`__kest.current().id === '${other}'`);
  // The window is left on the other workspace before it quits, so it comes up there again and the
  // archiving is asked for from outside.
  await app.quit();
  await app.again();
  await app.until(`__kest.current()?.id === '${other}'`);
  await app.page.locator(`.side-row[data-key="${workspace}"]`).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: 'Arquivar workspace…' }).click();
  await app.page.locator('.sheet').getByText('"Editor"').waitFor();
});

test('a working terminal asks; left to finish, it waits in the history, and goes with its workspace and back', async () => {
  // The loop sleeps 0.1 seconds 9999 times, which is over 16 minutes, so it is still counting when
  // the test ends.
  const command = 'for i in $(seq 9999); do echo linha número $i; sleep 0.1; done';
  const target = { kind: 'local' } as const;
  const frame = { x: 0, y: 500, w: 600, h: 300 };
  const [id] = await app.send(workspace, [
    { kind: 'createTerminal', frame, target, title: 'Contagem', agent: null, command },
  ]);
  // The pattern is anchored at both ends, so the typed command, which also contains "linha
  // número", does not count. The doubled backslash leaves a single one in the expression that the
  // page evaluates.
  const counts = `__kest.terminal('${id}')?.lines.some((line) => /^linha número \\d+$/.test(line))`;
  const works = `${counts} && __kest.terminal('${id}').quiet < 1000`; // what it shows at first may be drawn anew
  await app.until(works);
  await close('Contagem');
  await app.page.getByText('Ele ainda está trabalhando.').waitFor();
  await app.page.getByRole('button', { name: 'Arquivar e deixar terminar' }).click();
  await app.until(`!__kest.cards().some(({ title }) => title === 'Contagem')`);

  await app.page.keyboard.press('Control+Shift+KeyY');
  const panel = app.page.getByRole('dialog', { name: 'Histórico' });
  await panel.getByText(/^linha número \d+$/).waitFor();
  expect(await notice().count()).toBe(0); // the panel offers the same
  await panel.getByRole('button', { name: 'Ver agora' }).click();
  await app.until(`__kest.terminal('${id}')?.focused && ${works}`);
  expect([await panel.count(), await notice().count()]).toEqual([0, 0]); // nothing lies over the card

  // A second workspace gives the window somewhere to go when the first is archived.
  await app.workspace('Site');
  await app.page.locator(`.side-row[data-key="${workspace}"]`).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: 'Arquivar workspace…' }).click();
  await app.page.locator('.sheet').getByText('"Contagem"').waitFor();
  await app.page.getByRole('button', { name: 'Arquivar e deixar terminar' }).click();
  await app.until(`__kest.current()?.id !== '${workspace}'`);
  await app.page.getByRole('button', { name: 'Arquivados' }).click();
  await app.page.locator(`.side-row[data-key="${workspace}"]`).click();
  const sheet = app.page.locator('[data-sheet=archived-workspace]');
  await sheet.getByText(/ainda rodando/).waitFor();
  await sheet.getByRole('button', { name: 'Excluir de vez…' }).click();
  await app.page.locator('[data-sheet=delete-workspace]').getByRole('button', { name: 'Cancelar' }).click();
  // The focus is on the sheet itself and not on one of its buttons, so Enter takes the sheet's own
  // action, which brings the workspace back.
  await sheet.focus();
  await app.page.keyboard.press('Enter');
  await app.until(`__kest.current()?.id === '${workspace}'`);
  await app.until(counts);
});
