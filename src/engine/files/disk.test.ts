// Both kinds of machine keep the same promises.
import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, linkSync, lstatSync, mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { readlinkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join, posix } from 'node:path';
import { afterEach, assert, beforeEach, describe, test } from 'vitest';
import { localDisk, MACHINES, serverDisk } from '../../../test/disks.ts';
import { sortEntries } from '../../shared/file-order.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import type { Disk, FoundEntry } from './disk.ts';
import { FieldReader, readFolders } from './host-entries.ts';
import { listScript } from './host-scripts.ts';
import { filesList } from './listings.ts';
import { checkedItem, deleteItems, makeItem, moveItem, renameItem } from './operations.ts';
import { tooMany } from './room.ts';
import { writeText } from './text-format.ts';
import { trashItems } from './trash-items.ts';
import { versionOf } from './version.ts';

/**
 * Made anew for each test, and also the home of the disks opened on it, so `~` means this folder.
 */
let folder: string;

beforeEach(() => {
  folder = mkdtempSync('/tmp/kd-');
});

afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The bytes of `caf`, then 0xe9 0x81, which begin a three-byte UTF-8 character and lack its last
 * byte. Read as plain UTF-8 the name would lose them; `fromBytes` and `onDisk` carry them through
 * a string and back.
 */
const STRAY = fromBytes(Buffer.from([0x63, 0x61, 0x66, 0xe9, 0x81]));
/**
 * Each name breaks a different careless step: one reads as an option, one as a pattern, one holds
 * quotes and a command for the shell, others have outer spaces, a backslash or a line break
 * followed by what looks like listing fields.
 */
const HOSTILE = ['-rf', '*', `a\n'"$(id)\n`, ' Água \\n! ', 'a\n81a4 1 2 .', STRAY];

const path = (...parts: string[]): string => join(folder, ...parts);
/**
 * By default a file holds its own name, so a later look at the text tells which file ended up
 * where.
 */
const put = (name: string, text = name): void => writeFileSync(onDisk(path(name)), text);
const text = (name: string): string => readFileSync(onDisk(path(name)), 'utf8');
/**
 * Turns a rejection into a value that can be examined. The failure for a fulfilled promise is
 * thrown in the first handler, which the second one beside it does not catch, so it still fails
 * the test.
 */
const refusal = (
  run: Promise<unknown>,
): Promise<{ code: string; message: string; current?: unknown; paths?: string[] }> =>
  run.then(
    () => assert.fail('not refused'),
    (error: { code: string; message: string }) => error,
  );
const byName = (one: FoundEntry, other: FoundEntry): number => (one.name < other.name ? -1 : 1);

describe.each(MACHINES)('%s', (_, open) => {
  test('lists folders as they are, whatever the names', async () => {
    for (const name of HOSTILE) put(name, 'x');
    mkdirSync(path('pasta'));
    symlinkSync('pasta', path('atalho'));
    symlinkSync('nada', path('partido'));
    const disk = open(folder);
    // One good folder and three that cannot open: a missing one, a file, and `pasta`, which exists
    // but is refused because its path is not a whole one. The errors must not cost the good folder
    // its entries.
    const { folders, errors } = await filesList(disk, { paths: ['~', path('nada'), path('-rf'), 'pasta'] });
    const entries = folders['~']!.entries;
    assert.equal(folders['~']!.resolved, folder);
    assert.sameMembers(
      entries.map(({ name }) => name),
      [...HOSTILE, 'pasta', 'atalho', 'partido'],
    );
    // A link to a folder sorts among the folders, before the files, and the paths keep the `~` of
    // the request although `resolved` is the full path.
    assert.deepEqual(
      entries.slice(0, 2).map(({ path: shown, kind }) => [shown, kind]),
      [
        ['~/atalho', 'folderLink'],
        ['~/pasta', 'folder'],
      ],
    );
    assert.equal(entries.find(({ name }) => name === 'partido')!.kind, 'link');
    assert.equal(entries.find(({ name }) => name === '-rf')!.size, 1);
    assert.deepEqual(Object.keys(errors!).toSorted(), ['pasta', path('-rf'), path('nada')].toSorted());
    assert.isNull(folders[path('nada')]);
  });

  test('reads, moves, copies and deletes items with any name', async () => {
    const disk = open(folder);
    mkdirSync(path('lá'));
    for (const name of HOSTILE) {
      put(name, 'conteúdo');
      assert.propertyVal(await disk.read(path(name)), 'text', 'conteúdo');
      await disk.write(path(name), Buffer.from('novo'), 'any');
      // Moving the file away frees its first name, so that the copy can later be placed there with
      // `replace` false.
      await disk.move(path(name), path('lá', name));
      const stage = await disk.stage(folder);
      await disk.copy(path('lá', name), join(stage, 'item'), {
        signal: new AbortController().signal,
        copied: () => {},
      });
      await disk.place(join(stage, 'item'), path(name), false);
      await disk.delete([stage, path('lá', name)]);
      assert.equal(text(name), 'novo', JSON.stringify(name));
    }
    assert.deepEqual(readdirSync(path('lá')), []);
    await deleteItems(
      disk,
      HOSTILE.map((name) => path(name)),
    );
    assert.deepEqual(readdirSync(folder), ['lá']);
  });

  test('never overwrites', async () => {
    const disk = open(folder);
    put('a');
    put('b');
    mkdirSync(path('cheia'));
    put('cheia/x');
    mkdirSync(path('vazia'));
    symlinkSync('nada', path('partido'));
    // A file, a full folder, an empty folder and a broken link. The last two are the treacherous
    // ones: a bare rename puts a folder over an empty one without complaint, and a check that
    // follows links takes a broken one for a free name.
    for (const goal of ['b', 'cheia', 'vazia', 'partido']) {
      await refusal(renameItem(disk, path('a'), goal));
      await refusal(makeItem(disk, 'touch', folder, goal));
      await refusal(makeItem(disk, 'mkdir', folder, goal));
      // `cheia` renamed to `cheia` would meet only itself, so in that round it tries for the name
      // of the file `a`.
      assert.equal((await refusal(renameItem(disk, path('cheia'), goal === 'cheia' ? 'a' : goal))).code, 'failed');
    }
    assert.equal((await refusal(disk.write(path('b'), Buffer.from('x'), 'new'))).code, 'stale');
    // The goal would be `cheia/dentro`, inside the very folder that is being moved.
    await refusal(moveItem(disk, path('cheia'), path('cheia'), 'dentro'));
    assert.deepEqual([text('a'), text('b'), text('cheia/x')], ['a', 'b', 'cheia/x']);
    assert.deepEqual(readdirSync(folder).toSorted(), ['a', 'b', 'cheia', 'partido', 'vazia']);
  });

  test('deletes a link and leaves what it leads to', async () => {
    mkdirSync(path('pasta'));
    put('pasta/x');
    symlinkSync('pasta', path('atalho'));
    const disk = open(folder);
    // With a slash at its end the path of a link means the folder behind it, so the slash must not
    // reach the deletion. The second path never existed, and counts as deleted.
    await deleteItems(disk, [`${path('atalho')}/`, path('já foi')]);
    assert.isFalse(existsSync(path('atalho')));
    assert.equal(text('pasta/x'), 'pasta/x');
    // The root, the home in two spellings and the folder above the home are all refused, by a
    // plain throw before any disk work.
    for (const top of ['/', '~', '~/..', `${folder}/`]) assert.throws(() => checkedItem(disk, top), 'nem ser apagada');
  });

  test('tells why an item stays', async () => {
    const { message } = await refusal(deleteItems(open(folder), ['/proc/version'])); // no account may delete it
    assert.equal(message, 'Sem permissão para mexer em /proc/version.');
  });

  test('a copied link leads where the first one does, also out of a folder behind a link', async () => {
    mkdirSync(path('pasta/funda'), { recursive: true });
    put('pasta/x');
    // From `pasta/funda` the text `../x` leads to `pasta/x`. Copied unchanged to the top folder it
    // would point outside it, and worked out from the written path `perto/atalho` it would give
    // `x` at the top, which is not there. Only the real folder of the link gives the right answer.
    symlinkSync('../x', path('pasta/funda/atalho'));
    symlinkSync('pasta/funda', path('perto'));
    const watch = { signal: new AbortController().signal, copied: () => {} };
    await open(folder).copy(path('perto/atalho'), path('cópia'), watch);
    assert.equal(text('cópia'), 'pasta/x');
  });

  test('saves a file only over the version that was read', async () => {
    const disk = open(folder);
    put('a', 'um\r\ndois\r\n');
    chmodSync(path('a'), 0o751);
    const read = await disk.read(path('a'));
    // The text comes with bare line feeds and `eol` remembers the CRLF, which `writeText` puts
    // back. Versions are of the bytes on disk, hence `três\r\n` below.
    assert.include(read, { kind: 'text', text: 'um\ndois\n', eol: 'crlf', encoding: 'utf8', writable: true });
    const bytes = writeText('três\n', read);
    const written = await disk.write(path('a'), bytes, read.version!);
    assert.equal(written.version, versionOf(Buffer.from('três\r\n')));
    assert.equal(lstatSync(path('a')).mode & 0o777, 0o751);
    // The first write made `read.version` out of date. The refusal carries the version that is
    // there now.
    const late = await refusal(disk.write(path('a'), Buffer.from('x'), read.version!));
    assert.equal(late.code, 'stale');
    assert.propertyVal(late.current, 'version', written.version);
    rmSync(path('a'));
    assert.deepEqual((await refusal(disk.write(path('a'), bytes, written.version))).current, { missing: true });
    // A refused write neither brings the deleted file back nor leaves a temporary one behind.
    assert.deepEqual(readdirSync(folder), []);
  });

  test('saves through links, and under every name of a file', async () => {
    const disk = open(folder);
    mkdirSync(path('lá'));
    put('lá/a');
    // Two names for one file: a write that put a new file in place of `lá/a` would leave `lá/b`
    // with the old text.
    linkSync(path('lá/a'), path('lá/b'));
    symlinkSync('lá/a', path('atalho'));
    await disk.write(path('atalho'), Buffer.from('novo'), 'any');
    assert.equal(readlinkSync(path('atalho')), 'lá/a');
    assert.deepEqual([text('lá/a'), text('lá/b')], ['novo', 'novo']);
    assert.propertyVal(await disk.read(path('atalho')), 'link', 'lá/a');
  });

  test('replaces a whole folder, and only when the copy is there', async () => {
    const disk = open(folder);
    mkdirSync(path('velha'));
    put('velha/x');
    const stage = await disk.stage(folder);
    // Nothing has been staged yet, so even with leave to replace, the old folder has to survive
    // the failure.
    await refusal(disk.place(join(stage, 'item'), path('velha'), true));
    assert.equal(text('velha/x'), 'velha/x');
    mkdirSync(join(stage, 'item'));
    writeFileSync(join(stage, 'item/y'), 'novo');
    // Moving a folder to another parent needs write permission on the folder itself, so a
    // read-only copy takes extra care, and must still be read-only once in place.
    chmodSync(join(stage, 'item'), 0o555);
    await disk.place(join(stage, 'item'), path('velha'), true);
    assert.deepEqual(readdirSync(path('velha')), ['y']);
    assert.equal(lstatSync(path('velha')).mode & 0o777, 0o555);
    // The cleanup could not empty a read-only folder.
    chmodSync(path('velha'), 0o755);
    await disk.unstage(stage);
    assert.deepEqual(readdirSync(folder), ['velha']);
  });

  test('moves items to another drive', async () => {
    // Shared memory is a file system of its own, so a bare rename between it and `/tmp` fails and
    // the items have to be copied and then deleted.
    const drive = mkdtempSync('/dev/shm/kd-');
    try {
      mkdirSync(path('pasta'));
      put('pasta/x');
      symlinkSync('x', path('pasta/atalho'));
      const disk = open(folder);
      await moveItem(disk, path('pasta'), drive, 'nova');
      await moveItem(disk, join(drive, 'nova/x'), folder, 'x');
      assert.deepEqual(
        [readdirSync(drive), readdirSync(join(drive, 'nova')), readdirSync(folder)],
        [['nova'], ['atalho'], ['x']],
      );
      assert.equal(text('x'), 'pasta/x');
    } finally {
      rmSync(drive, { recursive: true });
    }
  });

  test('tells what is no text', async () => {
    const disk = open(folder);
    // One byte more than 2 MiB.
    put('grande', 'x'.repeat(2 * 1024 * 1024 + 1));
    writeFileSync(path('zero'), Buffer.of(65, 0));
    writeFileSync(path('antigo'), Buffer.from('ação\r\n\n', 'latin1'));
    // Opening a pipe that nobody writes to waits for a writer, so its kind must be known before it
    // is opened.
    execFileSync('mkfifo', [path('cano')]);
    const kinds = ['grande', 'zero', 'cano', 'nada', '.'].map(async (name) => (await disk.read(path(name))).kind);
    assert.deepEqual(await Promise.all(kinds), ['toobig', 'binary', 'binary', 'missing', 'folder']);
    const old = await disk.read(path('antigo'));
    // Of the two line ends one is CRLF and one a bare line feed. Mixed ends count as `lf` and the
    // text keeps its `\r`, so that saving changes nothing else.
    assert.include(old, { text: 'ação\r\n\n', encoding: 'latin1', eol: 'lf' });
    // Latin-1 has no such character, and the edit is refused rather than saved with a replacement.
    assert.throws(() => writeText('日', old), 'codificação');
  });
});

test('a server whose programs are small lists the same', async () => {
  for (const name of HOSTILE) put(name, 'x');
  mkdirSync(path('pasta'));
  symlinkSync('pasta', path('atalho'));
  mkdirSync(path('bin'));
  // Fails as soon as one argument is `-printf` and passes other calls to the real `find`, so the
  // listing has to come about without that option.
  const small = '#!/bin/sh\nfor a do case $a in -printf) exit 1 ;; esac; done\nexec /usr/bin/find "$@"\n';
  writeFileSync(path('bin/find'), small, { mode: 0o755 });
  const list = async (disk: Disk): Promise<unknown> => {
    const { folders } = await disk.list({ folders: [folder, path('pasta')], git: null, open: path('*') });
    return folders.map((found) =>
      (found as FoundEntry[])
        .toSorted(byName)
        .map((entry) => ({ ...entry, modified: Math.floor(entry.modified! / 1000) })),
    );
  };
  assert.deepEqual(await list(serverDisk(folder, path('bin'))), await list(serverDisk(folder)));
});

test('a server counts the items of its folders before it tells of them', () => {
  for (const name of ['cheia/a', 'cheia/b', 'cheia/c', 'cheia/d', 'vazia/a']) {
    mkdirSync(dirname(path(name)), { recursive: true });
    put(name);
  }
  const folders = ['vazia', 'cheia'].map((name) => path(name));
  const printed = execFileSync('sh', ['-c', listScript('', 6), 'sh', '', '', ...folders]);
  const fields = new FieldReader(printed);
  // One field comes before those of the folders; `readFolders` goes on from where the reader
  // stands.
  fields.next();
  const [few, many] = readFolders(folders, fields);
  // The folder with one item is listed, and the one with four gives the message in place of its
  // entries, without spoiling its neighbour.
  assert.deepEqual([(few as FoundEntry[]).length, many], [1, tooMany(path('cheia'))]);
});

test('what can only be deleted for ever stays, and is told by the paths that were asked', async () => {
  put('a');
  // Answers that the item could not go to the trash, which must not turn into a deletion. The
  // missing item is left out of `paths`, and the other keeps its `~`.
  const full = (): Promise<boolean> => Promise.resolve(false);
  const error = await refusal(trashItems(localDisk(folder), [path('já foi'), '~/a'], full));
  assert.deepInclude(error, { code: 'notrash', paths: ['~/a'] });
  assert.equal(text('a'), 'a');
});

test('an item that may not go to the trash does not keep the others from it', async () => {
  put('a');
  put('b');
  const move = async (item: string): Promise<boolean> => {
    // Shaped like an error of Node's file functions, whose code the message is made from. `a`
    // fails first, and `b` must still be moved.
    if (item === path('a')) throw Object.assign(new Error(), { code: 'EACCES', syscall: 'rename' });
    rmSync(item);
    return true;
  };
  const { message } = await refusal(trashItems(localDisk(folder), [path('a'), path('b')], move));
  assert.equal(message, `Sem permissão para mexer em ${path('a')}.`);
  assert.deepEqual(readdirSync(folder), ['a']);
});

test('a long folder is in order too', async () => {
  // 7 and 1300 share no factor, so each number from 0 to 1299 comes once and out of order: 7
  // follows 0, and place 186 gives 2. Accents and capitals alternate to test the comparison as
  // well.
  const names = Array.from({ length: 1300 }, (_, at) => `${at % 2 ? 'Ação' : 'acao'} ${(at * 7) % 1300}`);
  const found = names.map((name, at): FoundEntry => ({ name, kind: at % 5 ? 'file' : 'folder', size: 0, modified: 0 }));
  const list = () => Promise.resolve({ folders: [found], git: null, open: null });
  const { folders } = await filesList({ home: folder, paths: posix, list } as unknown as Disk, { paths: ['/p'] });
  const inOrder = sortEntries(found).map(({ name }) => name);
  assert.deepEqual(
    folders['/p']!.entries.map(({ name }) => name),
    inOrder,
  );
});

test('versions are those of cksum', () => {
  // `cksum` prints the sum before the size, and a version has them the other way round: empty
  // content gives `0:4294967295`. The sum also takes in the length, which needs no byte for 0, one
  // for 3 and three for 70,000.
  for (const content of ['', 'abc', 'x'.repeat(70_000)]) {
    put('a', content);
    const [sum, size] = execFileSync('cksum', [path('a')], { encoding: 'utf8' }).split(' ');
    assert.equal(versionOf(Buffer.from(content)), `${size}:${sum}`);
  }
});
