// Dictation on a GNOME desktop with Wayland, which keeps its programs apart: the real compositor without a screen, its real
// portal, and a person who agrees in the portal's own dialog.
import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { Bus, type Remote } from '../../src/shell/bus.ts';
import { tone } from '../tone.ts';
import { GOOD_KEY, VoiceService, type LiveCall } from '../voice-service.ts';
import { WholeApp } from '../window/whole-app.ts';

const LIBEXEC = '/usr/libexec';
/**
 * Also the order in which they are started, a second apart.
 */
const PORTALS = ['at-spi-bus-launcher', 'xdg-desktop-portal-gnome', 'xdg-desktop-portal'].map(
  (name) => `${LIBEXEC}/${name}`,
);
const needed = ['mutter', 'Xwayland', 'mousepad', 'gsettings', ...PORTALS];
/**
 * `command -v` takes plain names from the path as well as the full paths of the portals.
 */
const missing = needed.filter((tool) => spawnSync('sh', ['-c', `command -v ${tool}`]).status !== 0);
if (missing.length) console.warn(`not tried here: a GNOME desktop needs ${missing.join(', ')}`);

/** The kernel's numbers. */
const Key = { enter: 28, control: 29, s: 31, shift: 42 } as const;
/** The accessibility service's numbers. */
const Role = { checkBox: 7, button: 43 } as const;
const REMOTE = 'org.gnome.Mutter.RemoteDesktop';
const soon = <T>(read: () => T) => expect.poll(read, { timeout: 20_000 });

/**
 * An object on the accessibility bus: the connection that owns it, and its path there.
 */
type Item = [name: string, path: string];

/** Does what a person does in a dialog, through the desktop's accessibility service. */
class Reader {
  private readonly bus: Bus;

  private constructor(bus: Bus) {
    this.bus = bus;
  }

  /**
   * The accessibility service has a bus of its own, whose address is asked for on the session bus.
   * That takes a call, so a reader is made here and not with the constructor.
   */
  static async open(session: Bus): Promise<Reader> {
    const service = { name: 'org.a11y.Bus', path: '/org/a11y/bus', interface: 'org.a11y.Bus' };
    return new Reader(await Bus.connect(String((await session.call(service, 'GetAddress'))[0])));
  }

  /**
   * Searches the whole tree anew up to 30 times, with 200 ms between, because a dialog may take a
   * while to appear. It then performs the first action of what it found, and fails if nothing
   * turned up.
   */
  async press(label: RegExp, role: number): Promise<void> {
    const root: Item = ['org.a11y.atspi.Registry', '/org/a11y/atspi/accessible/root'];
    for (let tries = 0; tries < 30; tries++) {
      const found = await this.find(root, label, role);
      if (found) return void (await this.ask(found, 'org.a11y.atspi.Action', 'DoAction', 'i', 0));
      await pause(200);
    }
    throw new Error(`nothing is called ${label}`);
  }

  /**
   * Goes depth first and answers the first item with both the role and the name. A child that
   * fails counts as having no match, so its siblings are still searched; a failure at the root
   * goes to the caller.
   */
  private async find(item: Item, label: RegExp, role: number): Promise<Item | null> {
    const accessible = 'org.a11y.atspi.Accessible';
    const [is] = await this.ask(item, accessible, 'GetRole');
    // A property comes wrapped as a variant, hence the `value` below.
    const [name] = await this.ask(item, 'org.freedesktop.DBus.Properties', 'Get', 'ss', accessible, 'Name');
    if (is === role && label.test((name as { value: string }).value)) return item;
    const [children] = (await this.ask(item, accessible, 'GetChildren')) as [Item[]];
    for (const child of children) {
      const found = await this.find(child, label, role).catch(() => null); // some tell less, or have just gone
      if (found) return found;
    }
    return null;
  }

  private ask([name, path]: Item, from: string, member: string, signature = '', ...body: unknown[]) {
    return this.bus.call({ name, path, interface: from }, member, signature, ...body);
  }
}

describe.skipIf(missing.length > 0)('on GNOME with Wayland', () => {
  const place = mkdtempSync('/tmp/kest-gnome-');
  const running: ChildProcess[] = [];
  // Shared and filled in by `startDesktop`: each later `run` copies it as it then stands, so a
  // program started too early would miss the display or the bus.
  const env: Record<string, string> = {
    ...(process.env as Record<string, string>),
    ...{ XDG_RUNTIME_DIR: join(place, 'run'), HOME: join(place, 'home') },
    ...{ XDG_CURRENT_DESKTOP: 'GNOME', XDG_SESSION_TYPE: 'wayland' },
  };
  let service: VoiceService;
  let app: WholeApp;
  let person: Remote;
  let bus: Bus;
  let reader: Reader;

  // All programs write to one log, from which `startDesktop` reads the names of the displays.
  const run = (program: string, args: readonly string[] = [], more: Record<string, string> = {}): void => {
    const log = openSync(join(place, 'log'), 'a');
    running.push(spawn(program, args, { env: { ...env, ...more }, stdio: ['ignore', log, log] }));
  };
  // Presses the keys in order and lets go in reverse, so Control and S give 29 down, 31 down, 31
  // up, 29 up. Needs the remote session in `person` to have been started.
  const press = async (...keys: number[]): Promise<void> => {
    for (const key of keys) await bus.call(person, 'NotifyKeyboardKeycode', 'ub', key, true);
    await pause(40);
    for (const key of keys.toReversed()) await bus.call(person, 'NotifyKeyboardKeycode', 'ub', key, false);
  };

  // Each step needs the one before: the bus carries everything, the compositor names its displays,
  // the portals inherit those names, and the remote session gives the test its keyboard.
  async function startDesktop(): Promise<void> {
    // A runtime directory has to belong to its owner alone.
    mkdirSync(env.XDG_RUNTIME_DIR!, { mode: 0o700 });
    mkdirSync(env.HOME!);
    const daemon = spawn('dbus-daemon', ['--session', '--print-address', '--nofork'], {
      env,
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    running.push(daemon);
    // The daemon prints its address once it listens, so the first output is awaited.
    env.DBUS_SESSION_BUS_ADDRESS = await new Promise<string>((resolve) => {
      daemon.stdout.once('data', (text: Buffer) => resolve(String(text).trim()));
    });
    // This process joins the same bus through `Bus.connect('session')` below, so it needs the
    // address too.
    process.env.DBUS_SESSION_BUS_ADDRESS = env.DBUS_SESSION_BUS_ADDRESS;
    run('mutter', ['--headless', '--wayland', '--virtual-monitor', '1280x800']);
    const log = () => readFileSync(join(place, 'log'), 'utf8');
    await vi.waitFor(() => expect(log()).toContain('Wayland display name'), 10_000);
    // Takes `:1` from a line that ends in `public X11 display :1`.
    env.DISPLAY = /public X11 display (:\d+)/.exec(log())![1]!;
    env.WAYLAND_DISPLAY = /display name '([^']+)'/.exec(log())![1]!;
    // Part of the file's name differs from run to run, so a shell looks it up; without such a file
    // the command fails and the setup with it.
    env.XAUTHORITY = execFileSync('sh', ['-c', 'ls "$XDG_RUNTIME_DIR"/.mutter-Xwaylandauth*'], { env })
      .toString()
      .trim();
    // Services that the bus starts by itself get their environment from the bus, so this has to
    // follow once the displays are known.
    execFileSync('dbus-update-activation-environment', ['--all'], { env });
    for (const program of PORTALS) {
      run(program, program.endsWith('launcher') ? ['--launch-immediately'] : []);
      await pause(1000);
    }
    bus = await Bus.connect('session');
    reader = await Reader.open(bus);
    const compositor = { name: REMOTE, path: '/org/gnome/Mutter/RemoteDesktop', interface: REMOTE };
    const [path] = await bus.call(compositor, 'CreateSession');
    person = { name: REMOTE, path: String(path), interface: `${REMOTE}.Session` };
    await bus.call(person, 'Start');
  }

  beforeAll(async () => {
    await startDesktop();
    service = await VoiceService.start();
    const wav = join(place, 'tone.wav');
    writeFileSync(wav, tone());
    // Chromium hears the WAV file in place of a microphone, and port 0 lets it choose a free one
    // for debugging.
    const flags = `--remote-debugging-port=0 --use-fake-device-for-media-stream --use-file-for-fake-audio-capture=${wav}`;
    app = await WholeApp.start({ env: { ...env, KEST_GEMINI_URL: service.address, KEST_CHROMIUM_FLAGS: flags } });
    await app.firstWorkspace('Loja');
    await app.until('__kest.voice()?.button');
    await app.ask('voice.key.set', { key: GOOD_KEY });
    await app.run('kestNative.setSettings({ voice: { anywhere: true } })');
  });
  afterAll(async () => {
    // The setup may have failed halfway, so either of these can be undefined.
    await app?.stop();
    await service?.stop();
    // The last started ends first, and the bus, on which the others depend, goes last.
    for (const one of running.reverse()) one.kill();
    await pause(500);
    rmSync(place, { recursive: true, force: true });
  });

  /** What the desktop's shortcut runs. */
  async function askForVoice(count: number): Promise<LiveCall> {
    const { command } = await app.run<{ command: string }>('kestNative.anywhereLinux()');
    // Runs apart from the app, as a shortcut would; the two variables lead the command to this
    // app's folder and engine.
    run('sh', ['-c', command], { KEST_USER_DATA: app.folder, KEST_ENGINE_SOCKET: join(app.folder, 'engine.sock') });
    // `count` is the number of calls made before: 0 for the first, 1 for the second.
    const live = await service.liveCall(count);
    await app.until(`__kest.voice().phase === 'listening'`, 15);
    await pause(300);
    await press(Key.shift); // the first key of a new keyboard is lost
    return live;
  }

  test('the shortcut opens a bar, Enter puts its text into the editor, and the desktop asks once', async () => {
    expect(await app.run('kestNative.anywhereLinux()')).toMatchObject({ binding: 'Super+Alt+V', allowed: false });
    const file = join(place, 'carta.txt');
    writeFileSync(file, '');
    run('mousepad', ['--disable-server', file], { GDK_BACKEND: 'wayland' });
    await pause(2500);
    // Saves with Ctrl+S and reads the file, again at each try of the poll, until the pasted text
    // is in it. The end is trimmed because an editor may add a line break.
    const text = async () => {
      await pause(1500); // with Ctrl held, the keys that paste would mean something else
      await press(Key.control, Key.s);
      await pause(200);
      return readFileSync(file, 'utf8').trimEnd();
    };

    const live = await askForVoice(0);
    live.final('Bom dia');
    live.interim(', pessoal');
    await soon(() => app.run('__kest.voice().interim')).toBe(', pessoal');
    // The words that were still interim must be pasted too: `Bom dia` and `, pessoal` together.
    await press(Key.enter);
    await reader.press(/Allow/, Role.checkBox);
    await reader.press(/Share/, Role.button);
    await soon(text).toBe('Bom dia, pessoal');

    // Nobody answers a dialog this time. If the desktop asked again, the text would not arrive and
    // the poll below would run out.
    (await askForVoice(1)).final('!');
    await soon(() => app.run('__kest.voice().committed')).toBe('!');
    await press(Key.enter);
    await soon(text).toBe('Bom dia, pessoal!');
  });
});
