import { sessionBus, type MessageBus, interface as service, Variant } from '@jellybrick/dbus-next';
import assert from 'node:assert/strict';
import { spawn, spawnSync, type ChildProcess } from 'node:child_process';
import { afterAll, beforeAll, describe, test } from 'vitest';
import { Bus } from './bus.ts';
import { Notifications } from './notifications.ts';
import { watchPower } from './power.ts';
import { showTray } from './tray.ts';

const hasDaemon = spawnSync('dbus-daemon', ['--version']).status === 0;

/** The desktop's notification service, as far as a program meets it. */
class NotificationServer extends service.Interface {
  shown: unknown[][] = [];
  Notify(...notice: unknown[]): number {
    return this.shown.push(notice);
  }
  GetCapabilities(): string[] {
    return ['body-markup'];
  }
  ActionInvoked(id: number, action: string): [number, string] {
    return [id, action];
  }
  NotificationClosed(id: number): [number, number] {
    return [id, 2];
  }
}
NotificationServer.configureMembers({
  methods: {
    Notify: { inSignature: 'susssasa{sv}i', outSignature: 'u' },
    GetCapabilities: { outSignature: 'as' },
  },
  signals: { ActionInvoked: { signature: 'us' }, NotificationClosed: { signature: 'uu' } },
});

class Watcher extends service.Interface {
  items: string[] = [];
  RegisterStatusNotifierItem(name: string): void {
    this.items.push(name);
  }
}
Watcher.configureMembers({ methods: { RegisterStatusNotifierItem: { inSignature: 's' } } });

class ScreenSaver extends service.Interface {
  ActiveChanged(active: boolean): boolean {
    return active;
  }
}
ScreenSaver.configureMembers({ signals: { ActiveChanged: { signature: 'b' } } });

const next = (): { called: Promise<void>; call(): void } => {
  let call = (): void => {};
  const called = new Promise<void>((resolve) => (call = resolve));
  return { called, call };
};

describe.skipIf(!hasDaemon)('on a desktop with a message bus', () => {
  let daemon: ChildProcess;
  let desktop: MessageBus;
  let bus: Bus;

  beforeAll(async () => {
    daemon = spawn('dbus-daemon', ['--session', '--print-address', '--nofork'], { stdio: ['ignore', 'pipe', 'ignore'] });
    const address = await new Promise<string>((resolve) => {
      daemon.stdout!.once('data', (text: Buffer) => resolve(String(text).trim()));
    });
    process.env.DBUS_SESSION_BUS_ADDRESS = address;
    desktop = sessionBus();
    bus = await Bus.connect('session');
  });
  afterAll(() => {
    bus?.close();
    desktop?.disconnect();
    daemon?.kill();
  });

  test('a notification shows outside text as text, and its click and its end are heard', async () => {
    const server = new NotificationServer('org.freedesktop.Notifications');
    desktop.export('/org/freedesktop/Notifications', server);
    await desktop.requestName('org.freedesktop.Notifications');
    const [clicked, closed] = [next(), next()];
    const notifications = await Notifications.open(bus, 'Kestrun');
    const notice = { title: 'ana', body: 'a < b & c', silent: true, onClick: clicked.call, onClose: closed.call };
    await notifications.show(notice);
    assert.deepEqual(server.shown[0]?.slice(3, 5), ['ana', 'a &lt; b &amp; c']);
    server.ActionInvoked(1, 'default');
    await clicked.called;
    server.NotificationClosed(1);
    await closed.called;
  });

  test('the tray finds the icon, its menu, and the click on an entry', async () => {
    const watcher = new Watcher('org.kde.StatusNotifierWatcher');
    desktop.export('/StatusNotifierWatcher', watcher);
    await desktop.requestName('org.kde.StatusNotifierWatcher');
    const [opened, left] = [next(), next()];
    const icon = { width: 1, height: 1, pixels: Uint8Array.of(255, 1, 2, 3) };
    const entries = [
      { label: 'Abrir', click: () => {} },
      { label: 'Sair', click: left.call },
    ];
    await showTray(bus, { title: 'Kestrun', icon, entries, click: opened.call });
    const [name] = watcher.items as [string];

    const item = (await desktop.getProxyObject(name, '/StatusNotifierItem')).getInterface('org.kde.StatusNotifierItem');
    await (item as unknown as { Activate(x: number, y: number): Promise<void> }).Activate(0, 0);
    await opened.called;
    const remote = { name, path: '/Menu', interface: 'com.canonical.dbusmenu' };
    const [, layout] = (await bus.call(remote, 'GetLayout', 'iias', 0, -1, [])) as [number, [number, unknown, Variant<unknown[]>[]]];
    assert.deepEqual(
      layout[2].map((row) => (row.value[1] as Record<string, Variant>).label?.value),
      ['Abrir', 'Sair'],
    );
    await bus.call(remote, 'Event', 'isvu', 2, 'clicked', new Variant('i', 0), 0);
    await left.called;
  });

  test('locking the screen is heard', async () => {
    const saver = new ScreenSaver('org.freedesktop.ScreenSaver');
    desktop.export('/ScreenSaver', saver);
    const [locked, unlocked] = [next(), next()];
    const ignore = (): void => {};
    const events = { sleeping: ignore, woke: ignore, shuttingDown: ignore };
    await watchPower(bus, { ...events, locked: locked.call, unlocked: unlocked.call }).catch(ignore); // no system bus here
    saver.ActiveChanged(true);
    await locked.called;
    saver.ActiveChanged(false);
    await unlocked.called;
  });
});
