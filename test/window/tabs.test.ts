/*
 * Drives one running app through tests that build on each other: what one leaves behind, such as
 * the split, a new group or the switched view, is where the next one starts, so they need their
 * written order. Input goes in as keys, mouse moves and intents passed to `app.send`. Results are
 * read back by evaluating `__kest` expressions in the page, mostly with `app.until`, which waits
 * for the expression to hold.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Intent } from '../../src/shared/intents.ts';
import { LOCAL } from '../../src/shared/target.ts';
import { WholeApp } from './whole-app.ts';

// A workspace shown as tabs, by real keys and mouse. “API” and “Fila” are a group, “Notas” stands alone.

let app: WholeApp;
/**
 * Card ids by title, filled once in `beforeAll`. The helpers below read it when they are called,
 * so they work only from then on.
 */
const ids: Record<string, string> = {};

beforeAll(async () => {
  app = await WholeApp.start();
  const workspace = await app.firstWorkspace('Loja');
  const titles = ['API', 'Fila', 'Notas'];
  // Cards 420 wide at steps of 480 stand at x 0, 480 and 960 with gaps of 60. The test that goes
  // back to the canvas expects exactly these places.
  const shells = titles.map((title, index): Intent => {
    const frame = { x: index * 480, y: 0, w: 420, h: 300 };
    return { kind: 'createTerminal', title, target: LOCAL, directory: '/usr', frame };
  });
  const made = await app.send(workspace, shells);
  // The ids come back in the order of the intents, so the index joins title and id, and the first
  // two are the ones to group.
  titles.forEach((title, index) => (ids[title] = made[index]!));
  await app.send(workspace, [{ kind: 'groupNodes', nodes: made.slice(0, 2), name: 'Serviços' }]);
  await app.until(`__kest.cards().length === 3 && Object.keys(__kest.view().groups).length === 1`);
});
// `app` is still undefined when the start failed; the `?.` keeps a second error from joining the
// first.
afterAll(() => app?.stop());

const press = (keys: string) => app.page.keyboard.press(keys);
const chip = (title: string) => app.page.locator(`[data-test="tab:${ids[title]}"]`);
/**
 * `:visible` leaves out a hidden switch, as a click fails when its locator matches several
 * elements.
 */
const switchTo = (view: 'canvas' | 'tabs') => app.page.locator(`[data-test="view-switch:${view}"]:visible`).click();
const keyboard = (title: string) => app.until(`__kest.terminal('${ids[title]}').focused`);

/** The tabs of the group that shows, the parts of a split joined by a bar; the open one in brackets. */
const TABS = `__kest.tabs().chips.map(({ title, active }) => active ? '[' + title + ']' : title).join(' ')`;
/**
 * Compares the whole text, so titles, order and the open tab are checked at once: `API [Fila]`
 * means two tabs with the second open.
 */
const tabs = (expected: string) => app.until(`${TABS} === '${expected}'`);
/**
 * Turns the pane ids into titles in their key order; `Fila|API` stands for a split with those two
 * parts.
 */
const panes = (expected: string) =>
  app.until(
    `Object.keys(__kest.tabs().panes).map((id) => __kest.view().nodes.find((node) => node.id === id).title).join('|') === '${expected}'`,
  );

test('the workspace shows as the tabs of a group, with the chosen card open', async () => {
  // The card selected on the canvas decides which tab opens and so which group shows; Notas,
  // outside that group, is not in the row.
  await app.run(`__kest.select(['${ids.Fila}'])`);
  await switchTo('tabs');
  await tabs('API [Fila]');
  await keyboard('Fila');
  await press('Control+Tab');
  await tabs('[API] Fila');
  await press('Control+Digit2');
  await keyboard('Fila');
  // The keys go to whatever has the focus. The output `na /usr` therefore proves both the focus
  // and the directory given at creation, and the echoed command cannot pass for it, since it still
  // reads `$PWD`.
  await app.page.keyboard.type('echo na $PWD');
  await press('Enter');
  await app.until(`__kest.terminal('${ids.Fila}').lines.includes('na /usr')`);
});

test('a click on an empty place leaves the keyboard in the open card', async () => {
  const empty = (await app.page.locator('.side-scroll').boundingBox())!;
  await app.page.mouse.click(empty.x + 60, empty.y + empty.height - 6);
  await keyboard('Fila');
});

test('a tab dragged over the open one splits it, and the keys walk between the parts', async () => {
  const { x, y, w, h } = await app.run<Record<'x' | 'y' | 'w' | 'h', number>>(`__kest.tabs().panes['${ids.Fila}']`);
  await chip('API').hover();
  await app.page.mouse.down();
  // Goes from the middle of the pane to 40 px before its right edge and tells whether the hint for
  // a split shows. The poll repeats the whole movement with the button held down, because a move
  // made too early is not seen.
  const overRight = async () => {
    await app.page.mouse.move(x + w / 2, y + h / 2, { steps: 4 });
    await app.page.mouse.move(x + w - 40, y + h / 2, { steps: 4 });
    return app.page.getByText('Dividir à direita').isVisible();
  };
  await expect.poll(overRight).toBe(true); // the panes take the drag a frame after it began
  await app.page.mouse.up();
  await panes('Fila|API');
  await keyboard('API');

  // Two strokes in a row: the first prepares, the arrow then names the direction, here from API on
  // the right to Fila on the left.
  await press('Control+Shift+Space');
  await press('ArrowLeft');
  await keyboard('Fila');

  // Takes the bar 3 px from its left edge and pulls it 200 px to the right. The check is a lower
  // bound, as the exact share depends on the width of the window.
  const divider = (await app.page.locator('.pane-divider').boundingBox())!;
  await app.page.mouse.move(divider.x + 3, divider.y + 200);
  await app.page.mouse.down();
  await app.page.mouse.move(divider.x + 203, divider.y + 200, { steps: 4 });
  await app.page.mouse.up();
  await app.until(`__kest.tabs().open.fractions?.[0] > 0.55`);
});

test('tabs go to groups, and Alt with a number shows the tabs of one', async () => {
  await app.page.locator('.tabs-group-row', { hasText: 'Sem grupo' }).click();
  await tabs('[Notas]');
  await chip('Notas').click({ button: 'right' });
  for (const name of ['Mover para grupo', 'Novo grupo…']) {
    await app.page.getByRole('menuitem', { name, exact: true }).last().click();
  }
  // Typing waits for the focused field, or the name would go to whatever had the keyboard before.
  await app.page.locator('.sheet input:focus').waitFor();
  await app.page.keyboard.type('Rascunhos');
  await press('Enter');
  await app.until(`__kest.tabs().groups.map(({ name }) => name).join() === 'Serviços,Rascunhos'`);
  // The first group comes back with its split and with the keyboard in Fila, though another group
  // was shown in between.
  await press('Alt+Digit1');
  await panes('Fila|API');
  await keyboard('Fila');
});

test('what is closed can be taken back, and what belongs to the canvas does nothing', async () => {
  // Closing waits for a quiet terminal; the next step expects the card to go at once, with no
  // question asked.
  await app.until(`__kest.terminal('${ids.Fila}').quiet > 3000`);
  await press('Control+Shift+KeyW');
  await panes('API');
  await keyboard('API');
  await app.page.getByRole('button', { name: 'Desfazer', exact: true }).click();
  await app.until(`__kest.view().nodes.length === 3`);
  await keyboard('Fila');
  // Groups and camera goal as one string, before and after, so a key that still worked on the
  // hidden canvas would show as a difference.
  const before = await app.run('JSON.stringify([__kest.view().groups, __kest.cameraGoal()])');
  for (const keys of ['Control+Digit0', 'Control+Shift+KeyG', 'Control+Shift+Enter']) await press(keys);
  assert.equal(await app.run('JSON.stringify([__kest.view().groups, __kest.cameraGoal()])'), before);
});

test('after a restart everything is where it was, and the canvas does not show on the way', async () => {
  // Puts API before Fila, the reverse of what the drag made, so that the restart has to bring back
  // this later order.
  await app.run(`__kest.tabsSplit('${ids.Fila}', '${ids.API}')`);
  await panes('API|Fila');
  const seen = () =>
    app.run(`JSON.stringify([__kest.tabs().open, __kest.tabs().panes, ${TABS}, __kest.tabs().groups])`);
  // `working` is part of the groups in `seen`; a passing value in the picture taken before would
  // make the comparison fail.
  await app.until(`__kest.tabs().groups.every((group) => !group.working)`);
  const id = await app.run('__kest.current().id');
  const { tabs: shown } = await app.run<{ tabs: object }>('__kest.view()');
  // The page may be ahead of what is stored. The app ends only when `workspace.open` answers with
  // the tabs that are shown, or the last change could be missing afterwards.
  await expect.poll(() => app.ask('workspace.open', { id })).toMatchObject({ workspace: { tabs: shown } });
  const before = await seen();
  await app.end();
  await app.again();
  await app.until('__kest.tabs().active');
  assert.equal(await seen(), before);
  await keyboard('Fila');

  // Runs in the next document before its own scripts and looks once a frame, so even a canvas that
  // shows briefly leaves its mark. `watched` tells the new document from the old one.
  await app.page.addInitScript(`window.watched = true;
  (function look() {
    const canvas = document.querySelector('.world:not(.hidden)') && !document.body.matches('.tabs-mode');
    if (canvas) window.canvasShowed = true;
    requestAnimationFrame(look);
  })()`);
  // The wait is set up before the reload so that the event cannot be missed. The timeout lets
  // `run` return before its page goes away.
  const loaded = app.page.waitForEvent('load');
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  await app.until('window.watched && __kest.tabs().active');
  assert.equal(await app.run('window.canvasShowed'), undefined);
  await app.until(`__kest.terminal('${ids.Fila}').state === 'live'`);
  assert.equal(await app.run(`__kest.terminal('${ids.Fila}').stats.resizes`), 0); // what runs in it draws itself once
});

test('a card that is folded away by others keeps the keyboard', async () => {
  const workspace = await app.run<string>('__kest.current().id');
  // API lies on top and Fila under it, yet the open tab, and with it the keyboard, must stay with
  // Fila.
  await app.send(workspace, [{ kind: 'fold', nodes: [ids.API!, ids.Fila!], active: ids.API! }]);
  await app.until(`Object.keys(__kest.view().folders ?? {}).length === 1`);
  await keyboard('Fila');
  // Takes the fold back, because the next test counts on three separate cards.
  await app.send(workspace, [{ kind: 'undo' }]);
  await app.until(`Object.keys(__kest.view().folders ?? {}).length === 0`);
});

test('back on the canvas the cards stand where they stood', async () => {
  await switchTo('canvas');
  await app.until(`!__kest.tabs().active && __kest.current().selection.join() === '${ids.Fila}'`);
  const frames = (await app.cards()).map(({ title, frame }) => [title, frame.x, frame.y]);
  // Keyed by title, so the order in which the cards are listed does not matter.
  assert.deepEqual(Object.fromEntries(frames.map(([title, ...at]) => [title, at])), {
    API: [0, 0],
    Fila: [480, 0],
    Notas: [960, 0],
  });
});

test('the tab of a card that lies folded away has a menu before it was opened', async () => {
  const workspace = await app.run<string>('__kest.current().id');
  const notes = [0, 480].map((x): Intent => ({ kind: 'createNote', frame: { x, y: 400, w: 300, h: 200 }, text: 'a' }));
  const [under = '', above = ''] = await app.send(workspace, notes);
  await app.send(workspace, [{ kind: 'fold', nodes: [under, above], active: above }]);
  // A card under others in a fold is missing from `cards()`, so the fold is done when `under` is
  // gone and `above` is still there.
  const isShown = `__kest.cards().some(({ id }) => id === '${under}')`;
  await app.until(`!${isShown} && __kest.cards().some(({ id }) => id === '${above}')`);
  await app.run(`__kest.select(['${above}'])`);
  await switchTo('tabs');
  await app.page.locator(`[data-test="tab:${under}"]`).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: 'Ver no canvas' }).click();
  await app.until(`!__kest.tabs().active && ${isShown}`);
});

test('several new terminals stand in their order right after the open tab, and the first of them opens', async () => {
  await app.run(`__kest.select(['${ids.Notas}'])`);
  await switchTo('tabs');
  await press('Control+Shift+KeyT');
  for (const name of ['Shell', '3']) await app.page.getByRole('radio', { name, exact: true }).click();
  await app.page.getByRole('button', { name: 'Criar 3 terminais' }).click();
  // Uses `includes` because other tabs may stand around these; only the place right after Notas
  // and the open first terminal matter.
  await app.until(`${TABS}.includes('Notas [Shell 1] Shell 2 Shell 3')`);
});

test('what runs in a new tab has the size of the tab from the beginning', async () => {
  // The ids that exist already, as text for the page expression below, which finds the new card by
  // its absence from them. It hides the outer `ids` in this test.
  const ids = JSON.stringify((await app.cards()).map(({ id }) => id));
  await press('Control+Shift+KeyT');
  await app.page.locator('[data-sheet=new-terminal] [name=title]:focus').waitFor();
  await press('Shift+Enter');
  const made = `__kest.terminal(__kest.cards().find(({ id }) => !${ids}.includes(id))?.id)`;
  await app.until(`${made}?.state === 'live' && ${made}.focused`);
  // A terminal started in another size and then fitted to its tab would have counted at least one
  // resize.
  assert.equal(await app.run(`${made}.stats.resizes`), 0);
});
