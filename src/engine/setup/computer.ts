// What this computer has for the setup: its tools as the person's own shell finds them, and who it belongs to.
import { readFile } from 'node:fs/promises';
import { hostname, release } from 'node:os';
import type { Environment } from '../../shared/engine-place.ts';
import { TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';
import { TOOLS, type SetupToolName } from '../../shared/setup.ts';
import { askShell } from '../ask-shell.ts';
import { runProgram } from '../run-program.ts';
import { loginShell, terminalEnvironment } from '../terminals/environment.ts';
import { HELPERS, installer, signIn } from './recipes.ts';

const PATIENCE_MS = 30_000;
const VERSION_PATIENCE_MS = 8000;

/** Of the keys it only tells that there are some. */
const FIND = `
for name; do printf '\\nkestrun:%s=%s\\n' "$name" "$(command -v "$name")"; done
printf 'kestrun:PATH=%s\\n' "$PATH"
printf 'kestrun:CLAUDE_CONFIG_DIR=%s\\nkestrun:CODEX_HOME=%s\\n' "$CLAUDE_CONFIG_DIR" "$CODEX_HOME"
printf 'kestrun:claude key=%s\\n' "\${ANTHROPIC_API_KEY:+yes}\${ANTHROPIC_AUTH_TOKEN:+yes}"
printf 'kestrun:codex key=%s\\n' "\${OPENAI_API_KEY:+yes}"
printf 'kestrun:cursor key=%s\\n' "\${CURSOR_API_KEY:+yes}"
`;

export const programOf = (tool: SetupToolName): string => (tool === 'tmux' ? tool : TRAITS[tool].program);

export class Found {
  private readonly values: ReadonlyMap<string, string>;

  constructor(output: string) {
    this.values = new Map([...output.matchAll(/^kestrun:([^=]+)=(.+)$/gm)].map(([, name, value]) => [name!, value!]));
  }

  has = (name: string): boolean => this.values.has(name);

  get(name: string): string | null {
    return this.values.get(name) ?? null;
  }
}

export class Computer {
  readonly platform = process.platform;
  readonly isRoot = process.getuid?.() === 0;
  readonly shell: string;
  readonly env: Record<string, string>;

  constructor(env: Environment) {
    this.env = terminalEnvironment(env);
    this.shell = loginShell(env);
  }

  async find(): Promise<Found> {
    const find = ['sh', '-c', FIND, 'sh', ...TOOLS.map(programOf), ...HELPERS];
    return new Found(await askShell(this.shell, find, { env: this.env, timeout: PATIENCE_MS }));
  }

  /** What a found program prints; an empty text when it fails or takes too long. */
  async ask(found: Found, tool: SetupToolName, args: readonly string[]): Promise<string> {
    const program = found.get(programOf(tool));
    if (program === null) return '';
    const env = { ...this.env, PATH: found.get('PATH') ?? this.env.PATH ?? '' };
    const run = runProgram([program, ...args], { env, timeout: VERSION_PATIENCE_MS });
    return run.then(({ code, stdout }) => (code === 0 ? stdout : '')).catch(() => '');
  }

  async version(found: Found, tool: SetupToolName): Promise<string | null> {
    const text = await this.ask(found, tool, [tool === 'tmux' ? '-V' : '--version']);
    return /\d+(?:\.\w+)+/.exec(text)?.[0] ?? null;
  }

  /** null: it cannot be installed here. */
  installer(tool: SetupToolName, { has }: Found): string[] | null {
    return installer(tool, has, this.isRoot);
  }

  signIn(agent: CodingAgent): string[] {
    return signIn(agent);
  }

  /** What it is called, and by which name its person is greeted. */
  async names(): Promise<{ machine: string; system: string; person: string }> {
    const read = (file: string): Promise<string> => readFile(file, 'utf8').catch(() => '');
    const system = /^PRETTY_NAME="?([^"\n]*)/m.exec(await read('/etc/os-release'))?.[1] ?? release();
    const accounts = (await read('/etc/passwd')).split('\n').map((line) => line.split(':'));
    const [username, , , , about = ''] = accounts.find(([, , uid]) => uid === String(process.getuid?.())) ?? [];
    const [fullName = ''] = about.split(',');
    const isPerson = !this.isRoot && fullName !== username;
    return { machine: hostname(), system, person: isPerson ? fullName.trim().split(/\s+/)[0]! : '' };
  }
}
