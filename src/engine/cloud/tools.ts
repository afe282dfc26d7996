// The command-line tools of the cloud providers on this computer. They are found as the person's own shell finds them: many
// stand in folders that only its start-up files name.

import { say } from '../../shared/said.ts';
import { askShell } from '../ask-shell.ts';
import { EngineError } from '../method.ts';
import type { Result } from '../run-program.ts';
import { runProgram } from '../run-program.ts';
import { toolEnvironment } from './tool-environment.ts';

export type ToolName = 'gcloud' | 'aws';

export interface ToolRun {
  readonly env?: Readonly<Record<string, string>>;
  readonly signal?: AbortSignal;
  readonly timeout?: number;
}

const FIND = `printf '\\nkestrun:%s\\n' "$(command -v gcloud)" "$(command -v aws)" "$(command -v bash)" "$PATH"`;

/**
 * Gives a program a pipe as its standard input. What this process would hand it is a socket, which cannot be opened by name,
 * and agents give both tools texts as `/dev/stdin`. Over a socket bash also takes itself for a remote one, whose start-up file
 * prints greetings and names accounts.
 */
const PIPED = ['--norc', '-c', 'exec "$@" < <(exec cat 2>/dev/null)', 'kestrun'];

const PATIENCE_MS = 25_000;

/** aws login came with this version. */
const AWS_LOGIN = [2, 32];

interface Found {
  readonly paths: Readonly<Record<ToolName, string | null>>;
  readonly bash: string | null;
  readonly path: string;
  readonly awsVersion: string | null;
}

export class CloudTools {
  private readonly env: Readonly<Record<string, string>>;
  private readonly shell: string;
  private found: Found | null = null;

  constructor(env: Readonly<Record<string, string>>, shell: string) {
    this.env = toolEnvironment(env);
    this.shell = shell;
  }

  /** Looks again: the person may have installed one. */
  async look(): Promise<void> {
    const answer = await askShell(this.shell, ['sh', '-c', FIND], { env: this.env, timeout: PATIENCE_MS });
    const [gcloud = '', aws = '', shell = '', path = ''] = [...answer.matchAll(/^kestrun:(.*)$/gm)].map(
      ([, text]) => text!,
    );
    const program = (text: string): string | null => (text.startsWith('/') ? text : null); // not an alias
    const paths = { gcloud: program(gcloud), aws: program(aws) };
    const found = { paths, bash: program(shell), path, awsVersion: null };
    this.found = found;
    if (paths.aws === null) return;
    const version = await this.run('aws', ['--version']).catch(() => null);
    const awsVersion = /aws-cli\/([\d.]+)/.exec(`${version?.stdout}${version?.stderr}`)?.[1] ?? null;
    this.found = { ...found, awsVersion };
  }

  get state(): object {
    const { paths, awsVersion = null } = this.found ?? {};
    const [major = 2, minor = 0] = awsVersion?.split('.').map(Number) ?? [];
    return {
      tools: { gcloud: paths ? paths.gcloud !== null : null, aws: paths ? paths.aws !== null : null },
      awsSSO: major >= 2,
      awsLogin: awsVersion !== null && (major > AWS_LOGIN[0]! || (major === AWS_LOGIN[0] && minor >= AWS_LOGIN[1]!)),
      awsVersion,
    };
  }

  /** Any exit code is an answer. */
  async run(tool: ToolName, args: readonly string[], { env, ...options }: ToolRun = {}): Promise<Result> {
    const { argv, environment } = await this.start(tool, args, env);
    return runProgram(argv, { env: environment, timeout: PATIENCE_MS, ...options });
  }

  /** How the tool is started. Throws when it is not installed. */
  async start(tool: ToolName, args: readonly string[], env: Readonly<Record<string, string>> = {}): Promise<ToolStart> {
    if (!this.found) await this.look();
    const { paths, bash, path } = this.found!;
    const program = paths[tool];
    if (program === null) throw new MissingTool(tool);
    return {
      argv: [...(bash === null ? [] : [bash, ...PIPED]), program, ...args],
      environment: { ...this.env, PATH: path || this.env.PATH || '', ...env },
    };
  }
}

export interface ToolStart {
  readonly argv: readonly string[];
  readonly environment: Readonly<Record<string, string>>;
}

export class MissingTool extends EngineError {
  constructor(tool: ToolName) {
    super('refused', say('O %@ não está instalado neste computador.', tool === 'aws' ? 'AWS CLI' : 'gcloud'));
  }
}
