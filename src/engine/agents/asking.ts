// Short texts from a coding agent of this computer. It only answers: what it reads may come
// from strangers, so it has no tools.
import { mkdirSync } from 'node:fs';
import type { GitWriter } from '../../shared/git.ts';
import { told } from '../method.ts';
import { runProgram, type Result } from '../run-program.ts';
import { startCommand } from '../terminals/start-command.ts';

export interface Surroundings {
  readonly shell: string;
  readonly env: Readonly<Record<string, string>>;
  /** The agents keep what they do here apart from the person's projects. */
  readonly folder: string;
}

export const WRITERS: readonly GitWriter[] = [
  { provider: 'claude', model: 'haiku', name: 'Haiku' },
  { provider: 'claude', model: 'sonnet', name: 'Sonnet' },
  { provider: 'codex', model: '', name: 'Codex' },
];

export type Writer = Pick<GitWriter, 'provider' | 'model'>;

/** What they are asked here is no conversation of the person. */
const CLAUDE = ['claude', '-p', '--no-session-persistence', '--tools', '', '--strict-mcp-config', '--model'];
const CODEX = ['codex', 'exec', '--ephemeral', '--skip-git-repo-check', '--sandbox', 'read-only'];

/** Codex has no option for "no tools": without these it can neither run a command nor read a file or a page. */
const CODEX_OFF = ['shell_tool', 'code_mode_host', 'view_image', 'apps', 'plugins', 'multi_agent'];
const CODEX_SETTINGS = [
  ...CODEX_OFF.map((feature) => `features.${feature}=false`),
  'web_search="disabled"',
  'model_reasoning_effort="low"',
];

type Run = (argv: readonly string[], input?: string) => Promise<Result>;

async function commandOf({ provider, model }: Writer, run: Run): Promise<string[]> {
  if (provider !== 'codex') return [...CLAUDE, model];
  const { code, stdout } = await run(['codex', 'mcp', 'list', '--json']);
  if (code !== 0) throw new Error('codex mcp list');
  const servers = [...stdout.matchAll(/^ {4}"name": "([\w-]+)"/gm)].map(
    ([, name]) => `mcp_servers.${name}.enabled=false`,
  );
  return [...CODEX, ...[...CODEX_SETTINGS, ...servers].flatMap((setting) => ['-c', setting]), '-'];
}

export interface Asking<T> {
  readonly question: string;
  readonly timeout: number;
  /** What is wanted of the output; a null lets the next agent try. */
  read(output: string): T | null;
}

export interface Answer<T> {
  readonly answer: T;
  readonly agent: string;
}

/** The first of the writers that can. */
export async function askAgent<T>(
  { question, timeout, read }: Asking<T>,
  writers: readonly Writer[],
  { shell, env, folder }: Surroundings,
): Promise<Answer<T>> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const run: Run = (argv, input) => runProgram(startCommand(shell, argv), { env, cwd: folder, timeout, input });
  const known = ({ provider, model }: Writer): boolean =>
    WRITERS.some((writer) => writer.provider === provider && writer.model === model);
  for (const writer of writers.filter(known)) {
    const asked = commandOf(writer, run).then((command) => run(command, question));
    const output = await asked.catch(() => null); // it took too long
    const answer = output?.code === 0 ? read(output.stdout) : null;
    if (answer !== null) return { answer, agent: writer.provider };
  }
  throw told(
    'failed',
    'Nenhum agente deste computador respondeu: instale o Claude Code ou o Codex e entre na sua conta.',
  );
}
