// A person speaks with an agent in its card on Windows: `node scripts/windows.mjs`, then `node test/wine/chat.mjs`. There is neither
// git nor a Unix shell. The agent is a stand-in.
import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pictures, underWine, until } from './wine.mjs';

await underWine(async (wine) => {
  wine.installAgent('claude');
  const project = join(wine.person, 'loja');
  mkdirSync(join(project, 'telas'), { recursive: true });
  writeFileSync(join(project, 'telas/cardapio.txt'), 'pão');

  let page = await wine.openFirst();
  const ask = (text) => page.evaluate(text);
  const frame = { x: 0, y: 0, w: 760, h: 600 };
  const directory = wine.path(project);
  const [card] = await wine.make(page, [
    { kind: 'createTerminal', title: 'Menu', agent: 'claude', chat: true, directory, frame },
  ]);
  const chat = () => page.frameLocator('iframe.chat-frame');
  const reads = (text, place = '#log') =>
    until(text, async () => (await chat().locator(place).innerText()).includes(text));
  const write = async (text) => {
    await ask(`__kest.focusCard('${card}')`);
    await pause(300);
    await page.keyboard.type(text);
    await pause(500);
  };
  await until('the chat', () => ask(`__kest.chat('${card}')?.ready`));
  await write('bom dia\n');
  await reads('Ouvi: bom dia');
  await write('!echo %OS%\n');
  await reads('Windows_NT');
  await write('@cardap');
  await reads('telas/cardapio.txt', 'body');
  await page.screenshot({ path: join(pictures, 'chat.png') });

  await page.keyboard.type('io'); // the last letters before the end are kept too
  await wine.quit(page);
  page = await wine.open();
  await until('the chat', () => ask(`__kest.chat('${card}')?.ready`));
  await reads('Ouvi: bom dia');
  assert.equal(await chat().locator('#input').inputValue(), '@cardapio');
  assert.deepEqual(await ask(`__kest.chat('${card}').jsErrors`), []);
  console.log(`The chat: ${join(pictures, 'chat.png')}`);
});
