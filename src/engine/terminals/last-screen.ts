// What a session left behind when it was ended for a card that may come back. The next session in the card begins with it:
// in a new folder the person would be lost, and the lines above may be all that is left of their work.
import { report } from '../../shared/report.ts';
import type { Machine } from './machine.ts';
import type { Start } from './session.ts';

export interface LeftBehind {
  readonly screen: Uint8Array | null;
  readonly directory: string | null;
}

/** The line between what an earlier session has left and the new one. */
export const dividingLine = ({ divider = '' }: Start): Buffer =>
  Buffer.from(`\r\n\x1b[2m[Kestrun] ${divider.replace(/\p{Cc}/gu, ' ')}\x1b[0m\r\n`);

/** If no session starts, nobody else removes the file. */
const BRING = `
umask 077
file=$(mktemp "\${TMPDIR:-/tmp}/kestrun-XXXXXX") && cat >"$file" || exit 1
(sleep 60; rm -f "$file") >/dev/null 2>&1 &
printf %s "$file"
`;

const SHOW = `
cat -- "$1" 2>/dev/null
rm -f -- "$1"
shift
exec "$@"
`;

export async function startAfter({ screen, directory }: LeftBehind, machine: Machine, start: Start): Promise<Start> {
  const there = { ...start, directory: directory ?? start.directory };
  if (!screen) return there;
  const left = Buffer.concat([screen, dividingLine(start)]);
  if (machine.isWindows) return { ...there, left: left.toString('base64') };
  try {
    const { code, stdout, stderr } = await machine.run(['sh', '-c', BRING], left);
    if (code === 0) return { ...there, argv: ['sh', '-c', SHOW, 'sh', stdout, ...start.argv] };
    throw new Error(`the last lines of a terminal were not brought: ${stderr}`);
  } catch (error) {
    report(error); // a full disk, say: the terminal itself still opens
    return there;
  }
}
