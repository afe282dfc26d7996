// The cookies of a whole profile, as any of its windows gives and takes them.
import type { Protocol } from 'devtools-protocol/types/protocol.d.ts';
import { report } from '../../shared/report.ts';
import type { Session } from '../pipe.ts';

export type Cookie = Protocol.Network.Cookie;

export async function readCookies(window: Session): Promise<readonly Cookie[]> {
  return (await window.send('Network.getAllCookies')).cookies;
}

/** One by one: the browser refuses all that come with an odd one. */
export async function addCookies(window: Session, cookies: readonly Cookie[]): Promise<void> {
  const added = cookies.map(({ session, expires, ...cookie }) => {
    const known = session ? cookie : { ...cookie, expires }; // one without an end has −1, which the browser does not take back
    return window.send('Network.setCookies', { cookies: [known] }).catch(report);
  });
  await Promise.all(added);
}
