// An icon in the Linux desktop's tray, with a menu. The desktop asks this process for both: icon and menu are objects on
// the bus, described as its tray expects them.
import { report } from '../shared/report.ts';
import type { Bus, Remote } from './bus.ts';
import { type TrayEntry, TrayMenu } from './tray-menu.ts';

export interface TrayLook {
  /** Shown under the pointer. */
  tip: string;
  entries: readonly TrayEntry[];
}

export interface TrayContent extends TrayLook {
  title: string;
  /** Rows of pixels, each alpha, red, green and blue. */
  icon: { width: number; height: number; pixels: Uint8Array } | null;
  click(): void;
  /** A tray has the icon now. */
  shown(): void;
}

export interface Tray {
  show(look: TrayLook): void;
}

const WATCHER: Remote = {
  name: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};
const ITEM: Omit<Remote, 'name'> = { path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' };
const MENU_PATH = '/Menu';

/** Without a tray the icon waits for one: the desktop's bar may start later than this program. */
export async function showTray(bus: Bus, content: TrayContent): Promise<Tray> {
  const { Variant } = bus.library;
  const { title, icon, click } = content;
  const pixels = icon ? [[icon.width, icon.height, Buffer.from(icon.pixels)]] : [];
  const toolTip = (tip: string) => new Variant('(sa(iiay)ss)', ['', [], tip, '']);
  const properties = {
    Category: new Variant('s', 'ApplicationStatus'),
    Id: new Variant('s', 'kestrun'),
    Title: new Variant('s', title),
    Status: new Variant('s', 'Active'),
    IconName: new Variant('s', ''),
    IconPixmap: new Variant('a(iiay)', pixels),
    ToolTip: toolTip(content.tip),
    ItemIsMenu: new Variant('b', false),
    Menu: new Variant('o', MENU_PATH),
  };
  bus.serve(ITEM.path, ITEM.interface, {
    properties,
    methods: { Activate: () => click(), SecondaryActivate: () => click() },
  });
  const menu = new TrayMenu(bus, MENU_PATH, content.entries);
  const register = async (): Promise<void> => {
    await bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', bus.name);
    content.shown();
  };
  await bus.onStart(WATCHER.name, () => void register().catch(report)); // one that starts again knows no icons either
  await register().catch(() => {}); // there is none yet
  let shown = content.tip;
  return {
    show({ tip, entries }) {
      menu.show(entries);
      if (tip === shown) return;
      shown = tip;
      properties.ToolTip = toolTip(tip);
      bus.emit(ITEM, 'NewToolTip', '');
    },
  };
}
