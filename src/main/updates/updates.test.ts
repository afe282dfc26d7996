import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { join } from 'node:path';
import { afterEach, beforeEach, test, vi } from 'vitest';
import type { UpdateState } from '../../shared/updates.ts';
import { TestFeed } from './test-feed.ts';
import { Updates, type UpdatesOptions } from './updates.ts';

/** What the disk has left. */
const disk = vi.hoisted(() => ({ bavail: 1e6, bsize: 4096 }));
vi.mock('node:fs', async (load) => ({ ...(await load<object>()), statfsSync: () => disk }));

/** Bytes without any pattern, the same each time. */
function noise(seed: string, size: number): Buffer {
  const blocks = Array.from({ length: Math.ceil(size / 64) }, (_, at) =>
    createHash('sha512').update(`${seed} ${at}`).digest(),
  );
  return Buffer.concat(blocks).subarray(0, size);
}
const SAME = noise('same', 3_000_000);
const OLD = Buffer.concat([noise('old', 100_000), SAME]);
const NEW = Buffer.concat([noise('new', 150_000), SAME, noise('more', 50_000)]);

let feed: TestFeed;
let address: string;
let appImage: string;
let mayQuit: boolean;
let moved: string[];
let quits: number;

beforeEach(async () => {
  feed = new TestFeed();
  address = await feed.open();
  mkdirSync(join(feed.root, 'apps'));
  appImage = join(feed.root, 'apps/Kestrun-1.0.0.AppImage');
  writeFileSync(appImage, OLD);
  [mayQuit, quits, moved] = [true, 0, []];
});
afterEach(() => feed.close());

function updater(options: Partial<UpdatesOptions> = {}): Updates {
  return new Updates({
    ...{ version: '1.0.0', kind: 'appimage', feed: address, keys: feed.keys, appImage, log: () => {} },
    folder: join(feed.root, 'updates'),
    program: join(feed.root, 'apps'),
    quit: { mayQuit: async () => mayQuit, now: async () => void quits++ },
    moved: (place) => void moved.push(place),
    ...options,
  });
}
const apps = () => readdirSync(join(feed.root, 'apps'));

test('a new version is brought in parts and takes the old one’s place when the person restarts', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  const states: UpdateState['state'][] = [];
  updates.onState = ({ state }) => states.push(state);
  const ready = { state: 'ready', version: '1.1.0', notes: '<h2>English</h2>', onQuit: true };
  assert.deepEqual(await updates.check(), ready);
  assert.deepEqual([...new Set(states)], ['checking', 'downloading', 'ready']);
  assert.ok(feed.sent < 700_000, `${feed.sent} bytes came over the network`);

  mayQuit = false;
  assert.equal(await updates.install(), false);
  assert.deepEqual([updates.state, apps()], [ready, ['Kestrun-1.0.0.AppImage']]);
  mayQuit = true;
  assert.equal(await updates.install(), true);
  assert.deepEqual([updates.state.state, quits, apps()], ['installing', 1, ['Kestrun-1.1.0.AppImage']]);
  const place = join(feed.root, 'apps/Kestrun-1.1.0.AppImage');
  assert.deepEqual(moved, [place]);
  assert.ok(readFileSync(place).equals(NEW) && (statSync(place).mode & 0o111) !== 0);
});

test('it installs when the person quits, under a name that the person has given it', async () => {
  appImage = join(feed.root, 'apps/mine.AppImage');
  writeFileSync(appImage, OLD);
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  const others = process.listeners('exit');
  updates.start();
  const quitting = process.listeners('exit').find((listener) => !others.includes(listener))!;
  process.off('exit', quitting);
  await updates.check();
  updates.stop();
  quitting(1);
  assert.ok(readFileSync(appImage).equals(OLD), 'a crash installs nothing');
  quitting(0);
  assert.ok(readFileSync(appImage).equals(NEW));
});

for (const kind of ['appimage', 'deb'] as const) {
  test(`a stopped download of the ${kind} goes on where it was`, async () => {
    await feed.publish('1.1.0', `kestrun-1.1.0.${kind === 'deb' ? 'deb' : 'AppImage'}`, NEW);
    const updates = updater(kind === 'deb' ? { kind, appImage: undefined } : {});
    feed.cutAfter = 120_000;
    const { state } = await updates.check();
    assert.equal(state, 'error');
    feed.cutAfter = Infinity;
    const before = feed.sent;
    assert.equal((await updater(kind === 'deb' ? { kind, appImage: undefined } : {}).check()).state, 'ready');
    const whole = kind === 'deb' ? NEW.length : 700_000;
    assert.ok(feed.sent - before <= whole - 100_000, `${feed.sent - before} more bytes`);
    updates.stop();
  });
}

test('a server without ranges sends all of it', async () => {
  feed.withoutRanges = true;
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  assert.equal((await updater().check()).state, 'ready');
});

test('a feed that only a proxy can reach brings the new version, also from where it has moved', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const moved = createServer(({ url }, response) => {
    response.writeHead(302, { location: `http://new.test${url}` }).end();
  });
  const far: Record<string, string> = { 'new.test:80': address };
  const proxy = createServer().on('connect', ({ url }, client: Socket) => {
    const way = connect(Number(new URL(far[url!]!).port), '127.0.0.1');
    client.write('HTTP/1.1 200 OK\r\n\r\n');
    client.pipe(way).pipe(client);
    for (const end of [client, way]) end.on('error', () => {});
  });
  const ports = [moved, proxy].map(async (server) => {
    await once(server.listen(0, '127.0.0.1'), 'listening');
    return (server.address() as AddressInfo).port;
  });
  far['old.test:80'] = `http://127.0.0.1:${await ports[0]}`;
  vi.stubEnv('http_proxy', `127.0.0.1:${await ports[1]}`);
  vi.stubEnv('no_proxy', '');
  try {
    assert.equal((await updater({ feed: 'http://old.test' }).check()).state, 'ready');
  } finally {
    vi.unstubAllEnvs();
    moved.close();
    proxy.close();
  }
});

test('a feed out of reach is told in words', async () => {
  const away = { text: 'sem conexão com %@', values: ['127.0.0.1:1'] };
  assert.deepEqual(await updater({ feed: 'http://127.0.0.1:1' }).check(), {
    ...{ state: 'error', message: away, refused: false },
  });
  const gone = { text: '%@ respondeu %@', values: [new URL(address).host, '404'] };
  assert.deepEqual(await updater().check(), { state: 'error', message: gone, refused: false });
});

test('a feed that has moved to no address is a failure like any other', async () => {
  const moved = createServer((_, response) => void response.writeHead(302, { location: 'http://' }).end());
  await once(moved.listen(0, '127.0.0.1'), 'listening');
  const { port } = moved.address() as AddressInfo;
  try {
    assert.equal((await updater({ feed: `http://127.0.0.1:${port}` }).check()).state, 'error');
  } finally {
    moved.close();
  }
});

test('an update leaves a full disk alone, and the version that runs where it is', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  const full = { text: 'falta espaço no disco', values: [] };
  disk.bavail = 1000;
  try {
    assert.deepEqual([await updates.check(), feed.sent], [{ state: 'error', message: full, refused: false }, 0]);
    disk.bavail = 1e6;
    await updates.check();
    disk.bavail = 1000;
    assert.equal(await updates.install(), false);
    assert.deepEqual('failed' in updates.state && updates.state.failed, { kind: 'other', message: full });
    assert.ok(readFileSync(appImage).equals(OLD));
  } finally {
    disk.bavail = 1e6;
  }
});

test('an AppImage that the person has moved to another folder gets no second one in the old', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  await updates.check();
  renameSync(appImage, join(feed.root, 'moved.AppImage'));
  assert.deepEqual([await updates.install(), apps()], [false, []]);
});

const LOCKED = 'E: Could not get lock /var/lib/dpkg/lock-frontend';
const complaints: [what: string, code: number, complaint: string, failed: (file: string) => object][] = [
  [
    'without the password',
    126,
    'Error executing command as another user: Request dismissed',
    (file) => ({ kind: 'deb', command: `sudo apt install '${file}'` }),
  ],
  [
    'for a reason of the package tools',
    100,
    `Reading package lists...\n${LOCKED}\nN: Be aware`,
    () => ({ kind: 'other', message: { text: '%@', values: [LOCKED] } }),
  ],
];
for (const [what, code, complaint, failed] of complaints) {
  test(`a .deb that was not installed ${what} says so`, async () => {
    await feed.publish('1.1.0', 'kestrun-1.1.0.deb', NEW);
    const script = `#!/bin/sh\ncat >&2 <<'END'\n${complaint}\nEND\nexit ${code}\n`;
    writeFileSync(join(feed.root, 'pkexec'), script, { mode: 0o755 });
    vi.stubEnv('PATH', `${feed.root}:${process.env.PATH}`);
    try {
      const updates = updater({ kind: 'deb', appImage: undefined });
      await updates.check();
      assert.equal(await updates.install(), false);
      const file = join(feed.root, 'updates/kestrun-1.1.0.deb');
      assert.deepEqual('failed' in updates.state && updates.state.failed, failed(file));
    } finally {
      vi.unstubAllEnvs();
    }
  });
}

test('a .deb that another account has brought up to date, or further, only needs the restart', async () => {
  await feed.publish('1.1.0', 'kestrun-1.1.0.deb', NEW);
  writeFileSync(join(feed.root, 'apps/version'), '1.2.0\n');
  const updates = updater({ kind: 'deb', appImage: undefined });
  await updates.check();
  assert.deepEqual([await updates.install(), quits], [true, 1]);
});

const refused: [what: string, change: () => void][] = [
  ['a changed channel file', () => replace(feed.channel, '1.1.0', '9.9.9')],
  ['a changed package', () => writeFileSync(join(feed.folder, 'Kestrun-1.1.0.AppImage'), noise('evil', NEW.length))],
];
const replace = (file: string, from: string, to: string) =>
  writeFileSync(file, readFileSync(file, 'utf8').replaceAll(from, to));

for (const [what, change] of refused) {
  test(`${what} is refused, and nothing of it stays`, async () => {
    await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
    change();
    const updates = updater();
    const state = await updates.check();
    assert.deepEqual([state.state, 'refused' in state && state.refused], ['error', true]);
    assert.equal(await updates.install(), false);
    const folder = join(feed.root, 'updates');
    assert.deepEqual(existsSync(folder) ? readdirSync(folder) : [], []);
  });
}

for (const version of ['0.9.9', '1.0.0', '2.0.0-beta']) {
  test(`from 1.0.0 nobody is brought to ${version}`, async () => {
    await feed.publish(version, 'Kestrun.AppImage', NEW);
    const state = await updater().check();
    assert.deepEqual([state.state, feed.sent], ['idle', 0]);
  });
}

test('a version that is ready stays so when a newer one cannot be brought', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  await updates.check();
  await feed.publish('1.2.0', 'Kestrun-1.2.0.AppImage', noise('next', 500_000));
  feed.cutAfter = feed.sent;
  const state = await updates.check();
  assert.deepEqual([state.state, 'version' in state && state.version], ['ready', '1.1.0']);
  assert.equal(await updates.install(), true);
  assert.ok(readFileSync(join(feed.root, 'apps/Kestrun-1.1.0.AppImage')).equals(NEW));
});

test('two wishes to look at once bring a newer version once', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  await updates.check();
  await feed.publish('1.2.0', 'Kestrun-1.2.0.AppImage', noise('next', 500_000));
  const before = feed.sent;
  await Promise.all([updates.check(), updates.check()]);
  assert.deepEqual(['version' in updates.state && updates.state.version, feed.sent - before], ['1.2.0', 500_000]);
});

test('a restart that the person asks for while it looks stays one', async () => {
  await feed.publish('1.1.0', 'Kestrun-1.1.0.AppImage', NEW);
  const updates = updater();
  await updates.check();
  rmSync(feed.channel);
  const looking = updates.check();
  assert.equal(await updates.install(), true);
  await looking;
  assert.equal(updates.state.state, 'installing'); // by this the new version is started at the end
});
