// An icon in the Linux desktop's tray, with a menu. The desktop asks this process for both: icon and menu are objects on
// the bus, described as its tray expects them.
import type { Variant } from '@jellybrick/dbus-next';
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
const MENU_PATH = '/Menu';

/** Fails when the desktop has no tray. */
export async function showTray(bus: Bus, content: TrayContent): Promise<void> {
  const { Variant } = bus.library;
  const { title, icon, click } = content;
  const pixels = icon ? [[icon.width, icon.height, Buffer.from(icon.pixels)]] : [];
  bus.serve('/StatusNotifierItem', 'org.kde.StatusNotifierItem', {
    properties: {
      Category: new Variant('s', 'ApplicationStatus'),
      Id: new Variant('s', 'kestrun'),
      Title: new Variant('s', title),
      Status: new Variant('s', 'Active'),
      IconName: new Variant('s', ''),
      IconPixmap: new Variant('a(iiay)', pixels),
      ToolTip: new Variant('(sa(iiay)ss)', ['', [], title, '']),
      ItemIsMenu: new Variant('b', false),
      Menu: new Variant('o', MENU_PATH),
    },
    methods: { Activate: () => click(), SecondaryActivate: () => click() },
  });
  serveMenu(bus, content.entries);
  await bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', bus.name);
}

/** One level of entries, numbered from 1; 0 is the menu itself. */
function serveMenu(bus: Bus, entries: readonly TrayEntry[]): void {
  const { Variant } = bus.library;
  const ids = entries.map((_, index) => index + 1);
  const look = (id: number): Record<string, Variant> => {
    const entry = entries[id - 1];
    if (!entry) return { 'children-display': new Variant('s', 'submenu') };
    return { label: new Variant('s', entry.label.replaceAll('_', '__')) }; // one underscore marks the access key
  };
  bus.serve(MENU_PATH, 'com.canonical.dbusmenu', {
    properties: { Version: new Variant('u', 3), Status: new Variant('s', 'normal') },
    methods: {
      GetLayout: (parent: number) => {
        const rows = ids.map((id) => new Variant('(ia{sv}av)', [id, look(id), []]));
        return ['u(ia{sv}av)', 1, [parent, look(parent), parent === 0 ? rows : []]];
      },
      GetGroupProperties: (wanted: number[]) => {
        return ['a(ia{sv})', (wanted.length ? wanted : [0, ...ids]).map((id) => [id, look(id)])];
      },
      GetProperty: (id: number, name: string) => ['v', look(id)[name] ?? new Variant('s', '')],
      Event: (id: number, kind: string) => {
        if (kind === 'clicked') entries[id - 1]?.click();
      },
      AboutToShow: () => ['b', false],
    },
  });
}
