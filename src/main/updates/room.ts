// An update never takes the last room on a disk: what the person works on needs it more.
import { statfsSync } from 'node:fs';
import { told } from '../../shared/protocol.ts';

/** Enough for a package, for its copy in the old one's place, and for what an AppImage unpacks. */
const NEEDED = 300_000_000;

export function requireRoom(folder: string): void {
  const { bavail, bsize } = statfsSync(folder);
  if (bavail * bsize < NEEDED) throw told('failed', 'falta espaço no disco');
}
