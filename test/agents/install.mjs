// The real coding agents, for tests: installed once, in a folder outside the project (some 700 MB). `KEST_AGENTS` names
// another folder than the one in the person's cache.
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const VERSIONS = { '@anthropic-ai/claude-code': '2.1.358', '@openai/codex': '0.177.4' };

function isInstalled(folder, name, version) {
  const description = join(folder, 'node_modules', name, 'package.json');
  return existsSync(description) && JSON.parse(readFileSync(description, 'utf8')).version === version;
}

/** Answers their folder; null when they cannot be installed here. */
export function installAgents() {
  const folder =
    process.env.KEST_AGENTS || join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'kestrun-agents');
  const run = (command, ...args) => spawnSync(command, args, { cwd: folder, stdio: ['ignore', 2, 2] }).status === 0;
  const missing = Object.entries(VERSIONS).filter(([name, version]) => !isInstalled(folder, name, version));
  if (missing.length > 0) {
    console.error(`Installing ${missing.map(([name]) => name).join(' and ')} in ${folder}…`);
    mkdirSync(folder, { recursive: true });
    if (!existsSync(join(folder, 'package.json'))) writeFileSync(join(folder, 'package.json'), '{ "private": true }\n');
    const wanted = missing.map(([name, version]) => `${name}@${version}`);
    if (!run('npm', 'install', '--no-audit', '--no-fund', ...wanted)) return null;
  }
  const claude = join(folder, 'node_modules/.bin/claude');
  // npm may have been told to run no scripts
  const works = run(claude, '--version') || run(process.execPath, 'node_modules/@anthropic-ai/claude-code/install.cjs');
  return works ? folder : null;
}
