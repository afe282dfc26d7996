import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { OWN_CERTIFICATE } from '../own-certificate.ts';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// An agent in a terminal uses a web page that runs on a server and listens there only to the server itself.

const PAGE = `<!doctype html><meta charset=utf-8><title>Loja</title><h1>Olá</h1><input>
<button onclick="document.querySelector('h1').textContent = 'Oi, ' + document.querySelector('input').value">Vai</button>`;

const SHARED = `onconnect = async ({ ports: [port] }) => {
  port.postMessage(await (await fetch('/host')).text());
  new WebSocket('ws://' + location.host);
}`;

const home = new CloudHome(); // with an agent that runs what it is told
const server = new SSHServer();
const web = createServer(({ headers, url }, answer) => {
  if (url === '/host') return answer.end(headers.host);
  if (url === '/shared.js') return answer.setHeader('content-type', 'text/javascript').end(SHARED);
  answer.setHeader('content-security-policy', `default-src 'self' 'unsafe-inline'`);
  answer.setHeader('content-type', 'text/html').end(PAGE);
});
let app: WholeApp;
let alias: string;

beforeAll(async () => {
  await new Promise<void>((listening) => web.listen(0, '127.0.0.1', listening));
  await server.start();
  app = await WholeApp.start({ env: home.env });
});
afterAll(async () => {
  await app?.stop();
  await server.dispose();
  web.close();
  await home.dispose();
});

test('an agent reads a page of a server, types into it and presses its button', async () => {
  const workspace = await app.firstWorkspace('Loja');
  alias = await trustServer({ ask: (method, params) => app.ask(method, params) }, settingsOf(server));
  const url = `http://localhost:${(web.address() as AddressInfo).port}/`;
  const [agent, portal] = await app.send(workspace, [
    { kind: 'createTerminal', frame: { x: -700, y: 0, w: 600, h: 400 }, target: LOCAL, title: 'Ana', agent: 'claude' },
    { kind: 'createPortal', frame: { x: 50, y: 0, w: 500, h: 400 }, target: { kind: 'host', alias }, url },
  ]);
  await app.send(workspace, [{ kind: 'connectNodes', from: agent!, to: portal!, connectionKind: 'context' }]);
  const printed = () => app.run<string[]>(`__kest.terminal('${agent}')?.lines ?? []`);
  await expect.poll(printed).toContain('[pronto]');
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
    await app.type(agent!, `clear; kest portal ${command}`);
    await expect.poll(printed).toContain(answer);
  }

  await app.type(agent!, 'clear; kest portal open http://localhost:1');
  await expect.poll(async () => (await printed()).join('')).toContain('kest: Nothing answers at localhost:1 (');
  expect(await app.run(`__kest.portal('${portal}').message`)).toMatch(/^Nada responde em localhost:1 /);
  await app.type(agent!, 'clear; kest portal back');
  await expect.poll(printed).toContain(`Loja  ${url}`);

  // What goes to the server comes by another port; this one would be this computer's own.
  const sockets: (string | undefined)[] = [];
  web.on('upgrade', ({ headers }, socket) => {
    sockets.push(headers.host);
    socket.end();
  });
  const share = `new WebSocket('ws://' + location.host);
    new Promise((done) => (new SharedWorker('/shared.js').port.onmessage = ({ data }) => done(data)))`;
  const guest = `__kest.portal('${portal}').guest`;
  const shared = await app.run(`kestNative.portalAgentScript(${guest}, null, ${JSON.stringify(share)}, 'page')`);
  expect(shared).toEqual({ ok: expect.stringMatching(/^localhost:/) });
  await expect.poll(() => sockets).toHaveLength(2);
  expect([...sockets, (shared as { ok: string }).ok]).not.toContain(new URL(url).host);
  await app.type(agent!, 'clear; kest portal network');
  await expect.poll(async () => (await printed()).join('\n')).toMatch(/GET.*shared\.js/s);
  expect((await printed()).join('\n')).not.toContain('.kestrun-way');
});

test('a page of a server that vouches for itself comes whole, by several connections', async () => {
  const panel = createSecureServer(OWN_CERTIFICATE, ({ url }, answer) => {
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
