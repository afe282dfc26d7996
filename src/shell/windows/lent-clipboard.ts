// The clipboard carries a text to another program, and has afterwards what the person had copied. The system asks for the text
// only when somebody pastes, which tells that it has arrived.
import { attempt } from '../../shared/report.ts';
import { UNRECORDED } from '../clipboard-formats.ts';
import { clipboardUser } from './functions.ts';
import { processOf } from './front-app.ts';
import type { HiddenWindow } from './hidden-window.ts';
import { numberOf, readWhole, supply, writeClipboard, type Part } from './system-clipboard.ts';

const [WANTED, LOST] = [0x305, 0x307] as const;
const TEXT = 13;
const MARKS = Object.entries(UNRECORDED) as Part[];
/** Of secrets, above all. */
const SECRET = 'ExcludeClipboardContentFromMonitorProcessing';
/** The system has recorded it when the person copied it. */
const AGAIN = MARKS.filter(([name]) => name !== SECRET);

/** A secret is cleared after a while by whoever copied it, and must not come back then. */
function whatWasCopied(window: number): Part[] {
  const parts = readWhole(window);
  return parts.some(([format]) => format === numberOf(SECRET)) ? [] : parts;
}

export class LentClipboard {
  private readonly window: HiddenWindow;
  /** What the person had copied. */
  private before: readonly Part[] | null = null;
  private text: Uint8Array | null = null;
  private reader = 0;

  /** `lost`: another program has copied something. */
  constructor(window: HiddenWindow, fetched: () => void, lost: () => void) {
    this.window = window;
    window.on(WANTED, () => {
      const user = clipboardUser();
      // Some programs collect whatever is copied, and not every one says who it is.
      const { text } = this;
      if (!text || (user && processOf(user) !== this.reader)) return;
      attempt(() => {
        supply(TEXT, text);
        fetched();
      });
    });
    window.on(LOST, () => {
      if (this.text) this.before = null; // the person has copied something new
      lost();
    });
  }

  /** `text`: as the system has it; null where the other program is to copy one. `reader`: the process that may have it. */
  lend(text: Uint8Array | null, reader: number): void {
    const before = this.before ?? whatWasCopied(this.window.handle);
    this.text = null;
    writeClipboard(this.window.handle, text ? [...MARKS, [TEXT, null]] : []);
    Object.assign(this, { before, text, reader });
  }

  giveBack(): void {
    const { before } = this;
    this.text = null;
    this.before = null;
    if (before) writeClipboard(this.window.handle, before.length > 0 ? [...before, ...AGAIN] : []);
  }
}
