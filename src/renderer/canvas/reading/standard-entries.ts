// The standard modes under way on a board, and the way back out of them.
//
// There is one only while the mode is still: every card exactly at the frame that the mode gave it, and the camera too.

import type { Camera, Frame } from '../../../shared/workspace.ts';
import { sameFrame } from '../../geometry/rects.ts';
import type { Board } from '../board.ts';
import { frameOf } from './standard-cards.ts';

export interface StandardEntry {
  /** Where each card stood before, in canvas units. */
  before: Map<string, Frame>;
  shown: Map<string, Frame>;
  camera: Camera;
  /** The camera that the mode set. */
  standard: Camera;
  lead: string | null;
  workbench: boolean;
}

export function sameCam(a: Camera, b: Camera): boolean {
  return Math.abs(a.x - b.x) <= 0.5 && Math.abs(a.y - b.y) <= 0.5 && Math.abs(a.zoom - b.zoom) <= 1e-4;
}

/** The still ones, by their keys. `camera` is where the view is heading. */
export function stillEntries(board: Board, camera: Camera): [key: string, entry: StandardEntry][] {
  return [...board.standard].filter(([, entry]) => isStill(board, entry, camera));
}

function isStill(board: Board, entry: StandardEntry, camera: Camera): boolean {
  if (!sameCam(camera, entry.standard)) return false;
  return [...entry.shown].every(([id, frame]) => {
    const now = frameOf(board, id);
    return now !== undefined && sameFrame(now, frame);
  });
}

/** Ends the mode that the card is in, and answers it. With `members` only a mode of exactly these cards counts. */
export function endEntry(
  board: Board,
  camera: Camera,
  id: string,
  members?: readonly string[],
): StandardEntry | undefined {
  for (const [key, entry] of board.standard) if (!isStill(board, entry, camera)) board.standard.delete(key);
  for (const [key, entry] of board.standard) {
    if (!entry.shown.has(id)) continue;
    if (members && (members.length !== entry.shown.size || !members.every((member) => entry.shown.has(member)))) {
      continue;
    }
    board.standard.delete(key);
    return entry;
  }
  return undefined;
}

/** Still modes whose cards all take part in the new one: going back from it leads to before them. */
export function absorbable(
  board: Board,
  camera: Camera,
  cards: ReadonlyMap<string, unknown>,
): [key: string, entry: StandardEntry][] {
  return stillEntries(board, camera).filter(([, entry]) => [...entry.shown.keys()].every((id) => cards.has(id)));
}
