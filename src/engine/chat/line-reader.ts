/** A program that prints without ever ending its line must not fill the memory. */
const LONGEST_LINE = 64 * 1024 * 1024;

/** Cuts what a program prints into lines. One that is too long is left out whole. */
export class LineReader {
  private readonly take: (line: string) => void;
  private readonly longest: number;
  private pieces: Buffer[] = [];
  private size = 0;

  constructor(take: (line: string) => void, longest = LONGEST_LINE) {
    this.take = take;
    this.longest = longest;
  }

  push(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(10); end >= 0; end = chunk.indexOf(10, start)) {
      this.add(chunk.subarray(start, end));
      this.finish();
      start = end + 1;
    }
    this.add(chunk.subarray(start));
  }

  /** What came after the last line's end is a line too. */
  finish(): void {
    const { pieces, size } = this;
    this.pieces = [];
    this.size = 0;
    if (size > 0 && size <= this.longest) this.take(Buffer.concat(pieces).toString('utf8'));
  }

  private add(piece: Buffer): void {
    if (piece.length === 0) return;
    this.size += piece.length;
    if (this.size <= this.longest) this.pieces.push(piece);
    else this.pieces = [];
  }
}
