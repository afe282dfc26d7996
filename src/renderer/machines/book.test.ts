import { beforeEach, expect, test } from 'vitest';
import type { EngineReply } from '../../shared/protocol.ts';
import { setFeatures } from '../base/features.ts';
import { serverAddress, ServerBook, serverSections } from './book.ts';

const record = (id: string, group: string | null = null) => ({ id, alias: id, name: '', group, hasSecret: true });

let asked: [method: string, params: unknown][];
let told: string[];
let refused: string | null;
let book: ServerBook;

beforeEach(async () => {
  setFeatures(['servers']);
  asked = [];
  told = [];
  refused = null;
  const list = { servers: [record('a'), record('b', 'Solto'), record('c', 'Um')], groups: ['Um', 'Vazio'] };
  book = new ServerBook({
    async request(method, params): Promise<EngineReply> {
      asked.push([method, params]);
      if (method === refused) return { err: { code: 'failed', msg: 'não hoje' } };
      return { ok: method === 'server.list' ? list : {} };
    },
  });
  book.onError = (text) => told.push(text);
  await book.load();
  asked = [];
});

test('servers without a group come first, then the listed groups, then those that only servers name', () => {
  const sections = serverSections(book).map(({ group, servers }) => [group, servers.map(({ id }) => id)]);
  expect(sections).toEqual([
    [null, ['a']],
    ['Um', ['c']],
    ['Solto', ['b']],
  ]);
});

test('moving a server sends its settings, but not what the vault holds', async () => {
  await book.move(book.byId('b')!, 'Solto');
  expect(asked).toEqual([]);
  await book.move(book.byId('b')!, null);
  const [[method, params], [next]] = asked as [[string, { server: object }], [string]];
  expect([method, next]).toEqual(['server.save', 'server.list']);
  expect(params.server).toMatchObject({ id: 'b', group: null, port: 22 });
  expect(params.server).not.toHaveProperty('hasSecret');
  expect(params.server).not.toHaveProperty('keyInVault');
});

test('a refused order is told, and the engine’s order is read again', async () => {
  refused = 'server.order';
  await book.reorder([{ id: 'b', group: null }], []);
  expect(told).toEqual(['Não consegui guardar a ordem: não hoje']);
  expect(asked.map(([method]) => method)).toEqual(['server.order', 'server.list']);
});

test('a refused list leaves the last one standing; an engine without servers empties it', async () => {
  refused = 'server.list';
  await book.load();
  expect([told.length, book.servers.length]).toEqual([1, 3]);
  setFeatures([]);
  await book.load();
  expect([book.servers, book.groups]).toEqual([[], []]);
});

const addresses: [parts: { user: string; host: string; port: number }, text: string][] = [
  [{ user: 'ana', host: 'api', port: 22 }, 'ana@api'],
  [{ user: 'ana', host: 'api', port: 2222 }, 'ana@api:2222'],
  [{ user: '', host: 'api', port: 0 }, 'api'],
];

for (const [parts, text] of addresses) {
  test(`the address ${text}`, () => expect(serverAddress(parts)).toBe(text));
}
