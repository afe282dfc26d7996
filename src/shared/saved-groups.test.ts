import { expect, test } from 'vitest';
import { linkedSaved, parseSavedGroupsList, savedBox, savedMatches } from './saved-groups.ts';

const group = { id: 'g', name: 'Loja', workspace: 'w', savedAt: '2026-05-01T10:00:00Z' };
const parse = (...links: object[]) => parseSavedGroupsList({ groups: [group], links });

test('what is missing is empty; a fault names its place', () => {
  expect(parseSavedGroupsList({})).toEqual({ groups: [], copying: [], links: [] });
  expect(parse().groups[0]).toMatchObject({ details: '', cameFrom: null, nodes: [], conversations: 0 });
  const faults: [object, string][] = [
    [{ savedAt: 'ontem' }, 'savedGroups.list.groups[0].savedAt: data inválida'],
    [{ conversations: '1' }, 'savedGroups.list.groups[0].conversations: esperava um número'],
    [{ nodes: [{}] }, 'savedGroups.list.groups[0].nodes[0].id: esperava texto'],
  ];
  for (const [fault, told] of faults) {
    expect(() => parseSavedGroupsList({ groups: [{ ...group, ...fault }] })).toThrow(told);
  }
});

test('the box holds every card', () => {
  const node = (x: number, y: number, w: number, h: number) => ({ frame: { x, y, w, h } }) as never;
  expect(savedBox({ nodes: [] })).toEqual({ x: 0, y: 0, w: 0, h: 0 });
  expect(savedBox({ nodes: [node(100, 50, 400, 300), node(-20, 500, 100, 100)] })).toEqual({
    x: -20,
    y: 50,
    w: 520,
    h: 550,
  });
});

test('the first link of a group counts, unless its saved group is gone', () => {
  const link = (saved: string) => ({ workspace: 'w', group: 'c', saved });
  expect(linkedSaved(parse(link('g'), link('x')), 'w', 'c')?.name).toBe('Loja');
  expect(linkedSaved(parse(link('x'), link('g')), 'w', 'c')).toBeNull();
  expect(linkedSaved(parse(link('g')), 'other', 'c')).toBeNull();
  expect(linkedSaved(null, 'w', 'c')).toBeNull();
});

test('a search minds neither accents nor case nor where the name ends', () => {
  const saved = { name: 'São Paulo', details: 'Café, PROD' };
  for (const query of ['sao', ' CAFÉ ', 'prod', 'paulo cafe', '  ']) expect(savedMatches(saved, query)).toBe(true);
  expect(savedMatches(saved, 'rio')).toBe(false);
});
