// What the person has typed since the last Enter, as far as plain keys tell it. Only the program itself knows what arrows,
// completions and commands have made of it: then nothing is told until the next line.

/** What terminals tell by themselves: keyboard and mouse, and answers to a program's questions. */
const TOLD = /\x1b(\[[IO]|\[<[\d;]+[Mm]|\[[?>\d;]*[cRnuy]|[\]P][^\x07\x1b]*(\x07|\x1b\\))/g;

const PASTE = /\x1b\[200~([^\x1b]*)\x1b\[201~/g;

/** Whatever brings more at once is no prompt, and must not be held up. */
const MOST_BYTES = 20_000;

export class Unsent {
  /** null: nobody knows. */
  private known: string | null = '';

  get text(): string {
    return this.known ?? '';
  }

  take(bytes: Uint8Array): void {
    if (bytes.length > MOST_BYTES) {
      this.known = null;
      return;
    }
    const typed = Buffer.from(bytes)
      .toString()
      .replace(TOLD, '')
      .replace(PASTE, (_, text: string) => text.replaceAll('\r', '\n'))
      .replaceAll('\x1b\r', '\n');
    for (const letter of typed) this.known = after(this.known, letter);
  }
}

function after(known: string | null, letter: string): string | null {
  if (letter === '\r' && known?.endsWith('\\')) return `${known.slice(0, -1)}\n`; // the text goes on
  if (letter === '\r' || letter === '\x03' || letter === '\x15') return '';
  if (known === null) return null;
  if (letter === '\x7f') return [...known].slice(0, -1).join('');
  return letter >= ' ' || letter === '\n' ? known + letter : null;
}
