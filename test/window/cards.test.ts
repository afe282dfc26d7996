/*
 * Does with cards what a person does: folding, moving, copying, grouping and opening a shell
 * beside one. It clicks menus and presses keys in the real window, and reads cards, cables and
 * terminals back through __kest. Three terminals in the workspace Loja and an empty workspace
 * Infra are set up once, and the tests pass them on to one another, so a test that is run alone or
 * moved finds other cards than it counts on.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, test } from 'vitest';
import type { Intent } from '../../src/shared/intents.ts';
import { LOCAL } from '../../src/shared/target.ts';
import { WholeApp } from './whole-app.ts';

// What a person does with cards, in the real window and with the real engine.

let app: WholeApp;
beforeAll(async () => {
  app = await WholeApp.start();
  const workspace = await app.firstWorkspace('Loja');
  await app.workspace('Infra');
  // The cards stand at 0, 480 and 960 and are 420 wide, which leaves 60 between them.
  const terminals = ['Login', 'Testes', 'Banco'].map((title, index): Intent => {
    const frame = { x: index * 480, y: 0, w: 420, h: 300 };
    return { kind: 'createTerminal', title, target: LOCAL, directory: '/usr', frame };
  });
  await app.send(workspace, terminals);
  await app.until('__kest.cards().length === 3');
  // Brings all three into view, as the menus and drags below need places that the mouse can reach.
  await app.run(`__kest.action({ kind: 'zoomFit' })`);
});
afterAll(() => app?.stop());

/**
 * Sorted, so that comparisons do not depend on the order in which the page lists the cards.
 */
const titles = async () => (await app.cards()).map((card) => card.title).toSorted();
/**
 * Chooses by title, so each name given should belong to one card at that moment.
 */
const select = async (...names: string[]) => {
  const ids = await Promise.all(names.map(async (name) => (await app.card(name)).id));
  await app.run(`__kest.select(${JSON.stringify(ids)})`);
};

test('cards are folded together and spread again where they stood', async () => {
  const before = await app.cards();
  await select('Login', 'Testes');
  await app.run(`__kest.action({ kind: 'folderToggle' })`);
  await app.until('__kest.cards().length === 2');
  // The folder shows the title of one of its two cards; whichever it is, it is the one that is not
  // Banco.
  const open = (await titles()).find((title) => title !== 'Banco')!;
  await app.cardMenu(open, 'Espalhar');
  await app.until('__kest.cards().length === 3');
  // Keyed by title, because spreading may list the cards in another order while their frames must
  // be equal.
  const places = (cards: typeof before) => new Map(cards.map(({ title, frame }) => [title, frame]));
  assert.deepEqual(places(await app.cards()), places(before));
});

test('a card moves to another workspace with its session, and comes back by Ctrl+Z with its cable', async () => {
  await select('Login');
  await app.cardMenu('Login', 'Ligar a', 'Testes');
  await app.until('__kest.view().connections.length === 1');
  const { id } = await app.card('Login');
  // A variable that lives in the memory of this one shell. If the move started a new session, X
  // would be empty later on.
  await app.type(id, 'X=lembro; clear');

  await app.cardMenu('Login', 'Mover para workspace', 'Infra');
  await app.until(`__kest.cardsToast().text === '“Login” foi para Infra · 1 cabo cortado'`);
  assert.deepEqual(await titles(), ['Banco', 'Testes']);
  await app.page.locator('#viewport').focus();
  await app.page.keyboard.press('Control+z');
  // One undo has to bring back two things, the card and the cable that the move had cut.
  await app.until('__kest.cards().length === 3 && __kest.view().connections.length === 1');

  await app.cardMenu('Login', 'Mover para workspace', 'Infra');
  await app.page.getByRole('button', { name: 'Ir para Infra' }).click();
  await app.until(`__kest.current().selection.join() === '${id}'`);
  // Typing waits until the terminal is live in its new workspace; the card alone is there sooner.
  await app.until(`__kest.cards().length === 1 && __kest.terminal('${id}')?.state === 'live'`);
  await app.type(id, 'echo "$X em $PWD"');
  // "lembro" proves the old shell and "/usr" its directory; a whole line has to match, so the echo
  // of the typed command does not count.
  await app.until(`__kest.terminal('${id}').lines.includes('lembro em /usr')`);
});

test('copied cards are pasted into another workspace', async () => {
  await app.run('__kest.open(__kest.workspaces()[0].id)');
  await select('Banco', 'Testes');
  await app.page.locator('#viewport').focus();
  await app.page.keyboard.press('Control+c');
  await app.run('__kest.open(__kest.workspaces()[1].id)');
  // Opening a workspace gives the keyboard back to a card. That must have happened before the
  // canvas takes it, or Ctrl+V would go into a terminal.
  await app.until(`document.activeElement.closest('.card')`); // it goes on where it was left
  await app.page.locator('#viewport').focus();
  await app.page.keyboard.press('Control+v');
  // Infra already holds Login, so the two pasted cards make three.
  await app.until('__kest.cards().length === 3 && __kest.current().selection.length === 2'); // the new ones are chosen
  assert.deepEqual(await titles(), ['Banco', 'Login', 'Testes']);
});

test('Alt drags a copy, and a mere click with Alt makes none', async () => {
  const count = (await app.cards()).length;
  const tab = await app.tab('Banco');
  // The mere click comes first. Should it make a copy, the final count would exceed the one card
  // more that the drag may add.
  await tab.click({ modifiers: ['Alt'] });
  await app.page.keyboard.down('Alt');
  await tab.hover();
  await app.page.mouse.down();
  const { x, y } = (await tab.boundingBox())!;
  await app.page.mouse.move(x + 90, y + 200, { steps: 4 });
  await app.page.mouse.up();
  await app.page.keyboard.up('Alt');
  await app.until(`__kest.cards().filter((card) => card.title === 'Banco').length === 2`);
  assert.equal((await app.cards()).length, count + 1);
});

test('a group’s box holds all of its cards again once one is back from focus mode', async () => {
  const press = (keys: string) => app.page.keyboard.press(keys);
  // Undefined while no group's box is drawn, so the same expression serves to wait for the box and
  // to read its width.
  const width = `document.querySelector('.island')?.style.width`;
  await select('Login', 'Testes');
  await app.page.locator('#viewport').focus();
  await press('Control+Shift+KeyG');
  await app.until(width);
  const whole = await app.run<string>(width);
  await select('Login');
  await press('Control+Shift+Enter');
  // The lifted card no longer counts for the box, whose width changes; leaving focus mode must
  // restore the very same width.
  await app.until(`__kest.lifted() && ${width} !== '${whole}'`);
  await press('Control+Shift+Enter');
  await app.until(`!__kest.lifted() && ${width} === '${whole}'`);
});

test('a shell beside a tab of a folder stands where the folder is now, and begins in the same place', async () => {
  const workspace = await app.workspace('Ao lado');
  await app.run(`__kest.open('${workspace}')`);
  const [tab, other] = [await app.terminal(workspace, 'Um'), await app.terminal(workspace, 'Dois')];
  const frame = { x: 2000, y: 500, w: 600, h: 400 };
  // Only the active tab is moved, and the folder goes with it, so the frame remembered for the
  // other tab is no guide to where the folder stands.
  await app.send(workspace, [
    { kind: 'fold', nodes: [tab, other], active: tab },
    { kind: 'moveNodes', moves: [{ node: tab, frame }] },
  ]);
  await app.until(`__kest.cards().length === 1 && __kest.cards()[0].frame.x === 2000`);
  await app.run(`__kest.focusCard('${tab}')`);
  await app.run(`__kest.action({ kind: 'shellBeside' })`);
  await app.until(`__kest.cards().some(({ title }) => title === 'Shell')`);
  const { x, y } = (await app.card('Shell')).frame;
  // The folder begins at 2000 and is 600 wide; a gap of 40 puts the shell at 2640, on the same
  // height.
  assert.deepEqual([x, y], [2640, 500]);
  assert.equal(await app.run(`__kest.view().nodes.find(({ title }) => title === 'Shell').terminal.directory`), '~');
});
