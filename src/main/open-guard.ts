// Opens paths and links on the person's behalf. What could run code or reach another machine is opened only when the
// person has confirmed it: the first call then answers what to ask, and the window calls again.
import { open, stat } from 'node:fs/promises';
import { join, posix, win32 } from 'node:path';
import type { OpenAnswer, OpenConfirm } from '../shared/bridge.ts';
import type { Environment } from '../shared/engine-place.ts';
import type { Log, Opener } from './desktop.ts';
import { Recent } from './recent.ts';

type Risk = OpenConfirm['confirm'];

/** Executables, scripts, installers, shortcuts, disk images, connection files and documents with macros. */
const WINDOWS_PROGRAMS: ReadonlySet<string> = new Set(
  (
    '.exe .com .bat .cmd .vbs .vbe .js .jse .wsf .wsh .msc .ps1 .psm1 .lnk .url .hta .msi .msp .mst .scr .cpl .jar .pif ' +
    '.reg .chm .appref-ms .application .appinstaller .msix .msixbundle .appx .appxbundle .scf .inf .iso .img .vhd .vhdx ' +
    '.diagcab .settingcontent-ms .library-ms .search-ms .website .xll .gadget .ws .msu .searchconnector-ms .theme ' +
    '.themepack .deskthemepack .rdp .wsb .jnlp .sh .bash .py .pyw .pyz .pyzw .pyc .pl .rb .rbw .tcl .ahk .ps1xml .psc1 ' +
    '.sct .wsc .mht .mhtml .docm .dotm .xlsm .xltm .xlam .pptm .potm .ppam .ppsm .sldm'
  ).split(' '),
);

const MAX_LINK = 8192;

export function isNetworkPath(path: string): boolean {
  return /^[\\/]{2}/.test(path);
}

/** Windows ignores dots and blanks at a name's end, so "a.exe. " is a program too. */
function windowsExtension(path: string): string {
  return win32.extname(path.replace(/[. ]+$/, '')).toLowerCase();
}

async function startsWithELF(path: string): Promise<boolean> {
  try {
    const file = await open(path);
    try {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0);
      return bytesRead === 4 && buffer.toString('latin1') === '\x7fELF';
    } finally {
      await file.close();
    }
  } catch {
    return false;
  }
}

export async function isProgram(path: string, platform: string, env: Environment): Promise<boolean> {
  if (platform === 'win32') {
    const extension = windowsExtension(path);
    const runnable = (env.PATHEXT ?? '').split(';').map((part) => part.trim().toLowerCase());
    return extension !== '' && (WINDOWS_PROGRAMS.has(extension) || runnable.includes(extension));
  }
  if (platform !== 'linux') return false;
  const status = await stat(path).catch(() => null);
  if (!status?.isFile()) return false;
  if (/^\.(desktop|appimage)$/i.test(posix.extname(path))) return true;
  return (status.mode & 0o111) !== 0 && (await startsWithELF(path));
}

/** Touches nothing on a network path: asking about it may already send the person's login to the other machine. */
export async function openRisk(
  path: string,
  reveal: boolean,
  platform: string,
  env: Environment,
): Promise<Risk | undefined> {
  if (platform === 'win32' && isNetworkPath(path)) return 'network';
  return !reveal && (await isProgram(path, platform, env)) ? 'program' : undefined;
}

/** A full path, with `~` standing for the home folder; null for anything else. */
export function fullPath(path: unknown, home: string, platform: string): string | null {
  if (typeof path !== 'string') return null;
  const full = /^~[\\/]/.test(path) ? join(home, path.slice(2)) : path;
  if (platform !== 'win32') return full.startsWith('/') ? full : null;
  return /^[A-Za-z]:[\\/]/.test(full) || /^[\\/]/.test(full) ? win32.normalize(full) : null;
}

export function isExternalURL(address: unknown): address is string {
  if (typeof address !== 'string' || address.length > MAX_LINK) return false;
  try {
    const { protocol, host } = new URL(address);
    return (protocol === 'http:' || protocol === 'https:') && host !== '';
  } catch {
    return false;
  }
}

export interface Surroundings {
  platform: string;
  home: string;
  env: Environment;
}

export interface OpenAttempt {
  /** What was asked for, cut to 500 characters. */
  target: string;
  ok: boolean;
  reveal?: boolean;
  risk?: Risk;
  confirmed?: boolean;
}

const attemptOf = (target: unknown, ok: boolean): OpenAttempt => ({ target: String(target).slice(0, 500), ok });

export class OpenGuard {
  readonly paths = new Recent<OpenAttempt>();
  readonly links = new Recent<OpenAttempt>();
  private readonly opener: Opener;
  private readonly place: Surroundings;
  private readonly log: Log;

  constructor(opener: Opener, place: Surroundings, log: Log) {
    this.opener = opener;
    this.place = place;
    this.log = log;
  }

  /** Opens a path with the system's default application, or shows it in the file manager. */
  async openPath(path: unknown, reveal: boolean, confirmed: unknown, attempts = this.paths): Promise<OpenAnswer> {
    const { platform, home, env } = this.place;
    const full = fullPath(path, home, platform);
    const risk = full === null ? undefined : await openRisk(full, reveal, platform, env);
    attempts.add({
      ...attemptOf(path, full !== null),
      ...(reveal && { reveal }),
      ...(risk && { risk, confirmed: confirmed === true }),
    });
    if (full === null) return false;
    if (risk && confirmed !== true) return { confirm: risk, path: full };
    if (this.onlyRecords) return true;
    if (!(await stat(full).catch(() => null))) return false;
    try {
      await (reveal ? this.opener.showInFolder(full) : this.opener.openFile(full));
      return true;
    } catch (error) {
      this.log('[anexos] não abriu:', (error as Error).message);
      return false;
    }
  }

  openExternal(address: unknown): boolean {
    const ok = isExternalURL(address);
    this.links.add(attemptOf(address, ok));
    if (!ok) {
      this.log('[chat] link recusado:', String(address).slice(0, 200));
      return false;
    }
    if (!this.onlyRecords) {
      this.opener.openAddress(address).catch((error: unknown) => this.log('[chat] não abriu o link:', error));
    }
    return true;
  }

  /** Automated runs open nothing on the machine they run on. */
  private get onlyRecords(): boolean {
    return this.place.env.KEST_NO_EXTERNAL_OPEN === '1';
  }
}
