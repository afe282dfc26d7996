// Intents that change the loose items of the board: texts, shapes, lines and arrows.

import { endsOf, isLinear, lineFrame, routedEnds } from './arrows.ts';
import type { Binding, DrawingInfo, TextInfo } from './card-specs.ts';
import { changeNode, type Draft } from './draft.ts';
import { drawnNodes, nodeOf } from './folders.ts';
import type { Point } from './frame.ts';
import type { Intent, IntentOf } from './intents.ts';
import { removeNodes } from './remove-nodes.ts';
import type { Node, Workspace } from './workspace.ts';

/**
 * Both bounds count as allowed values. A NaN comes out as NaN, since Math.max and Math.min pass it
 * on.
 */
const within = (least: number, most: number) => (value: number) => Math.min(Math.max(value, least), most);

export const clampSize = within(10, 96);
export const clampWidth = within(0.5, 16);
/**
 * Keeps an anchor within its node's frame: a point outside of it lands on the nearest edge.
 */
const share = within(0, 1);

const SHAPE_TITLES = new Map([
  ['rectangle', 'Retângulo'],
  ['diamond', 'Losango'],
  ['ellipse', 'Elipse'],
  ['arrow', 'Seta'],
]);

/**
 * Skips empty lines at the start, but a line of spaces counts as a line. Gives an empty text when
 * there is none.
 */
const firstLine = (text: string) => text.split(/\r\n|\r|\n/).find((line) => line !== '') ?? '';

/**
 * The spread splits by code points, so the cut at 40 cannot halve an emoji's surrogate pair.
 */
export const textTitle = (text: string): string => [...firstLine(text)].slice(0, 40).join('') || 'Texto';

export function drawingTitle(drawing: DrawingInfo): string {
  return drawing.text === '' ? (SHAPE_TITLES.get(drawing.shape) ?? 'Linha') : firstLine(drawing.text);
}

/** The binding of a line's end that stands at this point of the node. */
export function bindingAt(node: Node | undefined, point: Point): Binding | null {
  // The negated test also turns away a NaN size, which `w <= 0` would let through; a zero size
  // would divide by zero below.
  if (!node || !(node.frame.w > 0 && node.frame.h > 0)) return null;
  const { x, y, w, h } = node.frame;
  // With x 100 and w 200, a point at 150 gives 0.25, and one at 400 gives 1.5, held to 1.
  return { node: node.id, anchor: { x: share((point.x - x) / w), y: share((point.y - y) / h) } };
}

function setText(draft: Draft, intent: IntentOf<'setText'>): void {
  // Takes out what is not part of the text's style, so that `style` can be spread over the stored
  // record as it is.
  const { kind: _, node: id, frame, ...style } = intent;
  if (!nodeOf(draft, id)?.text) return;
  // Blank text removes the node. An intent without `text` gives undefined here and goes on to
  // change only the style.
  if (style.text?.trim() === '') return removeNodes(draft, new Set([id]));
  changeNode(draft, id, (node) => {
    const text: TextInfo = {
      ...node.text!,
      ...style,
      ...(style.size !== undefined && { size: clampSize(style.size) }),
    };
    // Only the size is taken from the intent's frame; the position stays the node's own. Without a
    // frame the spread adds nothing.
    const size = frame && { w: frame.w, h: frame.h };
    return { ...node, text, title: textTitle(text.text), frame: { ...node.frame, ...size } };
  });
}

function setDrawing(draft: Draft, intent: IntentOf<'setDrawing'>): void {
  const { kind: _, nodes, text, ...style } = intent;
  for (const id of nodes) {
    changeNode(draft, id, (node) => {
      if (!node.drawing) return node;
      // Words go in only when the intent names exactly one node and that is no line; otherwise
      // they are dropped, and the style still applies.
      const worded = text !== undefined && nodes.length === 1 && !isLinear(node.drawing);
      const drawing: DrawingInfo = {
        ...node.drawing,
        ...style,
        ...(style.width !== undefined && { width: clampWidth(style.width) }),
        ...(worded && { text }),
      };
      return { ...node, drawing, title: drawingTitle(drawing) };
    });
  }
}

function moveArrowEnd(draft: Draft, { node: id, end, point, target }: IntentOf<'moveArrowEnd'>): void {
  const arrow = nodeOf(draft, id);
  if (!arrow?.drawing || !isLinear(arrow.drawing) || arrow.drawing.points.length !== 2) return;
  const drawn = drawnNodes(draft);
  // An end without a target comes loose, and an arrow cannot be bound to itself.
  const binding = target === undefined || target === id ? null : bindingAt(drawn.get(target), point);
  const drawing: DrawingInfo = { ...arrow.drawing, [end === 0 ? 'start' : 'end']: binding };
  // `with` gives a copy with this end replaced, so the stored arrow stays as it was until
  // `changeNode`.
  const ends = endsOf(arrow.frame, arrow.drawing).with(end, point);
  // Routes with the new binding, not the stored one. The frame and points are then made together,
  // because points are shares of the frame and mean nothing without it.
  const [from, to] = routedEnds(drawing, ends, (other) => drawn.get(other));
  const { frame, points } = lineFrame(from!, to!, drawing.width);
  changeNode(draft, id, (node) => ({ ...node, frame, drawing: { ...drawing, points } }));
}

export const BOARD_INTENTS = ['addFiles', 'addText', 'setText', 'addShape', 'setDrawing', 'moveArrowEnd'] as const;

export type BoardIntent = IntentOf<(typeof BOARD_INTENTS)[number]>;

/** New items are made by the engine alone. */
export function applyBoardIntent(draft: Draft, intent: BoardIntent): void {
  if (intent.kind === 'setText') setText(draft, intent);
  else if (intent.kind === 'setDrawing') setDrawing(draft, intent);
  else if (intent.kind === 'moveArrowEnd') moveArrowEnd(draft, intent);
}

/** Whether the intent still has something to change; bindings to cards that have gone are left out. */
export function boardStillMakesSense<I extends Intent>(intent: I, workspace: Workspace): I | null {
  const exists = (id: string | undefined) => id !== undefined && nodeOf(workspace, id) !== undefined;
  if (intent.kind === 'setText' || intent.kind === 'moveArrowEnd') return exists(intent.node) ? intent : null;
  if (intent.kind === 'setDrawing') {
    // Nodes that have gone are dropped, and the intent lapses only when none is left.
    const nodes = intent.nodes.filter(exists);
    return nodes.length > 0 ? { ...intent, nodes } : null;
  }
  if (intent.kind === 'addShape') {
    // Both targets are taken out first and put back only if their card exists, so a lost one
    // leaves no key behind.
    const { startTarget, endTarget, ...shape } = intent;
    return {
      ...shape,
      ...(exists(startTarget) && { startTarget }),
      ...(exists(endTarget) && { endTarget }),
    } as I;
  }
  return intent;
}
