// Other programs on an X11 desktop. A text travels by the clipboard, and counts as put in once the program has fetched it.
import type { Disposer } from '../../shared/disposers.ts';
import { within } from '../../shared/within.ts';
import type { XClipboard } from '../x-clipboard.ts';
import type { XDisplay, XEvent } from '../x-display.ts';
import { openExtensions } from './extensions.ts';
import { activate, frontApp, frontWindow, onlyTells } from './front.ts';
import { XKeyboard, type KeyName } from './keyboard.ts';
import type { FrontApp, OtherApps, PasteResult } from './other-apps.ts';
import { watchTaps } from './taps.ts';

/** A grab holds for exactly these modifiers: none, Caps Lock, Num Lock, both. */
const LOCKS = [0, 2, 16, 18];
/** A busy program may take its time. Whoever gives up too early says that a text is not there which then comes. */
const FETCH_PATIENCE = 4000;
const COPY_PATIENCE = 250;
/** Without another question about the clipboard. A program that never stops asking is not waited for. */
const QUIET = 80;
const MOST_QUESTIONS = 100;

export class XOtherApps implements OtherApps {
  private readonly display: XDisplay;
  private readonly clipboard: XClipboard;
  private readonly keyboard: XKeyboard;

  private constructor(display: XDisplay, clipboard: XClipboard, keyboard: XKeyboard) {
    this.display = display;
    this.clipboard = clipboard;
    this.keyboard = keyboard;
  }

  static async open(display: XDisplay, clipboard: XClipboard): Promise<XOtherApps> {
    return new XOtherApps(display, clipboard, await XKeyboard.open(display, await openExtensions(display)));
  }

  watchTaps(tapped: () => void, isOurs: (process: number) => boolean): Promise<Disposer> {
    return watchTaps(this.display, this.keyboard, { tapped, isOurs });
  }

  front(): Promise<FrontApp | null> {
    return frontApp(this.display);
  }

  press({ window }: FrontApp, ...keys: KeyName[]): Promise<boolean> {
    return this.keyboard.press(keys, () => this.isFront(window));
  }

  copy(text: string): Promise<void> {
    return this.clipboard.write({ 'text/plain': text });
  }

  async paste(text: string, to: FrontApp): Promise<PasteResult> {
    const { clipboard, display } = this;
    const { window, terminal } = to;
    await this.copy(text);
    if (!(await this.isFront(window))) return 'notFrontmost';
    // Others would drop what is selected in them, and the text could not take its place.
    if (terminal) await clipboard.writeSelection(text);
    const fetched = within(FETCH_PATIENCE, clipboard.fetched, (reader) => display.isSameProgram(reader, window));
    if (!(await this.press(to, 'Shift', 'Insert')))
      return (await this.isFront(window)) ? 'unavailable' : 'notFrontmost';
    if (!(await fetched)) return 'unavailable';
    await this.settled(window);
    return 'pasted';
  }

  /** A browser goes on asking once it has the text. If the next one came meanwhile, it would put in the first one again. */
  private async settled(window: number): Promise<void> {
    const { events } = this.display;
    const asks = ({ name, requestor }: XEvent): boolean => {
      return name === 'SelectionRequest' && this.display.isSameProgram(requestor, window);
    };
    for (let questions = 0; questions < MOST_QUESTIONS && (await within(QUIET, events, asks)); questions++);
  }

  /** Some desktops give every new window the keyboard, also the voice's own bar. */
  private async isFront(window: number): Promise<boolean> {
    const { display } = this;
    const front = await frontWindow(display);
    if (front && front !== window && (await onlyTells(display, front))) await activate(display, window);
    return (await frontWindow(display)) === window;
  }

  /** Whether the program has selected something lately: it may no longer be selected. */
  async maySelect({ window, terminal }: FrontApp): Promise<boolean> {
    return !terminal && this.display.isSameProgram(await this.clipboard.selectionOwner(), window);
  }

  /** Has the program copy what is selected. It takes the clipboard only if there is something, and the person has it back. */
  async selection(app: FrontApp): Promise<string> {
    const { clipboard } = this;
    const giveBack = await clipboard.borrow();
    const copied = within(COPY_PATIENCE, clipboard.lost);
    try {
      return (await this.press(app, 'Control', 'Insert')) && (await copied) ? await clipboard.readText() : '';
    } finally {
      await giveBack();
    }
  }

  hold({ window }: FrontApp, heard: (key: 'Return' | 'Escape') => void): Disposer {
    const { client, events } = this.display;
    const keys = new Map((['Return', 'Escape'] as const).map((name) => [this.keyboard.code(name), name]));
    const each = (run: (code: number, locks: number) => void): void => {
      for (const code of keys.keys()) for (const locks of LOCKS) run(code, locks);
    };
    each((code, locks) => client.GrabKey(window, false, locks, code, 1, 1));
    const stop = events.on(({ name, keycode }) => {
      const key = name === 'KeyRelease' && keys.get(keycode);
      if (key) heard(key);
    });
    return () => {
      stop();
      each((code, locks) => client.UngrabKey(window, code, locks));
    };
  }
}
