// The desktop of Windows. What is not here it shares with the others, or does not have.
import type { Badge } from '../../shared/bridge.ts';
import type { SystemClipboard } from '../clipboard-formats.ts';
import { Desktop } from '../desktop.ts';
import type { SystemNotice } from '../notifications.ts';
import type { Caret, OtherApps } from '../other-apps/other-apps.ts';
import type { PowerEvents } from '../power.ts';
import type { TrayEntry } from '../tray-menu.ts';
import type { Tray, TrayContent, TrayLook } from '../tray.ts';
import { pixelsOf } from './bitmap.ts';
import { WindowsClipboard } from './clipboard.ts';
import { WindowsOtherApps } from './other-apps.ts';
import { Thread } from './thread-link.ts';
import type { MenuEntry } from './tray-icon.ts';

export class WindowsDesktop extends Desktop {
  private notices = 0;
  /** The picture that the voice wants to show. */
  private bar: string | null = null;
  /**
   * Notices by number, from just before the thread is asked until they are closed, gone or
   * refused. An event for another number finds nothing here.
   */
  private readonly shown = new Map<number, SystemNotice>();

  /** The browser draws its title bar itself, and nobody else can take it away. */
  override get frameless(): boolean {
    return this.headless;
  }

  override async hide(browser: number): Promise<(() => void) | null> {
    const thread = await this.thread();
    const windows = (await thread?.ask('hide', browser)) ?? [];
    // Just the windows that this call hid are shown again. Null says that none was hidden or that
    // there is no thread.
    return windows.length > 0 ? () => void thread!.ask('show', windows) : null;
  }

  override async beep(): Promise<void> {
    await (await this.thread())?.ask('beep');
  }

  override async setBadge({ image = '', label = '' }: Badge, browser: number): Promise<void> {
    // The image is a data URL, whose part after the first comma is base64. An empty one goes out
    // as null, with an empty label.
    const picture = image && Buffer.from(image.slice(image.indexOf(',') + 1), 'base64');
    await (await this.thread())?.ask('badge', browser, picture || null, picture ? label : '');
  }

  override async notify(notice: SystemNotice): Promise<{ close(): void } | null> {
    const thread = await this.thread();
    const id = ++this.notices;
    // Entered before the thread is asked, so that a click or an end that arrives ahead of the
    // answer finds its notice.
    this.shown.set(id, notice);
    if (await thread?.ask('notify', id, notice.title, notice.body, notice.silent)) {
      // `delete` is true just once, so closing twice, or after the notice has gone, asks the
      // thread nothing.
      return { close: () => void (this.shown.delete(id) && thread!.ask('takeBack', id)) };
    }
    this.shown.delete(id);
    return null;
  }

  override async showTray(content: () => Promise<TrayContent>): Promise<Tray | null> {
    const thread = await this.thread();
    if (!thread) return null;
    const { click, shown, ...first } = await content();
    let entries: readonly TrayEntry[] = [];
    // The thread gets numbers in place of click functions. Each look replaces the list, since a
    // number means a place in the latest one.
    const show = (look: TrayLook): Promise<boolean> => {
      entries = flat(look.entries);
      return thread.ask(
        'tray',
        look.tip,
        look.entries.map((entry) => described(entry, entries)),
      );
    };
    thread.events.clicked = click;
    // Places count from 1: 3 runs the click of `entries[2]`, and 0 finds no entry.
    thread.events.chosen = (number) => entries[number - 1]?.click?.();
    if (!(await show(first))) return null;
    shown();
    return { show: (look) => void show(look) };
  }

  override async stayAwake(why: string | null): Promise<boolean> {
    const isDone = await (await this.thread())?.ask('stayAwake', why !== null);
    // True means that the system is now kept awake; letting it sleep again gives false even when
    // that worked.
    return isDone === true && why !== null;
  }

  override async watchPower(events: PowerEvents): Promise<void> {
    const thread = await this.thread();
    if (!thread) return;
    // The handlers are set first, so that no event which the request starts can come before them.
    Object.assign(thread.events, events);
    await thread.ask('watchPower');
  }

  override async openFile(path: string): Promise<void> {
    await (await this.thread())?.ask('open', path, null);
  }

  override openAddress(address: string): Promise<void> {
    return this.openFile(address);
  }

  override async showInFolder(path: string): Promise<void> {
    await (await this.thread())?.ask('open', 'explorer.exe', `/select,"${path}"`);
  }

  protected override otherClipboard(): SystemClipboard {
    if (this.options.headless) return super.otherClipboard();
    // Asked for at each read and write, so making the clipboard does not yet need the thread.
    const thread = async (): Promise<Thread> => (await this.thread())!;
    return new WindowsClipboard({
      read: async (formats) => (await thread()).ask('read', formats),
      write: async (parts) => (await thread()).ask('write', parts),
    });
  }

  override otherApps(): Promise<OtherApps | null> {
    return this.part('other programs', async () => {
      const thread = await this.thread();
      return thread && new WindowsOtherApps(thread, this.clipboard);
    });
  }

  override async caretOf(): Promise<Caret | null> {
    return (await (await this.thread())?.ask('caret')) ?? null;
  }

  override async showBar(image: string | null): Promise<void> {
    // Remembered before any waiting: if B or null is asked for while A is still being decoded, A
    // no longer matches below and is dropped.
    this.bar = image;
    const thread = await this.thread();
    if (!image) return thread?.ask('hidePicture');
    const { pixels, width, height } = await pixelsOf(Buffer.from(image.slice(image.indexOf(',') + 1), 'base64'));
    if (this.bar === image) await thread?.ask('showPicture', pixels, width, height);
  }

  /** There may be one for programs of other systems; this one's own windows are not on it. */
  override display(): Promise<null> {
    return Promise.resolve(null);
  }

  /** What other desktops offer over it is absent here. */
  protected override session(): Promise<null> {
    return Promise.resolve(null);
  }

  /**
   * The handlers for notices are in place before `begin`, and callers get the thread once that is
   * done. They must be ready for null.
   */
  private thread(): Promise<Thread | null> {
    return this.part('Windows', async () => {
      const { product, icon } = this.options;
      const thread = new Thread({ product, icon });
      thread.events.noticeClicked = (id) => this.shown.get(id)?.onClick();
      thread.events.noticeGone = (id) => {
        const notice = this.shown.get(id);
        // Removed before `onClose` runs, so a `close()` called from there asks the thread nothing.
        this.shown.delete(id);
        notice?.onClose();
      };
      await thread.ask('begin');
      return thread;
    });
  }
}

/**
 * Each entry stands before those of its submenu: A with B and C inside, then D, gives A, B, C, D,
 * numbered 1 to 4.
 */
const flat = (entries: readonly TrayEntry[]): TrayEntry[] =>
  entries.flatMap((entry) => [entry, ...flat(entry.entries ?? [])]);

/** `all`: by its place there a click is known again. */
function described(entry: TrayEntry, all: readonly TrayEntry[]): MenuEntry {
  const { label, click, disabled = false, checked = false, entries } = entry;
  const own = entries?.map((one) => described(one, all));
  // The number comes from the flat list, so entries of different levels do not share one. An entry
  // with neither a click nor a submenu is disabled, whatever it says itself.
  return { label, number: all.indexOf(entry) + 1, disabled: disabled || !(click || own), checked, entries: own };
}
