/*
 * Makes an agent the Maestro through the window, then lets its terminal type `kest team` commands
 * to show, close and recruit cards. The tests run on one app and hand the canvas on: the first
 * gives the role that the others rely on, the third closes the shell card, and the fourth and
 * fifth count cards from the single one that is left. The last test closes the Maestro itself, so
 * a new test belongs before it.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { WholeApp } from './whole-app.ts';

// The person makes an agent the Maestro, and it works with the cards around its own.

const home = new CloudHome(); // with an agent that runs what it is told
let app: WholeApp;
let agent: string;
let shell: string;

beforeAll(async () => {
  app = await WholeApp.start({ env: { ...home.env, KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  const workspace = await app.firstWorkspace('Loja');
  // With `as const` the kind stays a literal type, which it would lose in an object that is spread
  // later.
  const terminal = { kind: 'createTerminal', target: LOCAL } as const;
  [agent = '', shell = ''] = await app.send(workspace, [
    { ...terminal, frame: { x: 0, y: 0, w: 500, h: 300 }, title: 'Ana', agent: 'claude' },
    { ...terminal, frame: { x: 0, y: 360, w: 500, h: 300 }, title: 'Servidor', agent: 'shell' },
  ]);
  await shows(agent, '[pronto]');
});
afterAll(async () => {
  await app?.stop();
  await home.dispose();
});

/**
 * Joins the lines, so that a text that wraps is found too. It also finds a text inside the typed
 * command, so what is looked for must differ from what was typed.
 */
const shows = (card: string, text: string) =>
  app.until(`(__kest.terminal('${card}')?.lines ?? []).join('').includes('${text}')`);

test('the wand makes an agent the Maestro, and a role stands on its tab', async () => {
  await (await app.tab('Ana')).click();
  const wand = app.page.locator('[data-action=maestro]');
  await wand.click();
  await app.page.getByText('Maestro ligado em "Ana"').waitFor();
  expect(await wand.getAttribute('aria-pressed')).toBe('true');
  await (await app.tab('Ana')).getByText('Maestro').waitFor();

  await app.cardMenu('Ana', 'Papel…');
  await app.page.locator('[data-sheet=role] input').fill(' Chefe ');
  await app.page.keyboard.press('Enter');
  await (await app.tab('Ana')).getByText('Chefe').waitFor();
  await app.cardMenu('Ana', 'Papel: Chefe…');
  // An empty role takes the label off the tab again.
  await app.page.locator('[data-sheet=role] input').fill('');
  await app.page.keyboard.press('Enter');
  await (await app.tab('Ana')).getByText('Chefe').waitFor({ state: 'detached' });
});

test('it shows a card, unless the person is writing in another one', async () => {
  const isShown = () => app.run(`__kest.standardIds().includes('${shell}')`);
  // The shell drops the two quotes and prints `mostrado`, a word that the typed line does not
  // contain. Once it shows, the command before it has ended, and the check below is not too early.
  await app.type(agent, `kest team show ${shell}; echo mos''trado`);
  await shows(agent, 'mostrado');
  expect(await isShown()).toBe(false);
  // The loop holds the command back until the file exists. Typing needs the keyboard in this
  // terminal, and the test has to take it away before the command runs.
  await app.type(agent, `clear; until test -f ~/away; do sleep 0.1; done; kest team show ${shell}`);
  await app.page.mouse.click(1000, 300); // on the canvas
  await app.until(`!__kest.terminal('${agent}').focused`);
  // Lets the waiting command go, now that the person is no longer writing in a card.
  writeFileSync(join(home.path, 'away'), '');
  await expect.poll(isShown).toBe(true);
});

test('the person keeps a card that it wants to close, or lets it go', async () => {
  const sheet = app.page.locator('[data-sheet=maestro-close]');
  await app.type(agent, `clear; kest team close ${shell}`);
  await sheet.getByText('O Maestro "Ana" quer fechar "Servidor"').waitFor();
  await sheet.locator('.sheet-close').click(); // no answer means that it stays
  // The answer is printed in the agent's terminal, so the command has waited for the person.
  await shows(agent, 'the person keeps "Servidor"');
  await app.type(agent, `clear; kest team close ${shell}`);
  await sheet.getByRole('button', { name: 'Fechar', exact: true }).last().click();
  await app.until(`!__kest.cards().some(({ id }) => id === '${shell}')`);
});

test('the agents that it recruits come into view beside it, and nothing else moves', async () => {
  const before = await app.card('Ana');
  // The fixed camera gives the recruits the same starting view on each run.
  await app.run(`__kest.setCam({ x: 500, y: 300, zoom: 1 })`);
  await app.run(`__kest.focusCard('${agent}')`);
  // `count` starts at 0 and the Maestro's own card is there already: the first recruit makes 0 + 2
  // = 2 cards, the fourth 3 + 2 = 5. Waiting for each keeps the next command from being typed too
  // early.
  for (const [count, task] of ['um', 'dois', 'tres', 'quatro'].entries()) {
    await app.type(agent, `clear; kest team recruit ${task}`);
    await app.until(`__kest.cards().length === ${count + 2}`);
  }
  const [width = 0, height = 0] = await app.run<number[]>(`[innerWidth, innerHeight]`);
  const sidebar = (await app.page.locator('.sidebar').boundingBox())!;
  // Names the cards that are not wholly in view. The boxes are in pixels of the window, and the
  // sidebar covers its left part, so a card has to begin right of the sidebar's edge.
  const unseen = async () => {
    const titles = [];
    for (const { id, title } of await app.cards()) {
      const { x, y, width: w, height: h } = (await app.page.locator(`.card[data-id="${id}"]`).boundingBox())!;
      if (x < sidebar.x + sidebar.width || y < 0 || x + w > width || y + h > height) titles.push(title);
    }
    return titles;
  };
  await expect.poll(unseen).toEqual([]);
  // The frame is a place on the canvas, so the camera may have moved while this stays equal.
  expect((await app.card('Ana')).frame).toEqual(before.frame);
  const team = (await app.cards()).filter(({ id }) => id !== agent);
  // One command takes several ids. No sheet is answered here, unlike for the shell card, and the
  // canvas is back to one card for the next test.
  await app.type(agent, `clear; kest team close ${team.map(({ id }) => id).join(' ')}`);
  await app.until(`__kest.cards().length === 1`);
  await app.run(`__kest.setCam({ x: 290, y: 110, zoom: 1 })`);
});

test('an agent that it recruits stands beside it, and stays when the Maestro is closed', async () => {
  await app.type(agent, `clear; kest team recruit 'escreva os testes da loja'`);
  await app.until(`__kest.cards().length === 2`);
  const [maestro, recruit] = [await app.card('Ana'), await app.card('escreva os testes da loja')];
  // The recruit stands 40 to the right of the Maestro: with its frame at x 0 and a width of 500,
  // that is 540.
  expect(recruit.frame.x).toBe(maestro.frame.x + maestro.frame.w + 40);
  expect(recruit.frame.y).toBe(maestro.frame.y);

  await app.until(`__kest.terminal('${agent}').quiet > 3000`);
  // The shortcut closes the card that has the keyboard, so the Maestro must be focused first.
  await app.run(`__kest.focusCard('${agent}')`);
  await app.page.keyboard.press('Control+Shift+KeyW');
  await app.page.getByText('“Ana” foi para o histórico. Os recrutas continuam aqui.').waitFor();
  expect((await app.cards()).map(({ title }) => title)).toEqual([recruit.title]);
});
