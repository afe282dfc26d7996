// The desktop's message bus, over which notifications, the tray and the power state come. Connected when first needed.
import type { Message, MessageBus, Variant } from '@jellybrick/dbus-next';
import type { Disposer } from '../shared/disposers.ts';
import { attempt } from '../shared/report.ts';

type Library = typeof import('@jellybrick/dbus-next');

export interface Remote {
  name: string;
  path: string;
  interface: string;
}

/** An answer's signature and its values. */
type Answer = [signature: string, ...values: unknown[]];

/** An object that others on the bus may use. */
export interface Served {
  properties: Readonly<Record<string, Variant>>;
  methods: Readonly<Record<string, (...args: never[]) => Answer | void>>;
}

const PROPERTIES = 'org.freedesktop.DBus.Properties';
const SERVER: Remote = {
  name: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};
const PATIENCE = 3000;

export class Bus {
  readonly library: Library;
  private readonly bus: MessageBus;

  private constructor(library: Library, bus: MessageBus) {
    this.library = library;
    this.bus = bus;
  }

  /** `kind`: also the address of another one. */
  static async connect(kind: 'session' | 'system' | (string & {})): Promise<Bus> {
    const library = await import('@jellybrick/dbus-next');
    const busAddress = kind === 'session' ? undefined : kind;
    const bus = kind === 'system' ? library.systemBus() : library.sessionBus(busAddress ? { busAddress } : undefined);
    await new Promise<void>((resolve, reject) => {
      bus.on('connect', resolve);
      // After the connection is made, an error means that the bus has gone; everything on it is then simply absent.
      (bus as NodeJS.EventEmitter).on('error', reject);
      setTimeout(() => reject(new Error(`the ${kind} bus does not answer`)), PATIENCE).unref();
    });
    return new Bus(library, bus);
  }

  async call(
    { name, path, interface: from }: Remote,
    member: string,
    signature = '',
    ...body: unknown[]
  ): Promise<unknown[]> {
    const message = new this.library.Message({ destination: name, path, interface: from, member, signature, body });
    return (await this.bus.call(message))?.body ?? [];
  }

  /** `about`: only those that begin with this text. */
  async onSignal(
    match: { interface: string; member: string; about?: string },
    listener: (body: unknown[], path: string) => void,
  ): Promise<Disposer> {
    const hear = (message: Message): void => {
      if (message.interface !== match.interface || message.member !== match.member) return;
      if (match.about !== undefined && message.body[0] !== match.about) return;
      attempt(() => listener(message.body, message.path));
    };
    this.bus.on('message', hear);
    const about = match.about === undefined ? '' : `,arg0='${match.about}'`;
    const rule = `type='signal',interface='${match.interface}',member='${match.member}'${about}`;
    await this.call(SERVER, 'AddMatch', 's', rule);
    return () => {
      this.bus.off('message', hear);
      this.call(SERVER, 'RemoveMatch', 's', rule).catch(() => {});
    };
  }

  /** A program of that name has begun, perhaps once more. */
  onStart(name: string, listener: () => void): Promise<Disposer> {
    const match = { interface: SERVER.interface, member: 'NameOwnerChanged', about: name };
    return this.onSignal(match, ([, , owner]) => owner && listener());
  }

  serve(path: string, name: string, { properties, methods }: Served): void {
    const answer = (message: Message): Answer | void => {
      const { member, body } = message;
      if (message.interface !== PROPERTIES) {
        if (message.interface === name && Object.hasOwn(methods, member))
          return methods[member]!(...(body as never[])) ?? [''];
      } else if (member === 'GetAll') return ['a{sv}', properties];
      else if (member === 'Get' && Object.hasOwn(properties, String(body[1])))
        return ['v', properties[String(body[1])]];
    };
    this.bus.addMethodHandler((message) => {
      const found = message.path === path && answer(message);
      if (!found) return false;
      const [signature, ...values] = found;
      this.bus.send(this.library.Message.newMethodReturn(message, signature, values));
      return true;
    });
  }

  emit({ path, interface: from }: Omit<Remote, 'name'>, member: string, signature: string, ...body: unknown[]): void {
    this.bus.send(this.library.Message.newSignal(path, from, member, signature, body));
  }

  /** The name under which others reach this connection. */
  get name(): string {
    return this.bus.name ?? '';
  }

  close(): void {
    this.bus.disconnect();
  }
}
