// Arrows between elements, placed as the board places its own: aimed at the middle, ending at the outline.

import { newElementWith } from '@excalidraw/excalidraw';
import type { ExcalidrawLinearElement } from '@excalidraw/excalidraw/element/types';
import { routedEnds } from '../src/shared/arrows.ts';
import type { Node } from '../src/shared/workspace.ts';
import type { Element } from './elements.ts';

type Arrow = ExcalidrawLinearElement;
type Point = Arrow['points'][number];

const GAP = 6;
const MIDDLE = { x: 0.5, y: 0.5 };

/** Lays the arrow between the elements that its ends are bound to; a free end stays. */
export function routed(arrow: Arrow, find: (id: string) => Element | undefined): Arrow {
  const node = (id: string): Node | undefined => {
    const { height, type, width, x, y } = find(id) ?? {};
    const frame = { x: x!, y: y!, w: width!, h: height! };
    return type && ({ frame, drawing: { shape: type } } as unknown as Node);
  };
  const bound = (binding: Arrow['startBinding']) => binding && { node: binding.elementId, anchor: MIDDLE };
  const [start, end] = [arrow.points[0]!, arrow.points.at(-1)!].map(([x, y]) => ({ x: arrow.x + x, y: arrow.y + y }));
  const [from, to] = routedEnds(
    { start: bound(arrow.startBinding), end: bound(arrow.endBinding) },
    [start!, end!],
    node,
  );
  const [w, h] = [to!.x - from!.x, to!.y - from!.y];
  const points = [[0, 0] as unknown as Point, [w, h] as unknown as Point];
  return newElementWith(arrow, { x: from!.x, y: from!.y, width: Math.abs(w), height: Math.abs(h), points });
}

/** Binds the arrow's ends. Both sides must know of it, or it would not follow the elements. */
export function joined(
  arrow: Arrow,
  from: string | undefined,
  to: string | undefined,
  elements: Map<string, Element>,
): Arrow {
  const binding = (id: string | undefined): Arrow['startBinding'] => {
    if (id === undefined) return null;
    const element = elements.get(id);
    if (!element || element.isDeleted) throw new Error(`there is no element "${id}" to join`);
    const others = (element.boundElements ?? []).filter((other) => other.id !== arrow.id);
    elements.set(id, newElementWith(element, { boundElements: [...others, { id: arrow.id, type: 'arrow' }] }));
    return { elementId: id, focus: 0, gap: GAP };
  };
  const bound = newElementWith(arrow, { startBinding: binding(from), endBinding: binding(to) });
  return routed(bound, (id) => elements.get(id));
}
