// The system's clipboard: that of the X11 desktop where there is one, else another, such as the browser's own, which knows
// fewer formats.
import type { ClipboardFormats, SystemClipboard } from './clipboard-formats.ts';
import type { ShellWindow } from './window.ts';
import { XClipboard } from './x-clipboard.ts';
import type { XDisplay } from './x-display.ts';

/** Through a page, whose browser allows text, pictures and private formats that begin with "web". */
export class PageClipboard implements SystemClipboard {
  /**
   * Asked at each use, so that the window open at that moment is taken.
   */
  private readonly page: () => ShellWindow | null;

  constructor(page: () => ShellWindow | null) {
    this.page = page;
  }

  async readText(): Promise<string> {
    // Without text on the clipboard this gives an empty string, not null.
    return Buffer.from((await this.read('text/plain')) ?? '').toString();
  }

  readSelectionText(): Promise<string> {
    return Promise.resolve('');
  }

  async read(format: string): Promise<Uint8Array | null> {
    // The first item that has the format wins. The format is put in as a JSON literal, so quotes
    // in it cannot break the script, and the bytes return as base64 text.
    const found = await this.run(`(async (format) => {
      for (const item of await navigator.clipboard.read()) {
        if (!item.types.includes(format)) continue;
        const bytes = new Uint8Array(await (await item.getType(format)).arrayBuffer());
        return btoa(bytes.reduce((text, byte) => text + String.fromCharCode(byte), ''));
      }
      return null;
    })(${JSON.stringify(format)})`);
    // Empty content comes as an empty string and gives an empty buffer; only a format that is not
    // offered gives null.
    return typeof found === 'string' ? Buffer.from(found, 'base64') : null;
  }

  async write(formats: ClipboardFormats): Promise<void> {
    // Texts and bytes alike become base64, since the script receives them as JSON; a text is
    // stored as UTF-8.
    const parts = Object.entries(formats).map(([name, content]) => [name, Buffer.from(content).toString('base64')]);
    await this.run(`(async (parts) => {
      const blob = ([type, text]) => [type, new Blob([Uint8Array.from(atob(text), (part) => part.charCodeAt(0))], { type })];
      await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(parts.map(blob)))]);
    })(${JSON.stringify(parts)})`);
  }

  clear(): Promise<void> {
    return this.write({ 'text/plain': '' });
  }

  handOver(): Promise<void> {
    return Promise.resolve();
  }

  private async run(expression: string): Promise<unknown> {
    const page = this.page();
    // Fails instead of answering null, which for a read would mean that the format is not there.
    if (!page) throw new Error('no window is open to reach the clipboard through');
    return page.runWithClipboard(expression);
  }
}

/** Decides at its first use, so that a start does not wait for the desktop. */
export class Clipboard implements SystemClipboard {
  private readonly display: () => Promise<XDisplay | null>;
  private readonly otherwise: SystemClipboard;
  /**
   * Holds the promise and not its result, so that calls made at the same time share one choice.
   */
  private chosen: Promise<SystemClipboard> | null = null;
  /** Who copies and pastes at once means the new content. */
  private written: Promise<unknown> = Promise.resolve();

  constructor(display: () => Promise<XDisplay | null>, otherwise: SystemClipboard) {
    this.display = display;
    this.otherwise = otherwise;
  }

  readText(): Promise<string> {
    return this.ask((system) => system.readText());
  }

  readSelectionText(): Promise<string> {
    return this.ask((system) => system.readSelectionText());
  }

  read(format: string): Promise<Uint8Array | null> {
    return this.ask((system) => system.read(format));
  }

  write(formats: ClipboardFormats): Promise<void> {
    return this.change((system) => system.write(formats));
  }

  clear(): Promise<void> {
    return this.change((system) => system.clear());
  }

  async handOver(): Promise<void> {
    // When the clipboard was never used, there is nothing to hand over, and no display is opened
    // just to end.
    if (this.chosen) await (await this.chosen).handOver();
  }

  /** For every way of pasting, also that of terminals. */
  writeEverywhere(text: string): Promise<void> {
    // Both writes are one change, so no read through this class can come between them.
    return this.change(async (system) => {
      await system.write({ 'text/plain': text });
      if (system instanceof XClipboard) await system.writeSelection(text);
    });
  }

  /** Null where the desktop has no such clipboard. */
  async ofX11(): Promise<XClipboard | null> {
    const system = await this.system();
    return system instanceof XClipboard ? system : null;
  }

  private async ask<T>(read: (system: SystemClipboard) => Promise<T>): Promise<T> {
    // Waits for the changes asked for so far, also those not yet finished: after `write` a
    // `readText` sees the new text even if nobody awaited the write. Reads do not wait for each
    // other.
    await this.written;
    return read(await this.system());
  }

  private change(run: (system: SystemClipboard) => Promise<void>): Promise<void> {
    // Changes form a queue, each starting when the one before has ended, so the last one asked for
    // is the one that stays.
    const changed = this.written.then(async () => run(await this.system()));
    // The queue goes on after a failure, while the caller still gets the rejection through
    // `changed`.
    this.written = changed.catch(() => {});
    return changed;
  }

  private system(): Promise<SystemClipboard> {
    // The choice is made once and kept: X11 where there is a display, else the other clipboard.
    this.chosen ??= this.display().then((display) => (display ? new XClipboard(display) : this.otherwise));
    return this.chosen;
  }
}
