// The two ends of a copy between machines. Everything travels as an archive, a single file too: who unpacks it then notices
// by itself when the end is missing.
import type { ChildProcess } from 'node:child_process';
import type { PlatformPath } from 'node:path';
import { Writable, type Readable } from 'node:stream';
import { say } from '../../shared/said.ts';
import { told } from '../method.ts';
import type { Flow } from './disk.ts';

export interface PackOptions {
  readonly path: string;
  /** How paths are taken apart there: a name may hold what separates names elsewhere. */
  readonly paths: PlatformPath;
  readonly isFolder: boolean;
  /** Left out of the archive: the copy itself, should it be built inside of what is copied. A path of the other machine. */
  readonly stage: string;
}

const MOST_PRINTED = 4000;

/** A link is followed, but none inside of a folder: those may lead in circles. */
export function packCommand({ path, paths, isFolder, stage }: PackOptions): string[] {
  if (!isFolder) {
    const name = paths.basename(path);
    const literally = name.includes('\\') ? ['--no-unquote'] : []; // GNU's would read "\n" as the end of a line
    return ['tar', ...literally, '-chf', '-', '-C', paths.dirname(path), `./${name}`];
  }
  return ['tar', '-cf', '-', `--exclude=${stage.split(/[/\\]/).at(-1)}`, '-C', path, '.'];
}

/** What is unpacked belongs to the person, whoever owned it there. */
export const unpackCommand = (folder: string): string[] => ['tar', '-xof', '-', '-C', folder];

/**
 * Takes an archive to the program that unpacks it. That one may end as soon as it has read the last item, before the archive's
 * padding: the rest then goes nowhere. Whether everything arrived is for its exit to tell.
 */
export function toUnpacker(input: Writable, copied: (bytes: number) => void): Writable {
  let isOpen = true;
  let waiting: (() => void) | null = null;
  const goOn = (): void => {
    waiting?.();
    waiting = null;
  };
  const over = (): void => {
    isOpen = false;
    goOn();
  };
  input.on('drain', goOn).once('close', over).on('error', over);
  return new Writable({
    write(piece: Buffer, _, done) {
      copied(piece.length);
      if (!isOpen || input.write(piece)) done();
      else waiting = done;
    },
    final(done) {
      input.end();
      done();
    },
  });
}

export function flow<S extends Readable | Writable>(child: ChildProcess, stream: S, stop: () => void): Flow<S> {
  let printed = '';
  child.stderr!.setEncoding('utf8').on('data', (text: string) => (printed = (printed + text).slice(-MOST_PRINTED)));
  const done = new Promise<void>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (code) => {
      const reason = printed.trim().split('\n').at(-1) || say('a conexão caiu');
      if (code === 0) resolve();
      else reject(told('failed', 'A cópia parou: %@', reason));
    });
  });
  done.catch(() => {}); // whoever copies may look at the other end first
  return { stream, done, stop };
}
