import type { ChildProcess } from 'node:child_process';

const SILENCE = 500;

/**
 * Tells when a program has ended and nothing more comes from it. What it leaves running behind it, as a hook of git or a
 * shell's start-up file may, can hold its output open for hours.
 */
export function onSilence(child: ChildProcess, tell: (code: number | null) => void): void {
  let heard = 0;
  for (const stream of [child.stdout, child.stderr]) stream?.on('data', () => heard++);
  const wait = (code: number | null): void => {
    const before = heard;
    const look = (): void => (heard === before ? tell(code) : wait(code));
    setTimeout(() => setImmediate(look), SILENCE).unref(); // what came while this process was busy is heard first
  };
  child.once('exit', wait);
}
