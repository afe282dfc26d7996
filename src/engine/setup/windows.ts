// The first setup where Windows runs: it finds programs without a shell, and its recipes are lines of PowerShell.
import { hostname, version } from 'node:os';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { TRAITS } from '../../shared/coding-agents.ts';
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

/** `stays`: the terminal is a shell afterwards. null: nobody knows how. */
export function windowsInstaller(tool: SetupToolName, stays: boolean): string[] | null {
  const line = INSTALL[tool];
  if (line === undefined) return null;
  const shown = `Write-Host '$ ${line}'; ${line}`; // where the person sees it before it runs
  return ['powershell.exe', '-NoLogo', '-ExecutionPolicy', 'Bypass', ...(stays ? ['-NoExit'] : []), '-Command', shown];
}

export class WindowsComputer extends Computer {
  override find(): Promise<Found> {
    const { env } = this;
    const programs = [...TOOLS.map(programOf), 'npm'].map((name) => [name, findProgram(name, env)]);
    const keys = Object.entries(KEYS).map(([name, variable]) => [name, env[variable] && 'yes']);
    const all = [...programs, ...keys, ...FOLDERS.map((name) => [name, env[name]]), ['PATH', pathOf(env)[1]]];
    return Promise.resolve(new Found(all.map(([name, value]) => `kestrun:${name}=${value ?? ''}`).join('\n')));
  }

  override installer(tool: SetupToolName, found: Found): string[] | null {
    return tool === 'codex' && !found.has('npm') ? null : windowsInstaller(tool, false);
  }

  override signIn(agent: CodingAgent): string[] {
    return [TRAITS[agent].program, ...SIGN_IN[agent]];
  }

  override names(): Promise<{ machine: string; system: string; person: string }> {
    return Promise.resolve({ machine: hostname(), system: version(), person: '' });
  }
}
