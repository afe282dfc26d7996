// Asks the Linux desktop not to suspend the computer by itself. The screen may still go dark. The desktop forgets the
// request when this program's connection to it ends, however it ends.
import type { Bus, Remote } from './bus.ts';

interface Held {
  service: Remote;
  release: string;
  cookie: number;
}

const SESSION: Remote = {
  name: 'org.gnome.SessionManager',
  path: '/org/gnome/SessionManager',
  interface: 'org.gnome.SessionManager',
};
const POWER: Remote = {
  name: 'org.freedesktop.PowerManagement',
  path: '/org/freedesktop/PowerManagement/Inhibit',
  interface: 'org.freedesktop.PowerManagement.Inhibit',
};
const SUSPENDING = 4;

export class SleepBlocker {
  private readonly bus: Bus;
  private readonly product: string;
  private held: Held | null = null;
  private turn: Promise<void> = Promise.resolve();

  constructor(bus: Bus, product: string) {
    this.bus = bus;
    this.product = product;
  }

  /** `why` is shown to the person; null lets the computer sleep again. Fails when the desktop has no such service. */
  set(why: string | null): Promise<void> {
    const step = this.turn.then(() => (why === null ? this.release() : this.hold(why)));
    this.turn = step.catch(() => {});
    return step;
  }

  private async hold(why: string): Promise<void> {
    if (this.held) return;
    const { bus, product } = this;
    try {
      const [cookie] = await bus.call(SESSION, 'Inhibit', 'susu', product, 0, why, SUSPENDING);
      this.held = { service: SESSION, release: 'Uninhibit', cookie: cookie as number };
    } catch {
      const [cookie] = await bus.call(POWER, 'Inhibit', 'ss', product, why);
      this.held = { service: POWER, release: 'UnInhibit', cookie: cookie as number };
    }
  }

  private async release(): Promise<void> {
    if (!this.held) return;
    const { service, release, cookie } = this.held;
    this.held = null;
    await this.bus.call(service, release, 'u', cookie);
  }
}
