/*
 * Shows a portal in the states it can get into: empty, refused, asking for a permission or a
 * login, or facing a certificate it does not know. Where a page has to answer, the screen starts a
 * small server on this machine and points the portal at it. One helper creates the portal, waits
 * for its outcome and leaves its removal in `stage.after`. A screen that changes more than the
 * portal wraps that removal in its own.
 */
import { createServer } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import type { Locator } from 'playwright';
import { OWN_CERTIFICATE } from '../../own-certificate.ts';
import type { Screens, Stage } from './stage.ts';

const target = { kind: 'local' } as const;

/**
 * The button asks for the permission to notify when it is clicked, which `portal-question` relies
 * on. Its place follows from the styles here, so a change to them can move it away from the click.
 */
const PAGE = `<!doctype html><title>Padaria</title><body style="margin:0;font:15px/1.5 sans-serif;color:#333">
<header style="padding:20px;background:#f3e3c8"><h1 style="margin:0">Padaria da Ana</h1></header>
<p style="padding:0 20px">Pão de queijo, broa e café.</p><button style="margin:0 20px" onclick="Notification.requestPermission()">Avisar</button>`;

/** The only portal of a workspace, until the next picture begins. */
async function portal(stage: Stage, url: string | null, comes = 'message || page.state.title'): Promise<Locator> {
  const { app } = stage;
  // The workspace stays for later pictures; just the portal in it is made anew.
  const known = await app.run<string | undefined>(`__kest.workspaces().find(({ name }) => name === 'Web')?.id`);
  const workspace = known ?? (await app.workspace('Web'));
  const [id] = await app.send(workspace, [
    { kind: 'createPortal', frame: { x: 0, y: 0, w: 640, h: 440 }, target, url, title: 'Portal' },
  ]);
  await stage.show('Web');
  await app.run('__kest.centerOn(320, 240, 1)');
  // `comes` is pasted after `page.`, so 'notice' waits for `page.notice`, and the default reads
  // `page.message || page.state.title`: a failure or a title, whichever comes first. Without an
  // address nothing loads, so there is nothing to wait for.
  if (url) await app.until(`((page) => page.${comes})(__kest.portal('${id}'))`);
  await stage.still();
  stage.after = async () => void (await app.send(workspace, [{ kind: 'deleteNodes', nodes: [id!] }]));
  return stage.page.locator(`.card[data-id="${id}"]`);
}

export const portals: Screens = {
  'portal-empty': (stage) => portal(stage, null),
  'portal-pane': async (stage) => {
    await portal(stage, 'http://localhost:59321/');
    const { after } = stage;
    // Goes back to the canvas first and then runs the removal that `portal` left; without the
    // saved function the portal would stay in the workspace.
    stage.after = async () => {
      await stage.app.run(`__kest.setView('canvas')`);
      await after?.();
    };
    await stage.app.run(`__kest.setView('tabs')`);
    await stage.app.until('__kest.tabs().active');
    await stage.still();
  },
  'portal-refused': (stage) => portal(stage, 'http://localhost:59321/'),
  'portal-question': async (stage) => {
    const server = createServer((_, response) => {
      response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(PAGE);
    }).unref();
    // Port 0 lets the system pick a free one, which `address()` knows only once the server
    // listens. The server is unreferenced, so it does not keep the process alive.
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
    const card = await portal(stage, `http://localhost:${(server.address() as AddressInfo).port}/`);
    const { x, y } = (await card.locator('.pt-page').boundingBox())!;
    // The header is 40 + 45 = 85 high and the paragraph with its margins 52.5, so the button
    // begins at about 137.5, and 140 falls just inside it. This counts on the zoom of 1 set by
    // `portal`.
    await stage.page.mouse.click(x + 50, y + 140);
    await card.locator('.pt-notice').waitFor();
    return card;
  },
  'portal-login': async (stage) => {
    const server = createServer((_, response) => {
      response.writeHead(401, { 'www-authenticate': 'Basic realm="Router"' }).end();
    }).unref();
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
    // The answer is a bare 401 without a title, so the wait is for the notice instead.
    return portal(stage, `http://localhost:${(server.address() as AddressInfo).port}/`, 'notice');
  },
  'portal-stranger': async (stage) => {
    const server = createSecureServer(OWN_CERTIFICATE, (_, response) => response.end()).unref();
    await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
    return portal(stage, `https://localhost:${(server.address() as AddressInfo).port}/`);
  },
  'portal-profiles': async (stage) => {
    const card = await portal(stage, null);
    await card.locator('[name=profile]').click();
    // The last item of the profile menu is the one that opens the sheet.
    await stage.page.locator('.kest-menu [role=menuitem]').last().click();
    return stage.sheet('portal-profiles');
  },
};
