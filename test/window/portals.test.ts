/*
 * Puts web pages into cards on the canvas of a running app, works them with real mouse and
 * keyboard events, and checks what the page, the card or the local server then knows. One app, one
 * workspace and one HTTP server start before the tests and serve them in turn, and cards mostly
 * stay where a test left them, so order matters. A test usually opens a card with portal(), which
 * returns once the page has loaded, acts through click() and the keyboard, and reads the outcome
 * with inPage(), which runs code in the page without touching the mouse or keyboard. The server
 * helps to observe: its login page shows the received cookie as its title, and its unanswered
 * requests are counted for as long as a page holds them open.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo, Socket } from 'node:net';
import { join } from 'node:path';
import { kill } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { CloudHome } from '../cloud-home.ts';
import { OWN_CERTIFICATE } from '../own-certificate.ts';
import { WholeApp } from './whole-app.ts';

// Web pages in cards, with the browsers that show them: the person's mouse and keyboard, logins, and an agent.

const PAGE = `<!doctype html><title>Loja</title><body style="margin:0">
<button id="buy" style="position:absolute;left:300px;top:200px;width:40px;height:40px" onclick="this.textContent++">0</button>
<input id="name"><select id="size"><option>P<option>M</select>
<input id="city" list="cities"><datalist id="cities"><option>Recife<option>Santos</datalist>
<button id="sure" style="position:absolute;left:20px;top:160px" onclick="this.textContent = confirm('Apagar?')">?</button>
<input id="range" type="range" value="0" style="position:absolute;left:20px;top:120px;width:200px;margin:0">
<input id="file" type="file" style="position:absolute;left:20px;top:240px">
<p id="line" style="position:absolute;left:20px;top:60px;margin:0;font:20px/30px monospace">uma linha de texto</p>`;

const home = new CloudHome(); // with an agent that runs what it is told
const target = { kind: 'local' } as const;
let server: Server;
/**
 * Ends in a slash, so a path is added without one: `${address}login`.
 */
let address: string;
let app: WholeApp;
let workspace: string;
/** Requests without an answer. */
let waiting = 0;
/**
 * Paths with a page of their own; others get PAGE. The script of /asks sends a request that stays
 * open, so the count of waiting requests tells the test from outside that this page has run.
 */
const OTHERS: Readonly<Record<string, string>> = {
  '/asks': `<title>pede</title><script>onload = () => fetch('/never')</script>`,
};

beforeAll(async () => {
  server = createServer(({ headers, url }, response) => {
    // The answer is never written. The count falls again when the connection closes, which happens
    // when the page is closed or left, so it tells whether a page is still alive.
    if (url === '/never') {
      waiting++;
      return void response.on('close', () => waiting--);
    }
    // The title is the cookie that came with this very request. A first visit reads "ninguém", the
    // next one with the same cookies reads "who=ana", and a test can see that in the state of the
    // portal.
    const page = url === '/login' ? `<title>${headers.cookie ?? 'ninguém'}</title>` : (OTHERS[url!] ?? PAGE);
    // The cookie has no expiry date, so a browser takes it for a session cookie. It comes with
    // each answered page, PAGE included, so a portal that has shown any of them sends it to
    // /login.
    response.writeHead(200, { 'content-type': 'text/html; charset=utf-8', 'set-cookie': 'who=ana' });
    response.end(page);
  });
  // Port 0 lets the system choose a free one, so the address can be put together only after the
  // server listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  address = `http://localhost:${(server.address() as AddressInfo).port}/`;
  // The locale is Portuguese because the tests look for the app's texts in that language, such as
  // "Parar" or "Mover para workspace".
  app = await WholeApp.start({ env: { ...home.env, KEST_LANG: '', LANG: 'pt_BR.UTF-8' } });
  workspace = await app.firstWorkspace('Web');
});
afterAll(async () => {
  // There is no app if the setup failed before it was assigned; the server and the home still have
  // to go then.
  await app?.stop();
  server.close();
  await home.dispose();
});

/**
 * Puts a card of 500 by 400 at the given x, brings it into view and waits for its page. The centre
 * follows from the frame: for x = 600 it is 600 + 250 and 100 + 200, so (850, 300). Callers choose
 * x so that cards they need stay clear of each other.
 */
async function portal(url: string, x: number): Promise<string> {
  const frame = { x, y: 100, w: 500, h: 400 };
  const [id] = await app.send(workspace, [{ kind: 'createPortal', frame, target, url }]);
  await app.run(`__kest.centerOn(${x + 250}, 300, 1)`); // a page loads when it is first seen
  // A title can be there before the page has finished, so both are asked for. Until the window has
  // heard of the card there is no portal object, hence the question mark.
  await app.until(`__kest.portal('${id}')?.state.title && !__kest.portal('${id}').busy`);
  return id!;
}

/** What an expression gives in the page itself. */
const inPage = (id: string, code: string): Promise<unknown> =>
  app.run(
    `kestNative.portalAgentScript(__kest.portal('${id}').guest, null, ${JSON.stringify(code)}, 'page').then(({ ok }) => ok)`,
  );

/**
 * Takes a place in the page's own pixels and clicks where the window shows it. If a page 500 wide
 * is drawn 250 wide, x = 320 lands 160 window pixels from its left edge. Box and page size are
 * read on each call, so it may follow a change of zoom directly.
 */
async function click(id: string, x: number, y: number): Promise<void> {
  const box = (await app.page.locator(`.card[data-id="${id}"] .pt-page`).boundingBox())!;
  const { w, h } = await app.run<{ w: number; h: number }>(`__kest.portal('${id}').pageSize`);
  await app.page.mouse.click(box.x + (x / w) * box.width, box.y + (y / h) * box.height);
}

test('a click with the tool makes a portal, also on the words of an empty canvas', async () => {
  const { x, y, width } = (await app.page.locator('#empty-hint').boundingBox())!;
  // The click goes onto the hint itself, which must not swallow it.
  await app.page.keyboard.press('p');
  await app.page.mouse.click(x + width / 2, y + 20);
  await app.page.keyboard.type('localhost'); // its address, however late the engine answers
  await app.until(`__kest.cards().length === 1`);
  const [card] = await app.cards();
  await expect.poll(() => app.page.locator(`.card[data-id="${card!.id}"] input:focus`).inputValue()).toBe('localhost');
  // The next test waits for exactly two cards, so the canvas has to be empty again.
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: [card!.id] }]);
  await app.until(`__kest.cards().length === 0`);
});

test('a portal that comes late leaves the keyboard to who has gone on in another card', async () => {
  const [note] = await app.send(workspace, [{ kind: 'createNote', frame: { x: 0, y: 0, w: 300, h: 300 }, text: '' }]);
  await app.run(`__kest.centerOn(400, 200, 1)`);
  const text = app.page.locator(`.card[data-id="${note}"] .cm-content`);
  const { x, y, width } = (await text.boundingBox())!;
  const { enginePid } = app;
  // A stopped process keeps its state but answers nothing. The new portal therefore stays pending
  // while the person clicks into the note and starts to write; SIGCONT lets the engine go on in
  // the middle of the sentence.
  kill(enginePid, 'SIGSTOP');
  await app.page.keyboard.press('p');
  await app.page.mouse.click(x + width + 100, y);
  await app.page.mouse.click(x + 20, y + 20);
  await app.page.keyboard.type('um ');
  kill(enginePid, 'SIGCONT');
  await app.until(`__kest.cards().length === 2`);
  // The portal is there by now. If it had taken the keyboard on arrival, this word would go to its
  // address field and the note would keep just "um ".
  await app.page.keyboard.type('dois');
  expect(await text.textContent()).toBe('um dois');
  await app.send(workspace, [{ kind: 'deleteNodes', nodes: (await app.cards()).map(({ id }) => id) }]);
  await app.until(`__kest.cards().length === 0`);
});

test('a page takes clicks where it shows them, text, choices of a list, and what it suggests', async () => {
  const id = await portal(address, 0);
  await expect.poll(() => app.card('Loja')).toBeTruthy(); // the page has named the card
  const clicks = () => inPage(id, 'document.querySelector("#buy").textContent');
  let expected = 0;
  for (const zoom of [1, 0.5, 2]) {
    // The button covers 300 to 340 and 200 to 240 of the page, so (320, 220) is its middle. Its
    // counter goes up by one per zoom, which shows a missed click as well as a double one.
    await app.run(`__kest.centerOn(300, 330, ${zoom})`);
    await click(id, 320, 220); // the first one also selects the card
    await expect.poll(clicks).toBe(String(++expected));
  }
  await app.run(`__kest.centerOn(250, 300, 1)`);
  // This place is inside the name field, the first thing in the flow of the page.
  await click(id, 40, 12);
  await app.page.keyboard.type('Água');
  await expect.poll(() => inPage(id, 'document.querySelector("#name").value')).toBe('Água');
  // The select follows a field whose width depends on the browser, so its place is measured; 9
  // pixels further in is safely past its border.
  const [x, y] = (await inPage(
    id,
    '(({ x, y }) => [x + 9, y + 9])(document.querySelector("#size").getBoundingClientRect())',
  )) as [number, number];
  await click(id, x, y);
  // The choices are found in the app's window, not in the page: the app shows the list, and the
  // page gets the value.
  await app.page.getByRole('menuitem', { name: 'M' }).click();
  await expect.poll(() => inPage(id, 'document.querySelector("#size").value')).toBe('M');
  await inPage(id, 'document.querySelector("#city").focus()');
  // Two letters are enough for the datalist to suggest Santos. The arrow picks the suggestion and
  // Enter takes it, so the whole word in the field proves that both keys reached the list.
  await app.page.keyboard.type('sa');
  for (const key of ['ArrowDown', 'Enter']) await app.page.keyboard.press(key);
  await expect.poll(() => inPage(id, 'document.querySelector("#city").value')).toBe('Santos');
});

test('what is half written in a page goes with its card to another workspace, as does what the page asks', async () => {
  await app.workspace('Outro');
  const id = await portal(address, 9000);
  // The text exists nowhere but in the live page. Finding it after a move means that the page
  // itself came along; one that was loaded anew would have an empty field.
  const written = () => inPage(id, 'document.querySelector("#name").value');
  await click(id, 40, 12);
  await app.page.keyboard.type('meu nome');
  await expect.poll(written).toBe('meu nome');
  // The promise settles when the person answers, which does not happen here. With void the script
  // returns at once and inPage() does not wait for it.
  await inPage(id, 'void Notification.requestPermission()');
  const question = app.page.getByRole('alertdialog').getByText('quer mostrar notificações');
  await question.waitFor();
  const move = async () => {
    await app.page.locator(`.card[data-id="${id}"] > .tab`).click({ button: 'right' });
    for (const name of ['Mover para workspace', 'Outro']) await app.page.getByRole('menuitem', { name }).last().click();
    await app.until(`!__kest.cards().some((card) => card.id === '${id}')`);
  };
  await move();
  // Control+z has to reach the canvas, where it undoes the move. In the page it would take back
  // the writing.
  await app.page.locator('#viewport').focus();
  await app.page.keyboard.press('Control+z');
  await app.until(`__kest.portal('${id}')?.state.title`);
  expect(await written()).toBe('meu nome');
  await question.waitFor();

  await move();
  await app.page.getByRole('button', { name: 'Ir para Outro' }).click();
  await app.until(`__kest.portal('${id}')?.state.title`);
  // Each poll clicks again, because an early click may miss while the view is moving. The counter
  // can therefore be above 1, and the test asks just for something other than 0.
  const clicked = async () => {
    await click(id, 320, 220); // the view may still be on its way there
    return inPage(id, 'document.querySelector("#buy").textContent');
  };
  await expect.poll(clicked).not.toBe('0');
  expect(await written()).toBe('meu nome');
  // Later tests use the shared workspace and expect it to be the open one.
  await app.run(`__kest.open('${workspace}')`);
  await app.until(`__kest.current().id === '${workspace}'`);
});

test('a page whose card is deleted before anybody saw it in its new workspace closes', async () => {
  const other = await app.workspace('Depósito');
  const id = await portal(address, 9600);
  // This request stays open as long as the page lives, so the server can tell whether the page is
  // closed although no window shows it. Waiting for the fetch would block the test, hence void.
  await inPage(id, `void fetch('/never')`);
  await expect.poll(() => waiting).toBe(1);
  await app.page.locator(`.card[data-id="${id}"] > .tab`).click({ button: 'right' });
  for (const name of ['Mover para workspace', 'Depósito'])
    await app.page.getByRole('menuitem', { name }).last().click();
  await app.until(`!__kest.cards().some((card) => card.id === '${id}')`);
  // Moving the card must not have closed the page. Without this check the 0 at the end could come
  // from the move and not from the deletion.
  expect(waiting).toBe(1);
  await app.send(other, [{ kind: 'deleteNodes', nodes: [id] }]);
  await expect.poll(() => waiting).toBe(0);
});

test('a page that gets another title while the engine starts anew asks nothing of the person, and keeps it', async () => {
  const id = await portal(address, 10_200);
  // The engine is killed outright, so the new title comes at a moment when nobody can store it. It
  // has to reach the card once an engine runs again, without a sheet that asks the person.
  kill(app.enginePid, 'SIGKILL');
  await inPage(id, `document.title = 'Loja (1)'`);
  await app.until(`__kest.cards().some(({ id, title }) => id === '${id}' && title === 'Loja (1)')`);
  expect(await app.page.locator('.sheet').count()).toBe(0);
});

test('a list that is opened with the keyboard stands below its field, wherever the mouse is', async () => {
  const id = await portal(address, 8400);
  // The card gets the keyboard without a click, so the mouse stays wherever the last test left it
  // and cannot be what places the list.
  await app.run(`__kest.focusCard('${id}')`);
  await inPage(id, 'document.querySelector("#size").focus()');
  await app.page.keyboard.press('Space');
  const menu = (await app.page.locator('.kest-menu').boundingBox())!;
  const page = (await app.page.locator(`.card[data-id="${id}"] .pt-page`).boundingBox())!;
  const field = 'document.querySelector("#size").getBoundingClientRect()';
  const [left, bottom] = (await inPage(id, `[${field}.left, ${field}.bottom]`)) as [number, number];
  // The card is shown at zoom 1, so page pixels and window pixels can be subtracted from each
  // other. The allowance leaves room for borders and for a small gap between field and list.
  expect(Math.abs(menu.x - page.x - left)).toBeLessThan(3);
  expect(Math.abs(menu.y - page.y - bottom)).toBeLessThan(12);
  // Closes the list so that it is not in the way of the next test.
  await app.page.keyboard.press('Escape');
});

test('a page that asks something takes no click meanwhile, and Escape still answers it', async () => {
  const id = await portal(address, 4800);
  const text = (button: string) => inPage(id, `document.querySelector('${button}').textContent`);
  // (30, 170) is on the #sure button, whose confirm() halts the script of the page until somebody
  // answers.
  await click(id, 30, 170);
  await app.page.getByRole('alertdialog').getByText('Apagar?').waitFor();
  // The button that counts is pressed during the question. Its "0" at the end shows that the click
  // was dropped, and not kept until the question was answered.
  await click(id, 320, 220);
  await app.page.keyboard.press('Escape');
  // Escape answers confirm() with false, which the page writes on the button.
  await expect.poll(() => text('#sure')).toBe('false');
  expect(await text('#buy')).toBe('0');
});

test('a link that is pressed with Ctrl opens in a tab of its card', async () => {
  const id = await portal(address, 7800);
  // PAGE has no link, so one is added to its line of text and then measured, as its place depends
  // on the font.
  await inPage(
    id,
    `void document.querySelector('#line').insertAdjacentHTML('beforeend', ' <a href="/login">conta</a>')`,
  );
  const [x, y] = (await inPage(
    id,
    '(({ x, y }) => [x + 9, y + 9])(document.querySelector("a").getBoundingClientRect())',
  )) as [number, number];
  // click() knows no modifier keys, so Control is held around it.
  await app.page.keyboard.down('Control');
  await click(id, x, y);
  await app.page.keyboard.up('Control');
  // The portal shows the new tab at once. That there are two tabs afterwards means the first page
  // was kept and not replaced.
  await expect.poll(() => app.run(`__kest.portal('${id}').state.url`)).toBe(`${address}login`);
  const tabs = await app.run<unknown[]>(`kestNative.portalTabs(__kest.portal('${id}').guest)`);
  expect(tabs).toHaveLength(2);
});

test('a tab whose page is there before anybody hears of it shows with its address', async () => {
  const id = await portal(address, 10_800);
  const link = `Object.assign(document.createElement('a'), { href: '/asks' })`;
  const press = `document.body.appendChild(${link}).dispatchEvent(new MouseEvent('click', { ctrlKey: true }))`;
  // The half second leaves time to call holdUp() before the link is pressed. The tab then opens
  // while the app is held up.
  await inPage(id, `void setTimeout(() => ${press}, 500)`);
  const goOn = app.holdUp();
  try {
    // One waiting request means that /asks has loaded and run its script, all before the app goes
    // on. The count may stay above 0 after this test, since the card remains, so a later test
    // should count from what it finds.
    await expect.poll(() => waiting).toBe(1);
  } finally {
    // Runs also when the wait fails, or the app would stay held up for the tests after this one.
    goOn();
  }
  await expect.poll(() => app.run(`__kest.portal('${id}').state.url`)).toBe(`${address}asks`);
});

test('what a page opens by itself takes no keys, neither its own nor those for another card', async () => {
  const [used, other] = [await portal(address, 6000), await portal(address, 6600)];
  // The cards span 6000 to 7100, so this centre and zoom show both of them side by side.
  await app.run(`__kest.centerOn(6500, 300, 0.8)`);
  await click(used, 40, 12);
  const own = `document.body.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))`;
  // One of each kind that a page can open without the person: a date picker, the list of a select
  // and a prompt.
  const opens = [
    `Object.assign(document.createElement('input'), { type: 'date' }).showPicker()`,
    `document.querySelector('#size').dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))`,
    `prompt('Senha?')`,
  ];
  for (const [index, code] of opens.entries()) {
    // Both timers end while the twenty keys are being typed: at 40 ms a key that takes at least
    // 800 ms, and the openings come after about 200 and 400 ms. The timers also let inPage()
    // return before prompt() halts the script.
    await inPage(other, `void setTimeout(() => ${code}, 200)`);
    await inPage(used, `void setTimeout(() => ${own}, 400)`);
    for (let letter = 0; letter < 20; letter++) await app.page.keyboard.type(String(index), { delay: 40 });
  }
  // The question must really have come; otherwise the test would also pass if nothing had opened.
  await app.page.getByText('Senha?').waitFor();
  // Twenty zeros, twenty ones and twenty twos. One key lost to a picker or a question makes the
  // text shorter, and a key in the wrong place changes it.
  const typed = [0, 1, 2].map((index) => String(index).repeat(20)).join('');
  expect(await inPage(used, 'document.querySelector("#name").value')).toBe(typed);
});

test('whoever has just gone to another page stays there when the card changes', async () => {
  const id = await portal(address, 12_000);
  const field = app.page.locator(`.card[data-id="${id}"] .pt-address`);
  await field.fill(`${address}login`);
  await field.press('Enter');
  const frame = { x: 12_000, y: 120, w: 500, h: 400 };
  // The card changes right after Enter, when its stored address may still be the old one. Such a
  // change must not send the page back to where the card last was.
  await app.send(workspace, [{ kind: 'moveNodes', moves: [{ node: id, frame }] }]);
  // Makes sure that the move from y = 100 to 120 has arrived before the address is looked at.
  await app.until(`__kest.cards().some((card) => card.id === '${id}' && card.frame.y === 120)`);
  await app.until(`__kest.portal('${id}').spec.url === '${address}login'`);
});

test('the way back is open, and a page that is stopped leaves what the card said before', async () => {
  const card = app.page.locator(`.card[data-id="${await portal(address, 5400)}"]`);
  const go = async (to: string) => {
    await card.locator('.pt-address').fill(to);
    await card.locator('.pt-address').press('Enter');
  };
  await go(`${address}login`);
  await card.locator('[name=back]:enabled').waitFor();
  // Nothing is expected to listen on port 1, so the page fails and the card shows its message.
  await go('localhost:1');
  const failure = card.locator('.pt-message', { hasText: 'A página não abriu' });
  await failure.waitFor();
  await go(`${address}never`);
  // The message has to be gone first. Otherwise the last wait would find the old one still
  // standing and prove nothing about stopping.
  await failure.waitFor({ state: 'hidden' });
  await go(`${address}never`); // some people press Enter again
  await card.getByRole('button', { name: 'Parar' }).click();
  await failure.waitFor();
});

test('a page that computes without end can be left', async () => {
  const id = await portal(address, 12_600);
  // The loop starts from a timer so that inPage() gets its answer before the page stops
  // responding.
  await inPage(id, 'void setTimeout(() => { for (;;); })');
  const field = app.page.locator(`.card[data-id="${id}"] .pt-address`);
  await field.fill(`${address}login`);
  await field.press('Enter');
  // The title comes from the app's own state, as the page can be busy. It reads "who=ana" because
  // the answer with PAGE had already set the cookie.
  await expect.poll(() => app.run(`__kest.portal('${id}').state.title`)).toBe('who=ana');
});

test('a page that crashes again and again is left at once', async () => {
  const [hangs, id] = [await portal(address, 13_200), await portal(address, 13_800)];
  const crash = () => {
    // The folder of the portal stands in the command line of its browser, and -o takes the oldest
    // match, the process that started the others.
    const browser = execFileSync('pgrep', ['-o', '-f', `portals/portal-${id}`], { encoding: 'utf8' }).trim();
    // The renderers are looked for in the session that the browser leads, so those of the other
    // portals survive.
    const pages = execFileSync('pgrep', ['-s', browser, '-f', 'type=renderer'], { encoding: 'utf8' });
    for (const pid of pages.trim().split('\n')) kill(Number(pid), 'SIGKILL');
  };
  // A mark on the document. It is gone after a load, which tells a new page from the old one.
  await inPage(id, 'window.old = true');
  crash();
  // After the first crash the page comes back by itself; the second one ends in a message that
  // stays for the person to see.
  await expect.poll(() => inPage(id, '!window.old && document.readyState')).toBe('complete');
  crash();
  await app.page.locator(`.card[data-id="${id}"] .pt-message`, { hasText: 'parou de funcionar' }).waitFor();
  await inPage(hangs, 'void setTimeout(() => { for (;;); })');
  // The hanging page is told to leave first, so the crashed one cannot win the race by a head
  // start. Both have to arrive in the end.
  const left = [hangs, id].map((one) =>
    app.run(`kestNative.portalGo(__kest.portal('${one}').guest, { url: '${address}login' }).then(() => '${one}')`),
  );
  expect(await Promise.race(left)).toBe(id);
  await Promise.all(left);
});

test('a page is stopped however early', async () => {
  const id = await portal(address, 11_400);
  // Opens a page directly, without a card, and sends the address and the stop one after the other
  // without waiting in between. The server never answers that address, so nothing but the stop can
  // end the load. The mark is set in the app's window once both calls have returned.
  await app.run(`void (async () => {
    const view = { size: { w: 300, h: 200 }, scale: 1, phone: false, dark: false, shown: false, place: null };
    const start = { node: '${id}', profile: null, target: { kind: 'local' }, view, ratio: 1 };
    const { guest } = await kestNative.portalOpen(start);
    await Promise.all([{ url: '${address}never' }, 'stop'].map((to) => kestNative.portalGo(guest, to)));
    window.stopped = true;
    kestNative.portalClose(guest);
  })()`);
  await app.until('window.stopped');
});

test('the keys of a browser load a page anew and lead back, unless the page has a use for them', async () => {
  const id = await portal(address, 600);
  const press = async (key: string) => {
    await inPage(id, 'window.old = true');
    // The click gives the page the keyboard, so the key goes through the page before the app can
    // use it.
    await click(id, 20, 10); // its field
    await app.page.keyboard.press(key);
  };
  await press('F5');
  await expect.poll(() => inPage(id, `!window.old && document.readyState`)).toBe('complete');
  // A handler that returns false cancels the key. It does so for KeyR and lets the others through,
  // so Control+r counts as used by the page.
  await inPage(id, `onkeydown = ({ code }) => code !== 'KeyR'`);
  await press('Control+r');
  // Keys arrive in order: once the x is in the field, Control+r has been dealt with. Looking for
  // the mark earlier could pass before a reload had begun.
  await app.page.keyboard.type('x');
  await expect.poll(() => inPage(id, `document.querySelector('#name').value`)).toBe('x');
  expect(await inPage(id, 'window.old')).toBe(true);
  // The new document no longer has the handler, and the step to it gives the portal a way back.
  await inPage(id, `location.href = '/login'`);
  await app.until(`__kest.portal('${id}').buttons.back`);
  await press('Alt+ArrowLeft');
  await expect.poll(() => app.run(`__kest.portal('${id}').url`)).toBe(address);
});

test('whoever writes in a page whose server stops deletes no card, and finds the page once it runs again', async () => {
  // A server of its own, since it has to stop and come back on the same port while the shared one
  // keeps running.
  const site = createServer((_, answer) => answer.setHeader('content-type', 'text/html').end(PAGE)).listen(
    0,
    '127.0.0.1',
  );
  await once(site, 'listening');
  const { port } = site.address() as AddressInfo;
  const id = await portal(`http://localhost:${port}/`, 11_000);
  await click(id, 20, 10); // its field
  // close() just refuses new connections. One that the browser keeps open could still be answered,
  // so those are cut as well.
  site.closeAllConnections();
  site.close();
  await app.page.keyboard.press('F5');
  await app.page.locator(`.card[data-id="${id}"] .pt-message`, { hasText: 'Nada responde' }).waitFor();
  // The person still thinks of the field. If the keyboard had fallen back to the canvas, this key
  // would delete the card and the next lines would find no portal.
  await app.page.keyboard.press('Delete');
  const { starts } = await app.run<{ starts: number }>(`__kest.portal('${id}').stats`);
  await app.page.keyboard.press('F5');
  // Waits until the attempt from F5 has begun and failed too, so that it cannot be the one that
  // finds the server again.
  await app.until(`__kest.portal('${id}').stats.starts > ${starts} && __kest.portal('${id}').message`);
  // No key is pressed from here until the page is back: the portal has to try again by itself.
  site.listen(port, '127.0.0.1');
  await once(site, 'listening');
  await app.until(`__kest.portal('${id}').state.title === 'Loja' && !__kest.portal('${id}').busy`);
  await click(id, 20, 10);
  await app.page.keyboard.type('x');
  await expect.poll(() => inPage(id, `document.querySelector('#name').value`)).toBe('x');
  site.close();
});

test('a form that gets no answer is not asked for again, however long its address', async () => {
  const asked: (string | undefined)[] = [];
  const site = createServer(({ method, socket }) => {
    // Each request is noted and then cut off without an answer. A second entry would mean that the
    // form was sent twice, or that its address was fetched again as a plain page.
    asked.push(method);
    socket.destroy();
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  const id = await portal(address, 14_400);
  // The 3000 letters make the address long, so that a comparison with a shortened one would fail
  // to recognise the form.
  const to = `http://localhost:${(site.address() as AddressInfo).port}/?${'x'.repeat(3000)}`;
  await inPage(
    id,
    `document.body.append(Object.assign(document.createElement('form'), { method: 'post', action: '${to}' }))`,
  );
  await inPage(id, `document.querySelector('form').submit()`);
  await app.page.locator(`.card[data-id="${id}"] .pt-message`, { hasText: 'não com uma página' }).waitFor();
  expect(asked).toEqual(['POST']);
  site.close();
});

test('a page that comes at the second try shows, however late the first one was heard of', async () => {
  const held: Socket[] = [];
  const site = createServer(({ socket }, answer) => {
    // push() returns the new length: 1 for the first request, which is left hanging, and 2 for the
    // next, which gets the page.
    if (held.push(socket) > 1) answer.setHeader('content-type', 'text/html').end(PAGE);
  }).listen(0, '127.0.0.1');
  await once(site, 'listening');
  const id = await portal(address, 12_600);
  const { port } = site.address() as AddressInfo;
  const go = (to: string) => app.run(`void kestNative.portalGo(__kest.portal('${id}').guest, ${to})`);
  await go(`{ url: 'http://localhost:${port}/' }`);
  await expect.poll(() => held.length).toBe(1);
  // From here the app does not hear what the browser does, so news of the first failure reaches it
  // late, close to the reload. That old failure must not cover the page that comes after it.
  const goOn = app.holdUp();
  held[0]!.destroy();
  await pause(1000); // the browser shows that nothing came
  goOn();
  await go(`'reload'`);
  await app.until(`__kest.portal('${id}').state.title === 'Loja' && __kest.portal('${id}').state.failure === null`);
  site.close();
  site.closeAllConnections();
});

test('a page shows what it has to say of the thing under the mouse, and knows when the mouse has gone', async () => {
  const id = await portal(address, 9000);
  await inPage(id, 'document.querySelector("#buy").title = "Comprar"');
  await click(id, 310, 220); // the page has the mouse from now on
  await click(id, 320, 220);
  // The page is drawn in the app's window, so its tooltip appears as the title of the element that
  // shows it.
  await app.page.locator(`.card[data-id="${id}"] .pt-page[title="Comprar"]`).waitFor();
  const isUnderMouse = () => inPage(id, 'document.querySelector("#buy").matches(":hover")');
  await expect.poll(isUnderMouse).toBe(true);
  // The tab belongs to the card but lies outside the page. If the page were not told that the
  // mouse has left, its button would stay hovered.
  await app.page.locator(`.card[data-id="${id}"] > .tab`).hover();
  await expect.poll(isUnderMouse).toBe(false);
});

test('what is dragged in a page follows the mouse at every zoom', async () => {
  const id = await portal(address, 2400);
  // A press lands on a whole pixel of the window, so up to 1.4 pixels of the page before its place.
  const drag = async (fromX: number, toX: number, y: number) => {
    const box = (await app.page.locator(`.card[data-id="${id}"] .pt-page`).boundingBox())!;
    // Window pixels for one page pixel at the present zoom.
    const scale = box.width / (await app.run<{ w: number }>(`__kest.portal('${id}').pageSize`)).w;
    const { mouse } = app.page;
    await mouse.move(box.x + fromX * scale, box.y + y * scale);
    await mouse.down();
    // Five small moves instead of one jump, as a hand would make them. From 28 to 120 the page
    // sees 46.4, 64.8, 83.2, 101.6 and 120.
    for (let step = 1; step <= 5; step++) {
      await mouse.move(box.x + (fromX + ((toX - fromX) * step) / 5) * scale, box.y + y * scale);
    }
    await mouse.up();
  };
  const select = async () => {
    await click(id, 300, 20); // also takes the last selection away
    // The line is 30 high from y = 60, so 75 is its middle. Its 18 letters start at x = 20 and
    // take about 12 pixels each in a common monospace font, so the drag runs from just inside the
    // first letter to just inside the last.
    await drag(23, 235, 75);
    await expect.poll(() => inPage(id, 'getSelection().toString()')).toBe('uma linha de texto');
  };
  for (const zoom of [1, 0.75, 1.5]) {
    await app.run(`__kest.centerOn(2650, 300, ${zoom})`);
    await select();
    // The slider goes from 20 to 220, so a drag that ends at 120 leaves it near 50. More than 40
    // allows for the rounding of the press.
    await drag(28, 120, 128);
    await expect.poll(() => inPage(id, '+document.querySelector("#range").value')).toBeGreaterThan(40);
    // The next round presses at the left end again, where the handle has to be.
    await inPage(id, 'document.querySelector("#range").value = 0');
  }
  await select();
  await app.page.keyboard.press('Control+Shift+C');
  await expect.poll(() => app.run('kestNative.readClipboard()')).toBe('uma linha de texto');
});

test('servers open that ask for a password, or vouch for themselves', async () => {
  const router = createServer(({ headers: { authorization = '' } }, response) => {
    // The password contains a colon itself. Just the first one separates it from the name, so
    // "ana:a:b" has to arrive whole.
    const isAna = authorization === `Basic ${Buffer.from('ana:a:b').toString('base64')}`;
    response.writeHead(isAna ? 200 : 401, { 'content-type': 'text/html', 'www-authenticate': 'Basic realm="x"' });
    response.end(`<title>${isAna ? 'Roteador' : 'não'}</title>`);
  }).listen(0, '127.0.0.1');
  const panel = createSecureServer(OWN_CERTIFICATE, (_, response) => {
    // Without kept connections each request has to make a new one, and so the consent to the
    // certificate is needed again each time.
    response.writeHead(200, { 'content-type': 'text/html', connection: 'close' });
    setTimeout(() => response.end('<title>Painel</title>'), 600); // as small machines do
  }).listen(0, '127.0.0.1');
  await Promise.all([once(router, 'listening'), once(panel, 'listening')]);
  const port = (one: Server) => (one.address() as AddressInfo).port;
  try {
    const [id] = await app.send(workspace, [
      {
        kind: 'createPortal',
        frame: { x: 3000, y: 100, w: 500, h: 400 },
        target,
        url: `http://localhost:${port(router)}/`,
      },
    ]);
    await app.run(`__kest.centerOn(3250, 300, 1)`);
    const card = app.page.locator(`.card[data-id="${id}"]`);
    await card.locator('[name=user]').fill('ana');
    await card.locator('[name=password]').fill('a:b');
    await card.locator('[name=password]').press('Enter');
    const title = () => app.run(`__kest.portal('${id}').state.title`);
    await expect.poll(title).toBe('Roteador');
    // Pressed as soon as it is there: the browser's own warning may not be, yet.
    await app.run(`void new MutationObserver((_, observer) => {
      const anyway = document.querySelector('.card[data-id="${id}"] .pt-message:not([hidden]) [name=anyway]');
      if (anyway) observer.disconnect();
      anyway?.click();
    }).observe(document.body, { attributes: true, childList: true, subtree: true })`);
    await app.send(workspace, [{ kind: 'setPortal', node: id!, url: `https://localhost:${port(panel)}/` }]);
    await expect.poll(title).toBe('Painel');
    expect(await inPage(id!, `(await fetch('/')).status`)).toBe(200); // by another connection
  } finally {
    router.close();
    panel.close();
  }
});

test('logins belong to one portal, until portals share a profile', async () => {
  // The second portal opens after the first has received its cookie. With common cookies its title
  // would be "who=ana" already.
  const [one, other] = [await portal(`${address}login`, 600), await portal(`${address}login`, 1200)];
  const who = (id: string) => app.run(`__kest.portal('${id}').state.title`);
  expect([await who(one), await who(other)]).toEqual(['ninguém', 'ninguém']);
  const { id: profile } = await app.ask<{ id: string }>('portal.profiles.create', { name: 'Trabalho' });
  const card = app.page.locator(`.card[data-id="${one}"]`);
  await app.run(`__kest.centerOn(1150, 300, 1)`);
  await card.locator('[name=profile]').click();
  await app.page.getByRole('menuitem', { name: 'Trabalho' }).click(); // its cookies go along
  // The title belongs to a new request, so the page was loaded again, and with the cookie that the
  // portal had before it joined the profile.
  await expect.poll(() => who(one)).toBe('who=ana');
  await app.send(workspace, [{ kind: 'setPortal', node: other, profile }]);
  await expect.poll(() => who(other)).toBe('who=ana');
});

test('a login that a site keeps until the browser closes outlives the window, and goes when it is erased', async () => {
  const id = await portal(`${address}login`, 7200);
  const again = async () => {
    // The wait is set up before the reload, or a quick load could be missed. The timer lets run()
    // return before its window goes away.
    const loaded = app.page.waitForEvent('load');
    await app.run('void setTimeout(() => kestNative.reload())');
    await loaded;
    await app.until(`__kest.current()?.id === '${workspace}'`);
    // The page loads when it is seen, so the view has to go back to the card after each reload.
    await app.run(`__kest.centerOn(7450, 300, 1)`);
    await app.until(`__kest.portal('${id}')?.state.title && !__kest.portal('${id}').busy`);
    return app.run(`__kest.portal('${id}').state.title`);
  };
  expect(await again()).toBe('who=ana');
  // The same reload now comes without the cookie, so what kept the login before was the stored
  // data and not the window.
  await app.run(`kestNative.portalForget('${id}')`);
  expect(await again()).toBe('ninguém');
});

test('what a portal kept on the disk goes with its workspace', async () => {
  const other = await app.workspace('Passageiro');
  const frame = { x: 0, y: 0, w: 500, h: 400 };
  const [id] = await app.send(other, [{ kind: 'createPortal', frame, target, url: `${address}login` }]);
  const folder = join(app.folder, 'portals', `portal-${id}`);
  // The workspace has to be open and the card in view for the page to load and its folder to
  // appear.
  await app.run(`__kest.open('${other}')`);
  await app.run(`__kest.centerOn(250, 200, 1)`);
  await app.until(`__kest.portal('${id}')?.state.title`);
  // Without this, the wait for the missing folder would also pass if it had never been made.
  expect(existsSync(folder)).toBe(true);
  await app.run(`__kest.open('${workspace}')`);
  await app.ask('workspace.delete', { id: other });
  await expect.poll(() => existsSync(folder)).toBe(false);
  // The folder of portals must survive, with those of the other workspaces: just the one belonging
  // to the deleted workspace goes.
  const rest = readdirSync(join(app.folder, 'portals')).filter((name) => name.startsWith('portal-'));
  expect(rest.length).toBeGreaterThan(0); // those of the other cards
});

test('an agent uses the page that a cable joins to its terminal', async () => {
  const id = await portal(address, 1800);
  const frame = { x: 1800, y: 600, w: 600, h: 300 };
  const [agent] = await app.send(workspace, [{ kind: 'createTerminal', frame, target, title: 'Ana', agent: 'claude' }]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: id, connectionKind: 'context' }]);
  await app.until(`__kest.terminal('${agent}')?.lines.includes('[pronto]')`);
  await app.run(`__kest.centerOn(2050, 500, 0.8)`);
  let choosers = 0; // they take the keyboard, and give the page whatever the person's next Enter finds
  app.page.on('filechooser', () => choosers++);
  await app.type(
    agent!,
    `kest portal click '#file'; kest portal click '#buy'; kest portal eval '"vendas: " + document.querySelector("#buy").textContent'`,
  );
  // The words must stand at the start of a line, so the typed command, which contains them too,
  // does not count.
  const printed = (line: string) => `__kest.terminal('${agent}').lines.some((one) => one.startsWith('${line}'))`;
  await app.until(printed('vendas: 1'));
  await app.type(agent!, `clear; kest portal click '#sure'; kest portal text`);
  const asks = 'kest: the page asks “Apagar?”, and waits: kest portal answer yes|no';
  // Two lines, because both commands get the same reply: the click that raised the question, and
  // the request for text that came while it was open.
  await app.until(`__kest.terminal('${agent}').lines.filter((line) => line.startsWith('${asks}')).length === 2`);
  const read = `kest portal eval '"resposta: " + document.querySelector("#sure").textContent'`;
  await app.type(agent!, `clear; kest portal answer yes; ${read}`);
  // The page writes what confirm() returned, so "true" is the agent's yes.
  await app.until(printed('resposta: true'));
  expect(await app.run(`__kest.portal('${id}').notice`)).toBe('');
  expect(choosers).toBe(0);
  // The same field opens its chooser when the person clicks it, so the zero above is no sign of a
  // field that does nothing.
  await click(id, 40, 250);
  await expect.poll(() => choosers).toBe(1);
});

test('the header of its pane loads the page anew and shows it as on a phone', async () => {
  const id = await portal(address, 0);
  const pane = app.page.locator(`[data-test="pane-head:${id}"]`);
  await app.run(`__kest.select(['${id}'])`);
  // The view stays on tabs after this. A test added below that needs the canvas has to switch back
  // first.
  await app.run(`__kest.setView('tabs')`);
  await pane.locator('[data-test=pane-device]').click();
  await app.until(`__kest.portal('${id}').state.device === 'mobile'`);
  await pane.getByLabel('Ver como desktop').click();
  await app.until(`__kest.portal('${id}').state.device === null`);
  // Read before the press, so that the count can be compared whatever number of loads the change
  // of device took.
  const loads = await app.run<number>(`__kest.portal('${id}').stats.loads`);
  await pane.locator('[data-test=pane-reload]').click();
  await app.until(`__kest.portal('${id}').stats.loads > ${loads}`);
});
