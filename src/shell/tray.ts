// An icon in the Linux desktop's tray, with a menu. The desktop asks this process for both: icon and menu are objects on
// the bus, described as its tray expects them.
import type { Interface, Variant } from '@jellybrick/dbus-next';
import type { Bus, Remote } from './bus.ts';

export interface TrayEntry {
  label: string;
  click(): void;
}

export interface TrayContent {
  title: string;
  /** Rows of pixels, each alpha, red, green and blue. */
  icon: { width: number; height: number; pixels: Uint8Array } | null;
  entries: readonly TrayEntry[];
  click(): void;
}

const WATCHER: Remote = {
  name: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};
const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/Menu';

type MenuRow = [id: number, properties: Record<string, Variant>, children: Variant[]];

/** Fails when the desktop has no tray. */
export async function showTray(bus: Bus, content: TrayContent): Promise<void> {
  const { interface: service, Variant } = bus.library;
  const read = (signature: string) => ({ signature, access: 'read' as const });

  class Item extends service.Interface {
    Category = 'ApplicationStatus';
    Id = 'kestrun';
    Title = content.title;
    Status = 'Active';
    IconName = '';
    IconPixmap = content.icon ? [[content.icon.width, content.icon.height, Buffer.from(content.icon.pixels)]] : [];
    ToolTip = ['', [], content.title, ''];
    ItemIsMenu = false;
    Menu = MENU_PATH;
    Activate(): void {
      content.click();
    }
    SecondaryActivate(): void {
      content.click();
    }
  }
  Item.configureMembers({
    properties: {
      Category: read('s'),
      Id: read('s'),
      Title: read('s'),
      Status: read('s'),
      IconName: read('s'),
      IconPixmap: read('a(iiay)'),
      ToolTip: read('(sa(iiay)ss)'),
      ItemIsMenu: read('b'),
      Menu: read('o'),
    },
    methods: { Activate: { inSignature: 'ii' }, SecondaryActivate: { inSignature: 'ii' } },
  });

  const properties = (id: number): Record<string, Variant> => {
    const entry = content.entries[id - 1];
    if (!entry) return { 'children-display': new Variant('s', 'submenu') };
    return { label: new Variant('s', entry.label.replaceAll('_', '__')) }; // one underscore marks the access key
  };
  const ids = content.entries.map((_, index) => index + 1);

  class Menu extends service.Interface {
    Version = 3;
    Status = 'normal';
    GetLayout(parent: number): [number, MenuRow] {
      const rows = ids.map((id) => new Variant('(ia{sv}av)', [id, properties(id), []]));
      return [1, [parent, properties(parent), parent === 0 ? rows : []]];
    }
    GetGroupProperties(wanted: number[]): [number, Record<string, Variant>][] {
      return (wanted.length ? wanted : [0, ...ids]).map((id) => [id, properties(id)]);
    }
    GetProperty(id: number, name: string): Variant {
      return properties(id)[name] ?? new Variant('s', '');
    }
    Event(id: number, kind: string): void {
      if (kind === 'clicked') content.entries[id - 1]?.click();
    }
    AboutToShow(): boolean {
      return false;
    }
  }
  Menu.configureMembers({
    properties: { Version: read('u'), Status: read('s') },
    methods: {
      GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
      GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
      GetProperty: { inSignature: 'is', outSignature: 'v' },
      Event: { inSignature: 'isvu' },
      AboutToShow: { inSignature: 'i', outSignature: 'b' },
    },
  });

  bus.export(ITEM_PATH, new Item('org.kde.StatusNotifierItem') as Interface);
  bus.export(MENU_PATH, new Menu('com.canonical.dbusmenu') as Interface);
  await bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', bus.name);
}
