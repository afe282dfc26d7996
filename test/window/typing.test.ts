/*
 * Runs one scene for each entry of `places`: the person is set to writing there, an agent's
 * terminal is told through a file to run `gcloud`, and the question about it must hold back until
 * the typing rests. One app, workspace and account serve all cases, so each case refuses its
 * request and leaves none waiting for the next. An opener gives the keyboard to its place and
 * returns a way to read the text back, which shows that no key was lost to the question. The
 * variables below are filled in `beforeAll`, so nothing may use them while the file loads.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Intent } from '../../src/shared/intents.ts';
import { CloudHome } from '../cloud-home.ts';
import { WholeApp } from './whole-app.ts';

// An agent asks for a command with an account's login while the person writes, wherever that is: the writing goes on, and
// does not answer.

const home = new CloudHome();
const target = { kind: 'local' } as const;
const ACCOUNT = {
  ...{ name: 'ACME', group: null, project: 'acme-prod', region: '', mode: 'ask' },
  ...{ sessionHours: 0, warnMinutes: 0, applicationDefault: false },
};
/**
 * 50 keys: at 60 ms a key, one round of the loop below lasts about three seconds.
 */
const TEXT = 'um dois tres quatro cinco seis sete oito nove dez ';
let web: Server;
let app: WholeApp;
let workspace: string;
let settings: Page | undefined;

/**
 * The agent's shell appends to this file as `~/ran`. The redirection can create it before the
 * command says anything, so it may exist and be empty.
 */
const ran = join(home.path, 'ran');

beforeAll(async () => {
  web = createServer((_request, response) => {
    response.end('<!doctype html><title>Web</title><textarea autofocus style="width:400px;height:300px"></textarea>');
  });
  // Port 0 lets the system choose a free one; the web page's opener asks the server which it was.
  await new Promise<void>((listening) => web.listen(0, '127.0.0.1', listening));
  mkdirSync(join(home.path, 'loja'));
  writeFileSync(join(home.path, 'loja/notas.txt'), '');
  app = await WholeApp.start({ env: { ...home.env, KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  workspace = await app.firstWorkspace('Loja');
  const { account } = await app.ask<{ account: { id: string } }>('cloud.save', { account: ACCOUNT });
  await app.ask('cloud.login', { id: account.id });
  const cloud = await make({ kind: 'createCloudCard', frame: at(0), account: account.id });
  const agent = await make({ kind: 'createTerminal', frame: at(1), target, title: 'Ana', agent: 'claude' });
  // Both cards must exist by now, since the connection names them by the ids that `make` returned.
  await app.send(workspace, [{ kind: 'connectNodes', from: agent, to: cloud, connectionKind: 'context' }]);
  await app.until(`__kest.terminal('${agent}')?.lines.includes('[pronto]')`);
  // it asks whenever a file tells it to, so that the person's keyboard can be elsewhere
  await app.type(
    agent,
    `(while sleep 0.05; do test -f ~/ask && rm ~/ask && gcloud run deploy site >>~/ran 2>/dev/null; done) &`,
  );
});
// The app goes first, while the server and the home folder that it uses are still there. It is
// undefined if the setup failed early.
afterAll(async () => {
  await app?.stop();
  web.close();
  await home.dispose();
});

/**
 * Rows are 700 apart and cards 600 high, so neighbours keep a gap of 100: row 2 covers y 1400 to
 * 2000. Rows 0 and 1 belong to the setup, the others to one place each.
 */
const at = (row: number) => ({ x: 0, y: row * 700, w: 800, h: 600 });

/**
 * The engine answers with the id before the window need have drawn the card, so this waits until
 * the window lists it too. The intent must be one that makes a card.
 */
async function make(intent: Intent): Promise<string> {
  const [id] = await app.send(workspace, [intent]);
  await app.until(`__kest.cards().some((card) => card.id === '${id}')`);
  return id!;
}

/**
 * Some places are clicked with the mouse, so the card has to be within the window. Row 3 is
 * centred on x 400, y 2400.
 */
async function see(id: string): Promise<void> {
  const { frame } = (await app.cards()).find((card) => card.id === id)!;
  await app.run(`__kest.centerOn(${frame.x + frame.w / 2}, ${frame.y + frame.h / 2}, 1)`);
}

interface Place {
  /** What the person has written there. */
  read(): Promise<string>;
  /**
   * Set where the writing happens in a window of its own; without it the test types and looks for
   * the sheet in the main one.
   */
  readonly page?: Page;
  /** A text of a drawing is done as soon as something else has the keyboard. */
  readonly endsAtSheet?: boolean;
}

/**
 * The keys become the names of the tests. The values are functions because the app does not run
 * yet when this table is built.
 */
const places: Record<string, () => Promise<Place>> = {
  async 'a terminal'() {
    const id = await app.terminal(workspace, 'Shell', at(2));
    await see(id);
    await app.type(id, 'echo pronto; cat');
    // Only a whole line counts, so the typed command, which has the word in it too, does not
    // match.
    await app.until(`__kest.terminal('${id}').lines.includes('pronto')`); // the shell reads no more
    return { read: () => app.run(`__kest.terminal('${id}').lines.join('\\n')`) };
  },
  async 'a file beside its tree'() {
    const id = await make({ kind: 'createFileTree', frame: at(3), target, root: join(home.path, 'loja') });
    await see(id);
    await app.page.locator('.ft-row', { hasText: 'notas.txt' }).dblclick();
    const text = app.page.frameLocator('iframe.viewer-frame').locator('.cm-content:visible').first();
    await text.click();
    return { read: () => text.innerText() };
  },
  async 'a note'() {
    const id = await make({ kind: 'createNote', frame: at(4), text: '' });
    await see(id);
    await app.run(`__kest.focusCard('${id}')`);
    return { read: () => app.page.locator(`.card[data-id="${id}"]`).innerText() };
  },
  async 'a drawing'() {
    const id = await make({ kind: 'createDrawCard', frame: at(5) });
    await see(id);
    await app.until(`__kest.draw('${id}')?.loaded`, 60);
    await app.run(`__kest.focusCard('${id}')`);
    const { page } = await app.run<{ page: Record<'x' | 'y' | 'w', number> }>(`__kest.draw('${id}')`);
    // The key picks the tool with which the next click opens a textarea.
    await app.page.keyboard.press('t');
    await app.page.mouse.click(page.x + 400, page.y + 300);
    const text = app.page.frameLocator('iframe.draw-frame').locator('textarea');
    await text.waitFor();
    return { read: () => text.inputValue(), endsAtSheet: true };
  },
  async 'a chat'() {
    const id = await make({ kind: 'createTerminal', frame: at(6), target, title: 'Bia', agent: 'claude' });
    await see(id);
    await app.until(`__kest.terminal('${id}')?.state === 'live'`);
    await app.run(`__kest.focusCard('${id}')`);
    await app.page.keyboard.press('Control+Shift+KeyJ');
    await app.until(`__kest.chat('${id}')?.ready && __kest.chat('${id}').focused`);
    const chat = app.page.frameLocator('iframe.chat-frame');
    await chat.locator('#input:focus').waitFor();
    // The Enter may have turned the text into a message, or it may still stand in the input, whose
    // value `innerText` leaves out; hence both.
    return { read: async () => (await chat.locator('body').innerText()) + (await chat.locator('#input').inputValue()) };
  },
  async 'a web page'() {
    const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
    const id = await make({ kind: 'createPortal', frame: at(7), target, url });
    await see(id);
    await app.until(`__kest.portal('${id}')?.state.title === 'Web' && !__kest.portal('${id}').busy`);
    await app.run(`__kest.focusCard('${id}')`);
    // Double quotes inside, because the code is placed between single quotes in the expression
    // below.
    const code = 'document.querySelector("textarea").value';
    const read = `kestNative.portalAgentScript(__kest.portal('${id}').guest, null, '${code}', 'page').then(({ ok }) => ok)`;
    return { read: () => app.run(read) };
  },
  async 'the settings window'() {
    // Listening starts before the key is pressed, or the new window could open unnoticed.
    const opened = app.page.context().waitForEvent('page');
    await app.page.locator('#viewport').focus();
    await app.page.keyboard.press('Control+,');
    settings = await opened;
    await settings.locator('[name=page-voice]').click();
    const text = settings.locator('textarea').first();
    await text.click();
    return { read: () => text.inputValue(), page: settings };
  },
};

const waiting = async () => (await app.ask<{ items: unknown[] }>('approval.list')).items.length;

test.each(Object.keys(places))('who writes in %s answers no agent', async (name) => {
  const { read, page = app.page, endsAtSheet } = await places[name]!();
  const { keyboard } = page;
  const sheet = page.locator('[data-sheet=cloud-command]');
  // The person is already writing when the request arrives.
  await keyboard.type('zero ');
  // The loop looks about every 50 ms and removes the file before it runs the command, so one file
  // makes one request.
  writeFileSync(join(home.path, 'ask'), '');
  let hasAsked = false;
  // Not awaited here: it polls while the keys below go on.
  const asks = expect.poll(waiting).toBe(1);
  // The flag is set on failure too, or the typing would never end. The `catch` only quiets this
  // branch; the failure itself comes out at `await asks`.
  void asks.finally(() => (hasAsked = true)).catch(() => {});
  while (!hasAsked) await keyboard.type(TEXT, { delay: 60 }); // without a rest
  // An Enter would answer a sheet that had taken the keyboard.
  await keyboard.press('Enter');
  expect(await sheet.count()).toBe(0);
  await asks;
  expect(await waiting()).toBe(1);
  // Trimmed, since a space at the end need not be in the text that is read back.
  await expect.poll(read).toContain(`zero ${TEXT}`.trim());

  await sheet.waitFor(); // after a rest
  await keyboard.type('onze ', { delay: 60 }); // the person has not seen it yet
  await keyboard.press('Enter');
  await keyboard.press('Escape');
  // Neither key answered: the request still waits and its sheet still stands.
  expect([await waiting(), await sheet.count()]).toEqual([1, 1]);
  await sheet.locator('[name=refuse]').click();
  await expect.poll(waiting).toBe(0);
  // A refused command has written nothing, whether or not the shell made the file.
  expect(existsSync(ran) ? readFileSync(ran, 'utf8') : '').toBe('');
  if (endsAtSheet) return;
  await keyboard.type('doze'); // the keyboard is where it was
  await expect.poll(read).toContain('doze');
});
