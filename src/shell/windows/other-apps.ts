// Other programs on Windows. A text travels by the clipboard, which afterwards has again what the person had copied, and counts as
// put in once the program has fetched it.
import { setTimeout as pause } from 'node:timers/promises';
import type { Disposer } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import { within } from '../../shared/within.ts';
import type { SystemClipboard } from '../clipboard-formats.ts';
import type { FrontApp, OtherApps, PasteResult } from '../other-apps/other-apps.ts';
import { toSystem } from './clipboard.ts';
import { KEYS, type KeyName } from './key-codes.ts';
import type { Thread } from './thread-link.ts';

/** A busy program may take its time. Whoever gives up too early says that a text is not there which then comes. */
const FETCH_PATIENCE = 4000;
const COPY_PATIENCE = 500;
/** Programs may look at the clipboard again once they have the text. */
const [QUIET, LONG_QUIET] = [80, 500] as const;
/** For the person to let go of Ctrl, Alt, Shift, and of a key that is held back. */
const PATIENCE = { looks: 100, pause: 20 } as const;

export class WindowsOtherApps implements OtherApps {
  private readonly thread: Thread;
  private readonly clipboard: SystemClipboard;
  private readonly fetched = new Signal<void>();
  private readonly lost = new Signal<void>();
  private givingBack: NodeJS.Timeout | undefined;

  constructor(thread: Thread, clipboard: SystemClipboard) {
    this.thread = thread;
    this.clipboard = clipboard;
    thread.events.fetched = () => this.fetched.emit();
    thread.events.clipboardLost = () => this.lost.emit();
  }

  async watchTaps(tapped: () => void): Promise<Disposer> {
    const { thread } = this;
    thread.events.tapped = tapped;
    await thread.ask('watchTaps', true);
    return () => void thread.ask('watchTaps', false).catch(report);
  }

  front(): Promise<FrontApp | null> {
    return this.thread.ask('front');
  }

  async press({ window }: FrontApp, ...keys: KeyName[]): Promise<boolean> {
    for (let looks = 0; looks <= PATIENCE.looks; looks++) {
      if (!(await this.isFront(window))) return false; // the person has gone to another program meanwhile
      if (await this.thread.ask('press', keys)) return true;
      await pause(PATIENCE.pause);
    }
    return false;
  }

  copy(text: string): Promise<void> {
    return this.clipboard.write({ 'text/plain': text });
  }

  async paste(text: string, to: FrontApp): Promise<PasteResult> {
    const result = await this.put(text, to).catch((error: unknown): PasteResult => {
      report(error);
      return 'unavailable';
    });
    if (result !== 'pasted') await this.copy(text);
    return result;
  }

  private async isFront(window: number): Promise<boolean> {
    return (await this.thread.ask('front'))?.window === window;
  }

  private async put(text: string, to: FrontApp): Promise<PasteResult> {
    const { thread } = this;
    const { window, process, terminal } = to;
    if (!(await this.isFront(window))) return 'notFrontmost';
    if (!(await thread.ask('mayPress', process))) return 'elevated';
    clearTimeout(this.givingBack);
    const [, bytes] = toSystem('text/plain', text);
    await thread.ask('lend', bytes, process);
    const fetched = within(FETCH_PATIENCE, this.fetched);
    // In terminals Ctrl+V is a key like others.
    const pressed = await (terminal ? this.press(to, 'Shift', 'Insert') : this.press(to, 'Control', 'V'));
    if (!pressed) return (await this.isFront(window)) ? 'unavailable' : 'notFrontmost';
    if (!(await fetched)) return 'unavailable';
    await pause(QUIET);
    return 'pasted';
  }

  /** Programs do not tell, so it is tried. */
  maySelect({ terminal }: FrontApp): Promise<boolean> {
    return Promise.resolve(!terminal);
  }

  /** Has the program copy what is selected. It takes the clipboard only if there is something. */
  async selection(app: FrontApp): Promise<string> {
    const { thread } = this;
    clearTimeout(this.givingBack);
    await thread.ask('lend', null, 0);
    const copied = within(COPY_PATIENCE, this.lost);
    const text = (await this.press(app, 'Control', 'C')) && (await copied) ? await this.clipboard.readText() : '';
    await thread.ask('giveBack');
    return text;
  }

  hold({ window }: FrontApp, heard: (key: 'Return' | 'Escape') => void): Disposer {
    const { thread } = this;
    thread.events.heldKey = (key) => heard(key === KEYS.Return ? 'Return' : 'Escape');
    thread.ask('hold', window).catch(report);
    return () => {
      thread.ask('hold', 0).catch(report);
      this.givingBack = setTimeout(() => void thread.ask('giveBack').catch(report), LONG_QUIET);
    };
  }
}
