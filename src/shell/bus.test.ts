/*
 * Tests the desktop modules against a private `dbus-daemon` with two connections: `desktop` plays
 * the services and `bus` is handed to the code under test. A test usually offers methods that
 * record what they are asked, runs the module, sends signals back where needed, and compares the
 * records. Both connections live through the whole suite, so names and objects offered by one test
 * are still there in the next. Where an answer comes by callback, a promise from `next` holds the
 * test until it has arrived.
 */
import type { Variant } from '@jellybrick/dbus-next';
import assert from 'node:assert/strict';
import { spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { afterAll, beforeAll, describe, test, vi } from 'vitest';
import { Bus, type Served } from './bus.ts';
import { wantsLight } from './color-scheme.ts';
import { chooseFiles } from './file-chooser.ts';
import { KeysRefused, PortalKeyboard } from './portal-keyboard.ts';
import { Notifications } from './notifications.ts';
import { chosenProxy } from './proxy-settings.ts';
import { watchPower } from './power.ts';
import { SleepBlocker } from './sleep-blocker.ts';
import { showTray } from './tray.ts';

/**
 * A missing program does not throw here: `status` is then null, so the suite is skipped instead of
 * failing.
 */
const hasDaemon = spawnSync('dbus-daemon', ['--version']).status === 0;

/**
 * A promise and the function that fulfils it, to be passed as a callback. The promise runs its
 * function at once, so `call` is already the real resolver when it is returned.
 */
const next = (): { called: Promise<void>; call(): void } => {
  let call = (): void => {};
  const called = new Promise<void>((resolve) => (call = resolve));
  return { called, call };
};

describe.skipIf(!hasDaemon)('on a desktop with a message bus', () => {
  let daemon: ChildProcess;
  /** The services of the desktop, as far as a program meets them. */
  let desktop: Bus;
  let bus: Bus;

  beforeAll(async () => {
    // `--nofork` keeps the daemon as this very child, so that `kill` at the end reaches it.
    daemon = spawn('dbus-daemon', ['--session', '--print-address', '--nofork'], {
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    // Must be set before the connections are made: `Bus.connect('session')` passes no address, and
    // the library then takes it from the environment.
    process.env.DBUS_SESSION_BUS_ADDRESS = await new Promise<string>((resolve) => {
      daemon.stdout!.once('data', (text: Buffer) => resolve(String(text).trim()));
    });
    [desktop, bus] = await Promise.all([Bus.connect('session'), Bus.connect('session')]);
  });
  afterAll(() => {
    // The question marks matter when the setup failed halfway and some of these were never
    // assigned.
    bus?.close();
    desktop?.close();
    daemon?.kill();
  });

  const server = { name: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' };

  async function offer(name: string, path: string, methods: Served['methods']): Promise<void> {
    // The object is served before the name is taken, because a program waiting for the name may
    // call as soon as it appears.
    desktop.serve(path, name, { properties: {}, methods });
    await desktop.call(server, 'RequestName', 'su', name, 0);
  }

  test('a notification shows outside text as text, and its click and its end are heard', async () => {
    const name = 'org.freedesktop.Notifications';
    const path = '/org/freedesktop/Notifications';
    const shown: unknown[][] = [];
    await offer(name, path, {
      GetCapabilities: () => ['as', ['body-markup']],
      // `push` answers the new length, so the first notice gets the id 1, which the signals below
      // refer to.
      Notify: (...notice: unknown[]) => ['u', shown.push(notice)],
    });
    const [clicked, closed] = [next(), next()];
    const notifications = await Notifications.open(bus, 'Kestrun', '/icon.png');
    const notice = { title: 'ana', body: 'a < b & c', silent: true, onClick: clicked.call, onClose: closed.call };
    await notifications.show(notice);
    // The arguments of `Notify` begin with the program's name and the id to replace; positions 2
    // to 4 are icon, title and body. The body is escaped because the service said that it reads
    // markup.
    assert.deepEqual(shown[0]?.slice(2, 5), ['/icon.png', 'ana', 'a &lt; b &amp; c']);
    desktop.emit({ path, interface: name }, 'ActionInvoked', 'us', 1, 'default');
    await clicked.called;
    desktop.emit({ path, interface: name }, 'NotificationClosed', 'uu', 1, 2);
    await closed.called;
  });

  test('the desktop is asked once not to suspend, and told when it may again', async () => {
    const path = '/org/freedesktop/PowerManagement/Inhibit';
    const told: unknown[] = [];
    await offer('org.freedesktop.PowerManagement', '/', {});
    await offer('org.freedesktop.PowerManagement.Inhibit', path, {
      // The cookie is again the new length, here 1, and `UnInhibit` must bring back that number.
      Inhibit: (...request: unknown[]) => ['u', told.push(request)],
      // `void` drops the length that `push` gives; `serve` takes undefined as an empty answer, but
      // could not take a number apart.
      UnInhibit: (cookie: number) => void told.push(cookie),
    });
    const blocker = new SleepBlocker(bus, 'Kestrun');
    // None of the four waits for the one before. The repeated reason and the repeated null must
    // each add nothing, which leaves one request and one release.
    await Promise.all([blocker.set('agentes'), blocker.set('agentes'), blocker.set(null), blocker.set(null)]);
    assert.deepEqual(told, [['Kestrun', 'agentes'], 1]);
  });

  test('the tray finds the icon, its menu, and the click on an entry', async () => {
    const items: string[] = [];
    const [opened, left, shown] = [next(), next(), next()];
    const icon = { width: 1, height: 1, pixels: Uint8Array.of(255, 1, 2, 3) };
    // Covers the kinds of row: one with nothing to click, which is shown as off, a submenu, a
    // separator without any label, and a plain entry.
    const entries = [
      { label: 'Acordado' },
      { label: 'Manter', entries: [{ label: 'Sempre', mark: 'radio', checked: true, click: () => {} }] },
      {},
      { label: 'Sair', click: left.call },
    ] as const;
    const content = { title: 'Kestrun', tip: 'um', icon, entries, click: opened.call, shown: shown.call };
    const tray = await showTray(bus, content);
    await offer('org.kde.StatusNotifierWatcher', '/StatusNotifierWatcher', {
      RegisterStatusNotifierItem: (name: string) => void items.push(name),
    }); // the desktop's bar comes later
    // `items[0]` is filled only by the registration, which can happen no sooner than the watcher's
    // name has appeared.
    await shown.called;

    const item = { name: items[0]!, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' };
    const properties = { ...item, interface: 'org.freedesktop.DBus.Properties' };
    const [look] = (await desktop.call(properties, 'GetAll', 's', item.interface)) as [Record<string, Variant>];
    assert.equal(look.Menu?.value, '/Menu');
    await desktop.call(item, 'Activate', 'ii', 0, 0);
    await opened.called;

    const menu = { name: items[0]!, path: '/Menu', interface: 'com.canonical.dbusmenu' };
    type Row = [id: number, look: Record<string, Variant>, rows: Variant[]];
    const read = async () => {
      // Asks from the root, 0, to every depth, -1, and with an empty list of names for all
      // properties.
      const [revision, whole] = (await desktop.call(menu, 'GetLayout', 'iias', 0, -1, [])) as [number, Row];
      // Shortens a row to its label or type, its marks and its subrows. `enabled` counts by being
      // present, not by its value; `toggle-state` adds its value.
      const look = ([, { label, type, enabled, 'toggle-state': on }, rows]: Row): unknown[] => [
        label?.value ?? type?.value,
        ...(enabled ? ['off'] : []),
        ...(on ? [on.value] : []),
        ...rows.map((row) => look(row.value as Row)),
      ];
      // The root has neither label nor type, so its first place is undefined and is cut off; the
      // revision takes the lead.
      return [revision, ...look(whole).slice(1)];
    };
    assert.deepEqual(await read(), [1, ['Acordado', 'off'], ['Manter', ['Sempre', 1]], ['separator'], ['Sair']]);
    // Rows are numbered in reading order, submenus included: Acordado 1, Manter 2, Sempre 3, the
    // separator 4, Sair 5.
    await desktop.call(menu, 'Event', 'isvu', 5, 'clicked', new desktop.library.Variant('i', 0), 0);
    await left.called;

    const changed = next();
    // Awaited before the tray changes, as a signal sent before the match rule is in place would be
    // missed.
    await desktop.onSignal({ interface: menu.interface, member: 'LayoutUpdated' }, changed.call);
    tray.show({ tip: 'dois', entries });
    // Only this second call alters the entries, and the revision read below has gone from 1 to 2,
    // not to 3.
    tray.show({ tip: 'dois', entries: entries.slice(3) });
    await changed.called;
    assert.deepEqual(await read(), [2, ['Sair']]);
    const [tip] = (await desktop.call(properties, 'Get', 'ss', item.interface, 'ToolTip')) as [Variant];
    // A tooltip is a structure of icon name, pictures, title and text, so 2 is the title.
    assert.equal((tip.value as unknown[])[2], 'dois');

    const watcher = 'org.kde.StatusNotifierWatcher';
    // Giving up the name is also announced, but with an empty owner, which `onStart` passes over.
    // Only the name's return may cause a second registration.
    await desktop.call(server, 'ReleaseName', 's', watcher);
    assert.equal(items.length, 1);
    await desktop.call(server, 'RequestName', 'su', watcher, 0); // the desktop's bar has started again
    // The registration comes some messages later, so the check is repeated until it holds. Both
    // entries must be the same name.
    await vi.waitFor(() => assert.deepEqual(items, [items[0], items[0]]));
  });

  test('the dialog for files starts where it should, and answers with paths', async () => {
    const path = '/org/freedesktop/portal/desktop';
    const asked: unknown[] = [];
    await offer('org.freedesktop.portal.Desktop', '/', {});
    desktop.serve(path, 'org.freedesktop.portal.FileChooser', {
      properties: {},
      methods: {
        OpenFile: (_parent: string, title: string, wish: Record<string, Variant>) => {
          asked.push(title, wish.accept_label?.value, String(wish.current_folder?.value));
          // The portal's rule for request paths: the caller's unique name without its colon and
          // with the dot replaced, then its token. `:1.5` becomes `1_5`, so the caller can know
          // the path beforehand.
          const request = `${path}/request/${bus.name.slice(1).replace('.', '_')}/${String(wish.handle_token!.value)}`;
          const uris = new desktop.library.Variant('as', ['file:///home/ana/.ssh/minha%20chave']);
          const answer = { path: request, interface: 'org.freedesktop.portal.Request' };
          // Put off by a timer, so that the method's own answer goes out before the response.
          setTimeout(() => desktop.emit(answer, 'Response', 'ua{sv}', 0, { uris }));
          return ['o', request];
        },
      },
    });
    const wish = { title: 'Chave', button: 'Usar chave', several: false, folder: '/home/ana/.ssh' };
    assert.deepEqual(await chooseFiles(bus, wish), ['/home/ana/.ssh/minha chave']);
    // The folder travels as bytes that end in a zero, which shows here as the last character.
    assert.deepEqual(asked, ['Chave', 'Usar chave', '/home/ana/.ssh\0']);
  });

  test('the desktop says whether it wants light windows', async () => {
    const { Variant } = desktop.library;
    let scheme = 1;
    await offer('org.freedesktop.portal.Desktop', '/', {});
    // `Read` wraps the number in two variants, which is why `wantsLight` unwraps twice. `scheme`
    // is looked up at each call, so assigning it later changes the answer.
    desktop.serve('/org/freedesktop/portal/desktop', 'org.freedesktop.portal.Settings', {
      properties: {},
      methods: { Read: () => ['v', new Variant('v', new Variant('u', scheme))] },
    });
    assert.equal(await wantsLight(bus), false);
    scheme = 0;
    assert.equal(await wantsLight(bus), true);
  });

  test('the desktop names the proxy on the way to an address', async () => {
    const proxies: Record<string, string[]> = { 'http://a.test/': ['http://proxy:1', 'direct://'] };
    await offer('org.freedesktop.portal.Desktop', '/', {});
    desktop.serve('/org/freedesktop/portal/desktop', 'org.freedesktop.portal.ProxyResolver', {
      properties: {},
      methods: { Lookup: (address: string) => ['as', proxies[address] ?? ['direct://']] },
    });
    assert.equal(await chosenProxy(bus, 'http://a.test/'), 'http://proxy:1');
    assert.equal(await chosenProxy(bus, 'http://b.test/'), null);
  });

  test('locking the screen is heard', async () => {
    const [locked, unlocked] = [next(), next()];
    const ignore = (): void => {};
    const events = { sleeping: ignore, woke: ignore, shuttingDown: ignore };
    // A failure is passed over, so the screen's signals must already be listened for when this
    // promise settles.
    await watchPower(bus, { ...events, locked: locked.call, unlocked: unlocked.call }).catch(ignore); // no system bus here
    const saver = { path: '/ScreenSaver', interface: 'org.freedesktop.ScreenSaver' };
    desktop.emit(saver, 'ActiveChanged', 'b', true);
    await locked.called;
    desktop.emit(saver, 'ActiveChanged', 'b', false);
    await unlocked.called;
  });

  test('keys are pressed once the person has agreed, and the desktop need not ask again', async () => {
    const { Variant } = desktop.library;
    const path = '/org/freedesktop/portal/desktop';
    const name = 'org.freedesktop.portal.RemoteDesktop';
    const keys: string[] = [];
    const chosen: (string | undefined)[] = [];
    let answer = 0;
    // Sends the response before the method's own answer, since that leaves only after the handler
    // returns. The caller must therefore be listening on the request's path before it calls.
    const respond = (options: { handle_token: { value: string } }, results: object, code = 0): [string, string] => {
      const request = `${path}/request/${bus.name.slice(1).replaceAll('.', '_')}/${options.handle_token.value}`;
      desktop.emit({ path: request, interface: 'org.freedesktop.portal.Request' }, 'Response', 'ua{sv}', code, results);
      return ['o', request];
    };
    await offer('org.freedesktop.portal.Desktop', path, {});
    desktop.serve(path, name, {
      properties: { version: new Variant('u', 2) },
      methods: {
        CreateSession: (options: never) => respond(options, { session_handle: new Variant('s', '/s') }),
        SelectDevices: (_: string, options: { restore_token?: { value: string }; handle_token: { value: string } }) => {
          // Keeps the token of each opening, undefined where none was given.
          chosen.push(options.restore_token?.value);
          return respond(options, {});
        },
        // The token counts the openings so far, and `answer` is read at the call, so the test can
        // turn consent into refusal later.
        Start: (_session: string, _parent: string, options: never) =>
          respond(options, { restore_token: new Variant('s', `token ${chosen.length}`) }, answer),
        NotifyKeyboardKeycode: (_session: string, _options: object, key: number, down: number) =>
          void keys.push(`${key} ${down ? 'down' : 'up'}`),
      },
    });
    const first = await PortalKeyboard.open(bus, null);
    await first.press('Shift', 'Insert');
    // Keys are released in reverse order, so Shift (42) is still held while Insert (110) goes down
    // and up.
    assert.deepEqual(keys, ['42 down', '110 down', '110 up', '42 up']);
    // The second opening hands in `token 1` and must keep the new one it receives.
    assert.equal((await PortalKeyboard.open(bus, first.token)).token, 'token 2');
    assert.deepEqual(chosen, [undefined, 'token 1']);
    // Any further `Start` now answers with code 1, by which the portal says that the person
    // declined.
    answer = 1;
    await assert.rejects(PortalKeyboard.open(bus, null), KeysRefused);
  });
});
