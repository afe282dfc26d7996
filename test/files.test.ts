// Files from end to end: the real engine, this computer's folders, and a real SSH server.
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, assert, beforeEach, test } from 'vitest';
import type { FilesList, ViewerContent } from '../src/shared/files.ts';
import { LOCAL, type Target } from '../src/shared/target.ts';
import { TestEngine, until, type TestClient } from './engine.ts';
import { settingsOf, SSHServer, trustServer } from './ssh-server.ts';

let engine: TestEngine;
let client: TestClient;
let server: SSHServer;
let host: Target;

// The server must run and the client be connected before the server can be entered as trusted.
// `host` then names it by the alias that this gives.
beforeEach(async () => {
  server = await new SSHServer().start();
  engine = new TestEngine();
  await engine.start();
  client = await engine.connect();
  host = { kind: 'host', alias: await trustServer(client, settingsOf(server)) };
});

afterEach(async () => {
  await engine.dispose();
  await server.dispose();
});

/**
 * A folder inside the engine's home, so that listings of it do not show the engine's own files. It
 * does not exist until a test makes it.
 */
const here = (...parts: string[]): string => join(engine.folder, 'casa', ...parts);
const there = (...parts: string[]): string => join(server.home, ...parts);
/**
 * Gives back the error for a look at its code. A run that succeeds fails the test, and that
 * failure is not caught here, since the second handler hears only of `run`.
 */
const refusal = (run: Promise<unknown>): Promise<{ code: string; paths?: string[] }> =>
  run.then(
    () => assert.fail('not refused'),
    (error: { code: string }) => error,
  );

/**
 * The names start with a dash or hold a space and a star, which a shell or a program would take
 * for options and patterns if they were passed on carelessly. The large file does not fit in one
 * small piece, and the link is relative, so it must arrive as a link.
 */
function makeTree(): void {
  mkdirSync(here('pasta/-fundo *'), { recursive: true });
  writeFileSync(here('pasta/-fundo *', 'programa'), '#!/bin/sh\n', { mode: 0o755 });
  writeFileSync(here('pasta/grande'), Buffer.alloc(3_000_000, 'x'));
  symlinkSync('grande', here('pasta/atalho'));
}

test('a folder travels to a server and back, whole', async () => {
  makeTree();
  // `isFolder` says false of a folder here, and the whole tree must arrive all the same.
  const item = { target: LOCAL, path: here('pasta'), isFolder: false };
  const copy = { item, into: { target: host, path: '~' }, name: '-cópia *', replace: false, transfer: 't1' };
  await client.ask('files.copy', copy);
  // The name is taken by the first copy now, and nothing may be replaced unless `replace` says so.
  assert.equal((await refusal(client.ask('files.copy', copy))).code, 'failed');
  await client.ask('files.copy', { ...copy, replace: true });
  const back = { target: host, path: '~/-cópia *', isFolder: true };
  await client.ask('files.copy', { item: back, into: { target: LOCAL, path: here() }, name: 'volta', replace: false });
  // Links are compared as links. Any difference makes diff exit with an error, which throws here.
  execFileSync('diff', ['-r', '--no-dereference', here('pasta'), here('volta')]);
  // Apart from what shells and caches leave in a home, only the copy may be there: no half copies
  // and nothing under a passing name.
  assert.deepEqual(
    readdirSync(there()).filter((name) => !/^\.(cache|bash|zsh|local)/.test(name)),
    ['-cópia *'],
  );
  assert.sameMembers(readdirSync(here()), ['pasta', 'volta']);
});

test('an unsaved edit is found with its file, also under another name and after this program was killed', async () => {
  const edit = { id: 'e', base: '1:1', text: 'b' };
  for (const target of [host, LOCAL]) {
    const path = target === LOCAL ? here() : there();
    mkdirSync(path, { recursive: true });
    writeFileSync(join(path, 'nota'), 'a');
    const read = async (name: string) =>
      (await client.ask<ViewerContent>('files.read', { target, path: join(path, name) })).drafts;
    // On the server the draft is kept under `~/nota` but read by its full path, so both must lead
    // to the same file.
    await client.ask('files.keepDraft', { ...edit, target, path: target === LOCAL ? join(path, 'nota') : '~/nota' });
    assert.deepEqual(await read('nota'), [edit]);
    // Renamed through the engine, which has to take the draft along to the new name.
    await client.ask('files.op', { target, op: 'rename', path: join(path, 'nota'), name: 'lista' });
    // SIGKILL leaves no time to save, so the draft must already be on disk when `files.keepDraft`
    // has answered. The client's connection dies too, hence the new one.
    await engine.stop('SIGKILL');
    await engine.start();
    client = await engine.connect();
    assert.deepEqual(await read('lista'), [edit]);
    await client.ask('files.dropDraft', { id: edit.id });
    // Without drafts the field is absent, not an empty list.
    assert.equal(await read('lista'), undefined);
  }
});

test('a copy that is stopped leaves nothing behind, and what it was to replace stays', async () => {
  mkdirSync(here('fonte'), { recursive: true });
  // The file has a size but takes up hardly any disk. Copying it lasts long enough to be stopped
  // midway.
  execFileSync('truncate', ['-s', '3G', here('fonte/enorme')]);
  mkdirSync(there('alvo'));
  for (const target of [host, LOCAL]) {
    const path = target === LOCAL ? here() : '~';
    const goal = target === LOCAL ? here('alvo') : there('alvo');
    mkdirSync(goal, { recursive: true });
    // Marks the old folder: `replace` is true, yet this file must still be there after the copy
    // was stopped.
    writeFileSync(join(goal, 'velho'), '');
    const item = { target: LOCAL, path: here('fonte'), isFolder: true };
    const transfer = `t-${target.kind}`;
    // Handled from the start, so that the rejection finds a listener even while the test still
    // waits for progress.
    const copying = refusal(
      client.ask('files.copy', { item, into: { target, path }, name: 'alvo', replace: true, transfer }),
    );
    // Cancels only after some bytes of this very transfer were copied; earlier, there might be
    // nothing to clean up.
    await until('progress', () =>
      client.events.some(({ name, payload }) => {
        const told = payload as { transfer: string; bytes: number };
        return name === 'files.progress' && told.transfer === transfer && told.bytes > 0;
      }),
    );
    await client.ask('files.cancel', { transfer });
    assert.equal((await copying).code, 'cancelled');
    assert.deepEqual(readdirSync(goal), ['velho']);
    // The half copy lies beside its goal under a name with this prefix, and may go a little after
    // the answer, so the folder is looked at repeatedly.
    await until(
      'the end of what was half copied',
      () => !readdirSync(join(goal, '..')).some((name) => name.startsWith('.kestrun')),
    );
  }
});

test('what a killed engine has half copied goes with the next one', async () => {
  mkdirSync(here('pasta'), { recursive: true });
  execFileSync('truncate', ['-s', '3G', here('pasta/enorme')]);
  mkdirSync(here('para'));
  const item = { target: LOCAL, path: here('pasta'), isFolder: true };
  const copying = client.ask('files.copy', {
    ...{ item, into: { target: LOCAL, path: here('para') }, name: 'pasta', replace: false },
  });
  // Both must run together: the copy is refused only because the engine is killed, and the engine
  // is killed only once part of the copy is there.
  await Promise.all([
    refusal(copying),
    until('half a copy', () => readdirSync(here('para')).length > 0).then(() => engine.stop('SIGKILL')),
  ]);
  // The killed engine could not tidy up, so its half copy is still there for the next one to find.
  assert.lengthOf(readdirSync(here('para')), 1);
  await engine.start();
  // No client connects to the new engine, so it must clean up at its start without being asked.
  await until('it to go', () => readdirSync(here('para')).length === 0);
});

test('items of other machines come to a terminal, and its own go by their paths', async () => {
  mkdirSync(here(), { recursive: true });
  // The name is `a \b\`: a space and two backslashes, the last at the very end, where it would
  // swallow a closing quote if it were not escaped.
  writeFileSync(here('a \\b\\'), 'conteúdo');
  writeFileSync(there('c'), '');
  const card = await client.card({ target: host });
  const items = [
    { target: LOCAL, path: here('a \\b\\'), isFolder: false },
    { target: host, path: '~/c', isFolder: false },
  ];
  const { paths } = await client.ask<{ paths: string[] }>('files.toTerminal', { ...card, items });
  // An item of the terminal's own machine is not copied; only its `~` is written out.
  assert.equal(paths[1], there('c'));
  // The local file is copied into the server's cache, with eight hex digits before its name. It
  // can be read directly below because the server runs on this computer.
  assert.match(paths[0]!, /\/\.cache\/kestrun\/files\/[0-9a-f]{8}-a \\b\\$/);
  assert.equal(readFileSync(paths[0]!, 'utf8'), 'conteúdo');
});

test('a listing of a server brings its repository and the version of the open file along', async () => {
  execFileSync('git', ['init', '--quiet', there('r')]);
  writeFileSync(there('r/nova'), 'abc');
  const ask = { target: host, paths: ['~/r'], git: '~/r', open: '~/r/nova' };
  const { folders, git, open } = await client.ask<FilesList>('files.list', ask);
  // The paths come back with the `~` they were asked with, not resolved.
  assert.deepEqual(
    folders['~/r']!.entries.map(({ path }) => path),
    ['~/r/.git', '~/r/nova'],
  );
  assert.deepEqual({ ...git!.status.changes }, { nova: 'untracked' });
  // The tests below expect this same version of local files that also hold `abc`, so it follows
  // from the contents and not from the path, the time or the machine. The part before the colon is
  // the size.
  assert.deepEqual(open, { version: '3:1219131554', size: 3 });
});

test('a watch tells of folders, the repository and the open file, and not of looking at them', async () => {
  mkdirSync(here('sub'), { recursive: true });
  execFileSync('git', ['init', '--quiet', here()]);
  writeFileSync(here('aberto'), 'um');
  // The second is asked for with a slash at its end, and the event must name it in just that form.
  const folders = [here(), `${here('sub')}/`];
  const { watch } = await client.ask<{ watch: string }>('files.watch', {
    ...{ target: LOCAL, folders, git: here(), file: here('aberto') },
  });
  const told = (): Record<string, unknown>[] =>
    client.events.flatMap(({ name, payload }) =>
      name === 'files.changed' ? [payload as Record<string, unknown>] : [],
    );
  // Forgets earlier events first, so that what it returns was told after the change: the first
  // event, not all of them.
  const next = async (change: () => void): Promise<Record<string, unknown>> => {
    client.events.length = 0;
    change();
    await until('the change', () => told().length > 0);
    return told()[0]!;
  };
  // Compared whole: the event may say nothing of the repository or of the open file.
  assert.deepEqual(await next(() => writeFileSync(here('sub/x'), '')), { watch, folders: [folders[1]] });
  const changed = await next(() => writeFileSync(here('aberto'), 'abc'));
  assert.deepInclude(changed, { folders: [here()], file: { version: '3:1219131554', size: 3 } });
  const git = ['-C', here(), '-c', 'user.name=a', '-c', 'user.email=a@example.org'];
  // Staging writes inside `.git` and leaves the watched folders as they are, so the event has to
  // come from watching the repository itself.
  assert.propertyVal(await next(() => execFileSync('git', [...git, 'add', '.'])), 'git', true);

  client.events.length = 0;
  // Listing reads the folders and asks git for its status, neither of which may set off the watch.
  await client.ask('files.list', { target: LOCAL, paths: folders, git: here(), open: here('aberto') });
  await client.ask('files.unwatch', { watch });
  writeFileSync(here('y'), '');
  // Another round trip to the engine after the write, so that an event sent in spite of
  // `files.unwatch` has time to arrive before the check.
  await client.ask('files.list', { target: LOCAL, paths: folders, git: here() });
  assert.deepEqual(told(), []);
});

test('a watch goes on in a folder that was deleted and made again, and sees a file change behind its link', async () => {
  mkdirSync(here('dist'), { recursive: true });
  mkdirSync(here('../elsewhere'));
  writeFileSync(here('../elsewhere/file'), '');
  // The file lies outside the watched folders and is reached only through this link.
  symlinkSync('../elsewhere/file', here('link'));
  const folders = [here(), here('dist')];
  await client.ask('files.watch', { target: LOCAL, folders, file: here('link') });
  // Looks for the text anywhere in the new events, so it serves for paths and versions alike.
  const tells = async (text: string, change: () => void): Promise<void> => {
    client.events.length = 0;
    change();
    await until(text, () => JSON.stringify(client.events).includes(text));
  };
  // Deleted and made again in one go, so the engine may never see it gone. A watch bound to the
  // old folder would hear nothing more.
  await tells(here('dist'), () => {
    rmSync(here('dist'), { recursive: true });
    mkdirSync(here('dist'));
  });
  // This changes `dist` but not its parent, so only a watch on the new folder can tell of it.
  await tells(here('dist'), () => writeFileSync(here('dist/new'), ''));
  await tells('3:1219131554', () => writeFileSync(here('../elsewhere/file'), 'abc'));
});

test('deleted items lie in the trash of the desktop, with a note of where they were', async () => {
  mkdirSync(here('pasta'), { recursive: true });
  // The second `pasta` is a file, made once the folder of that name has gone to the trash. Its
  // name is taken there, so it becomes `pasta.2`.
  const names = ['pasta', '-a %ç', 'pasta'];
  for (const name of names) {
    if (!existsSync(here(name))) writeFileSync(here(name), '');
    // The second path does not exist, and must not keep the first from being deleted.
    await client.ask('files.op', { op: 'trash', target: LOCAL, paths: [here(name), here('já foi')] });
  }
  // The engine runs with its test folder as home, so this is not the trash of whoever runs the
  // tests.
  const trash = join(engine.folder, '.local/share/Trash');
  assert.sameMembers(readdirSync(join(trash, 'files')), ['pasta', '-a %ç', 'pasta.2']);
  // The path is written in percent codes, byte by byte in UTF-8: the space becomes %20, the
  // percent sign %25 and ç the two bytes %C3%A7. Slashes stay.
  assert.include(readFileSync(join(trash, 'info/-a %ç.trashinfo'), 'utf8'), `Path=${here()}/-a%20%25%C3%A7\n`);
  assert.deepEqual(readdirSync(here()), []);

  // A file system of its own, so the item goes to a trash at its top, named after the user's id:
  // for 1000 that is `/dev/shm/.Trash-1000`.
  const drive = '/dev/shm';
  const own = join(drive, `.Trash-${process.getuid!()}`);
  const name = `kestrun-${process.pid}`;
  writeFileSync(join(drive, name), '');
  await client.ask('files.op', { op: 'trash', target: LOCAL, paths: [join(drive, name)] });
  const note = readFileSync(join(own, 'info', `${name}.trashinfo`), 'utf8');
  // This trash lies outside the test's folders, so nothing else would remove what the test put
  // there.
  for (const file of [`files/${name}`, `info/${name}.trashinfo`]) rmSync(join(own, file));
  // Others may have items in this trash, so a folder goes only when it is empty. The empty name
  // stands for the trash itself and comes last, after the two folders inside it.
  for (const folder of ['files', 'info', ''])
    if (readdirSync(join(own, folder)).length === 0) rmdirSync(join(own, folder));
  assert.include(note, `Path=${name}\n`); // a drive may be mounted elsewhere the next time
});

test('a tree that asks again and again does not try a refused log-in again', async () => {
  // With no key authorized any more, the server refuses the next log-in.
  writeFileSync(join(server.folder, 'authorized'), '');
  const list = { target: host, paths: ['~'] };
  // Takes away what was logged while the server was set up, so that only the connections of the
  // four listings are counted.
  server.takeLog();
  for (let turn = 0; turn < 4; turn++) assert.equal((await refusal(client.ask('files.list', list))).code, 'refused');
  // Four refusals but one connection: the later three were answered without going to the server.
  assert.lengthOf(server.takeLog().match(/Connection from/g) ?? [], 1);
  writeFileSync(join(server.folder, 'authorized'), readFileSync(`${server.keyPath}.pub`));
  // Allowing the key again is not enough, as listing alone does not retry. An explicit connect
  // does, and after it the same listing works.
  await client.ask('server.connect', { id: 'A' });
  await until('the connection', () =>
    client.events.some(
      ({ name, payload }) => name === 'server.status' && (payload as { state: string }).state === 'connected',
    ),
  );
  await client.ask('files.list', list);
});
