// The clipboard of an X11 desktop. Whoever copied last owns it and hands out the content on request, format by format;
// this way one copy can carry file lists, private formats and marks for password managers side by side. Some owners hand
// out what they have under any name, so only formats of their list are asked for. Content that does not fit into one
// request goes in pieces: the reader takes each away before the next one comes.
import { Signal } from '../shared/signal.ts';
import type { ClipboardFormats, SystemClipboard } from './clipboard-formats.ts';
import { PROPERTY_CHANGE, words, type XDisplay, type XEvent } from './x-display.ts';

/** The server takes requests of up to 256 KiB. */
const PIECE = 128 * 1024;
const PATIENCE = 3000;
const TEXT = ['UTF8_STRING', 'text/plain;charset=utf-8', 'text/plain', 'STRING', 'TEXT'];
/** The formats that a text is read in, the best first. `STRING` is Latin-1, whatever the desktop speaks. */
const READ_TEXT = ['UTF8_STRING', 'text/plain;charset=utf-8', 'text/plain', 'STRING'];
/** What is given back of another program's copy: some offer a dozen more, and take their time for each. */
const GIVEN_BACK = [
  ...TEXT,
  ...['text/html', 'image/png', 'text/uri-list', 'x-special/gnome-copied-files', 'x-kde-passwordManagerHint'],
];

const DELETED = 1;

export class XClipboard implements SystemClipboard {
  private readonly display: XDisplay;
  private readonly window: number;
  /** Another program has copied something. */
  readonly lost = new Signal<void>();
  /** The window that has just fetched a content. */
  readonly fetched = new Signal<number>();
  /** What is offered, by format, in each selection that is this program's. */
  private readonly offered = new Map<number, ReadonlyMap<number, Buffer>>();
  private reading: Promise<unknown> = Promise.resolve();

  constructor(display: XDisplay) {
    this.display = display;
    const { client } = display;
    this.window = client.AllocID();
    client.CreateWindow(this.window, display.root, 0, 0, 1, 1);
    client.ChangeWindowAttributes(this.window, { eventMask: PROPERTY_CHANGE });
    display.events.on((event) => {
      if (event.name === 'SelectionRequest') void this.answer(event);
      else if (event.name === 'SelectionClear') void this.cleared(event.selection);
    });
  }

  readText(): Promise<string> {
    return this.text('CLIPBOARD');
  }

  readSelectionText(): Promise<string> {
    return this.text('PRIMARY');
  }

  async read(format: string): Promise<Uint8Array | null> {
    const [target] = await this.offers('CLIPBOARD', [format]);
    return target ? this.get('CLIPBOARD', target.atom) : null;
  }

  /** As if this text were selected: terminals paste that. */
  async writeSelection(text: string): Promise<void> {
    const formats = await Promise.all(TEXT.map((format) => this.display.atom(format)));
    await this.own(new Map(formats.map((format) => [format, Buffer.from(text)])), 'PRIMARY');
  }

  async selectionOwner(): Promise<number> {
    return this.owner('PRIMARY');
  }

  async write(formats: ClipboardFormats): Promise<void> {
    const offered = new Map<number, Buffer>();
    for (const [name, content] of Object.entries(formats)) {
      const bytes = Buffer.from(content);
      for (const format of name === 'text/plain' ? TEXT : [name]) offered.set(await this.display.atom(format), bytes);
    }
    await this.own(offered);
  }

  clear(): Promise<void> {
    return this.own(new Map());
  }

  /** Empties it for a moment. What was copied comes back with the answer. */
  async borrow(): Promise<() => Promise<void>> {
    const content = new Map<number, Buffer>();
    for (const { atom } of await this.offers('CLIPBOARD', GIVEN_BACK)) {
      const bytes = await this.get('CLIPBOARD', atom);
      if (bytes) content.set(atom, bytes);
    }
    await this.clear();
    return () => this.own(content);
  }

  /** Leaves the content with the desktop's clipboard manager, if there is one: it would end with this process. */
  async handOver(): Promise<void> {
    if (!this.offered.get(await this.display.atom('CLIPBOARD'))?.size) return;
    if (!(await this.owner('CLIPBOARD_MANAGER'))) return;
    await this.convert('CLIPBOARD_MANAGER', await this.display.atom('SAVE_TARGETS'));
  }

  private async own(offered: ReadonlyMap<number, Buffer>, name = 'CLIPBOARD'): Promise<void> {
    const selection = await this.display.atom(name);
    this.offered.set(selection, offered); // programs that watch the clipboard ask at once
    this.display.client.SetSelectionOwner(this.window, selection, 0);
    if ((await this.owner(name)) !== this.window) throw new Error('another program keeps the clipboard');
    this.offered.set(selection, offered); // the news of an earlier loss may have come in between
  }

  private async cleared(selection: number): Promise<void> {
    this.offered.delete(selection);
    if (selection === (await this.display.atom('CLIPBOARD'))) this.lost.emit();
  }

  private async owner(selection: string): Promise<number> {
    const atom = await this.display.atom(selection);
    return this.display.ask((reply) => this.display.client.GetSelectionOwner(atom, reply));
  }

  private async text(selection: string): Promise<string> {
    const [target] = await this.offers(selection, READ_TEXT);
    const bytes = target ? await this.get(selection, target.atom) : null;
    return bytes?.toString(target?.format === 'STRING' ? 'latin1' : 'utf8') ?? '';
  }

  /** Those of the formats that the selection's owner has. One without a list is taken at its word. */
  private async offers(selection: string, formats: readonly string[]): Promise<{ format: string; atom: number }[]> {
    const wanted = await Promise.all(
      formats.map(async (format) => ({ format, atom: await this.display.atom(format) })),
    );
    if ((await this.owner(selection)) === this.window) {
      const own = this.offered.get(await this.display.atom(selection));
      return wanted.filter(({ atom }) => own?.has(atom));
    }
    const list = await this.convert(selection, await this.display.atom('TARGETS'));
    if (!list?.length) return wanted;
    const offered = new Set(Array.from({ length: list.length >> 2 }, (_, index) => list.readUInt32LE(index * 4)));
    return wanted.filter(({ atom }) => offered.has(atom));
  }

  private async get(selection: string, target: number): Promise<Buffer | null> {
    const ours = (await this.owner(selection)) === this.window;
    if (!ours) return this.convert(selection, target);
    return this.offered.get(await this.display.atom(selection))?.get(target) ?? null;
  }

  /** One at a time: the answers come in the same property. */
  private convert(selection: string, target: number): Promise<Buffer | null> {
    const result = this.reading.then(() => this.request(selection, target));
    this.reading = result.catch(() => {});
    return result;
  }

  private async request(selection: string, target: number): Promise<Buffer | null> {
    const { display, window } = this;
    const [from, property, incr] = await Promise.all(
      [selection, 'KEST_SELECTION', 'INCR'].map((name) => display.atom(name)),
    );
    const answered = this.next((event) => event.name === 'SelectionNotify' && event.requestor === window);
    display.client.ConvertSelection(window, from!, target, property!, 0);
    if (!(await answered)?.property) return null;
    // Taking a piece away asks for the next one, so its listener stands before.
    const piece = () =>
      this.next(({ name, wid, atom, state }) => {
        return name === 'PropertyNotify' && wid === window && atom === property && state !== DELETED;
      });
    let next = piece();
    const first = await display.property(window, property!, true);
    if (first.type !== incr) return first.data;
    const pieces: Buffer[] = [];
    while (await next) {
      next = piece();
      const { data } = await display.property(window, property!, true);
      if (!data.length) return Buffer.concat(pieces);
      pieces.push(data);
    }
    return null; // its owner stopped half way
  }

  private next(fits: (event: XEvent) => boolean): Promise<XEvent | null> {
    return new Promise((resolve) => {
      const done = (event: XEvent | null): void => {
        clearTimeout(timer);
        stop();
        resolve(event);
      };
      const timer = setTimeout(() => done(null), PATIENCE);
      timer.unref();
      const stop = this.display.events.on((event) => fits(event) && done(event));
    });
  }

  private async answer({ requestor, selection, target, property, time }: XEvent): Promise<void> {
    const { display } = this;
    const { client } = display;
    const place = property || target; // old programs name no property
    const [targets, atoms, incr] = await Promise.all(['TARGETS', 'ATOM', 'INCR'].map((name) => display.atom(name)));
    const offered = this.offered.get(selection);
    const content = offered?.get(target);
    let rest: Buffer | undefined;
    if (target === targets) {
      const names = words([targets!, ...(offered?.keys() ?? [])]);
      client.ChangeProperty(0, requestor, place, atoms!, 32, names);
    } else if (content && content.length <= PIECE) {
      client.ChangeProperty(0, requestor, place, target, 8, content);
    } else if (content) {
      rest = content;
      client.ChangeWindowAttributes(requestor, { eventMask: PROPERTY_CHANGE });
      client.ChangeProperty(0, requestor, place, incr!, 32, words([content.length]));
    }
    const taken = rest && this.taken(requestor, place);
    const given = target === targets || content ? place : 0;
    const notice = Buffer.concat([
      Buffer.alloc(4),
      words([time, requestor, selection, target, given]),
      Buffer.alloc(8),
    ]);
    notice[0] = 31; // SelectionNotify
    client.SendEvent(requestor, false, 0, notice);
    if (content) this.fetched.emit(requestor);
    if (rest) await this.sendPieces(requestor, place, target, rest, taken!);
  }

  private async sendPieces(
    requestor: number,
    place: number,
    target: number,
    content: Buffer,
    taken: Promise<XEvent | null>,
  ): Promise<void> {
    for (let at = 0; await taken; at += PIECE) {
      taken = this.taken(requestor, place);
      this.display.client.ChangeProperty(0, requestor, place, target, 8, content.subarray(at, at + PIECE));
      if (at >= content.length) return; // the empty piece that ends it
    }
  }

  private taken(requestor: number, place: number): Promise<XEvent | null> {
    return this.next(({ name, wid, atom, state }) => {
      return name === 'PropertyNotify' && wid === requestor && atom === place && state === DELETED;
    });
  }
}
