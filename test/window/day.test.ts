import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

// One day of use, by real keys and mouse, from the first start to the next morning.

let app: WholeApp;
beforeAll(async () => {
  app = await WholeApp.start({ env: { KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
});
afterAll(() => app?.stop());

const press = (keys: string) => app.page.keyboard.press(keys);

async function leader(key: string): Promise<void> {
  await press('Control+Shift+Space');
  await press(key);
}

async function newShell(name: string): Promise<void> {
  const before = (await app.cards()).length;
  await press('Control+Shift+KeyT');
  await app.page.getByRole('radio', { name: 'Shell' }).click();
  await app.page.getByPlaceholder('Nome do terminal').fill(name);
  await press('Enter');
  await app.until(`__kest.cards().length === ${before + 1}`);
  await terminal(name, `state === 'live'`);
}

/** Waits until something holds for a terminal, for instance what its screen shows. */
async function terminal(title: string, holds: string): Promise<void> {
  const { id } = await app.card(title);
  await app.until(`(({ state, lines, focused }) => ${holds})(__kest.terminal('${id}'))`);
}

async function type(title: string, line: string): Promise<void> {
  await (await app.tab(title)).click({ position: { x: 12, y: 6 } });
  await terminal(title, `state === 'live' && focused`);
  await app.page.keyboard.type(line);
  await press('Enter');
}

/**
 * Every card with its frame, and all that joins them. What changes by itself does not count: a mere click brings a card to
 * the front, and the engine looks now and then in which folder a shell is.
 */
const everything = () =>
  app.run(
    `JSON.parse(JSON.stringify({ ...__kest.view(), rev: 0 }, (key, value) => ['z', 'directory'].includes(key) ? 0 : value))`,
  );

test('a day of use', async () => {
  await app.firstWorkspace('Loja');
  await newShell('Banco');
  await newShell('Testes');
  for (const title of ['Banco', 'Testes']) {
    await press('Control+Digit0'); // all in view, so that the hand reaches it
    await type(title, `X=${title}; cd /usr/share`);
  }

  // link: a cable follows the pointer from the chosen card until a click
  await press('Control+Digit0');
  await press('Control+Shift+KeyL');
  await (await app.tab('Banco')).click({ position: { x: 12, y: 6 } });
  await app.until('__kest.view().connections.length === 1');

  // group, fold, spread
  await (await app.tab('Banco')).click({ position: { x: 12, y: 6 } });
  await (await app.tab('Testes')).click({ position: { x: 12, y: 6 }, modifiers: ['Shift'] });
  await press('Control+Shift+KeyG');
  await app.until(`Object.keys(__kest.view().groups).some((id) => !id.startsWith('~'))`); // the engine's own id
  const grouped = await everything();
  await leader('KeyP');
  await app.until('__kest.cards().length === 1');
  await leader('KeyP');
  await app.until('__kest.cards().length === 2');
  expect(await everything()).toEqual(grouped);

  // a card goes to another workspace and is taken back, with its cable and its group
  await app.workspace('Infra');
  await (await app.tab('Testes')).click({ position: { x: 12, y: 6 } });
  await app.cardMenu('Testes', 'Mover para workspace', 'Infra');
  await app.until('__kest.cards().length === 1 && __kest.cardsToast().shown');
  await app.page.locator('#viewport').focus();
  await press('Control+KeyZ');
  await app.until('__kest.cards().length === 2 && __kest.view().connections.length === 1');
  expect(await everything()).toEqual(grouped);

  // undo and redo of a move by hand, while the keyboard is in the terminal that was taken by its tab
  const tab = (await (await app.tab('Banco')).boundingBox())!;
  const { mouse } = app.page;
  await mouse.move(tab.x + 12, tab.y + 6);
  await mouse.down();
  await mouse.move(tab.x + 70, tab.y + 133, { steps: 6 });
  await mouse.up();
  const moved = await everything();
  expect(moved).not.toEqual(grouped);
  await press('Control+KeyZ');
  await app.until(`__kest.undo().redo === 'move'`);
  expect(await everything()).toEqual(grouped);
  await press('Control+Shift+KeyZ');
  await app.until(`__kest.undo().undo === 'move'`);
  expect(await everything()).toEqual(moved);

  // another language: the page opens again, and its terminals go on
  const view = () => app.run('[__kest.current().id, __kest.current().cam]');
  await press('Control+Minus');
  const seen = await view();
  await app.page.getByRole('button', { name: 'Idioma' }).click();
  await app.page.getByRole('radio', { name: 'English' }).click();
  const opened = app.page.waitForEvent('load');
  await app.page.getByRole('button', { name: 'Reabrir agora' }).click();
  await opened;
  await app.until('__kest.cards().length === 2');
  await app.page.getByText('This computer').waitFor();
  expect([await everything(), await view()]).toEqual([moved, seen]);
  await type('Banco', 'clear; echo "$X at $PWD"');
  await terminal('Banco', `lines.includes('Banco at /usr/share')`);

  // the next morning
  await app.quit();
  await app.again();
  await app.until('__kest.cards().length === 2');
  expect([await everything(), await view()]).toEqual([moved, seen]);
  for (const title of ['Banco', 'Testes']) {
    await type(title, 'clear; echo "$X again"');
    await terminal(title, `lines.includes('${title} again')`);
  }
});
