// The two ends of a copy between machines. Everything travels as an archive, a single file too: who unpacks it then notices
// by itself when the end is missing.
import type { ChildProcess } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { EngineError } from '../method.ts';
import type { Flow } from './disk.ts';

export interface PackOptions {
  readonly path: string;
  readonly isFolder: boolean;
  /** Left out of the archive: the copy itself, should it be built inside of what is copied. */
  readonly stage: string;
}

const MOST_PRINTED = 4000;
const LAST = /[^/\\]+$/;

/** A link is followed, but none inside of a folder: those may lead in circles. */
export function packCommand({ path, isFolder, stage }: PackOptions): string[] {
  if (!isFolder) return ['tar', '-chf', '-', '-C', path.replace(LAST, ''), `./${LAST.exec(path)![0]}`];
  return ['tar', '-cf', '-', `--exclude=${LAST.exec(stage)![0]}`, '-C', path, '.'];
}

/** What is unpacked belongs to the person, whoever owned it there. */
export const unpackCommand = (folder: string): string[] => ['tar', '-xof', '-', '-C', folder];

export function flow<S extends Readable | Writable>(child: ChildProcess, stream: S, stop: () => void): Flow<S> {
  let printed = '';
  child.stderr!.setEncoding('utf8').on('data', (text: string) => (printed = (printed + text).slice(-MOST_PRINTED)));
  const done = new Promise<void>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (code) => {
      const reason = printed.trim().split('\n').at(-1) || 'a conexão caiu';
      if (code === 0) resolve();
      else reject(new EngineError('failed', `A cópia parou: ${reason}`));
    });
  });
  done.catch(() => {}); // whoever copies may look at the other end first
  return { stream, done, stop };
}
