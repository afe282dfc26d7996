// An agent in a terminal on Windows that waits for the person: `node scripts/windows.mjs`, then `node test/wine/agent.mjs`. The
// agent is a stand-in, which is recognised by its process and asked by its files, as the real one is.
import { copyFileSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pictures, underWine, until } from './wine.mjs';

await underWine(async (wine) => {
  const tools = join(wine.drive, 'tools');
  mkdirSync(tools);
  copyFileSync(join(wine.program, 'Kestrun.exe'), join(tools, 'node.exe'));
  copyFileSync(join(import.meta.dirname, '../stand-in-agent.mjs'), join(tools, 'claude'));
  writeFileSync(join(tools, 'package.json'), '{"type":"module"}');
  const lines = ['@set HOME=%USERPROFILE%', '@C:\\tools\\node.exe C:\\tools\\claude %*', ''];
  writeFileSync(join(tools, 'claude.cmd'), lines.join('\r\n'));
  wine.env.WINEPATH = 'C:\\tools';

  const page = await wine.open();
  const ask = (text) => page.evaluate(text);
  await page.locator('.sheet input').first().fill('Windows');
  await page.keyboard.press('Enter');
  await until('a workspace', () => ask('__kest.current() !== null'));
  const [card] = await wine.make(page, [
    { kind: 'createTerminal', title: 'Deploy', agent: 'claude', frame: { x: 0, y: 0, w: 560, h: 300 } },
  ]);
  const printed = () => ask(`(__kest.terminal('${card}')?.lines ?? []).map((one) => one.text ?? one).join('')`);
  await until('the agent', async () => (await printed()).includes('lamp'));
  await ask(`__kest.focusCard('${card}')`);
  await pause(300);
  await page.keyboard.type('ask');
  await page.keyboard.press('Enter');
  await ask('__kest.select([])');
  await until('its alert', () => ask(`__kest.attention().some((alert) => alert.node === '${card}')`));
  await until('the bell', () => ask('__kest.effects().sounds === 1'));
  console.log(await page.locator('button.bell').getAttribute('aria-label'));
  await page.screenshot({ path: join(pictures, 'bell.png') });
  await pause(3000);
  wine.picture('alert');
});
