import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { LOCAL } from '../../src/shared/target.ts';
import { CloudHome } from '../cloud-home.ts';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// An agent in a terminal uses a web page that runs on a server and listens there only to the server itself.

const PAGE = `<!doctype html><meta charset=utf-8><title>Loja</title><h1>Olá</h1><input>
<button onclick="document.querySelector('h1').textContent = 'Oi, ' + document.querySelector('input').value">Vai</button>`;

const home = new CloudHome(); // with an agent that runs what it is told
const server = new SSHServer();
const web = createServer((_, answer) => answer.setHeader('content-type', 'text/html').end(PAGE));
let app: WholeApp;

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
  const alias = await trustServer({ ask: (method, params) => app.ask(method, params) }, settingsOf(server));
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
  ] as const) {
    await app.type(agent!, `clear; kest portal ${command}`);
    await expect.poll(printed).toContain(answer);
  }

  await app.type(agent!, 'clear; kest portal open http://localhost:1');
  await expect.poll(async () => (await printed()).join('')).toContain('kest: Nothing answers at localhost:1 (');
  expect(await app.run(`__kest.portal('${portal}').message`)).toMatch(/^Nada responde em localhost:1 /);
  await app.type(agent!, 'clear; kest portal back');
  await expect.poll(printed).toContain(`Loja  ${url}`);
});
