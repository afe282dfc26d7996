// Short texts from a coding agent of this computer. It only answers: what it reads may come
// from strangers, so it has no tools.
import { mkdirSync } from 'node:fs';
import type { GitWriter } from '../../shared/git.ts';
import { EngineError } from '../method.ts';
import { runProgram } from '../run-program.ts';
import { startCommand } from '../terminals/start-command.ts';

export interface Surroundings {
  readonly shell: string;
  readonly env: Readonly<Record<string, string>>;
  /** The agents keep what they do here apart from the person's projects. */
  readonly folder: string;
}

/** Without a choice, the first that is installed and signed in writes. */
const WRITERS: readonly GitWriter[] = [
  { provider: 'claude', model: 'haiku', name: 'Haiku' },
  { provider: 'claude', model: 'sonnet', name: 'Sonnet' },
  { provider: 'codex', model: '', name: 'Codex' },
];
const FIRST_CHOICES = [WRITERS[0]!, WRITERS[2]!];

/** What they are asked here is no conversation of the person. */
const commandOf = ({ provider, model }: GitWriter): string[] =>
  provider === 'codex'
    ? ['codex', 'exec', '--ephemeral', '--skip-git-repo-check', '--sandbox', 'read-only', '-']
    : ['claude', '-p', '--no-session-persistence', '--model', model, '--tools', '', '--strict-mcp-config'];

export interface Asking<T> {
  readonly question: string;
  readonly timeout: number;
  readonly writer?: Pick<GitWriter, 'provider' | 'model'> | null;
  /** What is wanted of the output; a null lets the next agent try. */
  read(output: string): T | null;
}

export interface Answer<T> {
  readonly answer: T;
  readonly agent: string;
}

export async function askAgent<T>(asking: Asking<T>, { shell, env, folder }: Surroundings): Promise<Answer<T>> {
  const { question: input, timeout, writer, read } = asking;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const chosen =
    writer && WRITERS.filter(({ provider, model }) => provider === writer.provider && model === writer.model);
  for (const candidate of chosen ?? FIRST_CHOICES) {
    const run = runProgram(startCommand(shell, commandOf(candidate)), { env, cwd: folder, timeout, input });
    const output = await run.catch(() => null); // it took too long
    const answer = output?.code === 0 ? read(output.stdout) : null;
    if (answer !== null) return { answer, agent: candidate.provider };
  }
  throw new EngineError(
    'failed',
    'Nenhum agente deste computador respondeu: instale o Claude Code ou o Codex e entre na sua conta.',
  );
}

/** Those whose program is installed. */
export async function installedWriters({ shell, env }: Surroundings): Promise<readonly GitWriter[]> {
  const { stdout } = await runProgram(startCommand(shell, 'command -v claude; command -v codex'), {
    env,
    timeout: 20_000,
  });
  return WRITERS.filter(({ provider }) => new RegExp(`^(\\S+/|alias )?${provider}\\b`, 'm').test(stdout));
}
