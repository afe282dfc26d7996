// Finds the accounts that a person already has: folders beside the standard ones, and the folders that functions and
// aliases of the person's shell start an agent in.
import { basename } from 'node:path';
import type { AccountAgent, AccountCandidate } from '../../shared/agent-accounts.ts';
import { fullPath } from '../full-path.ts';
import { startCommand } from '../terminals/start-command.ts';
import type { Place } from '../terminals/places.ts';
import { FOLDER_VARIABLE, isPersonal } from './account-folders.ts';
import { machineFiles } from './local-files.ts';

/**
 * The closing true lets the command succeed even in a shell that lacks typeset.
 */
const DEFINITIONS = '{ alias; typeset -f; } 2>/dev/null; true';
const FISH_DEFINITIONS = 'for name in (functions -n); functions $name; end';

interface Found {
  readonly agent: AccountAgent;
  readonly name: string;
  readonly folder: string;
  readonly vertex?: { project: string; region: string; credentialPath?: string };
}

export async function searchAccounts(place: Place, known: readonly string[]): Promise<AccountCandidate[]> {
  const { machine, home, shell } = place;
  const files = machineFiles(machine);
  const ask = startCommand(shell, basename(shell) === 'fish' ? FISH_DEFINITIONS : DEFINITIONS);
  const [folders, definitions] = await Promise.all([
    files.accounts(),
    machine.isWindows ? '' : machine.run(ask).then(({ stdout }) => stdout),
  ]);
  // Definitions come first: a folder found both ways keeps the name of its alias or function.
  const found = [...inDefinitions(definitions, home), ...folders.flatMap(named)];
  const candidates = new Map<string, AccountCandidate>();
  for (const { agent, name, folder, vertex } of found) {
    const real = await files.realPath(folder);
    // Keyed by the real path, so several links or aliases to one folder give one candidate, the
    // first.
    if (!real || isPersonal(real, home) || candidates.has(real)) continue;
    const loggedIn = !vertex && (await files.isLoggedIn(real));
    const kind = vertex ? 'vertex' : loggedIn ? 'subscription' : 'unknown';
    // A folder that already has an account is marked, not left out.
    candidates.set(real, { agent, kind, name, folder: real, ...vertex, known: known.includes(real) });
  }
  return [...candidates.values()];
}

/**
 * "/home/eu/.claude-work" gives the agent "claude" and the name "work"; other paths give nothing.
 */
function named(folder: string): Found[] {
  const [, agent, name] = /\/\.(claude|codex)-([^/]+)$/.exec(folder) ?? [];
  return name ? [{ agent: agent as AccountAgent, name, folder }] : [];
}

/** Each alias or function that sets one of the variables, in the notations of the usual shells. */
export function inDefinitions(text: string, home: string): Found[] {
  // Matches only at the very start of a line, so an indented assignment within a function does not
  // begin a new definition.
  const start = /^(?:(?:alias|function) ([\w.+-]+)|([\w.+-]+)(?==| ?\(\)))/;
  const found: Found[] = [];
  let name = '';
  let body = '';
  // Judges the body collected so far; one that sets both variables gives two accounts. Before the
  // first definition the name is empty, and nothing is added.
  const close = (): void => {
    for (const agent of ['claude', 'codex'] as const) {
      const folder = valueOf(body, FOLDER_VARIABLE[agent], home);
      if (folder === null || !name) continue;
      const vertex = agent === 'claude' && vertexIn(body, home);
      found.push({ agent, name, folder: fullPath(folder, home), ...(vertex && { vertex }) });
    }
  };
  for (const line of text.split('\n')) {
    const [, defined, plain] = start.exec(line) ?? [];
    const next = defined ?? plain;
    if (next) {
      close();
      [name, body] = [next, ''];
    }
    // The defining line belongs to the body too, since an alias has everything on it.
    body += `${line}\n`;
  }
  // No further definition follows to close the last one.
  close();
  return found;
}

function vertexIn(body: string, home: string): Found['vertex'] | null {
  const project = /CLAUDE_CODE_USE_VERTEX/.test(body) && valueOf(body, 'ANTHROPIC_VERTEX_PROJECT_ID', home);
  if (!project) return null;
  const credential = valueOf(body, 'GOOGLE_APPLICATION_CREDENTIALS', home);
  const region = valueOf(body, 'CLOUD_ML_REGION', home) ?? '';
  return { project, region, ...(credential !== null && { credentialPath: fullPath(credential, home) }) };
}

function valueOf(body: string, variable: string, home: string): string | null {
  // A blank may stand for the equals sign, as in fish's "set -x CLAUDE_CONFIG_DIR ~/w".
  const [, double, single, plain] = new RegExp(`${variable}[= ](?:"([^"]*)"|'([^']*)'|([^\\s;"']+))`).exec(body) ?? [];
  // The home folder is put in by a function, so a $ within it is not read as a replacement
  // pattern.
  const value = (double ?? single ?? plain)?.replace(/\\(.)/g, '$1').replace(/\$\{?HOME\}?/g, () => home);
  // What still holds a $ or a backtick depends on the running shell: "$HOME/w" is resolved by now,
  // "$(pwd)" gives null.
  return value && !/[$`]/.test(value) ? value : null;
}
