// Repositories that come with commands of their own. Whoever only looks at one runs none of them.
import { execFileSync, spawnSync } from 'node:child_process';
import { appendFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, assert, beforeEach, describe, test } from 'vitest';
import { MACHINES } from '../../../test/disks.ts';
import { filesList } from '../files/listings.ts';
import { fileDiff } from './diff.ts';
import { Git } from './git.ts';
import { branches, commitRows, stashes } from './lists.ts';

let home: string;
let top: string;
let mark: string;

const env = () => ({ PATH: process.env.PATH!, HOME: home, LC_ALL: 'C.UTF-8' });
const git = (folder: string, ...args: string[]): string =>
  execFileSync('git', ['-C', folder, ...args], { env: env(), encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] });

function put(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text, { mode: 0o755 });
}

function repository(folder: string): string {
  mkdirSync(folder, { recursive: true });
  git(folder, 'init', '--quiet');
  put(join(folder, 'a'), 'um\n');
  git(folder, 'add', '.');
  git(folder, 'commit', '--quiet', '--message', 'um');
  return folder;
}

const command = (): string => `sh -c 'touch ${mark}; cat'`;

/** git compares the texts of a file that has another time, but the same size. */
function filter(folder: string, name: string, ...settings: [key: string, value: string][]): void {
  put(join(folder, '.gitattributes'), `a filter=${name}\n`);
  for (const [key, value] of settings) git(folder, 'config', `filter.${name}.${key}`, value);
  utimesSync(join(folder, 'a'), 1, 1);
}

/** Its command runs for a plain git, told what the tree asks: otherwise the case would prove nothing. */
const cases: [what: string, prepare: () => void, plain: string[]][] = [
  ['a watcher of files', () => git(top, 'config', 'core.fsmonitor', `touch ${mark}; false`), ['status']],
  ['a filter', () => filter(top, 'x', ['clean', command()], ['required', 'true']), ['status']],
  ['a filter that stays', () => filter(top, 'x', ['process', command()]), ['status']],
  ['a filter whose name no option can hold', () => filter(top, 'x=y', ['clean', command()]), ['status']],
  [
    'a filter in an included file',
    () => {
      filter(top, 'x');
      put(join(top, 'more'), `[FILTER "x"]\n\tclean = "${command()}"\n`);
      git(top, 'config', 'include.path', '../more');
    },
    ['status'],
  ],
  [
    'settings of one working folder',
    () => {
      git(top, 'config', 'extensions.worktreeConfig', 'true');
      filter(top, 'x');
      git(top, 'config', '--worktree', 'filter.x.clean', command());
    },
    ['status'],
  ],
  [
    'a bare repository among the files',
    () => {
      rmSync(join(top, '.git'), { recursive: true });
      git(top, 'init', '--quiet', '--bare', '.');
      appendFileSync(join(top, 'config'), `[core]\nbare = false\nworktree = .\nfsmonitor = "touch ${mark}; false"\n`);
    },
    ['status'],
  ],
  [
    'hooks',
    () => {
      put(join(top, '.git/hooks/post-index-change'), `#!/bin/sh\ntouch ${mark}\n`);
      put(join(top, 'novo'), 'novo\n');
    },
    ['add', '--intent-to-add', 'novo'],
  ],
  [
    'a submodule',
    () => {
      git(top, '-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', repository(join(home, 's')), 'sub');
      git(top, 'commit', '--quiet', '--message', 'sub');
      filter(join(top, 'sub'), 'x', ['clean', command()]);
    },
    ['status'],
  ],
  ['a program that compares', () => git(top, 'config', 'diff.external', command()), ['diff', 'HEAD']],
  [
    'a program that reads texts',
    () => {
      put(join(top, '.gitattributes'), 'a diff=x\n');
      git(top, 'config', 'diff.x.textconv', command());
    },
    ['diff', 'HEAD'],
  ],
  [
    'a missing object and a way to fetch it',
    () => {
      const object = git(top, 'rev-parse', 'HEAD:a').trim();
      const settings = { 'core.repositoryFormatVersion': '1', 'extensions.partialClone': 'origin' };
      const remote = {
        'remote.origin.promisor': 'true',
        'remote.origin.url': top,
        'remote.origin.uploadpack': `touch ${mark}; false`,
      };
      for (const [name, value] of Object.entries({ ...settings, ...remote })) git(top, 'config', name, value);
      rmSync(join(top, '.git/objects', object.slice(0, 2), object.slice(2)));
    },
    ['diff', 'HEAD'],
  ],
];

beforeEach(() => {
  home = mkdtempSync('/tmp/kh-');
  mark = join(home, 'mark');
  put(join(home, '.gitconfig'), '[user]\nname = Ana\nemail = ana@example.org\n[init]\ndefaultBranch = main\n');
  top = repository(join(home, 'r'));
  put(join(top, 'a'), 'eu\n');
});

afterEach(() => rmSync(home, { recursive: true, force: true }));

describe.each(MACHINES)('%s', (_, open) => {
  test.each(cases)('looks at a repository with %s', async (_what, prepare, plain) => {
    prepare();
    const disk = open(home);
    const { folders } = await filesList(disk, { paths: [top], git: top });
    assert.isNotNull(folders[top]);
    const looking = new Git(disk.programs, top);
    const looks = [
      () => fileDiff(looking, { path: 'a', hasCommits: true }),
      () => commitRows(looking, disk, ['a', 'novo']),
      () => branches(looking),
      () => stashes(looking),
    ];
    for (const look of looks) await look().catch(() => {}); // a refusal runs nothing either
    assert.isFalse(existsSync(mark));
    spawnSync('git', ['-C', top, ...plain], { env: env(), timeout: 10_000 });
    assert.isTrue(existsSync(mark), 'a plain git runs it');
  });

  test("keeps the person's own filters", async () => {
    git(home, 'config', '--global', 'filter.x.clean', 'tr a-z A-Z');
    put(join(top, 'a'), 'UM\n');
    put(join(top, '.gitattributes'), 'a filter=x\n');
    git(top, 'add', '.');
    git(top, 'commit', '--quiet', '--message', 'x');
    git(top, 'config', 'filter.x.clean', command());
    put(join(top, 'a'), 'um\n');
    const { git: report } = await filesList(open(home), { paths: [top], git: top });
    assert.deepEqual({ ...report?.status.changes }, {});
    assert.isFalse(existsSync(mark));
  });
});
