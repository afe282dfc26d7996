import { expect, test } from 'vitest';
import { parseServer } from '../../shared/machine-records.ts';
import { placeGroup, placeServer } from './server-order.ts';

const server = (id: string, group: string | null) => parseServer({ id, alias: id, group });
const book = {
  servers: [server('a', null), server('b', 'Um'), server('c', 'Um'), server('d', 'Dois'), server('e', 'Solto')],
  groups: ['Um', 'Dois', 'Vazio'],
};

const closed = (group: string) => group === 'Dois';
const shown = (places: readonly { id: string; group: string | null }[]) =>
  places.map(({ id, group }) => (group ? `${id}:${group}` : id)).join(' ');

const drops: [what: string, id: string, after: string | undefined, order: string][] = [
  ['at the very top', 'c', undefined, 'c a b:Um d:Dois e:Solto'],
  ['below a server without a group', 'c', 's:a', 'a c b:Um d:Dois e:Solto'],
  ['below a server of another group', 'a', 's:b', 'b:Um a:Um c:Um d:Dois e:Solto'],
  ['under the head of an open group', 'a', 'g:Um', 'a:Um b:Um c:Um d:Dois e:Solto'],
  ['under the head of a closed group', 'a', 'g:Dois', 'b:Um c:Um d:Dois a:Dois e:Solto'],
  ['into an empty group', 'd', 'e:Vazio', 'a b:Um c:Um d:Vazio e:Solto'],
  ['below a server that is gone meanwhile', 'd', 's:x', 'd a b:Um c:Um e:Solto'],
];

for (const [what, id, after, order] of drops) {
  test(`a server dropped ${what}`, () => {
    const placed = placeServer(book, id, after, closed);
    expect(shown(placed.servers)).toBe(order);
    expect(placed.groups).toEqual(['Um', 'Dois', 'Vazio', 'Solto']);
  });
}

test('a group goes before another or last, and its servers go with it', () => {
  expect(placeGroup(book, 'Vazio', 'Um').groups).toEqual(['Vazio', 'Um', 'Dois', 'Solto']);
  expect(placeGroup(book, 'Um', undefined).groups).toEqual(['Dois', 'Vazio', 'Solto', 'Um']);
  expect(placeGroup(book, 'Um', 'gone').groups).toEqual(['Dois', 'Vazio', 'Solto', 'Um']);
  expect(shown(placeGroup(book, 'Um', undefined).servers)).toBe('a b:Um c:Um d:Dois e:Solto');
});
