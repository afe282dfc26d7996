// The latest output of a session that this program keeps itself. Given to a fresh emulator, it brings back the screen and
// the lines above it. Modes that were set in what has been dropped (the alternate screen, bracketed paste, the mouse) are
// remembered apart.

/** About what an emulator with 5,000 lines of history can hold. */
const LIMIT = 2 * 1024 * 1024;

/** So many small pieces in a row become one: each takes several times the memory of the line in it. */
const JOINED = 64;
const SMALL = 64 * 1024;

const ALTERNATE = '\x1b[?1049';
/** Ends the mouse, bracketed paste, a hidden cursor and colours. */
const PLAIN = '\x1b[?1000;1002;1003;1006;2004l\x1b[?25h\x1b[0m';

const MODES = /\x1b\[\?([\d;]+)([hl])/g;
/** Longer than any mode sequence: one may lie across the edge between two pieces. */
const OVERLAP = 32;

/** Questions, which the emulator would answer into the program a second time, and writes to the clipboard. */
const ANSWERED = new RegExp(
  [
    String.raw`\x1b\[[>=?]?[\d;]*[cn]`,
    String.raw`\x1b\[>[\d;]*q`,
    String.raw`\x1b\[\??[\d;]*\$p`,
    String.raw`\x1b\[(?:1[1-9]|2[01])t`,
    String.raw`\x1b\](?:52;[^\x07\x1b]*|[\d;]*;\?)(?:\x07|\x1b\\)`,
    String.raw`\x1bP[$+]q[^\x1b]*\x1b\\`,
  ].join('|'),
  'g',
);

export class Recording {
  private pieces: Uint8Array[] = [];
  /** Pieces before this one have been dropped. */
  private first = 0;
  private size = 0;
  /** Pieces that came since the last look at what can be joined. */
  private loose = 0;
  private readonly modes = new Map<string, string>();
  private edge = '';

  push(bytes: Uint8Array): void {
    this.pieces.push(bytes);
    this.size += bytes.length;
    if (++this.loose === JOINED) this.join();
    while (this.size > LIMIT) this.drop(this.pieces[this.first++]!);
    if (this.first < 1024 || this.first * 2 < this.pieces.length) return;
    this.pieces = this.pieces.slice(this.first);
    this.first = 0;
  }

  get cut(): boolean {
    return this.edge !== '';
  }

  clear(): void {
    for (const piece of this.pieces.slice(this.first)) this.drop(piece);
    this.pieces = [];
    this.first = 0;
    this.loose = 0;
    this.edge = '';
  }

  /** Brings any emulator to the session's present state. */
  replay(): Uint8Array {
    let text = Buffer.concat(this.pieces.slice(this.first)).toString('latin1');
    if (this.cut) text = text.slice(text.indexOf('\n') + 1); // the first line may have lost its beginning
    const modes = [...this.modes].map(([mode, state]) => `\x1b[?${mode}${state}`).join('');
    return Buffer.from(`\x1bc${modes}${text.replace(ANSWERED, '')}`, 'latin1');
  }

  /**
   * What must follow for other output to go on below this one. The alternate screen is left only from inside: elsewhere
   * that would take the cursor up, and the last lines would be written over.
   */
  plain(): Uint8Array {
    const shown = Buffer.from(this.replay());
    const inside = shown.lastIndexOf(`${ALTERNATE}h`) > shown.lastIndexOf(`${ALTERNATE}l`);
    return Buffer.from(inside ? `${ALTERNATE}l${PLAIN}` : PLAIN);
  }

  private join(): void {
    this.loose = 0;
    const last = this.pieces.slice(-JOINED);
    const size = last.reduce((sum, { length }) => sum + length, 0);
    if (size <= SMALL) this.pieces.splice(-JOINED, JOINED, Buffer.concat(last));
  }

  private drop(piece: Uint8Array): void {
    this.size -= piece.length;
    const text = this.edge + Buffer.from(piece.buffer, piece.byteOffset, piece.length).toString('latin1');
    this.edge = text.slice(-OVERLAP);
    if (!text.includes('\x1b[?')) return;
    for (const [, modes = '', state = ''] of text.matchAll(MODES)) {
      for (const mode of modes.split(';')) this.modes.set(mode, state);
    }
  }
}
