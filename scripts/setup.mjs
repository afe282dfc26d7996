// Installs what a fresh clone is missing. It runs before anything is installed, so it uses Node alone.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { browserPath, findOnPath } from './browser.mjs';

export const root = resolve(import.meta.dirname, '..');

const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';

function fail(message) {
  console.error(message);
  process.exit(1);
}

function run(command, args, options = {}) {
  return spawnSync(command, args, { stdio: 'inherit', cwd: root, ...options }).status === 0;
}

/** npm writes its own copy of the lock file when an installation is complete; an older copy means that it is not. */
function packagesMissing() {
  const installed = join(root, 'node_modules/.package-lock.json');
  return !existsSync(installed) || statSync(installed).mtimeMs < statSync(join(root, 'package-lock.json')).mtimeMs;
}

function installPackages(begins) {
  if (!packagesMissing()) return;
  begins?.();
  console.log('Installing the npm packages…');
  if (!run(npm, ['ci', '--no-audit', '--no-fund'])) fail('`npm ci` failed: its messages above say why.');
}

/** Programs by the Debian package that brings them. */
function installPrograms(wanted, begins) {
  const missing = wanted.filter(({ found }) => !found()).map(({ name }) => name);
  if (missing.length === 0) return;
  begins?.();
  const command = `apt-get install -y ${missing.join(' ')}`;
  if (!findOnPath('apt-get')) fail(`Kestrun needs these programs on the path: ${missing.join(', ')}.`);
  if (process.getuid?.() !== 0)
    fail(`Kestrun needs ${missing.join(' and ')}. Install them with:\n\n  sudo ${command}\n`);
  console.log(`Installing ${missing.join(', ')}…`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const install = () => run('apt-get', ['install', '-y', '--no-install-recommends', ...missing], { env });
  if (!install() && !(run('apt-get', ['update'], { env }) && install())) fail(`This failed: ${command}`);
}

const chromium = { name: 'chromium', found: browserPath };
const tmux = { name: 'tmux', found: () => findOnPath('tmux') };
const ssh = { name: 'openssh-client', found: () => findOnPath('ssh') };
const sshServer = { name: 'openssh-server', found: () => existsSync('/usr/sbin/sshd') };
const display = { name: 'xvfb', found: () => findOnPath('Xvfb') };
const git = { name: 'git', found: () => findOnPath('git') };

/** The AppImage's start program holds what it needs of these libraries. */
const packagers = [
  ...[
    ['squashfs-tools', 'mksquashfs'],
    ['binutils', 'strip'],
    ['gcc', 'gcc'],
  ].map(([name, program]) => ({ name, found: () => findOnPath(program) })),
  ...[
    ['libc6-dev', 'stdio.h'],
    ['libsquashfuse-dev', 'squashfuse/squashfuse.h'],
    ['libzstd-dev', 'zstd.h'],
    ['zlib1g-dev', 'zlib.h'],
    ['liblzma-dev', 'lzma.h'],
    ['liblz4-dev', 'lz4.h'],
    ['liblzo2-dev', 'lzo/lzo1x.h'],
  ].map(([name, header]) => ({ name, found: () => existsSync(join('/usr/include', header)) })),
];

const needs = {
  start: [chromium, tmux],
  tests: [chromium, tmux, ssh, git, sshServer, display],
  packages: packagers,
};

/** `task`: "start", "tests" or "packages". `begins`: there is something to install. */
export function prepare(task = 'start', begins) {
  if (Number(process.versions.node.split('.')[0]) < 20)
    fail(`Kestrun needs Node 20 or newer; this is ${process.version}.`);
  installPackages(begins);
  if (process.platform === 'linux') installPrograms(needs[task], begins);
}
