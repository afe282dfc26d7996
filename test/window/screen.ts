// A display in memory with its own mouse, whose pixels can be read: so a test sees what a person would.
import { closeSync, mkdtempSync, openSync, readSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { startXServer } from '../x-server.ts';

type Reply<T> = (error: unknown, value: T) => void;

/** The part of the package `x11` that is used here. It ships no types. */
interface XTest {
  ButtonPress: number;
  ButtonRelease: number;
  MotionNotify: number;
  FakeInput(type: number, detail: number, time: number, root: number, x: number, y: number): void;
}
interface XClient {
  on(event: 'error', listener: () => void): void;
  require(extension: 'xtest', reply: Reply<XTest>): void;
  terminate(): void;
}
interface XPackage {
  createClient(options: { display: string }, reply: Reply<{ client: XClient; screen: { root: number }[] }>): void;
}

const ask = <T>(run: (reply: Reply<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => run((error, value) => (error ? reject(error as Error) : resolve(value))));

const [WIDTH, HEIGHT] = [1440, 900];

export type Screen = Awaited<ReturnType<typeof openScreen>>;

export async function openScreen() {
  const folder = mkdtempSync('/tmp/kest-screen-');
  const server = await startXServer('-screen', '0', `${WIDTH}x${HEIGHT}x24`, '-fbdir', folder);
  const { display } = server;
  const file = openSync(join(folder, 'Xvfb_screen0'), 'r');
  const head = Buffer.alloc(100); // of an XWD file
  readSync(file, head, 0, head.length, 0);
  const [start, line] = [head.readUInt32BE(0) + head.readUInt32BE(76) * 12, head.readUInt32BE(48)];

  const { default: x11 } = (await import('x11' as string)) as { default: XPackage };
  const { client, screen } = await ask<{ client: XClient; screen: { root: number }[] }>((reply) =>
    x11.createClient({ display }, reply),
  );
  client.on('error', () => {});
  const test = await ask<XTest>((reply) => client.require('xtest', reply));
  const { root } = screen[0]!;

  return {
    /** For the app: its window fills the display. */
    env: {
      DISPLAY: display,
      KEST_CHROMIUM_FLAGS: `--remote-debugging-port=0 --window-position=0,0 --window-size=${WIDTH},${HEIGHT}`,
    },
    /** Of so many pixels from there to the right, each as 0xRRGGBB. */
    pixels(x: number, y: number, count = 1): number[] {
      const bytes = Buffer.alloc(count * 4);
      readSync(file, bytes, 0, bytes.length, start + Math.round(y) * line + Math.round(x) * 4);
      return Array.from({ length: count }, (_, index) => bytes.readUInt32LE(index * 4) & 0xffffff);
    },
    mouse(kind: 'move' | 'press' | 'release', x: number, y: number, button = 1): void {
      test.FakeInput(test.MotionNotify, 0, 0, root, Math.round(x), Math.round(y));
      if (kind !== 'move') {
        test.FakeInput(kind === 'press' ? test.ButtonPress : test.ButtonRelease, button, 0, root, 0, 0);
      }
    },
    stop(): void {
      client.terminate();
      server.stop();
      closeSync(file);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
