import { afterAll, beforeAll, expect, test } from 'vitest';
import { WholeApp } from './whole-app.ts';

let app: WholeApp;
let workspace: string;

beforeAll(async () => {
  app = await WholeApp.start();
  workspace = await app.firstWorkspace('Loja');
}, 60_000);
afterAll(() => app?.stop());

const notice = () => app.page.locator('#archive-toast:not([hidden])');

/** Marks the terminal's shell, and later tells whether it is the same one. */
async function marked(card: string): Promise<string> {
  const mark = `marca${Math.floor(Math.random() * 1e9)}`;
  await app.type(card, `M=${mark}`);
  return mark;
}
async function isSame(card: string, mark: string): Promise<void> {
  await app.until(`__kest.terminal('${card}')?.state === 'live'`);
  await app.type(card, 'echo "[$M]"');
  await app.until(`__kest.terminal('${card}').lines.some((line) => line.includes('[${mark}]'))`);
}

/** A terminal that has shown something in the last seconds counts as working, and would make the window ask. */
async function rested(card: string): Promise<void> {
  await app.until(`__kest.terminal('${card}').quiet > 3000`);
}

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
  expect(await notice().count()).toBe(0);

  await rested(id);
  await close('Servidor');
  process.kill(app.enginePid, 'SIGKILL');
  await app.until(`__kest.status !== 'ready'`);
  await app.until(`__kest.status === 'ready'`, 10);
  await notice().getByRole('button', { name: 'Desfazer' }).click();
  await isSame(id, mark);
});
