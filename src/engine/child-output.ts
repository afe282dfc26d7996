// What a program prints, as bytes: names of files and their contents need not be UTF-8.
import type { ChildProcess } from 'node:child_process';
import { told } from './method.ts';
import { onSilence } from './silence.ts';

export interface Output {
  /** null: it was ended by a signal. */
  readonly code: number | null;
  readonly stdout: Buffer;
  readonly stderr: string;
  /** It printed more than was wanted, and was ended. */
  readonly isCut: boolean;
}

export interface OutputOptions {
  readonly input?: Uint8Array;
  /** Its standard input stays open for as long as it runs. */
  readonly isHeld?: boolean;
  /** In milliseconds. */
  readonly timeout?: number;
  /** Ends it too. */
  readonly signal?: AbortSignal;
  /** So many bytes are enough. */
  readonly most?: number;
  /** Ends the program; left out, a signal does. */
  end?(): void;
}

const PATIENCE = 60_000;
const MOST = 64 * 1024 * 1024;
const MOST_ERRORS = 64 * 1024;

export function outputOf(child: ChildProcess, options: OutputOptions = {}): Promise<Output> {
  const { input, isHeld = false, signal, timeout = PATIENCE, most = MOST, end = () => child.kill() } = options;
  const pieces: Buffer[] = [];
  let size = 0;
  let stderr = '';
  let isOver = false;
  const stop = (): void => end();
  signal?.addEventListener('abort', stop);
  if (signal?.aborted) end();
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      reject(told('timeout', 'Demorou demais e foi parado.'));
      end();
    }, timeout);
    const over = (): void => {
      isOver = true;
      clearTimeout(timer);
      signal?.removeEventListener('abort', stop);
    };
    const finish = (code: number | null): void => {
      if (isOver) return;
      over();
      resolve({ code, stdout: Buffer.concat(pieces).subarray(0, most), stderr, isCut: size >= most });
    };
    child.stdout!.on('data', (piece: Buffer) => {
      if (isOver || size >= most) return;
      pieces.push(piece);
      size += piece.length;
      if (size >= most) end();
    });
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      if (stderr.length < MOST_ERRORS) stderr += text;
    });
    child.once('error', (error) => {
      over();
      reject(error);
    });
    child.once('close', finish);
    onSilence(child, finish);
    child.stdin?.on('error', () => {}); // it did not read to the end
    if (!isHeld) child.stdin?.end(input);
  });
}
