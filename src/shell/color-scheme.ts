// Whether the desktop asks programs for light windows. Their pages hear it from the browser, but only once they are there.
import type { Variant } from '@jellybrick/dbus-next';
import type { Bus, Remote } from './bus.ts';

const SETTINGS: Remote = {
  name: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.Settings',
};
/** 0 stands for no wish, which means light, as 2 does. */
const DARK = 1;

export async function wantsLight(bus: Bus): Promise<boolean> {
  const answer = await bus.call(SETTINGS, 'Read', 'ss', 'org.freedesktop.appearance', 'color-scheme');
  const [scheme] = answer as [Variant<Variant<number>>];
  return scheme.value.value !== DARK;
}
