// The standard modes under way on a board, and the way back out of them. It holds for as long as every card stands exactly
// where the mode put it, wherever the view is, also in a page that was opened again. Cards that have left the board since, or
// are back in their places, end it for themselves only. The cards of a folder count as one.

import { shownCard } from '../../../shared/folders.ts';
import { report } from '../../../shared/report.ts';
import { bool, obj, optStr } from '../../../shared/validate.ts';
import { parseCamera, parseFrame, type Camera, type Frame, type Workspace } from '../../../shared/workspace.ts';
import { forget, remember, remembered } from '../../base/remember.ts';
import { sameFrame } from '../../geometry/rects.ts';
import type { Board } from '../board.ts';
import { frameOf } from './standard-cards.ts';

type Frames = ReadonlyMap<string, Frame>;
type StillEntries = readonly (readonly [key: string, entry: StandardEntry])[];

export interface StandardEntry {
  /** Where each card stood before, in canvas units. */
  readonly before: Frames;
  readonly shown: Frames;
  readonly camera: Camera;
  /** The camera that the mode set. */
  readonly standard: Camera;
  readonly lead: string | null;
  readonly workbench: boolean;
}

export function sameCam(a: Camera, b: Camera): boolean {
  return Math.abs(a.x - b.x) <= 0.5 && Math.abs(a.y - b.y) <= 0.5 && Math.abs(a.zoom - b.zoom) <= 1e-4;
}

/** Whether the cards stand at exactly these frames. */
export const standAt = (board: Board, frames: Frames): boolean =>
  [...frames].every(([id, frame]) => {
    const now = frameOf(board, id);
    return now !== undefined && sameFrame(now, frame);
  });

/** The cards that stand where the mode put them; none of them once the person has moved one. */
function stillIn(board: Board, { before, shown }: StandardEntry): string[] {
  const still: string[] = [];
  for (const [id, frame] of shown) {
    const now = frameOf(board, id);
    if (!now) continue;
    if (sameFrame(now, frame)) still.push(id);
    else if (!sameFrame(now, before.get(id) ?? frame)) return [];
  }
  return still;
}

const parseFrames = (value: unknown, path: string): Frames =>
  new Map(Object.entries(obj(value, path)).map(([id, frame]) => [id, parseFrame(frame, path)]));

function parseEntry(value: unknown, path: string): StandardEntry {
  const { before, shown, camera, standard, lead, workbench } = obj(value, path);
  return {
    before: parseFrames(before, `${path}.before`),
    shown: parseFrames(shown, `${path}.shown`),
    camera: parseCamera(camera, `${path}.camera`),
    standard: parseCamera(standard, `${path}.standard`),
    lead: optStr(lead, `${path}.lead`),
    workbench: bool(workbench, `${path}.workbench`),
  };
}

export class StandardEntries {
  private readonly board: Board;
  private readonly key: string;
  /** By the card in the large place. */
  private readonly entries = new Map<string, StandardEntry>();
  /** Asked on every frame, so it is found once for each state of the workspace. */
  private found: { readonly view: Workspace; readonly still: StillEntries } | null = null;

  constructor(board: Board) {
    this.board = board;
    this.key = `standard.${board.id}`;
    try {
      const kept = obj(JSON.parse(remembered(this.key) ?? '{}'), this.key);
      for (const [key, entry] of Object.entries(kept)) this.entries.set(key, parseEntry(entry, key));
    } catch (error) {
      report(error);
    }
  }

  /** Those with a way back, each card under the name of the open card of its folder. */
  get still(): StillEntries {
    const { view } = this.board.store;
    if (this.found?.view !== view) this.found = { view, still: this.find(view) };
    return this.found.still;
  }

  private find(view: Workspace): StillEntries {
    return [...this.entries].flatMap(([key, entry]) => {
      const still = new Set(stillIn(this.board, entry));
      const open = (frames: Frames): Frames =>
        new Map([...frames].flatMap(([id, frame]) => (still.has(id) ? [[shownCard(view, id), frame]] : [])));
      return still.size === 0 ? [] : [[key, { ...entry, before: open(entry.before), shown: open(entry.shown) }]];
    });
  }

  /** The mode that shows the card; with `members` only one of exactly these cards. */
  of(id: string, members?: readonly string[]): StillEntries[number] | undefined {
    return this.still.find(([, { shown }]) => {
      const isWhole = !members || (members.length === shown.size && members.every((member) => shown.has(member)));
      return shown.has(id) && isWhole;
    });
  }

  /** Those whose cards all take part in a new one: going back from it leads to before them. */
  within(cards: ReadonlyMap<string, unknown>): StillEntries {
    return this.still.filter(([, { shown }]) => [...shown.keys()].every((id) => cards.has(id)));
  }

  set(key: string, entry: StandardEntry): void {
    this.entries.set(key, entry);
    this.keep();
  }

  delete(key: string): void {
    this.entries.delete(key);
    this.keep();
  }

  /** The workspace is gone. */
  clear(): void {
    this.entries.clear();
    this.keep();
  }

  private keep(): void {
    this.found = null;
    for (const [key, entry] of this.entries) if (stillIn(this.board, entry).length === 0) this.entries.delete(key);
    const plain = (_: string, value: unknown) => (value instanceof Map ? Object.fromEntries(value) : value);
    if (this.entries.size > 0) remember(this.key, JSON.stringify(this.entries, plain));
    else forget(this.key);
  }
}
