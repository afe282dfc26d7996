// Recognises a coding agent among the processes of a terminal.
import { CODING_AGENTS, TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';

export interface Process {
  readonly pid: number;
  readonly parent: number;
  /** It belongs to the group that has the keyboard. */
  readonly foreground: boolean;
  /** How long it has been running, in seconds. */
  readonly age: number;
  /** As `ps` names it. */
  readonly tty: string;
  /** The command line, joined by blanks. */
  readonly args: string;
}

const AGENTS: ReadonlyMap<string, CodingAgent> = new Map(CODING_AGENTS.map((agent) => [TRAITS[agent].program, agent]));

/** Programs whose first argument is the one that really runs. */
const INTERPRETER = /^-?(node|nodejs|bun|deno|python3?|sh|bash|zsh|dash)$/;

/** These do one task and end, or serve other programs: no conversation with a person. */
const TASK =
  /^(-p|--print|-v|--version|-h|--help|exec|e|review|login|logout|mcp|mcp-server|app-server|update|doctor|config)$/;

const SHELL =
  /^-?(\S*\/)?(sh|bash|zsh|fish|dash|ksh|mksh|csh|tcsh|nu|elvish|xonsh|powershell|pwsh|cmd)(\s+(--[\w-]+|-[abd-z]+|-NoLogo))*$/;

const nameOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

/** A shell that waits for the person's next command. */
export const isPrompting = ({ args }: Pick<Process, 'args'>): boolean => SHELL.test(args);

export function agentIn(args: string): CodingAgent | null {
  const words = args.split(/\s+/);
  const at = INTERPRETER.test(nameOf(words[0] ?? ''))
    ? words.findIndex((word, index) => index > 0 && word[0] !== '-')
    : 0;
  if (words.slice(1, at).some((word) => /^-\w*c$/.test(word))) return null; // what follows is a script, not a program
  const program = words[at] ?? '';
  const agent = AGENTS.get(nameOf(program).replace(/\.[cm]?js$/, '')) ?? installedIn(program);
  return agent && !TASK.test(words[at + 1] ?? '') ? agent : null;
}

/** One that is started as a script keeps its name only in its folder. */
function installedIn(path: string): CodingAgent | null {
  const folders = path.split('/').slice(0, -1);
  if (folders.includes('claude-code')) return 'claude';
  return folders.includes('cursor-agent') ? 'cursor' : null;
}

/** `ps` writes days, hours, minutes and seconds. */
function seconds(elapsed: string): number {
  const [clock = '', days = '0'] = elapsed.split('-').reverse();
  return clock.split(':').reduce((sum, part) => sum * 60 + Number(part), 0) + Number(days) * 86_400;
}

/**
 * A command line of Windows as `ps` would write it: a program by its bare name, paths with slashes, and blanks only between
 * words.
 */
export function plainLine(line: string): string {
  const words = [...line.matchAll(/(?:"[^"]*"?|[^\s"])+/g)].map(([word]) => word.replaceAll('"', ''));
  const [program = '', ...rest] = words.map((word) => word.replaceAll('\\', '/').replace(/\s/g, '_'));
  const name = program.slice(program.lastIndexOf('/') + 1).replace(/\.exe$/i, '');
  return [name.toLowerCase(), ...rest].join(' ');
}

/** Lines of `ps` with the columns pid, ppid, stat, etime, tty, args. */
export function parseProcesses(lines: readonly string[]): Process[] {
  return lines.flatMap((line) => {
    const [, pid, parent, state, elapsed, tty, args] =
      /^\s*(\d+)\s+(\d+)\s+(\S+)\s+(\S+)\s+(\S+)\s+(.*)$/.exec(line) ?? [];
    if (args === undefined) return [];
    const age = seconds(elapsed!);
    return [{ pid: Number(pid), parent: Number(parent), foreground: state!.includes('+'), age, tty: tty!, args }];
  });
}
