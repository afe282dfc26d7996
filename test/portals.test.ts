// The engine's side of web pages in cards: the real engine, a small web server, and a real SSH server.
import { execFile, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { networkInterfaces } from 'node:os';
import { promisify } from 'node:util';
import { afterAll, assert, beforeAll, test } from 'vitest';
import { throughOutlet } from '../src/engine/portals/outlet.ts';
import { Outlet } from '../src/main/portals/outlet.ts';
import { ProxyServer } from '../src/main/proxy.ts';
import type { Opened } from '../src/shared/answers.ts';
import { say } from '../src/shared/said.ts';
import type { Node } from '../src/shared/workspace.ts';
import { CloudHome } from './cloud-home.ts';
import { pause, TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, SSHServer, trustServer } from './ssh-server.ts';

const home = new CloudHome(); // with an agent that runs what it is told
let engine: TestEngine;
let client: TestClient;

beforeAll(async () => {
  engine = await new TestEngine(home.env).start();
  client = await engine.connect();
});
afterAll(async () => {
  await engine.dispose();
  await home.dispose();
});

/**
 * A request that is granted gives `done`, which none of the expected patterns match, so a missing
 * refusal fails the assertion.
 */
const refusal = (asked: Promise<unknown>): Promise<string> =>
  asked.then(
    () => 'done',
    (error: Error) => error.message,
  );

/**
 * There is no limit here; the test's own timeout ends a wait in vain. A rejection ends the loop at
 * once, so checks that may fail on the way have to catch that themselves.
 */
async function eventually(test: () => Promise<boolean>): Promise<void> {
  while (!(await test())) await pause(20);
}

const change = (workspace: string, intent: object) =>
  client.change<Record<'node' | 'connection' | 'group', string>>(workspace, intent);

async function newPortal(workspace: string, url: string | null = null): Promise<string> {
  const frame = { x: 700, y: 0, w: 400, h: 300 };
  return (await change(workspace, { kind: 'createPortal', frame, target: { kind: 'local' }, url })).node;
}

/**
 * Asks the engine anew on each call, so it shows the present state. A node that is not on the
 * canvas comes back as undefined in spite of the type.
 */
const nodeOf = async (workspace: string, id: string): Promise<Node> =>
  (await client.ask<Opened>('workspace.open', { id: workspace })).workspace.nodes.find((node) => node.id === id)!;

// Covers the rules for names first, then what deleting a profile does to a card on the canvas and
// to one that exists just in the undo history.
test('profiles have names of their own, and a deleted one leaves its cards', async () => {
  const create = (name: string): Promise<{ id: string }> => client.ask('portal.profiles.create', { name });
  const { id } = await create(' Trabalho ');
  const { id: other } = await create('Casa');
  // Names are compared without outer spaces and without regard to case: ` Trabalho ` and
  // `TRABALHO` are the same name.
  assert.match(await refusal(create('TRABALHO')), /Já existe/);
  assert.match(await refusal(create(' ')), /esperava um nome/);
  assert.match(await refusal(client.ask('portal.profiles.rename', { id: other, name: 'trabalho' })), /Já existe/);
  // A profile may take its own name in another case, which the other profile was just denied.
  await client.ask('portal.profiles.rename', { id, name: 'trabalho' });
  const profiles = [
    { id, name: 'trabalho' },
    { id: other, name: 'Casa' },
  ];
  assert.deepEqual(await client.ask('portal.profiles.list'), { profiles });
  // The event carries the whole list, in the same order as the answer to `portal.profiles.list`.
  const told = client.events.filter(({ name }) => name === 'portal.profiles.changed').at(-1);
  assert.deepEqual(told?.payload, { profiles });

  const { id: workspace } = await client.ask<{ id: string }>('workspace.create', { name: 'P', icon: '', color: null });
  const [one, two] = [await newPortal(workspace), await newPortal(workspace)];
  await change(workspace, { kind: 'setPortal', node: one, profile: id });
  await change(workspace, { kind: 'setPortal', node: two, profile: other });
  // This card is deleted while it still names its profile, so the undo step keeps that name.
  await change(workspace, { kind: 'deleteNodes', nodes: [one] });
  await client.ask('portal.profiles.delete', { id: other });
  await client.ask('portal.profiles.delete', { id });
  // The card on the canvas has lost the profile by the time the deletion is answered.
  assert.isNull((await nodeOf(workspace, two)).browser!.profile);
  await change(workspace, { kind: 'undo' }); // brings back a card that still names the deleted profile
  // For the restored card the clearing may come after the answer to `undo`, hence the polling.
  await eventually(async () => (await nodeOf(workspace, one)).browser!.profile === null);
});

// Takes away the holds on two cards one after the other: the archived workspace holds both, the
// saved group holds just the second.
test('a card is gone only when it is on no canvas, not archived and not saved', async () => {
  const create = (name: string) => client.ask<{ id: string }>('workspace.create', { name, icon: '', color: null });
  const [{ id: workspace }, { id: listedIn }] = [await create('Um'), await create('Outro')];
  const [one, two] = [await newPortal(workspace), await newPortal(workspace)];
  // The group is saved from the workspace that will be deleted but listed in the other one, so it
  // outlives its origin.
  const { group } = await change(workspace, { kind: 'groupNodes', nodes: [two], name: 'Guardado' });
  const wish = { workspace, group, name: '', details: '', listedIn, close: true };
  const { id: saved } = await client.ask<{ id: string }>('savedGroups.save', wish);
  // An id that was never a card counts as gone too, and the answer keeps the order of the
  // question.
  const gone = async () => (await client.ask<{ ids: string[] }>('portal.gone', { ids: [one, two, 'nobody'] })).ids;
  await client.ask('workspace.archive', { id: workspace, stopAgents: true });
  assert.deepEqual(await gone(), ['nobody']);
  await client.ask('workspace.delete', { id: workspace });
  // With the workspace deleted nothing holds `one` any longer, while `two` still stands in the
  // saved group.
  assert.deepEqual(await gone(), [one, 'nobody']);
  await client.ask('savedGroups.delete', { id: saved });
  assert.deepEqual(await gone(), [one, two, 'nobody']);
});

// The command runs in a real terminal, and the test client plays the window: it receives
// `portal.call` events and sends back prepared replies. The steps go from no portal, to one joined
// without a window, to one with a window, to two joined at once.
test('an agent uses the portals that are joined to its terminal, and no others', async () => {
  const card = await client.card({ agent: 'claude', title: 'Ana', directory: '~' });
  const agent = await client.attach(card, 400, 200);
  await until('the agent', () => agent.text.includes('[pronto]'));
  const run = async (command: string): Promise<string> => {
    const from = agent.text.length;
    agent.type(`kest portal ${command}; echo "[code $?]"\r`);
    // The terminal echoes the typed line, which holds `[code $?]"` literally. What follows its
    // last occurrence is the output.
    const printed = (): string => agent.text.slice(from).split('[code $?]"').at(-1)!; // behind the command itself
    // Digits are required, so the echoed `$?` cannot pass for the exit code.
    await until(command, () => /\[code \d+]\r/.test(printed()));
    // Carriage returns and escape sequences are taken out so that the answers can be compared
    // exactly.
    return printed()
      .replaceAll(/\r|\x1b\[[?\d;]*\w/g, '')
      .trim();
  };
  // Replies by operation. One without an entry, such as `scroll`, is answered with its id alone,
  // and the command prints `ok`.
  const answers: Record<string, object> = {
    open: { ok: { url: 'http://localhost:3000/', title: 'Loja' } },
    eval: { ok: [1, 'a'] },
    shot: { ok: { png: Buffer.from('a picture').toString('base64') } },
    click: { err: { msg: say('O endereço %@ não foi encontrado.', 'loja') } },
    network: { ok: [{ status: 200, method: 'GET', url: 'http://localhost:3000/' }] },
  };
  const calls: Record<string, unknown>[] = [];
  client.listeners.push((name, payload) => {
    if (name !== 'portal.call') return;
    // The id belongs to the single call and cannot be foretold, so it is kept out of what is
    // compared later.
    const { id, ...call } = payload as { id: string; op: string };
    calls.push(call);
    void client.ask('portal.reply', { id, ...answers[call.op] });
  });

  const one = await newPortal(card.workspace, 'http://localhost:3000/');
  const two = await newPortal(card.workspace, 'http://localhost:4000/');
  assert.match(await run('text'), /no portal is joined .*\[code 1]/s);
  const join = (portal: string): Promise<{ connection: string }> =>
    change(card.workspace, { kind: 'connectNodes', from: portal, to: card.node, connectionKind: 'context' });
  await join(one);
  // The id is checked before the window is: no host has registered yet, but the complaint is about
  // the card.
  assert.match(await run(`text --card ${two}`), /no portal of this terminal has that id/);
  assert.match(await run('text'), /only while the window of Kestrun is open/);

  // From here on this client counts as the open window, and the calls reach the listener above.
  await client.ask('portal.host');
  assert.equal(await run('open localhost:3000'), 'Loja  http://localhost:3000/\n[code 0]');
  assert.equal(await run(`eval 'a  "b"'`), '[\n 1,\n "a"\n]\n[code 0]');
  // The reply holds a Portuguese template and its argument; the command prints the sentence in
  // English with `loja` filled in.
  assert.equal(await run('click 10 20.5'), 'kest: The address loja was not found.\n[code 1]');
  // A single number scrolls vertically: -300 arrives as dx 0 and dy -300.
  assert.equal(await run('scroll -300'), 'ok\n[code 0]');
  assert.equal(await run('network'), '200  GET  http://localhost:3000/\n[code 0]');
  // The shell adds a line break to the end of a here-string; the expected call shows that the text
  // arrives without it.
  assert.equal(await run(`type - <<<$'um\\ndois'`), 'ok\n[code 0]');
  // The first printed line is the path of a file that holds the decoded picture.
  const [picture] = (await run('shot')).split('\n');
  assert.equal(readFileSync(picture!, 'utf8'), 'a picture');
  const place = { workspace: card.workspace, node: one };
  // The comparison is exact, so it also proves that the earlier refused `text` commands never
  // reached the window.
  assert.deepEqual(calls, [
    { ...place, op: 'open', args: { url: 'localhost:3000' } },
    { ...place, op: 'eval', args: { code: 'a  "b"' } },
    { ...place, op: 'click', args: { x: 10, y: 20.5 } },
    { ...place, op: 'scroll', args: { dx: 0, dy: -300 } },
    { ...place, op: 'network', args: { limit: 50 } },
    { ...place, op: 'type', args: { text: 'um\ndois' } },
    { ...place, op: 'shot', args: {} },
  ]);

  assert.match(await run('back now'), /usage: kest portal back\n/);
  const cable = await join(two);
  // With two portals joined the command does not choose by itself; it asks for one to be named.
  assert.match(await run('text'), /which portal\?/);
  await change(card.workspace, { kind: 'disconnect', connections: [cable.connection] });
  assert.equal(await run('list'), `${one}  Portal  http://localhost:3000/\n[code 0]`);
  // Still the seven calls from before: the wrong usage, the open choice and `list` were all
  // settled without the window.
  assert.lengthOf(calls, 7);
});

// Follows one forwarded port through its whole life: probing, sharing between two cards, use by
// proxy, loss of the connection and release. The web server sends back the body it gets, so equal
// text proves the way in both directions.
test('a port of a server opens here, for this account only, and again after the connection was lost', async () => {
  const web = createServer((asked, answer) => void asked.pipe(answer)).listen(0, '127.0.0.1');
  await once(web, 'listening');
  const { port } = web.address() as AddressInfo;
  const server = await new SSHServer().start();
  try {
    const target = { kind: 'host', alias: await trustServer(client, settingsOf(server)) };
    const place = { target, host: 'loja.localhost', port };
    const probe = (there: object): Promise<unknown> => client.ask('portal.probe', { ...place, ...there });
    assert.deepEqual(await probe({}), { open: true });
    assert.deepEqual(await probe({ port: 1 }), { open: false });
    assert.deepEqual(await probe({ port: 1, target: { kind: 'local' } }), { open: false });
    // A host that begins with a dash could be read by ssh as an option, so it is refused as an
    // address.
    assert.match(await refusal(probe({ host: '-oProxyCommand=x' })), /endereço inválido/);

    const tunnel = async (node: string): Promise<number> =>
      (await client.ask<{ port: number }>('portal.tunnel', { node, ...place })).port;
    const here = await tunnel('a');
    // Two cards that show the same place share one local port, which is why both have to release
    // it below.
    assert.equal(await tunnel('b'), here);
    // Five bytes in UTF-8 repeated 200,000 times make one million bytes, too many to pass in one
    // piece.
    const text = 'olá '.repeat(200_000);
    assert.equal(await echoed(here, text), text);
    // Running curl under another user id needs root, so elsewhere this check is left out.
    if (process.getuid?.() === 0) {
      const asked = spawnSync('curl', ['-s', `http://127.0.0.1:${here}/`], { uid: 65534 });
      assert.include([52, 56], asked.status); // the connection ended without an answer
    }
    // Without a host and port the tunnel is a SOCKS proxy into the server instead of a way to one
    // port.
    const proxy = await client.ask<{ port: number }>('portal.tunnel', { node: 'b', target });
    const byProxy = async (address: string): Promise<string> => {
      // This option leaves looking up the name to the proxy; curl would otherwise need to resolve
      // it here.
      const options = ['-s', '--socks5-hostname', `127.0.0.1:${proxy.port}`, '-d', 'olá'];
      return (await promisify(execFile)('curl', [...options, address])).stdout;
    };
    assert.equal(await byProxy(`http://localhost:${port}/`), 'olá');
    assert.match(await refusal(byProxy('http://example.org/')), /Command failed/); // only the server's own ports
    const socks = new ProxyServer(`socks5://127.0.0.1:${proxy.port}`);
    const shop = await socks.tunnel(new URL(`http://localhost:${port}`));
    shop.write('GET / HTTP/1.0\r\n\r\n');
    assert.match(String(await once(shop, 'data')), /200 OK/);
    assert.match(await refusal(socks.tunnel(new URL('http://example.org/'))), /falhou/);

    // The outlet asks for this through a function, so the later assignment takes effect without a
    // new tunnel.
    let way: string | null = null; // this computer has no proxy yet
    const outlet = new Outlet({
      proxyFor: async () => way,
      mayReach: async () => false,
      asker: async () => undefined,
    });
    await client.ask('portal.tunnel', { node: 'b', target, outlet: await outlet.place });
    assert.match(await refusal(byProxy('http://loja.test/')), /Command failed/);
    // The echoing web server now acts as this computer's proxy. It answers whatever name is asked
    // for, so `loja.test` need not exist.
    way = `http://127.0.0.1:${port}`;
    assert.equal(await byProxy('http://loja.test/'), 'olá');

    await server.stop();
    // The local port still accepts while the server is away, so the request is cut off rather than
    // refused.
    assert.match(await refusal(echoed(here, 'x')), /ECONNRESET|hang up/);
    await server.start();
    await client.ask('server.connect', { id: 'A' });
    // A failed attempt becomes an empty string, since a rejection would end the waiting. The same
    // local port has to work again.
    await eventually(async () => (await echoed(here, 'de volta').catch(() => '')) === 'de volta');

    await client.ask('portal.release', { node: 'a' });
    assert.equal(await echoed(here, 'x'), 'x'); // the other card still shows it
    await client.ask('portal.release', { node: 'b' });
    // After the last release nobody listens any more, and the error changes to a refused
    // connection.
    assert.match(await refusal(echoed(here, 'x')), /ECONNREFUSED/);
    // A place that is opened again gets the port it had before, so addresses already in use stay
    // valid.
    assert.equal(await tunnel('a'), here);
  } finally {
    web.close();
    await server.dispose();
  }
});

const own = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
const around = own.find(({ address }) => /^(10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|f[cd])/.test(address))?.address;

test.runIf(around)(
  'pages of a server get to a machine around this computer only where the person opens it',
  async () => {
    // Listening on that address alone keeps the server off the loopback address, so it has to be
    // reached as a machine of the network.
    const web = createServer((_, answer) => answer.end()).listen(0, around);
    await once(web, 'listening');
    const place = { host: around!, port: (web.address() as AddressInfo).port };
    let isOpen = false;
    const outlet = new Outlet({
      proxyFor: async () => null,
      // Read at each request, so opening the address later works with the same outlet and key.
      mayReach: async () => isOpen,
      asker: async () => undefined,
    });
    const { port, key } = await outlet.place;
    assert.match(await refusal(throughOutlet({ port, key }, place)), /ECONNRESET|hang up/);
    isOpen = true;
    // Getting a socket at all is the proof, so it is closed without being used.
    (await throughOutlet({ port, key }, place)).destroy();
    web.close();
  },
);

/**
 * Sends the text to a local port and gives back what returns. Without an agent each request opens
 * a connection of its own, so a kept one cannot hide that the port has closed.
 */
function echoed(port: number, text: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const asked = request({ port, host: '127.0.0.1', method: 'POST', agent: false }, (answer) => {
      const pieces: Buffer[] = [];
      answer.on('data', (piece: Buffer) => pieces.push(piece));
      // The pieces are joined before decoding, because a piece may end inside the two bytes of an
      // `á`.
      answer.on('end', () => resolve(Buffer.concat(pieces).toString()));
    });
    asked.on('error', reject).end(text);
  });
}
