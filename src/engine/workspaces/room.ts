import { place } from '../../shared/free-fit.ts';
import { shownFrame } from '../../shared/folders.ts';
import { snap } from '../../shared/rects.ts';
import { outlineOf, placeWithoutCanvas } from '../../shared/tabs-placement.ts';
import { tabGroupSummaries } from '../../shared/tabs-reading.ts';
import type { Frame, Point, Workspace } from '../../shared/workspace.ts';

/** The corner of free room for cards that come in together: in the view when there is one, else beside all others. */
export function roomFor(workspace: Workspace, box: Frame, visible: Frame | undefined): Point {
  if (!visible) return placeWithoutCanvas(workspace, box, null);
  const home = {
    ...box,
    x: snap(visible.x + (visible.w - box.w) / 2),
    y: snap(visible.y + (visible.h - box.h) / 2),
  };
  const cards = workspace.nodes.map((node) => shownFrame(workspace, node.id)!);
  const groups = tabGroupSummaries(workspace).map((group) => outlineOf(group.box));
  return place(box, box, home, [...cards, ...groups]);
}
