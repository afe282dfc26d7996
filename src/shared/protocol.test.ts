/*
 * Checks the protocol parsers with two tables: values that they read, with the record expected,
 * and values that they refuse, with the reason. Each row carries its own parser, so one test body
 * serves a whole table.
 */
import { expect, test } from 'vitest';
import { parseChannel, parseHello, parseMessage, parseTerminalExit, told } from './protocol.ts';

/**
 * Absent fields get defaults, an unknown exit reason such as 'killed' reads as null, and `ok:
 * null` becomes `{}` while `false` survives. The row with `told` expects the filled-in text in
 * `msg` and the template with its values in `said`. 4294967295 is the largest u32, so it still
 * passes as a channel.
 */
const read: [parse: (value: unknown) => unknown, value: unknown, record: unknown][] = [
  [parseMessage, { t: 'res', id: 4, ok: null }, { t: 'res', id: 4, ok: {} }],
  [parseMessage, { t: 'res', id: 4, ok: false }, { t: 'res', id: 4, ok: false }],
  [
    parseMessage,
    { t: 'res', id: 4, err: { code: 'stale', current: { rev: 2 } } },
    { t: 'res', id: 4, err: { code: 'stale', msg: '', current: { rev: 2 } } },
  ],
  [
    parseMessage,
    { t: 'res', id: 4, err: { code: 'notrash', msg: 'x', paths: ['/a'] } },
    { t: 'res', id: 4, err: { code: 'notrash', msg: 'x', paths: ['/a'] } },
  ],
  [
    parseMessage,
    { t: 'res', id: 4, err: told('refused', 'A pasta %@ já é de outra conta.', '~/x').dto },
    {
      ...{ t: 'res', id: 4 },
      err: {
        code: 'refused',
        msg: 'A pasta ~/x já é de outra conta.',
        said: { text: 'A pasta %@ já é de outra conta.', values: ['~/x'] },
      },
    },
  ],
  [parseMessage, { t: 'ev', e: 'work.changed' }, { t: 'ev', e: 'work.changed', p: {} }],
  [parseHello, { protocol: 1 }, { protocol: 1, engine: '?', platform: '?', dataDir: '', features: [] }],
  [parseTerminalExit, { channel: 0, code: 255, reason: 'killed' }, { channel: 0, code: 255, reason: null }],
  [parseTerminalExit, { channel: 9, reason: 'lost' }, { channel: 9, code: null, reason: 'lost' }],
  [parseChannel, { channel: 4294967295 }, 4294967295],
];

test.each(read)('%o reads %j', (parse, value, record) => {
  expect(parse(value)).toEqual(record);
});

/**
 * An absent `engine` gets a default above, but null is refused here. The reasons include the path
 * to the bad field, down to the index in a list.
 */
const refused: [parse: (value: unknown) => unknown, value: unknown, reason: string][] = [
  [parseMessage, { t: 'res', id: 4, err: null }, 'message.err: esperava um objeto'],
  [parseMessage, { t: 'ping' }, 'message.t: tipo de mensagem desconhecido "ping"'],
  [parseMessage, [], 'message: esperava um objeto'],
  [parseHello, { protocol: 1, features: ['a', 2] }, 'hello.features[1]: esperava texto'],
  [parseHello, { protocol: 1, engine: null }, 'hello.engine: esperava texto'],
  [parseTerminalExit, { channel: 1.5 }, 'exit.channel: canal fora de u32'],
  [parseChannel, { channel: 4294967296 }, 'result.channel: canal fora de u32'],
  [parseChannel, {}, 'result.channel: esperava um número'],
];

test.each(refused)('%o refuses %j', (parse, value, reason) => {
  // With a string, `toThrow` looks for it within the error's message, so a longer message would
  // pass too.
  expect(() => parse(value)).toThrow(reason);
});
