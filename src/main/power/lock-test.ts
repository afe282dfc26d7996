// Asks the system for a lock, for a moment, and looks whether it has registered it. Desktops differ in what they grant.
import { type ChildProcess, spawn } from 'node:child_process';
import type { LidTest } from '../../shared/keep-awake.ts';
import type { Run } from './run-program.ts';

/** A refusal comes sooner. */
const REFUSAL = 800;

/** `held`: the program holds this very lock already. */
export async function lockIsGranted(bin: string, what: string, held: boolean, run: Run): Promise<LidTest> {
  const desktop = process.env.XDG_CURRENT_DESKTOP || process.env.DESKTOP_SESSION || '';
  const lock = [`--what=${what}`, '--who=Kestrun', '--why=Kestrun: teste', '--mode=block'];
  const probe = held ? null : spawn(bin, [...lock, 'sleep', '10'], { stdio: ['ignore', 'ignore', 'pipe'] });
  try {
    const refused = probe && (await refusal(probe));
    if (refused) return { ok: false, desktop, ...refused };
    const { stdout, stderr } = await run(bin, ['--list', '--no-pager']);
    const granted = kestrunInhibitors(stdout).some((line) => line.includes(what) && /\bblock\b/.test(line));
    if (granted) return { ok: true, desktop, detail: what };
    const told = (stderr || stdout).trim().split('\n').slice(-3);
    return { ok: false, desktop, detail: told.map((line) => line.trim()).join(' ') };
  } finally {
    probe?.kill();
  }
}

/** Null when the lock still stands after a while. */
function refusal(probe: ChildProcess): Promise<Pick<LidTest, 'detail' | 'missing'> | null> {
  return new Promise((resolve) => {
    let complaint = '';
    const timer = setTimeout(() => resolve(null), REFUSAL);
    const refused = (code: number | null): void => {
      clearTimeout(timer);
      resolve({ detail: complaint.trim() || `systemd-inhibit (${code})` });
    };
    probe.stderr!.setEncoding('utf8').on('data', (text: string) => (complaint += text));
    probe.on('close', refused);
    probe.on('error', (error: NodeJS.ErrnoException) => {
      clearTimeout(timer);
      if (error.code === 'ENOENT') resolve({ detail: 'systemd-inhibit', missing: true });
      else refused(127);
    });
  });
}

/** The locks of this program, among those that the system lists. */
export const kestrunInhibitors = (list: string): string[] =>
  list.split(/\r?\n/).filter((line) => /^\s*Kestrun\s/.test(line));
