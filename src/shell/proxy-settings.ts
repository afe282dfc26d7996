// The proxy that the person has chosen in the desktop's settings, which browsers follow there. A script may choose it for each
// address.
import { setTimeout as pause } from 'node:timers/promises';
import type { Bus, Remote } from './bus.ts';

const RESOLVER: Remote = {
  name: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.ProxyResolver',
};
const STRAIGHT = 'direct://';
const PATIENCE = 3000;

/** Null where the way is straight. */
export async function chosenProxy(bus: Bus, address: string): Promise<string | null> {
  const late = pause(PATIENCE, null, { ref: false });
  const answer = await Promise.race([bus.call(RESOLVER, 'Lookup', 's', address), late]);
  if (!answer) throw new Error('the desktop does not tell its proxy');
  const [[first = STRAIGHT]] = answer as [string[]];
  return first === STRAIGHT ? null : first;
}
