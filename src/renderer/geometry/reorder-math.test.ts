/*
 * Drags entries of a three-item list by an offset and checks the resulting slot, the shifts of the
 * others and the neighbours on both sides.
 */
import assert from 'node:assert/strict';
import { test } from 'vitest';
import { ReorderMath } from './reorder-math.ts';

/**
 * The middles are at 20, 60 and 100. Moved by 45, a reaches 65 and passes b, so its slot is 1.
 */
const math = new ReorderMath(['a', 'b', 'c'].map((id, index) => ({ id, start: index * 40, length: 40 })));

const moves: [id: string, offset: number, slot: number, shifts: number[], before?: string, after?: string][] = [
  ['a', 45, 1, [0, -40, 0], 'c', 'b'],
  ['c', -45, 1, [0, 40, 0], 'b', 'a'],
  ['a', 500, 2, [0, -40, -40], undefined, 'c'],
  ['b', 10, 1, [0, 0, 0], 'c', 'a'],
  ['c', -500, 0, [40, 40, 0], 'a', undefined],
];

for (const [id, offset, slot, shifts, before, after] of moves) {
  test(`${id} moved by ${offset}`, () => {
    assert.equal(math.slot(id, offset), slot);
    assert.deepEqual(
      math.items.map((item) => math.shift(item.id, id, slot)),
      shifts,
    );
    assert.deepEqual([math.before(id, slot), math.after(id, slot)], [before, after]);
    // An entry is in its own place exactly when no other has to move.
    assert.equal(
      math.isOwnPlace(id, slot),
      shifts.every((shift) => shift === 0),
    );
  });
}
