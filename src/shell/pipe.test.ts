/*
 * Checks the message coding by a round trip and the pipe by feeding it encoded bytes as the
 * browser would send them. Two in-memory streams stand for the pipe's ends, so no browser is
 * needed: the test writes into the one that the pipe reads.
 */
import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { decode, encode } from './cbor.ts';
import { Pipe } from './pipe.ts';

const numbers = {
  few: 0,
  bytes: 200,
  short: 40_000,
  most: 2 ** 31 - 1,
  beyond: 2 ** 31,
  below: -1,
  deep: -70_000,
  part: 0.1,
};

test('what goes to the browser comes back from it', () => {
  // Eight bytes in UTF-8, repeated 20,000 times: 160,000 bytes, more than a 16-bit length can
  // tell.
  const long = 'é 🙂 '.repeat(20_000);
  const message = { id: 1, ...numbers, long, yes: true, none: null, list: [[], {}, '', 'ação'], inner: { no: false } };
  // A field that is undefined is left out on the way, as `Pipe.call` needs for its `sessionId`.
  expect(decode(encode({ ...message, left: undefined }))).toEqual(message);
  expect(decode(encode({ body: Buffer.from('olá') }))).toEqual({ body: Buffer.from('olá').toString('base64') });
});

test('answers are read in whatever pieces they come', async () => {
  const [output, input] = [new PassThrough(), new PassThrough()];
  const pipe = new Pipe(output, input);
  const heard: unknown[] = [];
  pipe.session('page').on('Runtime.bindingCalled', (event) => heard.push(event));
  const answer = pipe.browser.send('Browser.getVersion');
  const event = { name: 'a', payload: 'b', executionContextId: 1 };
  const all = Buffer.concat([
    encode({ method: 'Runtime.bindingCalled', params: event, sessionId: 'page' }),
    encode({ id: 1, result: { product: 'c' } }),
    encode({ method: 'Runtime.bindingCalled', params: event, sessionId: 'page' }),
  ]);
  // The answer comes three times, but its call is gone after the first. Two events in each of
  // three rounds make the six below.
  for (const size of [1, 5, all.length]) {
    for (let from = 0; from < all.length; from += size) input.write(all.subarray(from, from + size));
  }
  expect(await answer).toEqual({ product: 'c' });
  await expect.poll(() => heard).toEqual(Array(6).fill(event));
});
