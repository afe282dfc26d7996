/*
 * Drives `Machines`, its book and the import of ssh hosts on a database in a temporary folder,
 * without logging in anywhere. Each test begins with an empty list and collects what is sent as
 * events in `statuses`. Calling `open()` once more builds a second instance on the same database,
 * which shows what was stored rather than what the first one holds in memory.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, assert, beforeEach, test } from 'vitest';
import type { ServerStatus } from '../../shared/machine-records.ts';
import { openDatabase, type Database } from '../database.ts';
import { openVault } from '../vault/index.ts';
import { importHosts } from './import-hosts.ts';
import { Machines, type SavedServer } from './machines.ts';
import { personalHosts } from './ssh-import.ts';

let folder: string;
let db: Database;
let machines: Machines;
let statuses: ServerStatus[];

function open(): Machines {
  const events = { send: (_: string, payload: unknown) => statuses.push(payload as ServerStatus) };
  return new Machines({ db, folder, vault: openVault(db, folder, {}, 'test'), events });
}

beforeEach(() => {
  folder = mkdtempSync('/tmp/km-');
  db = openDatabase(join(folder, 'db'));
  statuses = [];
  machines = open();
});

afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The id is also the name, from which a new server's alias is made: `A` gets `a`.
 */
const server = (id: string, changes: Partial<SavedServer> = {}): SavedServer => ({
  ...{
    id,
    alias: '',
    name: id,
    group: null,
    host: 'example.org',
    port: 22,
    user: 'ana',
    auth: 'system',
    keyPath: null,
  },
  ...{ jumpServerID: null, environment: [], forwardAgent: false, production: false, trusted: false },
  ...changes,
});

/**
 * Each is laid over the valid server A while B already jumps through A. That makes `jumpServerID:
 * 'B'` a circle, and C is a server that was never saved.
 */
const hostile: [what: string, changes: Partial<SavedServer>][] = [
  ['an option as host', { host: '-oProxyCommand=touch /tmp/x' }],
  ['a second line in the host', { host: 'example.org\nProxyCommand touch /tmp/x' }],
  ['a command in the host', { host: '$(id)' }],
  ['a port that is none', { port: 22.5 }],
  ['an option as user', { user: '-oProxyCommand=x' }],
  ['a command in the user', { user: 'ana;id' }],
  ['a variable in the user', { user: '${HOME}' }],
  ['a second line in the key path', { keyPath: '/k\nProxyCommand x' }],
  ['a second line in a variable', { environment: ['A=1\nProxyCommand x'] }],
  ['a variable without a name', { environment: ['=1'] }],
  ['an unknown way to log in', { auth: 'none' }],
  ['a jump through itself', { jumpServerID: 'A' }],
  ['a jump to nowhere', { jumpServerID: 'C' }],
  ['a circle of jumps', { jumpServerID: 'B' }],
];

for (const [what, changes] of hostile) {
  test(`the settings refuse ${what}`, async () => {
    await machines.save(server('A'));
    await machines.save(server('B', { jumpServerID: 'A' }));
    // A save that went through would give the id here, a string without a `code`, so the next line
    // would fail.
    const error = await machines.save(server('A', changes)).catch((refusal: unknown) => refusal);
    assert.propertyVal(error, 'code', 'refused');
    assert.deepEqual(machines.book.byId('A'), { ...server('A'), alias: 'a', keyInVault: false });
  });
}

test('aliases are safe, belong to one server each, and stay', async () => {
  // The first two names come down to the same alias, so the second gets a number. `../..` and `日本`
  // leave nothing to use and fall back to the host.
  const names = ['Produção: API', 'produção api', '../..', '-x', '日本'];
  for (const name of names) await machines.save(server(name, { name }));
  // For a known server the alias asked for is passed over: it stays `producao-api`.
  await machines.save(server('Produção: API', { name: 'Outro', alias: 'other' }));
  const aliases = machines.book.servers.map(({ alias }) => alias);
  assert.deepEqual(aliases, ['producao-api', 'producao-api-2', 'example-org', 'x', 'example-org-2']);
  // Removal remembers the alias under the name that the server has by then, so it is `Rebatizada`
  // that leads back to `producao-api-2`.
  await machines.save(server('produção api', { name: 'Rebatizada' }));
  machines.remove('produção api');
  statuses.length = 0;
  await machines.save(server('new', { name: 'Rebatizada' })); // its cards find it again
  assert.deepEqual(statuses, [{ alias: 'producao-api-2', state: 'idle' }]);
});

test('secrets stay when only the settings are saved, and go with their server', async () => {
  await machines.save(server('A', { auth: 'key', keyInVault: true }), { privateKey: 'k' });
  // Leaves out both `keyInVault` and the key; the stored `true` and the stored key have to
  // survive.
  await machines.save(server('A', { auth: 'key', group: 'G' }));
  const copy = await machines.duplicate('A', 'Cópia');
  machines.remove('A');
  const { servers } = open().list();
  assert.deepEqual(
    servers.map(({ id, name, alias, group, keyInVault, hasSecret }) => [id, name, alias, group, keyInVault, hasSecret]),
    [[copy, 'Cópia', 'copia', 'G', true, true]],
  );
  // The same id means the same owner in the vault, so a secret left behind by the removal would
  // show up here.
  await machines.save(server('A'));
  assert.isFalse(machines.list().servers.find(({ id }) => id === 'A')!.hasSecret);
});

test('an order keeps what it does not know, and groups may be named by servers only', async () => {
  // `Solto` is never added to the book; it exists only because D names it.
  for (const id of ['A', 'B', 'C', 'D']) await machines.save(server(id, { group: id === 'D' ? 'Solto' : null }));
  const { book } = machines;
  book.addGroup('Um');
  book.addGroup('Dois');
  const place = (id: string, group: string | null = null) => ({ id, group });
  // The order knows C, A and D, which fill the places 0, 2 and 3 in that sequence, while B keeps
  // place 1. The unknown server is dropped, and the unknown group leaves A with the group it had,
  // null.
  book.order([place('C', 'Um'), place('gone'), place('A', 'gone'), place('D', 'Solto')], ['Solto', 'Dois', 'gone']);
  assert.deepEqual(
    book.servers.map(({ id, group }) => `${id} ${group}`),
    ['C Um', 'B null', 'A null', 'D Solto'],
  );
  // Of `Um, Dois, Solto` the order names the last two, which trade places; `Um` stays first.
  assert.deepEqual(book.groups, ['Um', 'Solto', 'Dois']);
  // Renaming to a name that is already there merges the two groups, and D moves along.
  book.renameGroup('Solto', 'Um');
  book.deleteGroup('Dois');
  assert.deepEqual([open().book.groups, open().book.byId('D')!.group], [['Um'], 'Um']);
});

test("the person's own ssh hosts mean what ssh makes of them", async () => {
  const config = join(folder, 'config');
  mkdirSync(join(folder, 'more'));
  writeFileSync(join(folder, 'more/one'), 'Host included\n  Port 2022\n');
  writeFileSync(
    config,
    `
Include ${folder}/more/*
Host porta "aspas"
  HostName 10.0.0.1
host=dentro !fora *.curinga
  HostName 10.0.0.2
  IdentityFile ${folder}/k
  ProxyJump porta
  ForwardAgent yes
Host -oProxyCommand=x $(id)
Host *
  User ana
`,
  );
  const plain = { port: 22, user: 'ana', keyPath: null, forwardAgent: false, jump: null };
  // Patterns that are negated or hold a wildcard give no host, and neither do the option and the
  // command posing as names. `Host *` only adds its user to the others.
  assert.deepEqual(await personalHosts(config), [
    { ...plain, alias: 'included', host: 'included', port: 2022 },
    { ...plain, alias: 'porta', host: '10.0.0.1' },
    { ...plain, alias: 'aspas', host: '10.0.0.1' },
    { ...plain, alias: 'dentro', host: '10.0.0.2', keyPath: `${folder}/k`, forwardAgent: true, jump: 'porta' },
  ]);

  // Has the host, port and user of `porta` and `aspas`, so neither is added, and the jump of
  // `dentro` through `porta` becomes one through A.
  await machines.save(server('A', { host: '10.0.0.1', name: 'Já conhecida' }));
  assert.equal(importHosts(machines.book, await personalHosts(config), 'Do ssh'), 2);
  assert.equal(importHosts(machines.book, await personalHosts(config), 'Do ssh'), 0);
  const { servers, groups } = machines.book;
  assert.deepEqual(groups, ['Do ssh']);
  assert.deepEqual(
    servers.map(({ alias, auth, group, jumpServerID }) => [alias, auth, group, jumpServerID]),
    [
      ['ja-conhecida', 'system', null, null],
      ['included', 'system', 'Do ssh', null],
      ['dentro', 'key', 'Do ssh', 'A'],
    ],
  );
});
