// The hosts of the person's own ssh configuration. Their names are read from the file; what each name means is asked of
// ssh itself, which knows all the rules of that file.
import { readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { runProgram } from '../run-program.ts';
import { isAlias } from './alias.ts';

export interface SSHHost {
  readonly alias: string;
  readonly host: string;
  readonly port: number;
  readonly user: string;
  /** null: the keys that ssh uses by itself. */
  readonly keyPath: string | null;
  readonly forwardAgent: boolean;
  /** As the file names it: an alias or an address. */
  readonly jump: string | null;
  readonly proxyCommand?: string;
}

const DEPTH = 16; // as ssh has it
const PATIENCE = 5000;
const STANDARD_KEY = /\/\.ssh\/id_[a-z0-9_]+$/;

/** In the order of the file, each once. Patterns name no host. */
export async function personalHosts(file = join(homedir(), '.ssh', 'config')): Promise<SSHHost[]> {
  const hosts: SSHHost[] = [];
  for (const alias of new Set(hostNames(file))) {
    const host = await meaning(file, alias);
    if (host) hosts.push(host);
  }
  return hosts;
}

function hostNames(file: string, depth = 0): string[] {
  return lines(file).flatMap(([keyword = '', ...values]) => {
    if (keyword === 'host') return values.filter(isAlias);
    if (keyword !== 'include' || depth === DEPTH) return [];
    return values.flatMap(matching).flatMap((included) => hostNames(included, depth + 1));
  });
}

/** Each line's words, the keyword in small letters. */
function lines(file: string): string[][] {
  let text: string;
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    return []; // ssh passes over it too
  }
  return text.split('\n').map((line) => {
    const words = line.replace(/^(\s*\w+)\s*=/, '$1 ').match(/"[^"]*"|\S+/g) ?? [];
    const [keyword = '', ...values] = words.map((word) => word.replace(/^"(.*)"$/, '$1'));
    return [keyword.toLowerCase(), ...values];
  });
}

/** The files that an `Include` names. Only its last part may be a pattern. */
function matching(pattern: string): string[] {
  const path = resolve(homedir(), '.ssh', pattern.replace(/^~(?=\/)/, homedir()));
  const parts = basename(path).split(/([*?])/);
  const name = parts.map((part) => ({ '*': '.*', '?': '.' })[part] ?? part.replace(/\W/g, '\\$&')).join('');
  try {
    const names = readdirSync(dirname(path)).filter((entry) => new RegExp(`^${name}$`).test(entry));
    return names.sort().map((entry) => join(dirname(path), entry));
  } catch {
    return [];
  }
}

async function meaning(file: string, alias: string): Promise<SSHHost | null> {
  const read = await runProgram(['ssh', '-F', file, '-G', alias], { timeout: PATIENCE }).catch(() => null);
  if (read?.code !== 0) return null;
  const settings = read.stdout.split('\n');
  const all = (name: string): string[] =>
    settings.flatMap((line) => (line.startsWith(`${name} `) ? line.slice(name.length + 1) : []));
  const [host = alias] = all('hostname');
  const keys = all('identityfile').filter((key) => key !== 'none');
  const [jump = 'none'] = all('proxyjump');
  const [proxyCommand] = all('proxycommand');
  return {
    alias,
    host,
    port: Number(all('port')[0] ?? 22),
    user: all('user')[0] ?? '',
    keyPath: keys.every((key) => STANDARD_KEY.test(key)) && keys.length !== 1 ? null : (keys[0] ?? null),
    forwardAgent: all('forwardagent')[0] !== 'no',
    jump: jump === 'none' ? null : jump,
    ...(proxyCommand && {
      proxyCommand: proxyCommand.replace(/%([%n])/g, (token) => (token === '%n' ? alias : token)),
    }),
  };
}
