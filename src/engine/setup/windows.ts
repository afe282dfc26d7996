// The first setup where Windows runs: it finds programs without a shell, and its recipes are lines of PowerShell.
import { hostname, version } from 'node:os';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { TRAITS } from '../../shared/coding-agents.ts';
import type { Environment } from '../../shared/engine-place.ts';
import { TOOLS, type SetupToolName } from '../../shared/setup.ts';
import { findProgram, pathOf } from '../startable.ts';
import { Computer, Found, programOf } from './computer.ts';
import { SIGN_IN } from './recipes.ts';

/** Only of these is it known how their makers install them here. */
const INSTALL: Readonly<Partial<Record<SetupToolName, string>>> = {
  claude: 'irm https://claude.ai/install.ps1 | iex',
  codex: 'npm.cmd install -g @openai/codex',
};

const KEYS = { 'claude key': 'ANTHROPIC_API_KEY', 'codex key': 'OPENAI_API_KEY', 'cursor key': 'CURSOR_API_KEY' };
const FOLDERS = ['CLAUDE_CONFIG_DIR', 'CODEX_HOME'];

const powerShell = (text: string, ...options: string[]): string[] => [
  ...['powershell.exe', '-NoLogo', '-ExecutionPolicy', 'Bypass', ...options],
  ...['-Command', text],
];

/** The person sees the line before it runs. */
const shown = (line: string): string => `Write-Host '$ ${line}'; ${line}`;

/** For a card that is a shell afterwards. */
export function installInCard(agent: CodingAgent): string[] {
  const line = INSTALL[agent];
  const { label } = TRAITS[agent];
  const unknown = `Write-Host 'kestrun: ${label} cannot be installed from here on Windows. Its maker tells how.'`;
  return powerShell(line ? shown(line) : unknown, '-NoExit');
}

class WindowsComputer extends Computer {
  override find(): Promise<Found> {
    const { env } = this;
    const programs = [...TOOLS.map(programOf), 'npm'].map((name) => [name, findProgram(name, env)]);
    const keys = Object.entries(KEYS).map(([name, variable]) => [name, env[variable] && 'yes']);
    const all = [...programs, ...keys, ...FOLDERS.map((name) => [name, env[name]]), ['PATH', pathOf(env)[1]]];
    return Promise.resolve(new Found(all.map(([name, value]) => `kestrun:${name}=${value ?? ''}`).join('\n')));
  }

  override installer(tool: SetupToolName, found: Found): string[] | null {
    const line = INSTALL[tool];
    return line === undefined || (tool === 'codex' && !found.has('npm')) ? null : powerShell(shown(line));
  }

  override signIn(agent: CodingAgent): string[] {
    return [TRAITS[agent].program, ...SIGN_IN[agent]];
  }

  override names(): Promise<{ machine: string; system: string; person: string }> {
    return Promise.resolve({ machine: hostname(), system: version(), person: '' });
  }
}

/** This computer, whatever it runs. */
export const computerHere = (env: Environment): Computer =>
  process.platform === 'win32' ? new WindowsComputer(env) : new Computer(env);
