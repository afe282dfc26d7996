import assert from 'node:assert/strict';
import { test } from 'vitest';
import type { Board } from '../canvas/board.ts';
import { groupAction } from './grouping.ts';

test('the group button dissolves a whole group, also one with a folder or a docked card', () => {
  const groups = { a: 'g', b: 'g', 'behind b': 'g', docked: 'g', c: 'h', d: 'h', e: 'h', f: null };
  const nodes = Object.entries(groups).map(([id, group]) => ({ id, group }));
  const actionFor = (...ids: string[]) =>
    groupAction({
      chosen: { selection: new Set(ids) },
      store: { view: { nodes } },
      members: (group: string) =>
        nodes.flatMap((node) => (node.group === group && node.id !== 'behind b' ? node.id : [])),
      away: { isAway: (id: string) => id === 'docked' },
    } as unknown as Board);
  const cases: [chosen: string[], action: string | null][] = [
    [[], null],
    [['f'], 'group'],
    [['b'], 'ungroup'],
    [['a', 'b'], 'ungroup'],
    [['c', 'd'], 'group'],
    [['c', 'd', 'e'], 'ungroup'],
    [['c', 'd', 'e', 'f'], 'group'],
  ];
  for (const [chosen, action] of cases) assert.equal(actionFor(...chosen), action, String(chosen));
});
