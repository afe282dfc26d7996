// The desktop's keyring, over its message bus: the Secret Service that all desktops offer. Secrets cross the bus encrypted
// with a key that both sides agree on at the start, since other programs of the person may listen there.
import { createCipheriv, createDecipheriv, getDiffieHellman, hkdfSync, randomBytes } from 'node:crypto';
import type { Message, MessageBus, Variant } from '@jellybrick/dbus-next';
import type { Keyring } from './vault.ts';

type Library = typeof import('@jellybrick/dbus-next');

const NAME = 'org.freedesktop.secrets';
const ROOT = '/org/freedesktop/secrets';
const SERVICE = 'org.freedesktop.Secret.Service';
const COLLECTION = 'org.freedesktop.Secret.Collection';
const ITEM = 'org.freedesktop.Secret.Item';
const PROMPT = 'org.freedesktop.Secret.Prompt';

/** Agreed by all implementations: the second Oakley group, then AES with 128 bits. */
const ALGORITHM = 'dh-ietf1024-sha256-aes128-cbc-pkcs7';
const GROUP = 'modp2';
const GROUP_SIZE = 128;

const PATIENCE = 5000;
const NO_OBJECT = '/';

interface Session {
  path: string;
  key: Buffer;
}

/** session, parameters, value, content type */
type Secret = [string, Buffer, Buffer, string];

/** Connected anew for each secret: they are seldom asked for, and the keyring may have been restarted in between. */
export class DesktopKeyring implements Keyring {
  private readonly application: string;

  /** `application` keeps the secrets of two copies of the app apart. */
  constructor(application: string) {
    this.application = application;
  }

  find(): Promise<void> {
    return this.use(() => Promise.resolve());
  }

  get(name: string): Promise<string | null> {
    return this.use((service) => service.get(name));
  }

  set(name: string, text: string): Promise<void> {
    return this.use((service) => service.set(name, text));
  }

  delete(name: string): Promise<void> {
    return this.use((service) => service.delete(name));
  }

  private async use<T>(run: (service: SecretService) => Promise<T>): Promise<T> {
    const service = await SecretService.open(this.application);
    try {
      return await run(service);
    } finally {
      service.close();
    }
  }
}

class SecretService {
  private readonly library: Library;
  private readonly bus: MessageBus;
  private readonly attributes: Readonly<Record<string, string>>;
  private session!: Session;
  private collection!: string;

  private constructor(library: Library, bus: MessageBus, application: string) {
    this.library = library;
    this.bus = bus;
    this.attributes = { application };
  }

  /** Fails where there is no keyring. */
  static async open(application: string): Promise<SecretService> {
    const library = await import('@jellybrick/dbus-next');
    const bus = library.sessionBus();
    await new Promise<void>((resolve, reject) => {
      bus.on('connect', resolve);
      (bus as NodeJS.EventEmitter).on('error', reject);
      setTimeout(() => reject(new Error('the session bus does not answer')), PATIENCE).unref();
    });
    const service = new SecretService(library, bus, application);
    try {
      await service.begin();
      return service;
    } catch (error) {
      bus.disconnect();
      throw error;
    }
  }

  async get(name: string): Promise<string | null> {
    const item = await this.find(name);
    if (!item) return null;
    const [secret] = await this.call(item, ITEM, 'GetSecret', 'o', this.session.path);
    const [, iv, value] = secret as Secret;
    const decipher = createDecipheriv('aes-128-cbc', this.session.key, iv);
    return decipher.update(value, undefined, 'utf8') + decipher.final('utf8');
  }

  async set(name: string, text: string): Promise<void> {
    await this.unlock(this.collection);
    const iv = randomBytes(16);
    const cipher = createCipheriv('aes-128-cbc', this.session.key, iv);
    const value = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    const secret: Secret = [this.session.path, iv, value, 'text/plain; charset=utf8'];
    const properties = {
      [`${ITEM}.Label`]: this.variant('s', `Kestrun: ${name}`),
      [`${ITEM}.Attributes`]: this.variant('a{ss}', this.named(name)),
    };
    const made = await this.call(this.collection, COLLECTION, 'CreateItem', 'a{sv}(oayays)b', properties, secret, true);
    await this.prompt(String(made[1]));
  }

  async delete(name: string): Promise<void> {
    const item = await this.find(name);
    if (item) await this.prompt(String((await this.call(item, ITEM, 'Delete'))[0]));
  }

  close(): void {
    this.bus.disconnect();
  }

  private async begin(): Promise<void> {
    const own = getDiffieHellman(GROUP);
    own.generateKeys();
    const offer = this.variant('ay', own.getPublicKey());
    const [answer, path] = await this.call(ROOT, SERVICE, 'OpenSession', 'sv', ALGORITHM, offer);
    const shared = own.computeSecret(Buffer.from((answer as Variant<Buffer>).value));
    const padded = Buffer.concat([Buffer.alloc(GROUP_SIZE - shared.length), shared]);
    this.session = { path: String(path), key: Buffer.from(hkdfSync('sha256', padded, '', '', 16)) };
    const [collection] = await this.call(ROOT, SERVICE, 'ReadAlias', 's', 'default');
    if (collection === NO_OBJECT) throw new Error('the keyring has no default collection');
    this.collection = String(collection);
  }

  private named(name: string): Record<string, string> {
    return { ...this.attributes, name };
  }

  /** The item's path, once it is unlocked. */
  private async find(name: string): Promise<string | null> {
    const [open, locked] = await this.call(ROOT, SERVICE, 'SearchItems', 'a{ss}', this.named(name));
    const [first] = open as string[];
    if (first) return first;
    const [item] = locked as string[];
    if (!item) return null;
    await this.unlock(item);
    return item;
  }

  private async unlock(path: string): Promise<void> {
    const [, prompt] = await this.call(ROOT, SERVICE, 'Unlock', 'ao', [path]);
    await this.prompt(String(prompt));
  }

  /** The keyring asks the person itself, and tells when they have answered. */
  private async prompt(path: string): Promise<void> {
    if (path === NO_OBJECT) return;
    const rule = `type='signal',interface='${PROMPT}',member='Completed',path='${path}'`;
    await this.server('AddMatch', rule);
    const dismissed = new Promise<boolean>((resolve) => {
      const hear = (message: Message): void => {
        if (message.path !== path || message.member !== 'Completed') return;
        this.bus.off('message', hear);
        resolve(message.body[0] === true);
      };
      this.bus.on('message', hear);
    });
    await this.call(path, PROMPT, 'Prompt', 's', '');
    const refused = await dismissed;
    await this.server('RemoveMatch', rule);
    if (refused) throw new Error('the keyring stays locked');
  }

  private variant(signature: string, value: unknown): Variant {
    return new this.library.Variant(signature, value);
  }

  private async call(
    path: string,
    from: string,
    member: string,
    signature = '',
    ...body: unknown[]
  ): Promise<unknown[]> {
    const message = new this.library.Message({ destination: NAME, path, interface: from, member, signature, body });
    return (await this.bus.call(message))?.body ?? [];
  }

  private async server(member: string, rule: string): Promise<void> {
    const place = {
      destination: 'org.freedesktop.DBus',
      path: '/org/freedesktop/DBus',
      interface: 'org.freedesktop.DBus',
    };
    await this.bus.call(new this.library.Message({ ...place, member, signature: 's', body: [rule] }));
  }
}
