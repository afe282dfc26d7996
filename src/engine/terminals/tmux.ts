// Sessions in tmux, on a socket of their own. They outlive this program, and a later one finds them by their names, which
// are the ids of their cards. A program's ended pane stays until somebody has seen its last lines.
import { setTimeout as pause } from 'node:timers/promises';
import { historyFeed } from '../../shared/term-history.ts';
import { told } from '../method.ts';
import { word } from '../quoted.ts';
import type { Result } from '../run-program.ts';
import { drainedInFolder } from './in-folder.ts';
import type { Machine } from './machine.ts';
import type { Exit, Keeper, Size, Start, View, Viewer } from './session.ts';
import { TmuxView } from './tmux-view.ts';

/** Lines that stay readable after the end, and that a full session costs about 5 MB for. */
const HISTORY = 10_000;
const LAST_LINES = 5000;

const SHOW_CURSOR = '\x1b[?25h';

/** Other options than these are tmux's own business; `-q` passes over what an older tmux does not know. */
const SETTINGS: readonly (readonly string[])[] = [
  ['set', '-s', 'escape-time', '0'],
  ['set', '-s', 'set-clipboard', 'on'],
  // tmux tells every program of every card what it has kept, so it keeps nothing, nor what an older version of this has left
  ['set', '-s', 'buffer-limit', '1'],
  ['set', '-gq', 'pane-set-clipboard', 'delete-buffer'],
  ['set', '-sq', 'terminal-features[50]', 'xterm-256color:RGB:clipboard:cstyle:focus:strikethrough:title:usstyle'],
  ['set', '-sq', 'terminal-features[51]', 'xterm-256color:hyperlinks'],
  ['set', '-g', 'default-terminal', 'tmux-256color'],
  ['set', '-g', 'history-limit', String(HISTORY)],
  ['set', '-g', 'status', 'off'],
  ['set', '-g', 'mouse', 'on'],
  ['set', '-g', 'focus-events', 'on'],
  ['set', '-g', 'set-titles', 'on'],
  ['set', '-g', 'set-titles-string', '#T'],
  ['set', '-gq', 'allow-passthrough', 'on'],
  ['set', '-g', 'automatic-rename', 'off'],
  ['set', '-g', 'remain-on-exit', 'on'],
  ['set', '-gq', 'remain-on-exit-format', ''],
  // tells the view that the program has ended; without a view tmux would show an error in the next one that opens
  ['set-hook', '-g', 'pane-died', `if-shell -F '#{session_attached}' "detach-client -s ''"`],
  ['set', '-g', 'word-separators', ' ()[]{}\',"`'], // a path is one word
  ['set', '-g', 'prefix', 'None'],
  ['unbind-key', '-a', '-T', 'root'], // every key and click belongs to the program
  ...wheel('WheelUpPane', 'Up'),
  ...wheel('WheelDownPane', 'Down'),
  ...copies('DoubleClick1Pane', 'select-word'),
  ...copies('TripleClick1Pane', 'select-line'),
];

/** A full-screen program that does not read the mouse gets arrow keys, as in other terminals. */
function wheel(event: string, key: string): string[][] {
  const arrows = `if-shell -F '#{alternate_on}' 'send-keys -N 3 ${key}'`;
  return [['bind-key', '-T', 'root', event, 'if-shell', '-F', '#{mouse_any_flag}', 'send-keys -M', arrows]];
}

/** The window holds back single presses only, and selects with them. The marked text shows for a moment. */
function copies(event: string, select: string): string[][] {
  const copy = `copy-mode -H ; send-keys -X ${select} ; run-shell -d 0.3 ; send-keys -X copy-pipe-and-cancel`;
  return [['bind-key', '-T', 'root', event, 'if-shell', '-F', '#{mouse_any_flag}', 'send-keys -M', copy]];
}

/**
 * The folder of the program that has the keyboard. Of one that runs for another account, such as `sudo`, Linux does not tell
 * it, and tmux would name the folder where the terminal began: the shell's own is meant then.
 */
const DIRECTORY = `
pane=$1
shift
first=$("$@" display-message -p -t "$pane" '#{pane_pid}')
front() { echo "$6"; }
{
  read -r line <"/proc/$first/stat"
  case $(tr '\\0' ' ' <"/proc/$first/cmdline") in
    '/bin/sh -c '*) shell=$(cat "/proc/$first/task/$first/children") ;; # it runs under a small one
    *) shell=$first ;;
  esac
  for pid in $(front \${line##*) }) $shell; do readlink "/proc/$pid/cwd" && exit; done
} 2>/dev/null
exec "$@" display-message -p -t "$pane" '#{pane_current_path}'
`;

interface PaneState {
  dead: boolean;
  code: number | null;
}

export class Tmux implements Keeper {
  private readonly machine: Machine;
  private readonly program: readonly string[];
  private readonly shared: boolean;

  /** `socket` are the options that name it. Sessions that are `shared` may be open in other terminals too. */
  constructor(machine: Machine, socket: readonly string[], { shared = false } = {}) {
    this.machine = machine;
    this.shared = shared;
    this.program = ['tmux', '-u', ...socket, '-f', '/dev/null'];
  }

  async view(id: string, start: () => Promise<Start>, size: Size, viewer: Viewer): Promise<View> {
    const state = await this.state(id);
    if (!state) await this.create(id, await start(), size);
    const attach = joined([
      // a client whose connection broke would hold it to its size
      ['attach-session', ...(this.shared ? [] : ['-d']), '-t', session(id)],
      ['if-shell', '-F', '-t', pane(id), '#{pane_dead}', 'detach-client'], // it has ended in the meantime
    ]);
    const view = new TmuxView(viewer, () => this.ending(id, viewer));
    if (state?.dead) view.finish();
    else view.open(this.machine, [...this.program, ...attach], size);
    return view;
  }

  async history(id: string, lines: number): Promise<string> {
    const { code, stdout } = await this.run(
      ['display-message', '-p', '-t', pane(id), '#{alternate_on} #{history_size}'],
      ['capture-pane', '-p', '-e', '-J', '-S', `-${lines}`, '-t', pane(id)], // a line that wraps is one line
    );
    const end = stdout.indexOf('\n');
    const scrolled = /^0? [1-9]/.test(stdout.slice(0, end));
    if (code !== 0 || !scrolled) return '';
    const whole = stdout.slice(end + 1).split('\n');
    return whole.map((line) => line.trimEnd()).join('\n'); // joined, tmux also keeps the blanks that nobody wrote
  }

  async directory(id: string): Promise<string | null> {
    const { code, stdout } = await this.machine.run(['sh', '-c', DIRECTORY, 'sh', pane(id), ...this.program]);
    return (code === 0 && stdout.replace(/\n$/, '')) || null;
  }

  /** The program clears its screen upon Ctrl+L, and tmux keeps what was there as history: that goes last. */
  async clear(id: string): Promise<void> {
    await this.run(['send-keys', '-t', pane(id), 'C-l']);
    await pause(100);
    await this.run(['clear-history', '-t', pane(id)]);
  }

  /** The card's shell does not lead its terminal, so nobody else tells it that the terminal closes. */
  async end(id: string): Promise<void> {
    const tell = ['run-shell', '-t', pane(id), 'pkill -HUP -P #{pane_pid} || :'];
    // without its target, `run-shell` would take the pane of another card: the first command stops the others then
    await this.run(['has-session', '-t', session(id)], tell, ['kill-session', '-t', session(id)]);
  }

  async runs(id: string): Promise<boolean> {
    return (await this.state(id))?.dead === false;
  }

  async screen(id: string): Promise<Uint8Array | null> {
    const text = await this.lastLines(id);
    return text === '' ? null : Buffer.from(`${historyFeed(text)}${SHOW_CURSOR}`);
  }

  /** It also works inside another tmux, which would refuse a session within itself. */
  async attachLine(id: string): Promise<string> {
    const state = await this.state(id);
    if (!state || state.dead) return '';
    return ['env', '-u', 'TMUX', ...this.program, 'attach-session', '-t', session(id)].map(word).join(' ');
  }

  async count(): Promise<number> {
    const { stdout } = await this.run(['list-panes', '-a', '-F', '#{pane_dead} #{session_id}']);
    return new Set(stdout.split('\n').filter((line) => line.startsWith('0 '))).size;
  }

  private run(...commands: readonly (readonly string[])[]): Promise<Result> {
    return this.machine.run([...this.program, ...joined(commands)]);
  }

  private async state(id: string): Promise<PaneState | null> {
    const format = '#{pane_dead} #{pane_dead_status}';
    const { code, stdout } = await this.run(['list-panes', '-t', session(id), '-F', format]);
    if (code !== 0) return null;
    const [dead, status] = stdout.trim().split(' ');
    return { dead: dead === '1', code: status ? Number(status) : null };
  }

  private async create(id: string, start: Start, { cols, rows }: Size): Promise<void> {
    const size = ['-x', String(cols), '-y', String(rows)];
    const program = await drainedInFolder(this.machine, start);
    const session = ['new-session', '-d', '-s', sessionName(id), ...size, ...program];
    let made = await this.run(...SETTINGS, session);
    // a server ends with its last session, also while it is asked for the next one
    for (let again = 0; again < 5 && made.stderr.includes('server exited'); again++) {
      made = await this.run(...SETTINGS, session);
    }
    if (made.code !== 0 && !made.stderr.includes('duplicate session')) {
      throw told('failed', 'O tmux não abriu a sessão: %@', made.stderr.trim());
    }
  }

  /** Shows what an ended program left, and then forgets the session: the next view starts it anew. */
  private async ending(id: string, viewer: Viewer): Promise<Exit> {
    const isLost = (): boolean => this.machine.connected === false;
    if (isLost()) return { code: null, reason: 'lost' };
    const state = await this.state(id).catch((error: unknown) => {
      if (isLost()) return null;
      throw error;
    });
    // a connection may end a moment after the sessions on it
    if (!state) return { code: null, reason: isLost() ? 'lost' : 'ended' };
    if (!state.dead) return { code: null, reason: 'detached' };
    viewer.data(Buffer.from(`\x1bc${historyFeed(await this.lastLines(id))}`));
    await this.end(id);
    return { code: state.code, reason: 'ended' };
  }

  /** With the screen, as far as something stands there. */
  private async lastLines(id: string): Promise<string> {
    const last = await this.run(['capture-pane', '-p', '-e', '-S', `-${LAST_LINES}`, '-t', pane(id)]);
    return last.code === 0 ? last.stdout.replace(/\s+$/, '') : '';
  }
}

/** In tmux's own language a colon and a dot end a session's name. */
const sessionName = (id: string): string => id.replace(/[^\w-]/g, '_');
/** tmux's own ids, such as `$3`, name a session as they are. */
const session = (id: string): string => (/^\$\d+$/.test(id) ? id : `=${sessionName(id)}`);
const pane = (id: string): string => `${session(id)}:`;

/** Several commands of tmux as one call. A semicolon at an argument's end would begin the next command. */
export function joined(commands: readonly (readonly string[])[]): string[] {
  return commands.flatMap((command, index) => [
    ...(index > 0 ? [';'] : []),
    ...command.map((argument) => argument.replace(/;$/, '\\;')),
  ]);
}
