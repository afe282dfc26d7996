// A keyboard shortcut of the GNOME desktop that runs this program. It stands in the person's own settings, where they may
// give it another key.
import { execFile } from 'node:child_process';

const LIST = ['org.gnome.settings-daemon.plugins.media-keys', 'custom-keybindings'] as const;
const ONE = 'org.gnome.settings-daemon.plugins.media-keys.custom-keybinding';
const FOLDER = '/org/gnome/settings-daemon/plugins/media-keys/custom-keybindings/';
const BINDING = '<Super><Alt>v';
const PATIENCE = 5000;

export interface ShortcutOptions {
  id: string;
  /** As the desktop shows it, in the language of now. */
  name(): string;
  command: string;
  log(...parts: unknown[]): void;
}

export function isGnome(env: Readonly<Record<string, string | undefined>> = process.env): boolean {
  const names = [env.XDG_CURRENT_DESKTOP, env.XDG_SESSION_DESKTOP, env.DESKTOP_SESSION];
  return /gnome|unity/i.test(names.join(':'));
}

/** As a person reads it: `<Super><Alt>v` is Super+Alt+V. */
export function bindingLabel(binding: string): string {
  const modifiers = [...binding.matchAll(/<([^>]*)>/g)].map(([, name = '']) => {
    if (/^(primary|control|ctrl)$/i.test(name)) return 'Ctrl';
    return /^(super|alt|shift)$/i.test(name) ? name[0]!.toUpperCase() + name.slice(1).toLowerCase() : name;
  });
  const key = binding.replace(/<[^>]*>/g, '');
  return [...modifiers, [...key].length === 1 ? key.toUpperCase() : key].filter(Boolean).join('+');
}

const quoted = (text: string, quote: string): string =>
  quote + text.replace(/[\\'"]/g, (letter) => (letter === '\\' || letter === quote ? `\\${letter}` : letter)) + quote;
const plain = (text: string): string => text.replace(/\\(.)/gs, '$1');

function valueOf(stored: string): string {
  const [, , inner] = /^(['"])(.*)\1$/s.exec(stored) ?? [];
  return inner === undefined ? stored : plain(inner);
}

export class GnomeShortcut {
  private readonly options: ShortcutOptions;
  private readonly path: string;

  constructor(options: ShortcutOptions) {
    this.options = options;
    this.path = `${FOLDER}${options.id}/`;
  }

  /** Null where there is no such shortcut. */
  async binding(): Promise<string | null> {
    const paths = isGnome() ? await this.paths() : null;
    const stored = paths?.includes(this.path) ? await this.run('get', `${ONE}:${this.path}`, 'binding') : null;
    return stored === null ? null : valueOf(stored);
  }

  /** Makes the shortcut, or takes it away. What fails is logged, and leaves the rest as it was. */
  async ensure(on: boolean): Promise<void> {
    const paths = isGnome() ? await this.paths() : null;
    if (!paths) return;
    const { path } = this;
    const { name, command } = this.options;
    const has = paths.includes(path);
    const set = (key: string, value: string) => this.run('set', `${ONE}:${path}`, key, quoted(value, '"'));
    if (on) {
      await set('name', name());
      await set('command', command);
      if (has) return;
      await set('binding', BINDING);
      await this.write([...paths, path]);
    } else if (has) {
      await this.write(paths.filter((one) => one !== path));
      for (const key of ['name', 'command', 'binding']) await this.run('reset', `${ONE}:${path}`, key);
    }
  }

  private async paths(): Promise<string[] | null> {
    const list = await this.run('get', ...LIST);
    return list === null ? null : [...list.matchAll(/'((?:[^'\\]|\\.)*)'/gs)].map(([, path = '']) => plain(path));
  }

  private async write(paths: readonly string[]): Promise<void> {
    const list = paths.length ? `[${paths.map((path) => quoted(path, "'")).join(', ')}]` : '@as []';
    await this.run('set', ...LIST, list);
  }

  private run(...args: string[]): Promise<string | null> {
    return new Promise((resolve) => {
      execFile('gsettings', args, { timeout: PATIENCE }, (error, output) => {
        if (!error) return resolve(output.trim());
        const [why] = error.message.split('\n');
        this.options.log(`atalho do GNOME: gsettings ${args.slice(0, 2).join(' ')}: ${why}`);
        resolve(null);
      });
    });
  }
}
