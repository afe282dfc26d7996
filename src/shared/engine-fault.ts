// Why an engine did not start, as far as the person can help it. It writes that as the last line of its log, where the program
// that started it looks.
import { oneOf, recordOf } from './record.ts';
import { str } from './validate.ts';

export interface EngineFault {
  /** It may not write there; the disk is full; another engine has the data open; another window has this engine. */
  readonly kind: 'denied' | 'full' | 'inUse' | 'taken';
  readonly place: string;
}

const MARK = '[falha] ';

/** With this code it ends for want of room: its log may lie on the same disk, and miss that line. */
export const EXIT_FULL = 74;

const parse = recordOf({ kind: oneOf('denied', 'full', 'inUse', 'taken'), place: str });

const KINDS: readonly (readonly [EngineFault['kind'], RegExp])[] = [
  ['denied', /^(EACCES|EPERM|EROFS|SQLITE_(READONLY|CANTOPEN|PERM|AUTH))/],
  ['full', /^(ENOSPC|EDQUOT|SQLITE_FULL)/],
  ['inUse', /^SQLITE_BUSY/],
];

/** null: a fault of the program itself, or one that nobody has met yet. */
export function faultOf(error: unknown, folder: string): EngineFault | null {
  const { code = '', path } = error as { code?: string; path?: string };
  const [kind] = KINDS.find(([, codes]) => codes.test(code)) ?? [];
  return kind ? { kind, place: path ?? folder } : null;
}

export const faultLine = (fault: EngineFault): string => MARK + JSON.stringify(fault);

export function faultIn(log: string): EngineFault | null {
  const line = log.trimEnd().split('\n').at(-1) ?? '';
  try {
    return line.startsWith(MARK) ? parse(JSON.parse(line.slice(MARK.length)), 'fault') : null;
  } catch {
    return null;
  }
}
