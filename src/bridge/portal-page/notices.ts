// The page's notifications: the system shows them as the card's.
import { askForNotices } from './permissions.ts';
import { say } from './say.ts';

/**
 * The page's notification objects by id, so that a click on the card can reach them. They are held
 * strongly, hence the limit of MOST.
 */
const shown = new Map<number, EventTarget>();
let last = 0;
const MOST = 50;

function show(target: EventTarget | null, title: string, body = ''): void {
  const id = ++last;
  // A service worker's notice has no object here. It still uses up an id, but noticeClicked()
  // finds nothing for it.
  if (target) shown.set(id, target);
  // Keeps the latest 50 ids: when 51 comes, 1 goes. Deleting from a Map while walking its keys is
  // allowed.
  for (const old of shown.keys()) if (old <= id - MOST) shown.delete(old);
  say({ kind: 'notice', id, title: String(title), body: String(body) });
}

export function noticeClicked(id: number): void {
  const target = shown.get(id);
  target?.dispatchEvent(new Event('click'));
}

export function tellNotices(): void {
  // Taken before the global is replaced below, so Notification in this function stays the
  // browser's own class, which knows the real permission.
  const { Notification, ServiceWorkerRegistration } = globalThis;
  if (!Notification) return;
  class PageNotification extends EventTarget {
    static readonly maxActions = 0;
    onclick: ((event: Event) => void) | null = null;
    onshow: ((event: Event) => void) | null = null;
    onclose: ((event: Event) => void) | null = null;
    onerror: ((event: Event) => void) | null = null;
    readonly title: string;
    readonly body: string;
    readonly tag: string;
    readonly data: unknown;

    constructor(title: string, options: NotificationOptions = {}) {
      super();
      this.title = String(title);
      this.body = options.body ?? '';
      this.tag = options.tag ?? '';
      this.data = options.data ?? null;
      const allowed = Notification.permission === 'granted';
      for (const type of ['click', 'show', 'close', 'error'] as const) {
        // The handler is looked up when the event comes, so an onclick that the page sets or
        // changes later is the one called.
        this.addEventListener(type, (event) => this[`on${type}`]?.(event));
      }
      if (allowed) show(this, this.title, this.body);
      // Waits until the constructor has returned, so that the page can attach its handlers before
      // show or error comes.
      setTimeout(() => this.dispatchEvent(new Event(allowed ? 'show' : 'error')));
    }

    static get permission(): NotificationPermission {
      return Notification.permission;
    }

    static async requestPermission(then?: (answer: NotificationPermission) => void): Promise<NotificationPermission> {
      // The card must have its answer before the browser is asked, since the browser's reply is
      // what the page receives.
      await askForNotices();
      const answer = await Notification.requestPermission();
      // Older pages pass a callback instead of using the promise; both get the same answer.
      then?.(answer);
      return answer;
    }

    close(): void {
      this.dispatchEvent(new Event('close'));
    }
  }
  Object.defineProperty(PageNotification, 'name', { value: 'Notification' });
  Object.defineProperty(globalThis, 'Notification', { value: PageNotification, configurable: true, writable: true });
  const worker = ServiceWorkerRegistration?.prototype;
  if (!worker) return;
  worker.showNotification = async (title, options) => {
    if (Notification.permission !== 'granted') throw new TypeError('No notification permission has been granted.');
    show(null, title, options?.body);
  };
}
