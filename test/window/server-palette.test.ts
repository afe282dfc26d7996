/*
 * Both tests work the server palette of one window, by keyboard and then by pointer, against an
 * SSH server that runs for the whole file. The server is trusted and the app restarted before the
 * first test. The second test needs the card that the first one opened, so they have to run in
 * this order.
 */
import assert from 'node:assert/strict';
import { afterAll, beforeAll, test } from 'vitest';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// “Abrir em um servidor” in the real window, with a real SSH server.

let server: SSHServer;
let app: WholeApp;

beforeAll(async () => {
  server = await new SSHServer().start();
  app = await WholeApp.start();
  await app.firstWorkspace('Loja');
  await trustServer(app, settingsOf(server));
  await app.end();
  await app.again(); // a window reads the servers when it begins
  await app.until(`__kest.servers().length === 1 && __kest.current()`);
});

// The app goes first, while its server is still there. Either may be undefined if the setup failed
// halfway, hence the question marks.
afterAll(async () => {
  await app?.stop();
  await server?.dispose();
});

const open = () => app.page.keyboard.press('Control+Shift+KeyK');

test('a few keys open a shell on the server, and it has the keyboard', async () => {
  const { keyboard } = app.page;
  await open();
  // These are the first letters of Areia, the row that the second test looks for.
  await keyboard.type('are');
  await keyboard.press('Enter');
  await app.until(`__kest.cards().length === 1 && __kest.terminal(__kest.cards()[0].id)?.state === 'live'`);
  // The shell cuts SSH_CONNECTION down to what follows its last space, which is the port on the
  // server's side. A value ending in “ 2222” prints “porta:2222”, so a match shows that the shell
  // runs behind this very server.
  await keyboard.type('echo "porta:${SSH_CONNECTION##* }"');
  await keyboard.press('Enter');
  await app.until(`__kest.terminal(__kest.cards()[0].id).lines.includes('porta:${server.port}')`);

  await open();
  await open(); // closes it again
  await app.until(`__kest.terminal(__kest.cards()[0].id).focused`);
});

test('the pointer selects only when it moves, and a press beside the palette only closes it', async () => {
  const { mouse, keyboard } = app.page;
  const row = app.page.locator('.server-palette .palette-row', { hasText: 'Areia' });
  const chosen = () => app.run('__kest.serverPalette().chosen');
  await open();
  // The row is measured while the palette is open, which is then closed. The pointer moves to that
  // spot and the palette opens again under it, so the row comes to a pointer at rest.
  const { x, y } = (await row.boundingBox())!;
  await open();
  await mouse.move(x + 9, y + 9);
  await open();
  await row.waitFor();
  await app.page.waitForTimeout(200); // the browser tells the resting pointer what came under it
  assert.equal(await chosen(), 'server:local');
  // Three pixels to the right, still within the same row: now it is a real movement, and the
  // choice has to follow.
  await mouse.move(x + 12, y + 9);
  await app.until(`__kest.serverPalette().chosen !== 'server:local'`);

  const [card] = await app.cards();
  await mouse.click(card!.screen.x + card!.screen.w + 40, card!.screen.y + 40); // on the canvas it would choose nothing
  await app.until(`!__kest.serverPalette().shown`);
  // The press landed 40 pixels beyond the card's right edge. Had it gone through to the canvas,
  // the selection would now be empty.
  assert.deepEqual(await app.run('__kest.current().selection'), [card!.id]);

  await open();
  await keyboard.type('shell');
  await app.page.locator('.server-palette .palette-row', { hasText: 'Shell' }).click();
  await app.until(`__kest.current().selection.length === 1 && __kest.terminal('${card!.id}').focused`);
});
