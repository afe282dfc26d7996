// Notifications of the Linux desktop.
import type { Bus, Remote } from './bus.ts';

export interface SystemNotice {
  title: string;
  body: string;
  silent: boolean;
  onClick(): void;
  /** It has left the notification centre. */
  onClose(): void;
}

const SERVICE: Remote = {
  name: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
const DEFAULT_ACTION = 'default'; // a click on the notification itself

/**
 * One pass over the text, so the ampersands it puts in are not escaped again: "a<b&c" becomes
 * "a&lt;b&amp;c".
 */
const escaped = (text: string): string =>
  text.replace(/[&<>]/g, (sign) => ({ '&': '&amp;', '<': '&lt;', '>': '&gt;' })[sign]!);

export class Notifications {
  private readonly bus: Bus;
  private readonly product: string;
  private readonly icon: string;
  private readonly markup: boolean;
  /**
   * By the number that the service gave. A notice stays here after a click and leaves when it is
   * closed from either side.
   */
  private readonly shown = new Map<number, SystemNotice>();

  private constructor(bus: Bus, product: string, icon: string, markup: boolean) {
    this.bus = bus;
    this.product = product;
    this.icon = icon;
    this.markup = markup;
  }

  /** `icon`: the path of a picture. Fails when the desktop has no notification service. */
  static async open(bus: Bus, product: string, icon: string): Promise<Notifications> {
    const [capabilities] = (await bus.call(SERVICE, 'GetCapabilities')) as [string[]];
    const notifications = new Notifications(bus, product, icon, capabilities.includes('body-markup'));
    // Listens before anyone can show a notice, so that clicks and closings have a handler from the
    // first one on.
    await notifications.listen();
    return notifications;
  }

  async show(notice: SystemNotice): Promise<{ close(): void }> {
    const { Variant } = this.bus.library;
    const hints = { 'suppress-sound': new Variant('b', notice.silent), category: new Variant('s', 'im') };
    // A service without markup would show the escapes as they are, so it gets the plain text.
    const body = this.markup ? escaped(notice.body) : notice.body;
    const actions = [DEFAULT_ACTION, ''];
    // The 0 replaces no earlier notification, and the -1 leaves it to the service how long this
    // one stays.
    const texts = [this.product, 0, this.icon, notice.title, body, actions, hints, -1];
    const [id] = (await this.bus.call(SERVICE, 'Notify', 'susssasa{sv}i', ...texts)) as [number];
    this.shown.set(id, notice);
    return {
      close: () => {
        // Forgotten before the call, so the closing signal that follows finds no notice: `onClose`
        // does not run for what the program closes itself.
        this.shown.delete(id);
        this.bus.call(SERVICE, 'CloseNotification', 'u', id).catch(() => {}); // it may have gone already
      },
    };
  }

  private async listen(): Promise<void> {
    const from = SERVICE.interface;
    await this.bus.onSignal({ interface: from, member: 'ActionInvoked' }, ([id, action]) => {
      // The signals carry only a number, and one that is not in `shown` is passed over.
      if (action === DEFAULT_ACTION) this.shown.get(id as number)?.onClick();
    });
    await this.bus.onSignal({ interface: from, member: 'NotificationClosed' }, ([id]) => {
      // Taken out before `onClose` runs, so a second signal for the same number does nothing.
      const notice = this.shown.get(id as number);
      this.shown.delete(id as number);
      notice?.onClose();
    });
  }
}
