// The tmux sessions that run on a machine, in the app's own tmux server and in the person's, with the coding agents in them.
import { randomUUID } from 'node:crypto';
import { posix } from 'node:path';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { Machine } from '../terminals/machine.ts';
import type { HeldTerminals } from '../terminals/session.ts';
import type { ServerName, TmuxServers } from '../terminals/tmux-servers.ts';
import { agentIn, isPrompting, parseProcesses, type Process } from './agent-process.ts';

export interface RunningAgent {
  readonly agent: CodingAgent;
  /** The program that was started, and after it those of its own that do the work. */
  readonly pids: readonly number[];
  readonly args: string;
  /** Milliseconds since 1970, to the second. */
  readonly started: number;
  /** tmux's id of the pane. */
  readonly pane: string;
  /** The person's shell is behind it and takes the keyboard when it ends. */
  readonly inShell: boolean;
  /** The terminal's title, as the agent has set it. */
  readonly title: string;
  /** When it last printed anything, in seconds of its machine's clock. */
  readonly printed: number;
}

export interface RunningSession {
  readonly server: ServerName;
  /** tmux's own, such as `$3`. No other session of the server ever gets it. */
  readonly id: string;
  readonly name: string;
  /** Seconds since 1970. */
  readonly created: number;
  readonly command: string;
  readonly path: string;
  /** Its shell waits for the next command. */
  readonly prompting: boolean;
  readonly agent: RunningAgent | null;
}

interface Pane {
  readonly shown: boolean;
  readonly id: string;
  readonly tty: string;
  readonly title: string;
  readonly printed: number;
  readonly session: Omit<RunningSession, 'agent' | 'prompting'>;
}

/** The terminal and the first process in it. When the program has ended it is closed already, though tmux still names it. */
export const OPEN_TERMINAL = '#{?pane_dead,,#{pane_tty} #{pane_pid}}';

/**
 * Reads lines of open terminals, and prints how `ps` selects all that runs there. Terminals in containers have the same
 * names as others, but each first process leads a session of its own, by which Linux selects.
 */
export const SELECT = `
select_in() {
  if test -d /proc/sys/kernel; then by=-s column=2; else by=-t column=1; fi
  chosen=$(grep . | cut -d ' ' -f "$column" | sed 's,^/dev/,,' | sort -u | paste -sd , -)
  test -z "$chosen" || echo "$by $chosen"
}
`;

const FORMAT = [
  ...['', '#{window_active}#{pane_active}', OPEN_TERMINAL, '#{pane_id}', '#{session_id}', '#{session_created}'],
  ...['#{session_name}', '#{pane_current_command}', '#{window_activity}', '#{pane_title}', '#{pane_current_path}'],
].join('\t');

/**
 * Reads only the processes of these terminals, since a machine may have thousands. If one of them closes in between, ps
 * lists nothing at all, and is asked again. A folder's name can hold line ends, and what follows them could pass for another
 * pane: only lines with the mark, which no name can know, begin one.
 */
const LOOK = `${SELECT}
format=$1 personal=$2 mark=$3
shift 3
for turn in 1 2 3; do
  panes=$({
    tmux -u "$@" list-panes -a -F "$mark ours$format"
    tmux -u \${personal:+-S "$personal"} list-panes -a -F "$mark theirs$format"
  } 2>/dev/null | LC_ALL=C sed -n "s/^$mark //p")
  there=$(printf '%s\\n' "$panes" | cut -f 3 | select_in)
  test -n "$there" || break
  processes=$(ps -ww -o pid= -o ppid= -o stat= -o etime= -o tty= -o args= $there 2>/dev/null) && break
done
printf '%s\\n\\n%s\\n' "$panes" "$processes"
exit 0
`;

export async function runningSessions(machine: Machine, servers: TmuxServers): Promise<RunningSession[]> {
  const args = [FORMAT, servers.personal ?? '', randomUUID(), ...servers.socket];
  const { stdout } = await machine.run(['sh', '-c', LOOK, 'sh', ...args]);
  const [panes = '', processes = ''] = stdout.split('\n\n', 2);
  return sessionsOf(panes.split('\n').flatMap(parsePane), parseProcesses(processes.split('\n')));
}

/** The sessions of a machine without tmux. */
export function heldSessions({ terminals, processes }: HeldTerminals): RunningSession[] {
  const panes = terminals.map(({ id, tty, title, printed, created, folder: path }): Pane => {
    const [command = ''] = processes.find((one) => one.tty === tty && one.foreground)?.args.split(' ', 1) ?? [];
    return { shown: true, id, tty, title, printed, session: { server: 'ours', id, name: id, created, command, path } };
  });
  return sessionsOf(panes, processes);
}

function parsePane(line: string): Pane[] {
  const [server, shown, terminal, id, session, created, name, command, printed, title, ...path] = line.split('\t');
  if ((server !== 'ours' && server !== 'theirs') || !terminal || name === undefined) return [];
  const tty = terminal.split(' ', 1)[0]!.replace('/dev/', '');
  const facts = { id: session!, name, created: Number(created), command: command ?? '', path: path.join('\t') };
  const screen = { title: title ?? '', printed: Number(printed) };
  return [{ shown: shown === '11', id: id!, tty, ...screen, session: { server, ...facts } }];
}

/** A session is told by the pane that it shows; its agent may run in another one. */
function sessionsOf(panes: readonly Pane[], processes: readonly Process[]): RunningSession[] {
  const sessions = new Map<string, RunningSession>();
  for (const pane of panes.toSorted((one, other) => Number(other.shown) - Number(one.shown))) {
    const key = `${pane.session.server} ${pane.session.id}`;
    const known = sessions.get(key);
    if (known?.agent) continue;
    const command = known?.command ?? commandOf(pane, processes);
    const prompting = known?.prompting ?? promptsIn(pane, processes);
    sessions.set(key, { ...(known ?? pane.session), command, prompting, agent: agentOf(pane, processes) });
  }
  return [...sessions.values()];
}

function promptsIn({ tty }: Pane, processes: readonly Process[]): boolean {
  const there = processes.filter((process) => process.tty === tty && process.foreground);
  return there.length > 0 && there.every(isPrompting);
}

/** A program in the place of the shell shares its group with the small one around it, and tmux names that one. */
function commandOf({ tty, session: { server, command } }: Pane, processes: readonly Process[]): string {
  if (server !== 'ours' || command !== 'sh') return command;
  const there = processes.filter((process) => process.tty === tty && process.foreground);
  const inside = there.find(({ parent }) => there.some(({ pid }) => pid === parent));
  return inside ? posix.basename(inside.args.split(' ', 1)[0]!) : command;
}

function agentOf({ id: pane, tty, title, printed }: Pane, processes: readonly Process[]): RunningAgent | null {
  const there = new Map(processes.filter((process) => process.tty === tty).map((process) => [process.pid, process]));
  const running = [...there.values()].filter(({ foreground, args }) => foreground && agentIn(args));
  const isAgent = (process: Process): boolean => running.includes(process);
  const first = running.find((process) => !ancestors(process, there).some(isAgent));
  const agent = first && agentIn(first.args);
  if (!agent) return null;
  const started = Math.floor(Date.now() / 1000 - first.age) * 1000;
  return {
    agent,
    pids: [first, ...running.filter((process) => ancestors(process, there).includes(first))].map(({ pid }) => pid),
    args: first.args,
    started,
    pane,
    inShell: ancestors(first, there).some(isPrompting),
    title,
    printed,
  };
}

function ancestors(process: Process, all: ReadonlyMap<number, Process>): Process[] {
  const parent = all.get(process.parent);
  return parent && parent !== process ? [parent, ...ancestors(parent, all)] : [];
}
