// Keys pressed in other programs of a desktop that keeps its programs apart: through its portal, once the person has agreed.
// The agreement ends with this process, unless the portal gives a token for next time. Each token is good once.
import type { Bus, Remote } from './bus.ts';

const DESKTOP = { name: 'org.freedesktop.portal.Desktop', path: '/org/freedesktop/portal/desktop' };
const REMOTE: Remote = { ...DESKTOP, interface: 'org.freedesktop.portal.RemoteDesktop' };
const PROPERTIES: Remote = { ...DESKTOP, interface: 'org.freedesktop.DBus.Properties' };
const REQUEST = 'org.freedesktop.portal.Request';
/** The kernel's numbers, whatever the layout. */
const KEYS = { Shift: 42, Insert: 110 } as const;
const KEYBOARD = 1;
/** The portal keeps the answer until the person takes it back. */
const LASTING = 2;

/** The person said no. */
export class KeysRefused extends Error {}

type Results = Readonly<Record<string, { value: unknown } | undefined>>;

export class PortalKeyboard {
  /** For next time. */
  readonly token: string | null;
  private readonly bus: Bus;
  private readonly session: string;

  private constructor(bus: Bus, session: string, token: string | null) {
    this.bus = bus;
    this.session = session;
    this.token = token;
  }

  /** Asks the person, unless `token` is good. There is no limit for their answer. */
  static async open(bus: Bus, token: string | null): Promise<PortalKeyboard> {
    const { Variant } = bus.library;
    let count = 0;
    /** The answer comes as a signal from an object whose name follows from ours; it may come before the reply. */
    const request = async (member: string, signature: string, args: unknown[], options: object): Promise<Results> => {
      const handle = `kest${++count}`;
      const path = `${DESKTOP.path}/request/${bus.name.slice(1).replaceAll('.', '_')}/${handle}`;
      let answered: (body: unknown[]) => void = () => {};
      const answer = new Promise<unknown[]>((resolve) => (answered = resolve));
      const stop = await bus.onSignal({ interface: REQUEST, member: 'Response' }, (body, from) => {
        if (from === path) answered(body);
      });
      try {
        await bus.call(REMOTE, member, signature, ...args, { ...options, handle_token: new Variant('s', handle) });
        const [code, results] = await answer;
        if (code === 1) throw new KeysRefused(member);
        if (code !== 0) throw new Error(`${member}: ${String(code)}`);
        return results as Results;
      } finally {
        stop();
      }
    };

    const [version] = (await bus.call(PROPERTIES, 'Get', 'ss', REMOTE.interface, 'version')) as [{ value: number }];
    const lasting = version.value >= 2 && {
      persist_mode: new Variant('u', LASTING),
      ...(token !== null && { restore_token: new Variant('s', token) }),
    };
    const made = await request('CreateSession', 'a{sv}', [], { session_handle_token: new Variant('s', 'kest') });
    const session = String(made.session_handle?.value);
    await request('SelectDevices', 'oa{sv}', [session], { types: new Variant('u', KEYBOARD), ...lasting });
    const started = await request('Start', 'osa{sv}', [session, ''], {});
    const next = started.restore_token?.value;
    return new PortalKeyboard(bus, session, typeof next === 'string' ? next : null);
  }

  /** All at once, as a person holds them. */
  async press(...names: (keyof typeof KEYS)[]): Promise<void> {
    const key = (name: keyof typeof KEYS, down: 0 | 1) =>
      this.bus.call(REMOTE, 'NotifyKeyboardKeycode', 'oa{sv}iu', this.session, {}, KEYS[name], down);
    for (const name of names) await key(name, 1);
    for (const name of names.reverse()) await key(name, 0);
  }
}
