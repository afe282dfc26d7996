// What the Linux desktop tells of sleep, locking and shutting down.
import { Bus } from './bus.ts';

export interface PowerEvents {
  sleeping(): void;
  woke(): void;
  locked(): void;
  unlocked(): void;
  shuttingDown(): void;
}

const LOGIN = 'org.freedesktop.login1';
const SCREEN_SAVERS = ['org.freedesktop.ScreenSaver', 'org.gnome.ScreenSaver'];

/**
 * Without a session bus the locking events never come, but sleep and shutdown still do, as they
 * use the system bus.
 */
export async function watchPower(session: Bus | null, events: PowerEvents): Promise<void> {
  for (const name of session ? SCREEN_SAVERS : []) {
    // Both names are listened to, so a desktop that signals under both reports one lock twice.
    await session!.onSignal({ interface: name, member: 'ActiveChanged' }, ([active]) => {
      if (active) events.locked();
      else events.unlocked();
    });
  }
  const system = await Bus.connect('system');
  const manager = `${LOGIN}.Manager`;
  // logind sends this twice: true before the computer sleeps, false after it wakes.
  await system.onSignal({ interface: manager, member: 'PrepareForSleep' }, ([begins]) => {
    if (begins) events.sleeping();
    else events.woke();
  });
  await system.onSignal({ interface: manager, member: 'PrepareForShutdown' }, ([begins]) => {
    // False has no event here and is passed over.
    if (begins) events.shuttingDown();
  });
}
