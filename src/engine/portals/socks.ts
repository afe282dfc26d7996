// A browser asks its proxy for a way to a port (SOCKS 5). It waits for each answer before it says more, so that every message
// comes whole.
import type { Socket } from 'node:net';
import { isLoopback } from '../../shared/web-address.ts';
import type { Port } from '../machines/index.ts';

const VERSION = 5;
const BY_NAME = 3;
const NO_LOGIN = Buffer.from([VERSION, 0]);
/** The way is open. */
export const WELCOME = Buffer.from([VERSION, 0, 0, 1, 0, 0, 0, 0, 0, 0]);

/** `isOwn`: a port of the server itself. */
export async function takeRequest(visitor: Socket): Promise<Port & { isOwn: boolean }> {
  await message(visitor);
  visitor.write(NO_LOGIN);
  const asked = await message(visitor);
  const end = 5 + (asked[4] ?? 0);
  const host = asked.toString('latin1', 5, end).replace(/\.$/, '');
  if (asked[3] !== BY_NAME || asked.length !== end + 2) throw new Error('not what a browser asks');
  const isOwn = isLoopback(host.includes(':') ? `[${host}]` : host);
  return { host, port: asked.readUInt16BE(end), isOwn };
}

function message(visitor: Socket): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    visitor.once('end', () => reject(new Error('it has gone')));
    visitor.once('data', (bytes: Buffer) => {
      visitor.pause();
      resolve(bytes);
    });
    visitor.resume();
  });
}
