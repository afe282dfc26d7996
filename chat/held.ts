// What the person has begun in this page and nobody else keeps: pictures, half-written answers. The window lets go of a page only
// when it holds none.
import { tell } from '../src/framed/window-link.ts';

const held = new Set<string>();

export function hold(what: string, isHeld: boolean): void {
  const { size } = held;
  if (isHeld) held.add(what);
  else held.delete(what);
  if (size > 0 !== held.size > 0) tell({ kestHolds: held.size > 0 });
}
