/*
 * Tries the editor's way to the servers with real files and the real `ssh` program, in a home
 * folder that each test gets and loses again. The first tests use machines that only pretend to
 * connect; the last one starts an SSH server and puts real `Machines` in their place. `call` looks
 * the method up in the current `area` each time, which is why a test can exchange it.
 */
import assert from 'node:assert/strict';
import { execFile, spawnSync } from 'node:child_process';
import {
  chmodSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeEach, test } from 'vitest';
import { settingsOf, SSHServer } from '../../test/ssh-server.ts';
import type { ServerStatus } from '../shared/machine-records.ts';
import { openDatabase } from './database.ts';
import { editorArea } from './editors.ts';
import { Machines } from './machines/index.ts';
import { callMethod, EngineError, type EngineArea } from './method.ts';
import { openVault } from './vault/index.ts';

/**
 * The jump is stored as an id, but ssh needs a name: "2" has to become `kestrun-porta` in the
 * entry.
 */
const server = {
  id: '1',
  alias: 'api',
  host: '10.0.0.1',
  port: 2222,
  user: 'ana',
  auth: 'key',
  keyInVault: false,
  jumpServerID: '2',
};
/**
 * The user "#1" would begin a comment if it stood without quotes. Both entries are in one file, so
 * a fault in this one would also spoil the reading of `api`.
 */
const servers = [
  server,
  { ...server, id: '2', alias: 'porta', host: 'porta.exemplo', user: '#1', auth: 'password', jumpServerID: null },
];

let home: string;
let area: EngineArea;

beforeEach(() => {
  // The blank in the name is meant: unquoted, ssh would take each path below it for two words.
  home = mkdtempSync('/tmp/kest ed-');
  const host = (alias: string) => ({
    connect: async () => {
      if (alias === 'longe') throw new EngineError('unreachable', 'não respondeu');
      return { home: '/home/ana' };
    },
  });
  // The percent sign tests the doubling: `100%/api` is written as `100%%/api`, and ssh has to read
  // it as `100%/api` again.
  const folderOf = (alias: string) => join(home, '100%', alias);
  area = editorArea({ folder: home, home, machines: { book: { servers }, host, folderOf } });
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

const call = (name: string, params: unknown = {}) => callMethod(new Map(Object.entries(area.methods)), name, params);
const config = () => join(home, '.ssh/config');

test('once included, the person’s own ssh finds the servers over the shared connection', async () => {
  mkdirSync(join(home, '.ssh'));
  writeFileSync(config(), 'Host *\n  User outro\n');
  // Differs from the 0o600 of a new file, so the test notices if the old mode gets lost when the
  // file is replaced.
  chmodSync(config(), 0o640);
  const { included, includeLine, host } = (await call('editor.ssh', { alias: 'api' })) as Record<string, string>;
  assert.deepEqual([included, host], [false, 'kestrun-api']);
  await call('editor.include');
  await call('editor.include'); // the copy of the old file stays
  assert.equal(readFileSync(config(), 'utf8'), `${includeLine}\n\nHost *\n  User outro\n`);
  // The second call finds the line and stops before copying. Another copy would have put the
  // changed file, `Include` line and all, in place of the old one.
  assert.equal(readFileSync(`${config()}.kestrun-backup`, 'utf8'), 'Host *\n  User outro\n');
  assert.equal(statSync(config()).mode & 0o777, 0o640);
  assert.equal(((await call('editor.ssh', { alias: 'api' })) as { included: boolean }).included, true);

  // `-G` prints the settings that ssh would use, without connecting. ssh keeps the first value it
  // meets, so `user ana` also proves that the line stands above the `User outro` of `Host *`.
  const read = spawnSync('ssh', ['-G', '-F', config(), 'kestrun-api'], { encoding: 'utf8' }).stdout.split('\n');
  const folder = join(home, '100%', 'api');
  for (const line of [
    'hostname 10.0.0.1',
    'port 2222',
    'user ana',
    `controlpath ${folder}/control`,
    'proxyjump kestrun-porta',
  ]) {
    assert.ok(read.includes(line), `${line} is not in\n${read.join('\n')}`);
  }
});

test('a configuration that is only a link stays one', async () => {
  mkdirSync(join(home, '.ssh'));
  writeFileSync(join(home, 'dotfile'), '');
  // The target is relative to `.ssh`, and it has to exist for the link to be followed. Renaming
  // the new file onto the link itself would leave a plain file there.
  symlinkSync('../dotfile', config());
  await call('editor.include');
  assert.match(readFileSync(join(home, 'dotfile'), 'utf8'), /^Include /);
  assert.ok(lstatSync(config()).isSymbolicLink());
});

/**
 * `HOME` stands for the folder of the test, which is not made yet when this table is read.
 * Connecting to `longe` fails, so its row passes only if an absolute path is answered without a
 * connection.
 */
const paths: [target: object, path: string, full: string][] = [
  [{ kind: 'local' }, '~', 'HOME'],
  [{ kind: 'local' }, '~/a b', 'HOME/a b'],
  [{ kind: 'host', alias: 'api' }, '~/api', '/home/ana/api'],
  [{ kind: 'host', alias: 'longe' }, '/srv', '/srv'], // no need to connect
];

for (const [target, path, full] of paths) {
  test(`${path} on ${JSON.stringify(target)}`, async () => {
    const answer = await call('files.resolve', { target, paths: [path] });
    assert.deepEqual(answer, { paths: [full.replace('HOME', home)] });
  });
}

test('the editor rides on the connection of the terminals, and logs in by itself without it', async () => {
  const sshd = await new SSHServer().start();
  const db = openDatabase(join(home, 'db'));
  const statuses: ServerStatus[] = [];
  const send = (_: string, payload: unknown) => void statuses.push(payload as ServerStatus);
  const machines = new Machines({ db, folder: home, vault: openVault(db, home, {}, 'test'), events: { send } });
  area = editorArea({ folder: home, home, machines });
  try {
    await machines.save(settingsOf(sshd, { alias: 'caixa', name: 'Caixa' }));
    // The refused attempt has to come first: its status brings the fingerprint that `trust` is
    // given next.
    await assert.rejects(call('editor.ssh', { alias: 'caixa' })); // its key is not trusted yet
    machines.trust('caixa', statuses.at(-1)!.hostKey!.fingerprint);
    await call('editor.ssh', { alias: 'caixa' });
    await call('editor.include');

    const run = promisify(execFile);
    // `BatchMode` keeps ssh from asking anything, so a login that needs an answer fails instead of
    // waiting.
    const says = () => run('ssh', ['-F', config(), '-o', 'BatchMode=yes', 'kestrun-caixa', 'echo olá']);
    // Takes away the log of the connection made so far, so that what is read next comes from the
    // editor's ssh alone.
    sshd.takeLog();
    assert.equal((await says()).stdout, 'olá\n');
    assert.doesNotMatch(sshd.takeLog(), /Accepted/);
    // Ends the shared connection. The same command must now log in with the key, and the log has
    // to show it.
    machines.dispose();
    assert.equal((await says()).stdout, 'olá\n');
    assert.match(sshd.takeLog(), /Accepted publickey/);
  } finally {
    machines.dispose();
    await sshd.dispose();
  }
});
