import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { OWN_CERTIFICATE } from '../own-certificate.ts';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// An agent in a terminal uses a web page that runs on a server and listens there only to the server itself.

const PAGE = `<!doctype html><meta charset=utf-8><title>Loja</title><h1>Olá</h1><input>
<button onclick="document.querySelector('h1').textContent = 'Oi, ' + document.querySelector('input').value">Vai</button>`;

const SHARED = `onconnect = async ({ ports: [port] }) =>
  port.postMessage(await fetch('/me').then((it) => it.text(), () => 'nada'))`;

const home = new CloudHome(); // with an agent that runs what it is told
const server = new SSHServer();
/**
 * A POST logs in and redirects to /me, which echoes the cookie header. Without a cookie that body
 * is empty, which tells a visitor who is not logged in from a request that failed.
 */
const web = createServer(({ headers: { cookie, host, origin }, method, url }, answer) => {
  if (method === 'POST') {
    // This passes only if the page's origin and the Host header name the same address, so a way to
    // the server that changed just one of them would end in a 403.
    if (origin !== `http://${host}`) return answer.writeHead(403).end(); // as most frameworks do
    answer.writeHead(303, { location: `http://${host}/me`, 'set-cookie': 'who=ana; HttpOnly; SameSite=Strict' });
    return answer.end();
  }
  if (url === '/me') return answer.end(cookie);
  if (url === '/shared.js') return answer.setHeader('content-type', 'text/javascript').end(SHARED);
  answer.setHeader('content-security-policy', `default-src 'self'; script-src 'self' 'unsafe-inline'`);
  answer.setHeader('content-type', 'text/html').end(PAGE);
});
let app: WholeApp;
let alias: string;

beforeAll(async () => {
  // Port 0 lets the system choose a free port; the tests read it back from address().
  await new Promise<void>((listening) => web.listen(0, '127.0.0.1', listening));
  await server.start();
  app = await WholeApp.start({ env: home.env });
});
afterAll(async () => {
  // The app is undefined if an earlier step of the setup failed, and the servers must still be
  // closed then.
  await app?.stop();
  await server.dispose();
  web.close();
  await home.dispose();
});

test('an agent reads a page of a server, types into it and presses its button', async () => {
  const workspace = await app.firstWorkspace('Loja');
  alias = await trustServer(app, settingsOf(server));
  const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
  // The ids come back in the order of the commands. Connecting the two cards takes a second send
  // because it needs these ids.
  const [agent, portal] = await app.send(workspace, [
    { kind: 'createTerminal', frame: { x: -700, y: 0, w: 600, h: 400 }, target: LOCAL, title: 'Ana', agent: 'claude' },
    { kind: 'createPortal', frame: { x: 50, y: 0, w: 500, h: 400 }, target: { kind: 'host', alias }, url },
  ]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: portal!, connectionKind: 'context' }]);
  // Gives an empty list until the terminal exists, so polling goes on instead of throwing.
  const printed = () => app.run<string[]>(`__kest.terminal('${agent}')?.lines ?? []`);
  await expect.poll(printed).toContain('[pronto]');
  // The steps build on each other: typing is refused until the click gives the input the focus,
  // then Zé lands there and the button turns the heading into "Oi, Zé". An answer has to equal a
  // whole printed line, so tr squeezes the JSON into one. The comma expression returns 8 while its
  // log stays in the page for the console command to read.
  for (const [command, answer] of [
    ['text', 'Olá'],
    ['type Zé', 'kest: no field has the focus: click one first'],
    ['click input', 'ok'],
    ['type Zé', 'ok'],
    ['click button', 'ok'],
    ['text', 'Oi, Zé'],
    [`eval 'Promise.resolve({ a: [6 * 7] })' | tr -d ' \\n'`, '{"a":[42]}'],
    [`eval 'console.log("impresso"), 8'`, '8'],
    ['console', 'impresso'],
  ] as const) {
    // Clearing removes the previous answer; three commands in a row answer ok, and an old one
    // could pass for the new.
    await app.type(agent!, `clear; kest portal ${command}`);
    await expect.poll(printed).toContain(answer);
  }

  await app.type(agent!, 'clear; kest portal open http://localhost:2');
  // The lines are joined because the message can be wrapped at the terminal's width. The agent
  // gets it in English, while the card shows it in Portuguese.
  await expect.poll(async () => (await printed()).join('')).toContain('kest: Nothing answers at localhost:2 (');
  expect(await app.run(`__kest.portal('${portal}').message`)).toMatch(/^Nada responde em localhost:2 /);
  await app.type(agent!, 'clear; kest portal back');
  await expect.poll(printed).toContain(`Loja  ${url}`);
  expect(await app.run(`__kest.portal('${portal}').active`)).toBe(false); // the person is still at the agent's card
});

test('pages of a server work as in a browser there, and find nothing of this computer or of another server', async () => {
  const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
  const printed = url.replace('localhost', '0.0.0.0'); // by programs that listen to everybody
  // The same SSH server saved a second time: same machine and pages, but an alias of its own.
  const other = await trustServer(app, settingsOf(server, { id: 'B', name: 'Brisa' }));
  // The wait is set up before the reload, or the load event could pass unnoticed.
  const loaded = app.page.waitForEvent('load'); // the window reads the servers when it begins
  // The timeout lets this call return before the reload destroys the context it runs in.
  await app.run('void setTimeout(() => kestNative.reload())');
  await loaded;
  await app.until('__kest.current()');
  const { id: profile } = await app.ask<{ id: string }>('portal.profiles.create', { name: 'Trabalho' });
  const workspace = await app.run<string>('__kest.current().id');
  // Opens a card under the profile and returns its id once the page has a title. The view goes to
  // the middle of the card: for x = 1000 and a frame of 500 by 400 at y = 1000 that is 1250, 1200.
  const open = async (machine: string, x: number) => {
    const frame = { x, y: 1000, w: 500, h: 400 };
    const target = { kind: 'host', alias: machine } as const;
    const [id] = await app.send(workspace, [{ kind: 'createPortal', frame, target, url: printed }]);
    await app.send(workspace, [{ kind: 'setPortal', node: id!, profile }]);
    await app.until(`__kest.portal('${id}')?.spec.profile`);
    await app.run(`__kest.centerOn(${x + 250}, 1200, 1)`);
    await app.until(`__kest.portal('${id}').partition?.startsWith('profile-') && __kest.portal('${id}').state.title`);
    return id!;
  };
  // Evaluates code inside the portal's page, not in the window. JSON.stringify turns the code into
  // a string literal, so its quotes survive being put into the outer script.
  const inPage = async (id: string, code: string) => {
    const asked = `kestNative.portalAgentScript(__kest.portal('${id}').guest, null, ${JSON.stringify(code)}, 'page')`;
    return (await app.run<{ ok: unknown }>(asked)).ok;
  };
  // A failed request gives 'nada', which keeps it apart from the empty text of a visitor without a
  // cookie.
  const ask = `fetch('/me').then((it) => it.text(), () => 'nada')`;
  const share = `new Promise((done) => (new SharedWorker('/shared.js').port.onmessage = ({ data }) => done(data)))`;
  const sockets: string[] = [];
  // Notes which origin and host the handshake carried, then hangs up, so no WebSocket ever opens.
  web.on('upgrade', ({ headers: { host, origin } }, socket) => {
    sockets.push(`${origin} ${host}`);
    socket.end();
  });
  // Waits for close because that comes after a refused handshake as well as when there is no way
  // to the server; waiting for open would hang.
  const connect = `new Promise((done) => (new WebSocket('ws://' + location.host).onclose = () => done()))`;

  const id = await open(alias, 1000);
  const page = (code: string) => inPage(id, code);
  expect(await page(`fetch('/', { method: 'POST' }).then((it) => it.url)`)).toBe(`${url}me`);
  expect([await page(ask), await page(share)]).toEqual(['who=ana', 'who=ana']);
  await page(connect);
  const { host, origin } = new URL(url);
  expect(sockets).toEqual([`${origin} ${host}`]);
  // Same profile and same page, but the other alias: the login must not show up there, so the text
  // is empty.
  expect(await inPage(await open(other, 1600), ask)).toBe('');

  await app.run(`__kest.centerOn(1250, 1200, 1)`);
  // Only the SSH server stops. The web server still listens on this computer at the same port, so
  // a page that went around the SSH server would get an answer; 'nada' and a socket count still at
  // 1 rule that out.
  await server.stop();
  await page(connect);
  expect([await page(ask), sockets.length]).toEqual(['nada', 1]);
  const asked = new Set<string | undefined>();
  // Listens from here on only, so the requests made before the stop do not count.
  web.on('request', ({ headers }) => asked.add(headers.host));
  await page(`void (location.href = '${printed}')`);
  const failure = app.page.locator(`.card[data-id="${id}"] .pt-message`, { hasText: 'recusou a conexão' });
  await failure.waitFor();
  expect([...asked]).toEqual([]); // nobody but the server may ask
  await server.start(); // the page comes by itself
  await expect.poll(() => page(ask)).toBe('who=ana');
});

test('a page of a server that vouches for itself comes whole, by several connections', async () => {
  const panel = createSecureServer(OWN_CERTIFICATE, ({ url }, answer) => {
    // Closing after each answer forces the fetch of /title onto a new connection. The title
    // becomes Painel only if that second one works too.
    answer.writeHead(200, { 'content-type': 'text/html', connection: 'close' });
    answer.end(
      url === '/'
        ? `<script>fetch('/title').then(async (it) => (document.title = await it.text()))</script>`
        : 'Painel',
    );
  });
  await new Promise<void>((listening) => panel.listen(0, '127.0.0.1', listening));
  const url = `https://localhost:${(panel.address() as AddressInfo).port}/`;
  const frame = { x: 50, y: 500, w: 500, h: 400 };
  const workspace = await app.run<string>('__kest.current().id');
  const [id] = await app.send(workspace, [{ kind: 'createPortal', frame, target: { kind: 'host', alias }, url }]);
  await app.run(`__kest.centerOn(300, 700, 1)`);
  await expect.poll(() => app.run(`__kest.portal('${id}')?.state.title`)).toBe('Painel');
  panel.close();
});

const own = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
/**
 * Looks for a private IPv4 address of this computer: 172.16 to 172.31 match in the last range,
 * 172.32 does not. Without one it is undefined and the next test is skipped.
 */
const around = own.find(({ address }) => /^(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.)/.test(address))?.address;

test.runIf(around)(
  'what runs on a server gets to an interface in its network, also from frames and workers',
  async () => {
    // Only the arrival of a request counts. The answers carry no CORS header, so the fetches
    // themselves reject in the page.
    const asked = new Set<string | undefined>();
    const api = createServer(({ url }, answer) => {
      asked.add(url);
      answer.writeHead(200, { connection: 'close' }).end();
    });
    await new Promise<void>((listening) => api.listen(0, around, listening));
    const ask = (who: string) => `fetch('http://${around}:${(api.address() as AddressInfo).port}/${who}')`;
    const front = createServer(({ headers, url }, answer) => {
      if (url === '/worker.js') return answer.setHeader('content-type', 'text/javascript').end(ask('worker'));
      // For a host of localhost:5000 the frame comes from other.localhost:5000, so it has another
      // origin than the page around it.
      const frame = `<iframe src="http://other.${headers.host}/frame"></iframe>`;
      const page = `<title>Mapa</title>${frame}<script>${ask('page')}; new Worker('/worker.js')</script>`;
      answer.setHeader('content-type', 'text/html').end(url === '/frame' ? `<script>${ask('frame')}</script>` : page);
    });
    await new Promise<void>((listening) => front.listen(0, '127.0.0.1', listening));
    const target = {
      kind: 'host',
      alias: await trustServer(app, settingsOf(server, { id: 'M', name: 'Mapa' })),
    } as const;
    const url = `http://localhost:${(front.address() as AddressInfo).port}/`;
    const frame = { x: 50, y: 3000, w: 500, h: 400 };
    await app.send(await app.run('__kest.current().id'), [{ kind: 'createPortal', frame, target, url }]);
    await app.run(`__kest.centerOn(300, 3200, 1)`);
    // Sorted, since page, frame and worker ask in no fixed order.
    await expect.poll(() => [...asked].sort()).toEqual(['/frame', '/page', '/worker']);
    for (const one of [api, front]) one.close();
  },
);

test('logins of a server go along to a profile, also when the card was on another that is gone', async () => {
  const gone = await trustServer(app, settingsOf(server, { id: 'C', name: 'Antigo' }));
  const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
  const frame = { x: 50, y: 2000, w: 500, h: 400 };
  const workspace = await app.run<string>('__kest.current().id');
  const [id] = await app.send(workspace, [{ kind: 'createPortal', frame, target: { kind: 'host', alias: gone }, url }]);
  await app.run(`__kest.centerOn(300, 2200, 1)`);
  const ready = `__kest.portal('${id}')?.state.title && !__kest.portal('${id}').busy`;
  await app.until(ready);
  await app.send(workspace, [{ kind: 'setPortal', node: id!, url, target: { kind: 'host', alias } }]);
  // The alias is checked as well because the page from the old server may still satisfy the ready
  // condition.
  await app.until(`__kest.portal('${id}').spec.target.alias === '${alias}' && ${ready}`);
  const page = (code: string) => {
    const asked = `kestNative.portalAgentScript(__kest.portal('${id}').guest, null, ${JSON.stringify(code)}, 'page')`;
    return app.run(`${asked}.then(({ ok }) => ok)`);
  };
  // Logs in while the card has no profile yet, so the cookie has to be moved for the last check to
  // find it.
  await page(`fetch('/', { method: 'POST' })`);
  await app.ask('server.remove', { id: 'C' });
  const { id: profile } = await app.ask<{ id: string }>('portal.profiles.create', { name: 'Casa' });
  await app.run(`kestNative.portalMoveCookies('${id}', '${profile}')`);
  await app.send(workspace, [{ kind: 'setPortal', node: id!, profile }]);
  await app.until(`__kest.portal('${id}').spec.profile && ${ready}`);
  expect(await page(`fetch('/me').then((it) => it.text())`)).toBe('who=ana');
});

test('a page finds its server, also when the last one of its profile closed while the engine was busy', async () => {
  const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
  const machine = await trustServer(app, settingsOf(server, { id: 'E', name: 'Enseada' })); // no other page has a way there
  const workspace = await app.run<string>('__kest.current().id');
  const { id: profile } = await app.ask<{ id: string }>('portal.profiles.create', { name: 'Loja' });
  // The cards lie far apart, so that bringing one into view leaves the other outside it.
  const [one, other] = await app.send(
    workspace,
    [50, 9000].map((x) => {
      const frame = { x, y: 4000, w: 500, h: 400 };
      return { kind: 'createPortal', frame, target: { kind: 'host', alias: machine }, url };
    }),
  );
  for (const node of [one!, other!]) await app.send(workspace, [{ kind: 'setPortal', node, profile }]);
  await app.run(`__kest.centerOn(300, 4200, 1)`);
  await app.until(`__kest.portal('${one}')?.spec.profile && __kest.portal('${one}').state.title`);
  const { enginePid } = app;
  // Freezes the engine's process, so that the opening of one card and the closing of the other
  // both fall in a time when it cannot respond.
  process.kill(enginePid, 'SIGSTOP');
  try {
    await app.run(`__kest.centerOn(9250, 4200, 1)`);
    await app.until(`__kest.portal('${other}')?.busy`);
    await pause(300); // it has asked for the way
    await app.run(`kestNative.portalClose(__kest.portal('${one}').guest)`);
    await pause(1000);
  } finally {
    // A stopped process stays stopped until SIGCONT, so this must also run when a wait fails, or
    // the later tests would meet a frozen engine.
    process.kill(enginePid, 'SIGCONT');
  }
  await app.until(`!__kest.portal('${other}').busy`);
  expect(await app.run(`__kest.portal('${other}').state.title`)).toBe('Loja');
});

test('a page of a server whose key nobody has confirmed asks for that, and opens then', async () => {
  // The id is taken out so that the server can be saved as D. Saving it directly, without
  // trustServer, leaves its key unconfirmed.
  const { id: _, ...settings } = settingsOf(server, { name: 'Novato' });
  await app.ask('server.save', { server: { id: 'D', ...settings } });
  // The card needs the alias, which is looked up in the list by the id just saved.
  const { servers } = await app.ask<{ servers: { id: string; alias: string }[] }>('server.list');
  const target = { kind: 'host', alias: servers.find((one) => one.id === 'D')!.alias } as const;
  const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
  const frame = { x: 50, y: 3000, w: 500, h: 400 };
  const workspace = await app.run<string>('__kest.current().id');
  const [id] = await app.send(workspace, [{ kind: 'createPortal', frame, target, url }]);
  await app.run(`__kest.centerOn(300, 3200, 1)`);
  await app.page.locator(`.card[data-id="${id}"] .pt-message button`, { hasText: 'Conferir a chave' }).click();
  await app.page.getByRole('button', { name: 'Confiar e conectar' }).click();
  // Nothing reloads the card here: confirming the key has to be enough for the page to open.
  await expect.poll(() => app.run(`__kest.portal('${id}').state.title`)).toBe('Loja');
});
