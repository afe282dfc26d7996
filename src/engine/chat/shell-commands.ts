// Commands that the person runs from the message box, in the card's folder. The agent hears of them with the next message.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import type { ToolResult } from '../../shared/chat.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { inEnglish } from '../in-english.ts';
import { endGroup } from '../programs.ts';
import { inFolder } from '../terminals/in-folder.ts';
import type { Place } from '../terminals/places.ts';
import { startCommand } from '../terminals/start-command.ts';
import { withoutShellNoise } from './agent-child.ts';
import { clipped } from './clipped.ts';
import type { PageState } from './page-state.ts';

/** A command that never ends is kept from its end. */
const MOST_KEPT = 200_000;
const SHOWN_EVERY_MS = 150;

/** The shell's start-up files may print something first. */
const MARK = '\x1e';

/**
 * Ends the command when its own input closes: on a server nothing else would. It is waited for in the background, where
 * signals that a person would give with the keyboard do not reach it.
 */
const STOPPABLE = `
exec 3<&0
"$@" </dev/null 3<&- &
command=$!
{ cat <&3; kill -HUP "$command"; pkill -P "$command"; sleep 1; pkill -KILL -P "$command"; kill -KILL "$command"; } >/dev/null 2>&1 &
watch=$!
exec 3<&-
wait "$command"
code=$?
kill "$watch" 2>/dev/null
exit "$code"
`;

export interface ShellCommand {
  readonly child: ChildProcessWithoutNullStreams;
  stop(): void;
}

/** Starts a command in the person's shell, where nobody sees it. */
export async function startApart(place: Place, directory: string, command: string): Promise<ShellCommand> {
  const { env, shell } = place;
  const open = async (argv: readonly string[]): Promise<ChildProcessWithoutNullStreams> => {
    const there = await inFolder(place.machine, { directory, argv, env });
    return there.machine.pipe(there.argv);
  };
  if (place.machine.isWindows) {
    const child = await open(startCommand(shell, command));
    child.stdin.end();
    return { child, stop: () => endGroup(child) };
  }
  const marked = startCommand(shell, `printf '\\036'\n${command}`);
  const child = await open(['sh', '-c', STOPPABLE, 'sh', ...marked]);
  return { child, stop: () => void child.stdin.end() };
}

/** What such a command has printed. */
export class Printed {
  private out = '';
  private errors = '';

  add(name: 'stdout' | 'stderr', text: string): void {
    if (name === 'stdout') this.out = this.kept(this.out + text);
    else this.errors = this.kept(this.errors + text);
  }

  get texts(): { stdout: string; stderr: string } {
    const stdout = this.out.slice(this.out.indexOf(MARK) + 1);
    return { stdout: clipped(stdout), stderr: clipped(withoutShellNoise(this.errors)) };
  }

  private kept(text: string): string {
    return text.slice(-MOST_KEPT);
  }
}

export class ShellCommands {
  private readonly page: PageState;
  private readonly running = new Map<string, ShellCommand>();
  private untold: { readonly id: string; readonly texts: readonly string[] }[] = [];

  constructor(page: PageState) {
    this.page = page;
  }

  async run(command: string, start: () => Promise<ShellCommand>): Promise<void> {
    const id = randomUUID();
    const printed = new Printed();
    const show = (status: 'running' | 'done' | 'error', exitCode?: number): void => {
      const result: ToolResult = { ...printed.texts, ...(exitCode !== undefined && { exitCode }) };
      this.page.put({ kind: 'tool', id, tool: { name: 'UserShell', input: { command }, status, result } });
    };
    let timer: NodeJS.Timeout | undefined;
    const print = (name: 'stdout' | 'stderr', text: string): void => {
      printed.add(name, text);
      timer ??= setTimeout(() => {
        timer = undefined;
        show('running');
      }, SHOWN_EVERY_MS);
    };
    this.page.unheard.add(id);
    show('running');
    let fault = '';
    const code = await start()
      .then((started) => {
        this.running.set(id, started);
        return exitOf(started.child, print);
      })
      .catch((error: unknown) => {
        this.page.put({ kind: 'notice', id: randomUUID(), level: 'error', text: '', said: reasonOf(error) });
        fault = inEnglish(error);
        return 1;
      });
    clearTimeout(timer);
    this.running.delete(id);
    show(code === 0 ? 'done' : 'error', code);
    const { stdout, stderr } = printed.texts;
    const output = `<bash-stdout>${stdout}</bash-stdout><bash-stderr>${stderr || fault}</bash-stderr>`;
    this.untold.push({ id, texts: [`<bash-input>${command}</bash-input>`, output] });
  }

  /** false when no such command runs. */
  stop(id: string): boolean {
    const started = this.running.get(id);
    started?.stop();
    return started !== undefined;
  }

  stopAll(): void {
    for (const id of this.running.keys()) this.stop(id);
  }

  /** What the agent has not heard of yet. */
  takeHeard(): string[] {
    return this.untold.splice(0).flatMap(({ id, texts }) => {
      this.page.unheard.delete(id);
      return texts;
    });
  }
}

export function exitOf(
  child: ChildProcessWithoutNullStreams,
  print: (name: 'stdout' | 'stderr', text: string) => void,
): Promise<number> {
  for (const name of ['stdout', 'stderr'] as const) {
    child[name].setEncoding('utf8').on('data', (text: string) => print(name, text));
  }
  child.stdin.on('error', () => {}); // it has ended
  return new Promise((resolve, reject) => {
    child.on('error', reject).on('close', (code) => resolve(code ?? 130));
  });
}
