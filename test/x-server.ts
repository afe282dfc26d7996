// An X server without a screen.
import { spawn, spawnSync } from 'node:child_process';
import type { Readable } from 'node:stream';

/**
 * Looked up once, when the module loads.
 */
export const hasXServer = spawnSync('sh', ['-c', 'command -v Xvfb']).status === 0;

export interface XServer {
  /** Its name for programs, such as ":1". */
  readonly display: string;
  stop(): void;
}

/**
 * Xvfb picks a free display number itself and writes it to descriptor 3, so servers started side
 * by side do not collide. The first bytes on that pipe settle the promise; a program that cannot
 * be spawned rejects it.
 */
export async function startXServer(...options: string[]): Promise<XServer> {
  const args = ['-displayfd', '3', '-nolisten', 'tcp', ...options];
  const server = spawn('Xvfb', args, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  const number = await new Promise<string>((resolve, reject) => {
    server.once('error', reject);
    (server.stdio[3] as Readable).once('data', (text: Buffer) => resolve(String(text).trim()));
  });
  return { display: `:${number}`, stop: () => void server.kill() };
}
