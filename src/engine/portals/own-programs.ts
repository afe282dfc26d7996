// A port on the loopback address is open to every account of the computer. Linux tells whose program is at the other end.
import { readFile } from 'node:fs/promises';
import type { Socket } from 'node:net';

/** An end of a connection as the system's table writes it: the address byte by byte from the last, and the port. */
function entry(address: string, port: number): string {
  const bytes = address.split('.').reverse().map(Number);
  const hex = (value: number, digits: number): string => value.toString(16).toUpperCase().padStart(digits, '0');
  return `${bytes.map((byte) => hex(byte, 2)).join('')}:${hex(port, 4)}`;
}

/** Other systems cannot tell: there every program counts as the person's. */
export async function isOwnProgram(client: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  const { remoteAddress, remotePort, localAddress, localPort } = client;
  if (!remoteAddress || !localAddress) return false; // it has gone already
  const ends = [entry(remoteAddress, remotePort!), entry(localAddress, localPort!)];
  const table = await readFile('/proc/net/tcp', 'utf8');
  const line = table.split('\n').find((row) => row.includes(` ${ends.join(' ')} `));
  return line !== undefined && Number(line.trim().split(/\s+/)[7]) === process.getuid!();
}
