// The menu of the tray's icon. The desktop reads it as numbered entries and is told when it must read it again.
import type { Variant } from '@jellybrick/dbus-next';
import type { Bus } from './bus.ts';

export interface TrayEntry {
  /** For whoever looks for it: its label has a language. */
  id?: string;
  /** Absent: a line between entries. */
  label?: string;
  /** Absent: the entry only tells something, or opens its own entries. */
  click?(): void;
  disabled?: boolean;
  /** One of several choices, or a choice of its own. */
  mark?: 'radio' | 'checkmark';
  checked?: boolean;
  entries?: readonly TrayEntry[];
}

type Look = Record<string, Variant>;
/** An entry's number, its look, and its own entries. */
type Layout = [number, Look, Variant[]];

const INTERFACE = 'com.canonical.dbusmenu';

export class TrayMenu {
  private readonly bus: Bus;
  private readonly path: string;
  /** By number; 0 is the menu itself. */
  private all: TrayEntry[] = [];
  private key = '';
  private revision = 0;

  constructor(bus: Bus, path: string, entries: readonly TrayEntry[]) {
    const { Variant } = bus.library;
    this.bus = bus;
    this.path = path;
    this.take(entries);
    bus.serve(path, INTERFACE, {
      properties: { Version: new Variant('u', 3), Status: new Variant('s', 'normal') },
      methods: {
        GetLayout: (parent: number, depth: number) => {
          return ['u(ia{sv}av)', this.revision, this.layout(this.all[parent] ?? {}, depth)];
        },
        GetGroupProperties: (wanted: number[]) => {
          const ids = wanted.length > 0 ? wanted : [...this.all.keys()];
          return ['a(ia{sv})', ids.map((id) => [id, this.look(this.all[id] ?? {})])];
        },
        GetProperty: (id: number, name: string) => {
          return ['v', this.look(this.all[id] ?? {})[name] ?? new Variant('s', '')];
        },
        Event: (id: number, kind: string) => {
          if (kind === 'clicked') this.all[id]?.click?.();
        },
        AboutToShow: () => ['b', false],
      },
    });
  }

  show(entries: readonly TrayEntry[]): void {
    if (this.take(entries)) {
      this.bus.emit({ path: this.path, interface: INTERFACE }, 'LayoutUpdated', 'ui', this.revision, 0);
    }
  }

  /** Tells whether the menu looks different now. */
  private take(entries: readonly TrayEntry[]): boolean {
    const key = JSON.stringify(entries);
    const flat = (entry: TrayEntry): TrayEntry[] => [entry, ...(entry.entries ?? []).flatMap(flat)];
    this.all = flat({ entries }); // always, since what a click does may have changed
    if (key === this.key) return false;
    this.key = key;
    this.revision++;
    return true;
  }

  /** A depth of -1 reads everything. */
  private layout(entry: TrayEntry, depth: number): Layout {
    const { Variant } = this.bus.library;
    const inside = depth === 0 ? [] : (entry.entries ?? []);
    const rows = inside.map((row) => new Variant('(ia{sv}av)', this.layout(row, depth - 1)));
    return [this.all.indexOf(entry), this.look(entry), rows];
  }

  private look({ label, click, disabled, mark, checked, entries }: TrayEntry): Look {
    const { Variant } = this.bus.library;
    if (label === undefined && !entries) return { type: new Variant('s', 'separator') };
    return {
      ...(label !== undefined && { label: new Variant('s', label.replaceAll('_', '__')) }), // one marks the access key
      ...(entries && { 'children-display': new Variant('s', 'submenu') }),
      ...((disabled || !(click || entries)) && { enabled: new Variant('b', false) }),
      ...(mark && {
        'toggle-type': new Variant('s', mark),
        'toggle-state': new Variant('i', checked ? 1 : 0),
      }),
    };
  }
}
