// The emulator keeps some 1,200 bytes for each line that has scrolled away, though few are ever read again. So they are
// soon packed into text, in a sixth of the room. Whoever reads a line finds it as it was: the emulator's list unpacks it on
// the way, and later it is packed again. A line that was read is therefore not to be kept: its cells may go.

import type { ITerminalAddon, Terminal } from '@xterm/xterm';

/** Three numbers for each cell: its sign with its width, the look of the text and that of the ground. */
interface Line {
  _data: Uint32Array;
}

/** The emulator's list of lines. */
interface Lines {
  get(index: number): Line;
  set(index: number, line: Line | PackedLine): void;
  /** Makes the first line the last one, to be written over. */
  recycle(): Line;
  readonly length: number;
}

const PACK_MS = 1000;
/** What the page can do between two frames. */
const SLICE_MS = 6;

const CODE = 0xffff;
const NOTHING = new Uint32Array();

/** For each stretch of cells that look alike: the first one, and what they share. */
type Looks = number[];

const sameLooks = (one: Looks, other: Looks): boolean =>
  one.length === other.length && one.every((value, index) => value === other[index]);

let lastLooks: Looks = [];

export class PackedLine {
  private readonly line: Line;
  private readonly cells: number;
  private readonly text: string;
  private readonly looks: Looks;

  private constructor(line: Line, cells: number, text: string, looks: Looks) {
    this.line = line;
    this.cells = cells;
    this.text = text;
    this.looks = lastLooks = sameLooks(looks, lastLooks) ? lastLooks : looks; // most lines share theirs
    line._data = NOTHING;
  }

  /** None where almost every cell looks different: packed, such a line would be no smaller. */
  static of(line: Line): PackedLine | undefined {
    const { _data: data } = line;
    const codes = new Uint16Array(data.length / 3);
    const looks: Looks = [];
    let length = 0;
    let [above, text, ground] = [-1, 0, 0];
    for (let cell = 0, at = 0; cell < codes.length; cell++, at += 3) {
      codes[cell] = data[at]!;
      if (codes[cell]) length = cell + 1;
      if ((data[at]! & ~CODE) === above && data[at + 1] === text && data[at + 2] === ground) continue;
      [above, text, ground] = [data[at]! & ~CODE, data[at + 1]!, data[at + 2]!];
      if (looks.push(cell, above, text, ground) > codes.length) return undefined;
    }
    return new PackedLine(line, codes.length, String.fromCharCode(...codes.subarray(0, length)), looks);
  }

  unpack(): Line {
    const { cells, line, looks, text } = this;
    const data = new Uint32Array(3 * cells);
    for (let look = 0; look < looks.length; look += 4) {
      const end = looks[look + 4] ?? cells;
      for (let cell = looks[look]!; cell < end; cell++) {
        data[3 * cell] = text.charCodeAt(cell) | looks[look + 1]!; // nothing stands behind the end of the text
        data[3 * cell + 1] = looks[look + 2]!;
        data[3 * cell + 2] = looks[look + 3]!;
      }
    }
    line._data = data;
    return line;
  }
}

/** Reads a line as it lies in the list. */
let read: ((this: Lines, index: number) => Line | PackedLine) | undefined;

/** All lists have these functions in common, so that the browser can still compile them into the code that prints. */
function unpackWhenRead(lists: Lines): void {
  const { get, recycle } = lists;
  read = get;
  lists.get = function (index) {
    const line = get.call(this, index) as (Line & Partial<PackedLine>) | undefined;
    if (!line?.unpack) return line!; // asked for each line of a flood, so without `instanceof`
    const unpacked = line.unpack();
    this.set(index, unpacked);
    return unpacked;
  };
  lists.recycle = function () {
    const line = recycle.call(this) as Line & Partial<PackedLine>;
    return line.unpack ? this.get(this.length - 1) : line;
  };
}

export class LinePacker implements ITerminalAddon {
  private terminal!: Terminal;
  private timer: ReturnType<typeof setTimeout> | undefined;

  activate(terminal: Terminal): void {
    this.terminal = terminal;
    if (!read) unpackWhenRead(Object.getPrototypeOf(this.lines) as Lines);
    terminal.onWriteParsed(() => this.later());
    terminal.onRender(() => this.later()); // somebody may have read old lines
  }

  private get lines(): Lines {
    type Inside = { _core: { _bufferService: { buffers: { normal: { lines: Lines } } } } };
    return (this.terminal as unknown as Inside)._core._bufferService.buffers.normal.lines;
  }

  private later(): void {
    this.timer ??= setTimeout(() => {
      this.timer = undefined;
      if (!this.pack(performance.now() + SLICE_MS)) this.later();
    }, PACK_MS);
  }

  /** Packs what has left the screen. Answers whether it came through before the time was up. */
  pack(until = Infinity): boolean {
    const { lines, terminal } = this;
    for (let index = terminal.buffer.normal.baseY - 1; index >= 0; index--) {
      const line = read!.call(lines, index);
      const packed = line instanceof PackedLine ? undefined : PackedLine.of(line);
      if (!packed) continue;
      lines.set(index, packed);
      if (performance.now() > until) return false;
    }
    return true;
  }

  dispose(): void {
    clearTimeout(this.timer);
  }
}
