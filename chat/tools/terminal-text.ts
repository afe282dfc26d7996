// Reads what a command printed as a terminal would have left it: colours, lines written over by carriage returns and
// cursor moves. Titles, modes, screens and backgrounds are dropped. Sixteen colours fold onto eight.

export type TerminalPiece = readonly [text: string, className: string];

interface Look {
  bold: boolean;
  dim: boolean;
  italic: boolean;
  underline: boolean;
  strike: boolean;
  /** 0 to 7; -1 is the text's own. */
  color: number;
}

type Cell = [character: string, className: string];

const PLAIN: Look = { bold: false, dim: false, italic: false, underline: false, strike: false, color: -1 };
const COLORS = 8;

/** One move of the cursor skips at most so many lines or columns, and all together open at most so many: no output fills the memory. */
const FARTHEST = 2000;
const MOST_SKIPPED = 4000;

const CONTROL = /\[([\d;:?<=>]{0,60})[ -/]{0,2}([@-~])/y;
const STRINGS = ']P^_';
const CHARACTER_SETS = '()*+';

const SWITCHES: ReadonlyMap<number, Partial<Look>> = new Map<number, Partial<Look>>([
  [0, PLAIN],
  [1, { bold: true }],
  [2, { dim: true }],
  [3, { italic: true }],
  [4, { underline: true }],
  [9, { strike: true }],
  [22, { bold: false, dim: false }],
  [23, { italic: false }],
  [24, { underline: false }],
  [29, { strike: false }],
  [39, { color: -1 }],
]);

class Screen {
  readonly rows: Cell[][] = [[]];
  private row = 0;
  private column = 0;
  private look = PLAIN;
  private className = '';
  /** What a change of look leads to: texts with colours repeat a few of them thousands of times. */
  private readonly changes = new Map<string, readonly [Look, string]>();
  private toSkip = MOST_SKIPPED;

  write(character: string): void {
    const cells = this.line();
    this.column = this.reached(cells, this.column);
    while (cells.length < this.column) cells.push([' ', '']);
    cells[this.column++] = [character, this.className];
  }

  private line(): Cell[] {
    const { length } = this.rows;
    // then the last line is the bottom of the screen
    this.row = this.toSkip === 0 && this.row > length ? length - 1 : this.reached(this.rows, this.row);
    while (this.rows.length <= this.row) this.rows.push([]);
    return this.rows[this.row]!;
  }

  /** The place behind what is there, as far as it may still be opened. */
  private reached({ length }: readonly unknown[], place: number): number {
    const skipped = Math.min(Math.max(0, place - length), this.toSkip);
    this.toSkip -= skipped;
    return Math.min(place, length + skipped);
  }

  lineFeed(): void {
    this.row++;
    this.column = 0;
    this.line();
  }

  carriageReturn(): void {
    this.column = 0;
  }

  left(by = 1): void {
    this.column = Math.max(0, this.column - by);
  }

  control(parameters: string, final: string): void {
    const isPrivate = parameters >= '<'; // begins with one of <, =, > and ?
    const asked = Number(isPrivate ? parameters.slice(1) : parameters);
    const count = Number.isInteger(asked) && asked > 0 ? Math.min(asked, FARTHEST) : 1;
    if (final === 'm' && !isPrivate) this.setLook(parameters);
    else if (final === 'K') this.erase(parameters);
    else if (final === 'D') this.left(count);
    else if (final === 'C') this.column += count;
    else if (final === 'G') this.column = count - 1;
    else if ('ABEF'.includes(final)) {
      this.row = Math.max(0, this.row + (final === 'A' || final === 'F' ? -count : count));
      if (final === 'E' || final === 'F') this.column = 0;
    }
  }

  private erase(parameters: string): void {
    const cells = this.line();
    if (parameters === '' || parameters === '0') cells.length = Math.min(cells.length, this.column);
    else if (parameters === '1') cells.fill([' ', ''], 0, this.column + 1);
    else if (parameters === '2') cells.length = 0;
  }

  private setLook(parameters: string): void {
    const change = `${parameters} ${this.className}`;
    let next = this.changes.get(change);
    if (!next) this.changes.set(change, (next = this.changedLook(parameters)));
    [this.look, this.className] = next;
  }

  private changedLook(parameters: string): [Look, string] {
    let { look } = this;
    const codes = parameters.split(/[;:]/).map((code) => Number(code) || 0);
    for (let at = 0; at < codes.length; at++) {
      const code = codes[at]!;
      const kind = codes[at + 1];
      if ((code === 38 || code === 48) && (kind === 5 || kind === 2)) {
        const color = codes[at + 2] ?? 0;
        if (code === 38) look = { ...look, color: kind === 5 && color < 16 ? color % COLORS : -1 };
        at += kind === 5 ? 2 : 4;
      } else if ((code >= 30 && code <= 37) || (code >= 90 && code <= 97)) {
        look = { ...look, color: code % 10 };
      } else look = { ...look, ...SWITCHES.get(code) };
    }
    const { color, ...switches } = look;
    const on = (Object.keys(switches) as (keyof typeof switches)[]).filter((name) => switches[name]);
    return [look, [...on, ...(color < 0 ? [] : [color])].map((name) => `ansi-${name}`).join(' ')];
  }
}

/** Where reading goes on after the escape character at `at`. */
function escape(text: string, at: number, screen: Screen): number {
  const next = text[at + 1] ?? '';
  if (next === '[') {
    CONTROL.lastIndex = at + 1;
    const sequence = CONTROL.exec(text);
    if (!sequence) return at + 2;
    screen.control(sequence[1]!, sequence[2]!);
    return at + 1 + sequence[0].length;
  }
  if (next && STRINGS.includes(next)) {
    const end = /\x07|\x1b\\/g;
    end.lastIndex = at + 2;
    return end.exec(text) ? end.lastIndex : text.length;
  }
  return at + (next && CHARACTER_SETS.includes(next) ? 3 : 2);
}

function joined(cells: readonly Cell[]): TerminalPiece[] {
  const pieces: [string, string][] = [];
  for (const [character, className] of cells) {
    const last = pieces.at(-1);
    if (last?.[1] === className) last[0] += character;
    else pieces.push([character, className]);
  }
  return pieces;
}

/** The lines of a text, each in pieces of one look. There is always one. */
export function terminalLines(text: string | undefined): TerminalPiece[][] {
  const source = text ?? '';
  const screen = new Screen();
  for (let at = 0; at < source.length;) {
    const character = String.fromCodePoint(source.codePointAt(at)!);
    if (character === '\x1b') {
      at = escape(source, at, screen);
      continue;
    }
    at += character.length;
    if (character === '\n') screen.lineFeed();
    else if (character === '\r') {
      if (source[at] !== '\n') screen.carriageReturn();
    } else if (character === '\b') screen.left();
    else if (character === '\t' || (character >= ' ' && character !== '\x7f')) screen.write(character);
  }
  const { rows } = screen;
  while (rows.length > 1 && rows.at(-1)!.length === 0) rows.pop();
  return rows.map(joined);
}
