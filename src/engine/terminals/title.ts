// The title that a terminal's programs have set last, read out of what they print.

const TITLE = /\x1b\][02];([^\x07\x1b]*)(?:\x07|\x1b\\)/g;
/** One may lie across the edge between two pieces. */
const LONGEST = 300;

export class Title {
  text = '';
  private edge = '';

  push(bytes: Uint8Array): void {
    const printed = this.edge + Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('latin1');
    this.edge = printed.slice(-LONGEST);
    if (!printed.includes('\x1b]')) return;
    const [, last] = [...printed.matchAll(TITLE)].at(-1) ?? [];
    if (last !== undefined) this.text = Buffer.from(last, 'latin1').toString();
  }
}
