/*
 * Opens pages of an SSH host in portals while the app's own way out is a proxy with a login. `web`
 * serves the pages, and `proxy` plays the whole outside and notes in `asked` each request that
 * carries the right login. The test loads three quiet pages, sends the middle card to a page with
 * outside needs, fills in the login on that card, and then reads from `asked` what went through
 * the proxy.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { settingsOf, SSHServer, trustServer } from '../ssh-server.ts';
import { WholeApp } from './whole-app.ts';

// This computer reaches the outside only through a proxy, which wants a login: nobody else knows the hosts here.

const PAGE = `<!doctype html><title>sozinha</title><script src="http://cdn.test/name.js"></script><script>
fetch('https://login.test/').catch(() => {});
new WebSocket('ws://live.test/');
</script>`;

const server = new SSHServer();
const web = createServer(({ url }, answer) => {
  answer.setHeader('content-type', 'text/html').end(url === '/' ? PAGE : '<title>quieta</title>');
});
const asked = new Set<string>();
const letsIn = ({ headers, method, url }: IncomingMessage): boolean => {
  // Basic credentials are split at the first colon, so `ana:a:b` is the user `ana` with the
  // password `a:b`. A password with a colon shows that the rest is kept whole.
  const isAna = headers['proxy-authorization'] === `Basic ${Buffer.from('ana:a:b').toString('base64')}`;
  if (isAna) asked.add(`${method} ${url}`);
  return isAna;
};
const LOGIN = 'Basic realm="x"';
const proxy = createServer((request, answer) => {
  answer.writeHead(letsIn(request) ? 200 : 407, { 'content-type': 'text/javascript', 'proxy-authenticate': LOGIN });
  answer.end(`document.title = 'com a de fora'`);
}).on('connect', (request, client: Socket) => {
  client.on('error', () => {}); // the browser may have gone
  // A tunnel is refused with 403 even after a good login: the test needs the attempt in `asked`,
  // not a connection, and the page ignores the failed fetch.
  client.end(`HTTP/1.1 ${letsIn(request) ? 403 : 407} No\r\nProxy-Authenticate: ${LOGIN}\r\n\r\n`);
});
let app: WholeApp;

/**
 * Port 0 lets the system choose a free port. Call it once for each server, as one that already
 * listens cannot listen again.
 */
const portOf = async (one: Server): Promise<number> => {
  await new Promise<void>((listening) => one.listen(0, '127.0.0.1', listening));
  return (one.address() as AddressInfo).port;
};

beforeAll(async () => {
  await server.start();
  const address = `http://127.0.0.1:${await portOf(proxy)}`;
  app = await WholeApp.start({ env: { http_proxy: address, https_proxy: address, no_proxy: '' } });
});
afterAll(async () => {
  await app?.stop();
  await server.dispose();
  for (const one of [web, proxy]) one.close();
});

test('a page of a server gets what it needs from outside through the proxy, and only that', async () => {
  const workspace = await app.firstWorkspace('Loja');
  const target = { kind: 'host' as const, alias: await trustServer(app, settingsOf(server)) };
  const url = `http://localhost:${await portOf(web)}/`;
  const cards: string[] = [];
  for (const x of [0, 320, 640]) {
    const frame = { x, y: 0, w: 300, h: 400 };
    const [id] = await app.send(workspace, [{ kind: 'createPortal', frame, target, url: `${url}quiet` }]);
    await app.until(`__kest.portal('${id}')?.state.title === 'quieta'`);
    cards.push(id!);
  }
  const portal = cards[1]!; // the others need no login, and ask for none
  await app.send(workspace, [{ kind: 'setPortal', node: portal, url }]);
  const card = app.page.locator(`.card[data-id="${portal}"]`);
  await card.locator('[name=user]').fill('ana');
  await card.locator('[name=password]').fill('a:b');
  await card.locator('[name=password]').press('Enter');
  await expect.poll(() => app.run(`__kest.portal('${portal}')?.state.title`)).toBe('com a de fora');
  await expect.poll(() => [...asked]).toContain('CONNECT login.test:443');
  await expect.poll(() => [...asked]).toContain('CONNECT live.test:80');
  // The page itself has to come by way of the host; a line with `localhost` would mean that it was
  // asked of the proxy.
  expect([...asked].filter((line) => line.includes('localhost'))).toEqual([]);
});
