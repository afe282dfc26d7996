// What the desktop's accessibility service tells of the field that a program writes in. Many programs tell nothing, such as
// browsers while no screen reader runs.
import { Bus, type Remote } from '../bus.ts';
import type { Caret } from './other-apps.ts';

const SERVICE: Remote = { name: 'org.a11y.Bus', path: '/org/a11y/bus', interface: 'org.a11y.Bus' };
const DRIVER: Remote = {
  name: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};
const REGISTRY = { name: 'org.a11y.atspi.Registry', path: '/org/a11y/atspi/accessible/root' };
const [ITEM, TEXT] = ['org.a11y.atspi.Accessible', 'org.a11y.atspi.Text'];
/** The one item that has the keyboard: all states asked for, any attribute, role and interface. */
const FOCUSED = [[1 << 12, 0], 1, {}, 1, [0, 0, 0, 0], 1, [], 1, false];

type Item = [name: string, path: string];

export class Carets {
  private readonly bus: Bus;

  private constructor(bus: Bus) {
    this.bus = bus;
  }

  /** The service has a bus of its own. */
  static async open(session: Bus): Promise<Carets> {
    const [address] = await session.call(SERVICE, 'GetAddress');
    return new Carets(await Bus.connect(String(address)));
  }

  async of(process: number): Promise<Caret | null> {
    const [programs] = (await this.ask([REGISTRY.name, REGISTRY.path], ITEM, 'GetChildren')) as [Item[]];
    for (const program of programs) {
      const [owner] = await this.bus.call(DRIVER, 'GetConnectionUnixProcessID', 's', program[0]);
      if (owner === process) return this.caretIn(program);
    }
    return null;
  }

  private async caretIn(program: Item): Promise<Caret | null> {
    const match = ['GetMatches', '(aiia{ss}iaiiasib)uib', FOCUSED, 1, 1, true] as const;
    const [[field]] = (await this.ask(program, 'org.a11y.atspi.Collection', ...match)) as [Item[]];
    if (!field) return null;
    const [role] = await this.ask(field, ITEM, 'GetRoleName');
    const properties = 'org.freedesktop.DBus.Properties';
    const [offset] = (await this.ask(field, properties, 'Get', 'ss', TEXT, 'CaretOffset')) as [{ value: number }];
    const at = offset.value;
    const [before] = await this.ask(field, TEXT, 'GetText', 'ii', Math.max(0, at - 1), at);
    return { secret: role === 'password text', before: String(before) };
  }

  private ask([name, path]: Item, from: string, member: string, signature = '', ...body: unknown[]) {
    return this.bus.call({ name, path, interface: from }, member, signature, ...body);
  }
}
