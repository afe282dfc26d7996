// git itself, on repositories of its own.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, assert, beforeEach, describe, test } from 'vitest';
import { localDisk, MACHINES } from '../../../test/disks.ts';
import { parseGitAction } from '../../shared/git-actions.ts';
import { parseGitReport, type GitReport, type GitRun } from '../../shared/git.ts';
import { say } from '../../shared/said.ts';
import { TasksAgent } from '../agents/tasks-agent.ts';
import type { Disk } from '../files/disk.ts';
import { filesList } from '../files/listings.ts';
import { fromBytes, onDisk } from '../path-bytes.ts';
import { GitActions, type SeenStashes } from './actions.ts';
import { fileDiff } from './diff.ts';
import { Git } from './git.ts';
import { branches, commitRows, mergeCount, stashes } from './lists.ts';
import { suggestion } from './suggestions.ts';

/**
 * Made anew before each test and deleted after it, so helpers must read these when called and not
 * keep a copy.
 */
let home: string;
let top: string;

/**
 * Their contents begin with a zero byte, which makes git treat them as binary: a conflict in them
 * leaves no markers in the file.
 */
const PICTURES = ['foto', 'logo'];
/**
 * The last byte opens a UTF-8 sequence that does not go on, so this name is not valid UTF-8 and
 * has to travel through the special path strings of path-bytes.
 */
const STRAY = fromBytes(Buffer.from([0x63, 0xe9]));

/**
 * Sets up and inspects repositories without the code under test. The environment holds three
 * variables, so HOME leads to the test's own .gitconfig and no GIT_ variables leak in. A nonzero
 * exit throws, and stderr is dropped.
 */
function git(...args: string[]): string {
  const env = { PATH: process.env.PATH!, HOME: home, LC_ALL: 'C.UTF-8' };
  return execFileSync('git', ['-C', top, ...args], { env, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });
}

/**
 * The text defaults to the name, which gives each file contents of its own. onDisk is needed for
 * STRAY, here and in the two readers below.
 */
const put = (name: string, text = name): void => writeFileSync(onDisk(join(top, name)), text);
const text = (name: string): string => readFileSync(onDisk(join(top, name)), 'utf8');
const isThere = (name: string): boolean => existsSync(onDisk(join(top, name)));
/**
 * With -z, status and path are separate items: a deleted a and a new a/x give D, a, A, a/x. A
 * rename takes three items, as it has two paths.
 */
const committed = (): string[] => git('show', '--name-status', '--format=', '-z', 'HEAD').split('\0').filter(Boolean);

// The start of each test: one commit on main with three files of three lines, and rules that
// ignore build folders and logs.
beforeEach(() => {
  home = mkdtempSync('/tmp/kg-');
  top = join(home, 'r');
  mkdirSync(top);
  writeFileSync(
    join(home, '.gitconfig'),
    '[user]\nname = Ana\nemail = ana@example.org\n[init]\ndefaultBranch = main\n[commit]\ngpgSign = false\n',
  );
  git('init', '--quiet');
  for (const name of ['a', 'b', 'c']) put(name, 'um\ndois\ntrês\n');
  put('.gitignore', 'build/\n*.log\n');
  git('add', '.');
  git('commit', '--quiet', '--message', 'início');
});

afterEach(() => rmSync(home, { recursive: true, force: true }));

/** What only git itself does differs in nothing between machines, and is tried on one. */
describe.each(MACHINES)('%s', (machine, open) => {
  const isHere = machine === 'this computer';
  let disk: Disk;

  // Has to follow the outer beforeEach, which makes the home that the disk is opened on.
  beforeEach(() => {
    disk = open(home);
  });

  // Sends the action through the same parser as the git.run method does. Without seen, a stash ref
  // is taken as it stands.
  const run = (action: Record<string, unknown>, seen?: SeenStashes): Promise<GitRun> => {
    const parsed = parseGitAction(action);
    return new GitActions(disk, top, parsed, seen).run(parsed);
  };
  // Turns the report into JSON and back before parsing, so the tests see what would be left of it
  // after such a trip. Null means that no repository was found at root.
  const report = async (root = '~/r'): Promise<GitReport | null> => {
    const { git: found } = await filesList(disk, { paths: [root], git: root });
    return found ? parseGitReport(JSON.parse(JSON.stringify(found))) : null;
  };
  // For steps that must succeed: git's output becomes the failure message.
  const done = async (action: Record<string, unknown>): Promise<string> => {
    const { ok, output } = await run(action);
    assert.isTrue(ok, output);
    return output;
  };

  test('reports every change, with whatever names', async () => {
    mkdirSync(join(top, 'sub/build'), { recursive: true });
    mkdirSync(join(top, 'sub/.kestrun-copia-1'));
    put('sub/.kestrun-copia-1/item'); // a copy under way
    git('mv', 'b', 'sub/novo nome');
    rmSync(join(top, 'c'));
    put('a', 'outro');
    // The last two are ignored, one by its folder and one by its ending, and must not appear among
    // the changes. The name constructor is also a property that ordinary objects inherit, so a
    // careless lookup by path would find something there.
    for (const name of ['*', 'x\ny', STRAY, 'sub/constructor', 'sub/build/x', 'k.log']) put(name);
    const { status, ...rest } = (await report('~/r/sub'))!;
    assert.deepEqual(rest, { top, prefix: 'sub/', merging: null, marked: [], stashes: 0, hasRemote: false });
    const untracked = Object.fromEntries(['*', 'x\ny', STRAY, 'sub/constructor'].map((name) => [name, 'untracked']));
    assert.deepEqual({ ...status.changes }, { a: 'modified', c: 'deleted', 'sub/novo nome': 'renamed', ...untracked });
    assert.deepEqual({ ...status.renamedFrom }, { 'sub/novo nome': 'b' });
    assert.deepEqual([status.branch, status.ignoredFiles, status.ignoredFolders], ['main', ['k.log'], ['sub/build']]);
    // The folder above the repository belongs to none.
    assert.isNull(await report('~'));
    // Through a link the report still gives the real top, and the prefix of the folder that the
    // link leads to.
    symlinkSync(join(top, 'sub'), join(home, 'atalho'));
    assert.include(await report('~/atalho'), { top, prefix: 'sub/' });
  });

  test('shows a submodule that holds uncommitted files, which are nothing to commit here', async () => {
    // git refuses to clone submodules from local paths by default, so this one command allows it.
    // The repository serves as its own submodule.
    git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', top, 'libs/minha loja');
    git('commit', '--quiet', '--message', 'sub');
    assert.deepEqual({ ...(await report())!.status.folders }, {});
    // Changes a file inside without moving the submodule's commit. The outer repository has
    // nothing to record, yet the submodule and the folder above it are marked.
    put('libs/minha loja/a', 'outro');
    const { status } = (await report('~/r/libs'))!;
    assert.deepEqual({ ...status.changes }, {});
    assert.deepEqual({ ...status.folders }, { 'libs/minha loja': 'modified', libs: 'modified' });
  });

  test('commits the chosen paths and leaves the rest of the index alone', async () => {
    put('a', 'outro');
    put('b', 'outro');
    // Staged but not chosen: it must stay out of the commit and still be staged afterwards.
    git('add', 'b');
    rmSync(join(top, 'c'));
    git('mv', '.gitignore', 'movido');
    // As a pattern the star would match every file, and -x would read as an option. Both must be
    // taken as plain names.
    for (const name of ['*', '-x', STRAY, 'depois']) put(name);
    await done({
      kind: 'commit',
      paths: ['a', 'c', '*', '-x', STRAY, 'movido', '.gitignore'],
      message: '-m # um\n\n"dois"',
      all: false,
    });
    assert.equal(git('log', '-1', '--format=%B').trim(), '-m # um\n\n"dois"');
    // Five paths with a status each make ten items, and the rename of .gitignore adds three: its
    // status, the old path and the new one.
    assert.lengthOf(committed(), 2 * 5 + 3);
    const { status } = (await report())!;
    assert.deepEqual({ ...status.changes }, { b: 'modified', depois: 'untracked' });
    assert.deepEqual(status.staged, ['b']);
    // The file was committed a moment ago, so choosing it again leaves nothing to commit.
    assert.include((await run({ kind: 'commit', paths: ['a'], message: 'x', all: false })).output, 'no changes added');
    // Two climb out of the repository, one of them only after a harmless start, one is absolute,
    // and one lies in git's own folder.
    for (const outside of ['../x', '/etc/passwd', '.git/config', 'a/../../x']) {
      assert.isFalse((await run({ kind: 'commit', paths: [outside], message: 'x', all: false })).ok);
    }
  });

  test('discards only what was named', async () => {
    mkdirSync(join(top, 'outro'));
    // A repository inside the repository. git lists it as one untracked entry with a slash at its
    // end, and by that slash discard recognizes it.
    execFileSync('git', ['init', '--quiet', join(top, 'outro')]);
    for (const name of ['*', 'x\ny', STRAY, 'fica', 'outro/z']) put(name);
    put('a', 'mudou');
    put('b', 'mudou');
    git('mv', 'c', 'd');
    const removed = ['*', 'x\ny', STRAY, 'd'];
    // Taking back the rename of c to d needs both halves: d goes as a new file, and c comes back
    // from the last commit. b is left out on purpose and has to keep its change.
    const { said } = await run({ kind: 'discard', tracked: ['a', 'c'], new: [...removed, 'outro/'] });
    assert.deepEqual(said, [say('%@ ficou: é outro repositório.', 'outro/')]);
    // fica is still there, which shows that the star was not taken as a pattern.
    assert.deepEqual([...removed, 'fica', 'outro/z', 'c'].map(isThere), [false, false, false, false, true, true, true]);
    assert.deepEqual([text('a'), text('b')], ['um\ndois\ntrês\n', 'mudou']);
    assert.deepEqual(
      { ...(await report())!.status.changes },
      { b: 'modified', fica: 'untracked', 'outro/': 'untracked' },
    );
  });

  test('a file that has become a folder is committed so, and never comes back over what is new there', async () => {
    for (const name of ['a', 'b']) {
      rmSync(join(top, name));
      mkdirSync(join(top, name));
      put(`${name}/x`);
    }
    // Ignored by its ending, so it is not among the changes. git would delete it without a word to
    // put the file b back.
    put('b/erros.log');
    git('mv', 'c', 'a/c');
    // The staged rename to a/c lies in the same folder but was not chosen, so it must still be
    // pending afterwards.
    await done({ kind: 'commit', paths: ['a', 'a/x'], message: 'pasta', all: false });
    assert.deepEqual(committed(), ['D', 'a', 'A', 'a/x']);
    assert.deepEqual((await report())!.status.renamedFrom, { 'a/c': 'c' });
    const { said } = await run({ kind: 'discard', tracked: ['b'], new: ['b/x'] });
    // New files go first, so b/x is gone by the time b is looked at. The log remains: its path
    // yields the folder b, which matches the wanted file, and b stays as it was.
    assert.deepEqual(said, [say('%@ ficou: %@ está no lugar.', 'b', 'b/erros.log')]);
    assert.deepEqual(['b/x', 'b/erros.log'].map(isThere), [false, true]);
  });

  test('a submodule in conflict waits for a side, and goes to the commit of that one', async () => {
    git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', top, 'libs/loja');
    git('commit', '--quiet', '--message', 'sub');
    // The second -C is relative to the first, so this runs in the submodule below top.
    const inside = (...args: string[]): string => git('-C', 'libs/loja', ...args).trim();
    // Commits a change inside the submodule, then records that commit on the given branch, and
    // answers its hash.
    const change = (branch: string): string => {
      git('checkout', '--quiet', '-B', branch, 'main');
      // Puts the submodule back to what the branch records. Otherwise the second side's commit
      // would build on the first side's, and the two would not diverge.
      git('submodule', '--quiet', 'update');
      put('libs/loja/a', branch);
      inside('commit', '--quiet', '--all', '--message', branch);
      git('commit', '--quiet', '--all', '--message', branch);
      return inside('rev-parse', 'HEAD');
    };
    // The order matters: dev has to branch off before main moves on. The other way round dev would
    // start from the new main, and there would be no conflict.
    const sides = { theirs: change('dev'), ours: change('main') };
    for (const side of ['theirs', 'ours'] as const) {
      await run({ kind: 'merge', branch: 'dev', noFastForward: true, message: 'junta' });
      assert.deepEqual((await report())!.marked, ['libs/loja']);
      put('libs/loja/a', 'meu');
      // Going to their commit would put the uncommitted file at risk, so this is refused and the
      // mark stays until the file is restored.
      if (side === 'theirs') assert.isFalse((await run({ kind: 'keep', side, path: 'libs/loja' })).ok);
      assert.deepEqual((await report())!.marked, ['libs/loja']);
      inside('checkout', '--quiet', '--', 'a');
      await done({ kind: 'keep', side, path: 'libs/loja' });
      assert.deepEqual((await report())!.marked, []);
      await done({ kind: 'commit', paths: ['libs/loja'], message: 'junta', all: true });
      assert.deepEqual(
        [git('rev-parse', 'HEAD:libs/loja').trim(), inside('rev-parse', 'HEAD')],
        [sides[side], sides[side]],
      );
      // Back to main as it was before the merge, so that the second round meets the same conflict.
      // The submodule's commits exist only in its own clone, hence no fetch.
      git('reset', '--quiet', '--hard', 'HEAD^1');
      git('submodule', '--quiet', 'update', '--no-fetch');
    }
  });

  test('a submodule that the other side has deleted goes only once nothing in it can be lost', async () => {
    git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', top, 'loja');
    git('commit', '--quiet', '--message', 'sub');
    git('checkout', '--quiet', '-b', 'dev');
    git('rm', '--quiet', 'loja');
    git('commit', '--quiet', '--message', 'sem');
    git('checkout', '--quiet', 'main');
    git('submodule', '--quiet', 'update', '--no-fetch');
    // Moves the submodule on in main, while dev has deleted it: both sides have changed it, so the
    // merge cannot decide.
    git('-C', 'loja', 'commit', '--quiet', '--allow-empty', '--message', 'nova');
    git('commit', '--quiet', '--all', '--message', 'nova');
    await run({ kind: 'merge', branch: 'dev', noFastForward: true, message: 'junta' });
    // A file that no commit holds, which deleting the submodule would lose.
    put('loja/novo');
    const keep = { kind: 'keep', side: 'theirs', path: 'loja' };
    const said = [say('%@ tem mudanças sem commit: faça o commit delas ou descarte-as antes.', 'loja')];
    assert.deepEqual(await run(keep), { ok: false, output: '', conflicts: false, said });
    // The refusal has changed nothing: the conflict is still open and the file is still there.
    assert.deepEqual([(await report())!.marked, text('loja/novo')], [['loja'], 'loja/novo']);
    rmSync(join(top, 'loja/novo'));
    // The submodule now stands one commit behind the recorded one but holds no uncommitted files,
    // which is no reason to refuse.
    git('-C', 'loja', 'checkout', '--quiet', 'HEAD^'); // as after a pull
    await done(keep);
    assert.deepEqual([(await report())!.marked, isThere('loja')], [[], false]);
  });

  test('a merge stops at conflicts, and is taken back or concluded', async () => {
    git('checkout', '--quiet', '-b', 'dev');
    for (const name of ['a', 'b']) put(name, 'deles\n');
    for (const name of PICTURES) put(name, '\0delas');
    git('rm', '--quiet', 'c');
    git('add', '.');
    git('commit', '--quiet', '--message', 'dev');
    git('checkout', '--quiet', 'main');
    // Both sides now differ in a, b and the pictures, while c was deleted there and changed here.
    for (const name of ['a', 'b', 'c']) put(name, 'meu\n');
    for (const name of PICTURES) put(name, '\0minha');
    git('add', '.');
    git('commit', '--quiet', '--message', 'main');
    // Counts the commits of dev that HEAD lacks, which is the single one made above.
    assert.equal(await mergeCount(new Git(disk.programs, top), 'dev', 'HEAD'), 1);

    const merge = { kind: 'merge', branch: 'dev', noFastForward: true, message: 'junta' };
    assert.deepInclude(await run(merge), { ok: false, conflicts: true });
    // c is in conflict too, but it is not listed in marked.
    assert.deepInclude(await report(), { merging: 'dev', marked: ['a', 'b', ...PICTURES] });
    await done({ kind: 'abortMerge' });
    assert.equal(text('a'), 'meu\n');

    await run(merge);
    await done({ kind: 'keep', side: 'theirs', path: 'a' });
    // Their side has no such file, so keeping it deletes c.
    await done({ kind: 'keep', side: 'theirs', path: 'c' });
    // Text without markers is enough to settle b; no action has to be run for it.
    put('b', 'os dois\n');
    assert.deepEqual((await report())!.marked, PICTURES); // git has left them as they were here
    await done({ kind: 'keep', side: 'theirs', path: 'foto' });
    // There are no markers to remove from a picture. Contents other than what the merge left there
    // settle it.
    put('logo', '\0nova');
    assert.deepEqual((await report())!.marked, []);
    // Appears during the merge and belongs to neither side, so it must not slip into the commit.
    put('solta');
    // Two ways to the same end: concludeMerge is told only of the files settled by hand, while the
    // commit names every path of the merge.
    if (machine === 'this computer') await done({ kind: 'concludeMerge', resolved: ['b', 'logo'] });
    else await done({ kind: 'commit', paths: ['a', 'b', 'c', 'foto', 'logo'], message: 'junta', all: true });
    assert.equal((await report())!.status.changes.solta, 'untracked');
    assert.deepEqual([text('a'), isThere('c'), text('b')], ['deles\n', false, 'os dois\n']);
    assert.deepEqual([git('show', 'HEAD:foto'), git('show', 'HEAD:logo')], ['\0delas', '\0nova']);
    assert.isNull((await report())!.merging);
    // concludeMerge was given no message, so there it has to come from the merge as it was begun.
    assert.equal(git('log', '-1', '--format=%B').trim(), 'junta');
  });

  test('keeping a side settles the open conflicts, and nothing else of the file', async () => {
    // Writes twenty lines that end in CRLF, with some of them replaced by number. The line endings
    // have to survive the merge and the keeping of a side.
    const change = (at: Record<number, string>) =>
      put('a', Array.from({ length: 20 }, (_, line) => `${at[line] ?? `linha ${line}`}\r\n`).join(''));
    change({});
    git('commit', '--quiet', '--all', '--message', 'longo');
    git('checkout', '--quiet', '-b', 'dev');
    change({ 0: 'um deles', 8: 'dois deles', 16: 'três deles' });
    symlinkSync('b', join(top, 'atalho'));
    git('add', '.');
    git('commit', '--quiet', '--message', 'dev');
    git('checkout', '--quiet', 'main');
    change({ 8: 'dois meu', 16: 'três meu' });
    // The link leads to b on dev and to a on main: a conflict in a link, where no markers can be
    // written.
    symlinkSync('a', join(top, 'atalho'));
    git('add', '.');
    git('commit', '--quiet', '--message', 'main');
    await run({ kind: 'merge', branch: 'dev', noFastForward: false, message: '' });
    const byHand = text('a').replace(/<<<<<<<[^]*?>>>>>>> dev/, 'dois à mão'); // the first of both
    const large = `${byHand}${'x'.repeat(3_000_000)}`;
    // In the first the opening marker no longer begins its line, and the second has grown by three
    // million characters. Both must be refused with the hand-made part still in place.
    for (const unclear of [byHand.replace('<<<<<<<', 'x<<<<<<<'), large]) {
      put('a', unclear);
      assert.isFalse((await run({ kind: 'keep', side: 'ours', path: 'a' })).ok);
      assert.include(text('a'), 'dois à mão');
    }
    put('a', byHand);
    await done({ kind: 'keep', side: 'theirs', path: 'atalho' });
    // Reading goes through the link, which now leads to b. The other conflicted file has not been
    // touched.
    assert.deepEqual([text('atalho'), text('a')], [text('b'), byHand]);
    await done({ kind: 'keep', side: 'ours', path: 'a' });
    change({ 0: 'um deles', 8: 'dois à mão', 16: 'três meu' });
    assert.equal(git('diff', '--name-only'), '');
    assert.deepEqual((await report())!.status.changes, { a: 'modified', atalho: 'modified' });
  });

  test('a repository begins with the files that were chosen', async () => {
    // Starts over without any commit, so there is no HEAD to compare with or to restore from.
    rmSync(join(top, '.git'), { recursive: true });
    git('init', '--quiet');
    git('add', 'b');
    const repository = new Git(disk.programs, top);
    assert.deepInclude((await report())!.status, { branch: 'main', oid: null });
    assert.deepEqual((await commitRows(repository, disk, ['a', 'b'])).counts, { a: [3, 0], b: [3, 0] });
    // Without commits the diff is made against the empty tree, so all three lines count as added.
    assert.equal((await fileDiff(repository, { path: 'b', hasCommits: false })).added, 3);
    await done({ kind: 'discard', tracked: [], new: ['b'] });
    await done({ kind: 'commit', paths: ['a'], message: 'primeiro', all: false });
    assert.deepEqual([committed(), isThere('b')], [['A', 'a'], false]);
  });

  test.runIf(isHere)('a merge that git refuses leaves the person on their branch', async () => {
    git('branch', 'outra');
    // The merge has to switch to outra before git can refuse the unknown name, so a way back to
    // main is needed.
    const merge = { kind: 'merge', branch: 'não existe', noFastForward: false, message: '', into: { name: 'outra' } };
    const { ok, conflicts, output } = await run(merge);
    assert.deepEqual([ok, conflicts], [false, false]);
    assert.include(output, 'not something we can merge');
    assert.equal((await report())!.status.branch, 'main');
    // With a detached HEAD there is no branch name to return to, and the report must show none
    // afterwards either.
    git('checkout', '--quiet', '--detach');
    await run(merge);
    assert.isNull((await report())!.status.branch);
  });

  test.runIf(isHere)('a branch is merged though a tag has its name', async () => {
    // The tag stays on the old commit while the branch moves one ahead. git prefers a tag when
    // given the bare name, and would then find nothing to merge.
    git('tag', 'v2');
    git('checkout', '--quiet', '-b', 'v2');
    git('commit', '--quiet', '--allow-empty', '--message', 'novo');
    git('checkout', '--quiet', 'main');
    assert.equal(await mergeCount(new Git(disk.programs, top), 'v2', 'HEAD'), 1);
    await done({ kind: 'merge', branch: 'v2', noFastForward: false, message: '' });
    assert.equal(git('log', '-1', '--format=%s').trim(), 'novo');
    git('checkout', '--quiet', 'v2');
    await run({ kind: 'merge', branch: 'não existe', noFastForward: false, message: '', into: { name: 'main' } });
    // The way back must lead to the branch, and not to a detached HEAD at the tag of the same
    // name.
    assert.equal((await report())!.status.branch, 'v2');
  });

  test.runIf(isHere)('stashes are the ones that the person saw', async () => {
    put('a', 'primeira');
    put('nova');
    await done({ kind: 'stashSave', message: 'uma: ideia' });
    // Untracked files are stashed as well. With nothing left to stash, the next attempt fails.
    assert.isFalse(isThere('nova'));
    assert.isFalse((await run({ kind: 'stashSave', message: '' })).ok);
    const found = await stashes(new Git(disk.programs, top));
    assert.deepEqual(
      found.map(({ ref, message }) => [ref, message]),
      [['stash@{0}', 'uma: ideia']],
    );
    put('b', 'segunda');
    git('stash');
    assert.equal((await report())!.stashes, 2);
    // Listed before the second stash was made, so it ties stash@{0} to the first one's commit.
    // That ref now means the second, and the drop is refused. Without seen the same drop goes
    // through, and the first moves back to stash@{0} for the pop.
    const seen = new Map(found.map(({ ref, commit }) => [ref, commit]));
    assert.isFalse((await run({ kind: 'stashDrop', ref: 'stash@{0}' }, seen)).ok);
    await done({ kind: 'stashDrop', ref: 'stash@{0}' });
    await done({ kind: 'stashPop', ref: 'stash@{0}' });
    assert.deepEqual([text('a'), text('nova')], ['primeira', 'nova']);
  });

  test.runIf(isHere)('branches and commits travel to a remote and back', async () => {
    const remote = join(home, 'remoto');
    git('init', '--quiet', '--bare', remote);
    git('remote', 'add', 'origin', remote);
    await done({ kind: 'push' });
    await done({ kind: 'newBranch', name: 'ideia', switchTo: true, publish: true });
    assert.deepInclude((await report())!.status, { branch: 'ideia', upstream: 'origin/ideia', ahead: 0 });
    await done({ kind: 'checkout', branch: { name: 'main' } });
    // Leaves the branch on the remote alone, so checking it out has to make a local one that
    // follows it.
    git('branch', '--delete', '--force', 'ideia');
    await done({ kind: 'checkout', branch: { name: 'origin/ideia', isRemote: true } });
    assert.equal((await report())!.status.upstream, 'origin/ideia');
    assert.include(await done({ kind: 'pull' }), 'Already up to date');
    const found = await branches(new Git(disk.programs, top));
    assert.sameMembers(
      found.map(({ name }) => name),
      ['ideia', 'main', 'origin/ideia', 'origin/main'],
    );
    // Would be an option if it reached git as it stands.
    assert.isFalse((await run({ kind: 'newBranch', name: '--force', switchTo: false, publish: false })).ok);
    assert.include(
      (await run({ kind: 'newBranch', name: 'main', switchTo: false, publish: false })).output,
      'already exists',
    );
  });

  test('tells the lines of each change', async () => {
    const repository = new Git(disk.programs, top);
    git('mv', 'b', 'novo');
    put('novo', 'um\n2\ntrês\n');
    put('*', 'x\ny\n');
    writeFileSync(join(top, 'figura'), Buffer.of(0, 1, 2));
    put('a', 'um\n');
    // Names a program that always fails as git's diff tool. The diffs below work only because they
    // tell git not to use it.
    git('config', 'diff.external', 'false');
    // Given the old name, the diff compares the committed b with novo, so one line changes instead
    // of three being added.
    const diff = await fileDiff(repository, { path: 'novo', renamedFrom: 'b', hasCommits: true });
    assert.deepEqual(diff, {
      hunks: [
        {
          header: '@@ -1,3 +1,3 @@',
          lines: [
            { k: 'c', t: 'um', o: 1, n: 1 },
            { k: 'r', t: 'dois', o: 2 },
            { k: 'a', t: '2', n: 2 },
            { k: 'c', t: 'três', o: 3, n: 3 },
          ],
        },
      ],
      ...{ binary: false, added: 1, removed: 1 },
    });
    const before = git('status', '--porcelain');
    const { counts, remote, sizes } = await commitRows(repository, disk, ['a', '*', 'novo', 'figura']);
    // A rename is not followed here, so all three lines of novo count as added. figura is binary
    // and has no line counts, only a size.
    assert.deepEqual(counts, { a: [0, 2], '*': [2, 0], novo: [3, 0] });
    // Sizes are in bytes: novo has 3, 2 and 6, as the ê takes two.
    assert.deepEqual(sizes, { a: 3, '*': 4, novo: 11, figura: 3 });
    assert.equal(remote, false);
    // Counting the lines of untracked files must leave nothing behind in the index.
    assert.equal(git('status', '--porcelain'), before);
  });
});

test('an agent writes the message from the chosen changes alone', async () => {
  const bin = join(home, 'bin');
  mkdirSync(bin);
  // Stands in for the agent: it saves the question from its standard input and answers between
  // tags, which must not show up in the message.
  const agent = `#!/bin/sh\ncat >${home}/pergunta\necho '<resposta>\nMuda a\n\nPorque sim.\n</resposta>'\n`;
  writeFileSync(join(bin, 'claude'), agent, { mode: 0o755 });
  // The folder of the program is added to PATH only here, so it is found only if the login shell
  // is asked. The greeting it prints must not be mistaken for part of the answer.
  writeFileSync(join(home, '.bash_profile'), `PATH=${bin}:$PATH\necho Bem-vindo\n`);
  put('a', 'mudou a\n');
  put('b', 'mudou b\n');
  put('nova', 'conteúdo novo');
  const env = { SHELL: '/bin/bash', PATH: process.env.PATH!, HOME: home };
  const tasks = new TasksAgent(env, join(home, 'dados'));
  const wanted = { kind: 'commit', branch: 'main', paths: ['a', 'nova'], new: ['nova'] } as const;
  const { answer, agent: writer } = await suggestion(localDisk(home), top, wanted, tasks);
  assert.deepEqual([answer, writer], ['Muda a\n\nPorque sim.', 'claude']);
  const question = readFileSync(join(home, 'pergunta'), 'utf8');
  // The question carries the earlier commit message, the diff of a, and the contents of the new
  // file, which has no diff against the last commit.
  for (const part of ['início', '+mudou a', 'conteúdo novo']) assert.include(question, part);
  assert.notInclude(question, 'mudou b');
  assert.include(
    (await tasks.writers()).map(({ name }) => name),
    'Haiku',
  );
});
