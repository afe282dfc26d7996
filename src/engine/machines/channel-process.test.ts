/*
 * Feeds `ChannelProcess` imitated channels, or an opening that fails, and checks the exit code and
 * output that a reader of child processes gets.
 */
import { Duplex, Readable } from 'node:stream';
import { expect, test } from 'vitest';
import type { Channel } from 'ssh2';
import { outputOf } from '../child-output.ts';
import { ChannelProcess } from './channel-process.ts';
import { refusedSession } from './failures.ts';

/** As the library hands over one whose program has ended already: its code comes when all has been read. */
function ended(text: string, ...code: (number | null)[]): Channel {
  // `emitClose: false` keeps the stream from sending a `close` of its own, which carries no code
  // and would count as a broken connection.
  const channel = new Duplex({ read() {}, write: (_bytes, _encoding, done) => done(), emitClose: false });
  channel.push(text);
  channel.push(null);
  // Spreading `code` keeps `[]` apart from `[null]`: no argument falls to the default 255, null
  // becomes 128.
  channel.once('end', () => channel.emit('close', ...code));
  return Object.assign(channel, { stderr: Readable.from([]) }) as never;
}

test.each([
  ['that ended well', [0], 0],
  ['that failed', [3], 3],
  ['that a signal ended', [null], 128],
  ['whose connection broke', [], 255],
])('a program %s is told so, with all that it printed', async (_, told, code) => {
  // More than the streams buffer at once, so a close that came too early would cut the output
  // short.
  const program = new ChannelProcess(Promise.resolve(ended('x'.repeat(200_000), ...told)));
  const { code: heard, stdout } = await outputOf(program.asChild);
  expect([heard, stdout.length]).toEqual([code, 200_000]);
});

test('one that the server does not open ends as ssh would, and tells why', async () => {
  const program = new ChannelProcess(Promise.reject(new Error('(SSH) Channel open failure: open failed')));
  const { code, stderr } = await outputOf(program.asChild);
  expect([code, refusedSession(stderr)?.code]).toEqual([255, 'refused']);
});
