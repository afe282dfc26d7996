/*
 * Checks the socket's frame format from both ends: the encoders' output goes through
 * `FrameDecoder` in whole, cut and single-byte chunks and must come back as the same frames.
 * Malformed bytes must end in a `ProtocolError`. The samples in `sent` and `received` are shared
 * by several tests and pair up by index.
 */
import { expect, test } from 'vitest';
import { randomBelow } from '../../test/random-numbers.ts';
import { encodeFlow, encodeJSON, encodeTerminal, FrameDecoder, MAX_FRAME, type WireFrame } from './frames.ts';
import { ProtocolError } from './validate.ts';

/**
 * Frame data may be a view of a Buffer or a joined Uint8Array; as latin1 text, one character per
 * byte, both compare alike.
 */
const plain = (frames: WireFrame[]): unknown[] =>
  frames.map((frame) => ('data' in frame ? { ...frame, data: Buffer.from(frame.data).toString('latin1') } : frame));

/**
 * The largest channel is here because `readU32` would return -1 for it without its `>>> 0`.
 */
const sent = [
  encodeJSON({ t: 'ev', e: 'olá', p: { text: 'ação ✓' } }),
  encodeTerminal(4294967295, Buffer.from('ls\r\n')),
  encodeTerminal(1, new Uint8Array(0)),
  encodeFlow(7, true),
];
const received = [
  { type: 0, message: { t: 'ev', e: 'olá', p: { text: 'ação ✓' } } },
  { type: 1, channel: 4294967295, data: 'ls\r\n' },
  { type: 1, channel: 1, data: '' },
  { type: 2, channel: 7, resume: true },
];

test('a flow frame has the agreed bytes', () => {
  // The length 6 counts the type byte, four channel bytes and the resume byte, but not its own
  // four bytes.
  expect([...encodeFlow(7, true)]).toEqual([0, 0, 0, 6, 2, 0, 0, 0, 7, 1]);
});

test('a stream gives the same frames wherever it is cut', () => {
  const stream = Buffer.concat(sent);
  for (let first = 0; first <= stream.length; first++) {
    // `second` may equal `first`, which makes the middle chunk empty; `push` must take that
    // without adding a chunk.
    for (let second = first; second <= stream.length; second += 3) {
      const decoder = new FrameDecoder();
      const cuts = [stream.subarray(0, first), stream.subarray(first, second), stream.subarray(second)];
      expect(plain(cuts.flatMap((cut) => decoder.push(cut)))).toEqual(received);
      expect(decoder.buffered).toBe(0);
    }
  }
});

test('a frame that is not whole waits', () => {
  const decoder = new FrameDecoder();
  const half = sent[0]!.subarray(0, 20);
  expect(decoder.push(Buffer.concat([sent[1]!, sent[3]!, half]))).toHaveLength(2);
  // The length field has already been taken out, so `buffered` adds its 4 bytes to the 16 still
  // held.
  expect(decoder.buffered).toBe(20);
  expect(plain(decoder.push(sent[0]!.subarray(20)))).toEqual([received[0]]);
});

test('a long frame that arrives byte by byte is put together in time', () => {
  const decoder = new FrameDecoder();
  const frame = encodeTerminal(3, new Uint8Array(300_000).fill(65));
  let frames: WireFrame[] = [];
  // Each push replaces `frames`, so what remains is the result of the last byte, the only one that
  // completes the frame.
  for (let at = 0; at < frame.length; at++) frames = decoder.push(frame.subarray(at, at + 1));
  expect(frames).toMatchObject([{ type: 1, channel: 3, data: { length: 300_000 } }]);
});

/**
 * The case over the limit has just the four length bytes: the decoder must refuse it without
 * waiting for a body.
 */
const refused: [what: string, bytes: number[], reason: string][] = [
  ['an empty frame', [0, 0, 0, 0], 'quadro vazio (sem o byte de tipo)'],
  [
    'a frame over the limit before its body comes',
    [1, 0, 0, 1],
    'quadro de 16777217 bytes passa do limite de 16777216',
  ],
  ['terminal bytes without a whole channel', [0, 0, 0, 4, 1, 0, 0, 0], 'quadro de terminal sem o canal'],
  ['a flow frame that is too long', [0, 0, 0, 7, 2, 0, 0, 0, 7, 1, 1], 'quadro de fluxo com tamanho errado'],
  ['a flow value that is neither pause nor resume', [0, 0, 0, 6, 2, 0, 0, 0, 7, 2], 'quadro de fluxo com valor 2'],
  ['an unknown type', [0, 0, 0, 1, 3], 'tipo de quadro desconhecido: 3'],
  ['text that is not UTF-8', [0, 0, 0, 2, 0, 0xff], 'JSON com UTF-8 inválido'],
  ['text that is not JSON', [0, 0, 0, 2, 0, 0x7b], 'JSON inválido'],
];

test.each(refused)('the decoder refuses %s', (_what, bytes, reason) => {
  expect(() => new FrameDecoder().push(Uint8Array.from(bytes))).toThrow(reason);
});

test('random bytes give frames or a protocol error, nothing else', () => {
  const random = randomBelow(7);
  for (let round = 0; round < 10_000; round++) {
    const length = random(12);
    // The stated length and the number of bytes behind it are drawn separately, so a body can be
    // cut short, exact or followed by bytes that are read as another frame.
    const bytes = Uint8Array.from([
      0,
      0,
      0,
      length,
      random(4),
      ...Array.from({ length: random(16) }, () => random(256)),
    ]);
    try {
      new FrameDecoder().push(bytes);
    } catch (error) {
      expect(error).toBeInstanceOf(ProtocolError);
    }
  }
});

test('the largest frame is accepted, one byte more is not built', () => {
  // The type byte and channel take 5 bytes of the limit, while the length field's 4 come on top of
  // it.
  expect(encodeTerminal(1, new Uint8Array(MAX_FRAME - 5))).toHaveLength(4 + MAX_FRAME);
  expect(() => encodeTerminal(1, new Uint8Array(MAX_FRAME - 4))).toThrow('quadro de 16777217 bytes passa do limite');
});
