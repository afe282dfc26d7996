// What is done to a terminal of tmux while a card shows it.
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { stripVTControlCharacters } from 'node:util';
import { told } from '../method.ts';
import type { Result } from '../run-program.ts';
import { drainedInFolder } from '../terminals/in-folder.ts';
import type { Machine } from '../terminals/machine.ts';
import type { Place } from '../terminals/places.ts';
import type { Start } from '../terminals/session.ts';
import { joined } from '../terminals/tmux.ts';
import { socketOf, type ServerName } from '../terminals/tmux-servers.ts';

/** To an agent an Enter that comes with a paste is a part of it. Shells take the two apart. */
const SETTLE_MS = 250;

/** Keys of their own in a terminal, such as one that ends the paste. */
export const CONTROLS = /[\0-\x08\x0b\x0c\x0e-\x1f\x7f-\x9f]/g;

/** The lines of a screen, and where the cursor stands in them. */
export interface Look {
  readonly rows: readonly string[];
  /** The same with blanks in the place of what is drawn faintly, such as a hint in an empty field. */
  readonly written: readonly string[];
  readonly x: number;
  readonly y: number;
}

const FAINT = '2';
const NORMAL = new Set(['', '0', '22']);

/** `drawn`: with its colours, which go on from line to line. */
export function withoutFaint(drawn: string): string {
  let isFaint = false;
  return drawn.replace(/\x1b\[([\d;]*)m|[^\x1b\n]+/g, (piece, codes?: string) => {
    if (codes === undefined) return isFaint ? ' '.repeat(piece.length) : piece;
    if (/^[345]8;/.test(codes)) return ''; // the parts of a colour
    for (const code of codes.split(';')) isFaint = code === FAINT || (isFaint && !NORMAL.has(code));
    return '';
  });
}

export class Pane {
  private readonly machine: Machine;
  private readonly socket: readonly string[];
  private readonly target: string;

  /** `target` is the pane's id or, with a colon behind it, a session's name. */
  constructor({ machine, tmux }: Place, server: ServerName, target: string) {
    this.machine = machine;
    this.socket = tmux ? socketOf(tmux, server) : [];
    this.target = target;
  }

  /** Puts another program in the place of the one that runs. Whoever looks at the pane keeps looking. */
  async restart(start: Start): Promise<void> {
    const { code, stderr } = await this.run('respawn-pane', ['-k'], await drainedInFolder(this.machine, start));
    if (code !== 0) throw told('failed', 'O agente não recomeçou: %@', stderr.trim());
  }

  async press(...keys: readonly string[]): Promise<void> {
    await this.run('send-keys', [], keys);
  }

  /** As if it were typed, without the Enter at its end. */
  async type(text: string): Promise<void> {
    await this.run('send-keys', ['-l'], ['--', text]);
  }

  /** Types a whole line in place of what the person may have begun. */
  async enter(line: string): Promise<void> {
    await this.press('C-u');
    await this.type(line);
    await this.press('Enter');
  }

  /** Pastes the text as one piece, so that its line ends send nothing, and then sends it to an agent. */
  async send(text: string): Promise<void> {
    await this.paste(text);
    await pause(SETTLE_MS);
    await this.press('Enter');
  }

  async paste(text: string): Promise<void> {
    const buffer = `kestrun-${randomUUID()}`;
    const load = ['tmux', '-u', ...this.socket, 'load-buffer', '-b', buffer, '-'];
    const { code, stderr } = await this.machine.run(load, Buffer.from(text.replace(CONTROLS, ' ')));
    if (code !== 0) throw told('failed', 'O tmux não levou o texto: %@', stderr.trim());
    // a paste into a pane whose program has just ended would end tmux (seen with 3.3a), and every session with it
    const paste = `paste-buffer -d -p -r -b ${buffer} -t '${this.target}'`;
    await this.run('if-shell', ['-F'], ['#{pane_dead}', `delete-buffer -b ${buffer}`, paste]);
  }

  /** The text on the screen, and so many lines above it. */
  async text(above = 0): Promise<string> {
    return (await this.run('capture-pane', ['-p', '-J', '-S', String(-above)], [])).stdout;
  }

  /** null where nobody can tell. */
  async look(): Promise<Look | null> {
    const at = ['-p', '-t', this.target];
    const both = joined([
      ['display-message', ...at, '#{cursor_x} #{cursor_y}'],
      ['capture-pane', '-e', ...at],
    ]);
    const { stdout } = await this.machine.run(['tmux', '-u', ...this.socket, ...both]);
    const [cursor = '', ...rows] = stripVTControlCharacters(stdout).split('\n');
    const [, ...written] = stripVTControlCharacters(withoutFaint(stdout)).split('\n');
    const [x = 0, y = 0] = cursor.split(' ').map(Number);
    return { rows, written, x, y };
  }

  private run(command: string, options: readonly string[], rest: readonly string[]): Promise<Result> {
    const line = joined([[command, ...options, '-t', this.target, ...rest]]);
    return this.machine.run(['tmux', '-u', ...this.socket, ...line]);
  }
}
