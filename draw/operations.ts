// What agents do in a drawing. Each change is one step that the person can take back.

import { convertToExcalidrawElements, getCommonBounds, newElementWith, restoreElements } from '@excalidraw/excalidraw';
import type { DrawOp, ShortElement } from '../src/shared/drawings.ts';
import { joined, routed } from './arrows.ts';
import type { Element } from './elements.ts';
import { dataURLOf, exported } from './exported.ts';
import { LOOKS } from './look.ts';
import { isLine, isShape, parseShort, shortElements } from './short-elements.ts';
import type { Whiteboard } from './whiteboard.ts';

/**
 * Read off the function's own signature, without the null that it also takes. The skeletons below
 * are cast to it, so the compiler does not check their fields.
 */
type Skeletons = NonNullable<Parameters<typeof convertToExcalidrawElements>[0]>;
type Args = Readonly<Record<string, unknown>>;

const SIZE = { w: 160, h: 80 };
const GAP = 40;

/**
 * A record over DrawOp: an operation without an entry here does not compile. Some entries answer
 * at once, others with a promise; runOperation awaits both alike.
 */
const OPERATIONS: Readonly<Record<DrawOp, (board: Whiteboard, args: Args) => unknown>> = {
  read: (board) => shortElements(board.api.getSceneElements()),
  add: (board, { elements }) => add(board, parseShort(elements, true)),
  update: (board, { elements }) => update(board, parseShort(elements, false)),
  // Ids that are no list count as an empty one, so nothing is removed.
  remove: (board, { ids }) => remove(board, Array.isArray(ids) ? ids.map(String) : []),
  diagram: (board, { text }) => diagram(board, String(text)),
  image,
};

export async function runOperation(board: Whiteboard, op: DrawOp, args: Args): Promise<unknown> {
  // Texts are measured while an operation runs, so the font must be there for the new characters
  // too. The arguments are passed whole, as JSON, since a text may stand anywhere in them.
  await board.fontLoaded(JSON.stringify(args));
  // Asked before the operation, which may put the first elements there.
  const wasEmpty = board.isEmpty;
  const answer = await OPERATIONS[op](board, args);
  if (wasEmpty) board.showAll(); // else the person stays where they are
  return answer;
}

/**
 * The Map keeps the order of the elements. Setting an id that is there already leaves it in its
 * place, so a changed element stays in its layer and a new one comes on top.
 */
const byId = (elements: readonly Element[]): Map<string, Element> =>
  new Map(elements.map((element) => [element.id, element]));

/**
 * Without a colour the key is missing altogether, so that spreading this over an element in update
 * leaves its old colour alone.
 */
const styleOf = ({ background, color }: Partial<ShortElement>) => ({
  ...(color && { strokeColor: color }),
  ...(background && { backgroundColor: background, fillStyle: 'solid' as const }),
});

/**
 * Builds the elements first and joins the arrows afterwards. The answer has one id for each given
 * element, in the same order, which is how the agent learns of an id that was replaced.
 */
function add(board: Whiteboard, given: readonly ShortElement[]): readonly string[] {
  const { font, roughness } = LOOKS[board.lookNow];
  const elements = byId(board.elements);
  // A wished id that the drawing has already, even on a deleted element, gets a new one. The map
  // holds both, so that from and to can still use the wished id.
  const names = new Map(given.flatMap(({ id }) => (id === undefined ? [] : [[id, elements.has(id) ? newId() : id]])));
  const free = { ...board.below };
  const ids = given.map(({ id }) => names.get(id ?? '') ?? newId());
  const skeletons = given.map((element, index) => {
    const { h: height = SIZE.h, text, type, w: width = SIZE.w, x = free.x, y = free.y } = element;
    // Elements without an x stand side by side. With the left edge at 0 and no widths given, the
    // first is at 0 and the second at 0 + 160 + 40 = 200. Lines take no place in the row.
    if (element.x === undefined && !isLine(type)) free.x += width + GAP;
    const look = { id: ids[index]!, x, y, roughness, ...styleOf(element) };
    if (type === 'text') return { ...look, type, text: text ?? '', fontFamily: font.family };
    const label = text ? { label: { text, fontFamily: font.family } } : {};
    if (isShape(type)) return { ...look, type, width, height, ...label };
    // Points count from the element's own x and y. Without w and h the line runs 160 to the right
    // and stays level.
    const points = [
      [0, 0],
      [element.w ?? SIZE.w, element.h ?? 0],
    ];
    // A line is made as an arrow without a head, so it passes the type check below and can be
    // joined to shapes as well.
    return { ...look, type: 'arrow', points, endArrowhead: type === 'arrow' ? 'arrow' : null, ...label };
  });
  // The ids must stay as given, since names and ids refer to them. An element with a label comes
  // back as two: itself and its text.
  for (const element of convertToExcalidrawElements(skeletons as unknown as Skeletons, { regenerateIds: false })) {
    elements.set(element.id, element);
  }
  // Only now are all new elements in the map, so an arrow may name one that comes later in the
  // list.
  for (const [index, { from, to }] of given.entries()) {
    const arrow = elements.get(ids[index]!)!;
    if (arrow.type !== 'arrow' || (from ?? to) === undefined) continue;
    const named = (id: string | undefined) => (id === undefined ? id : (names.get(id) ?? id));
    elements.set(arrow.id, joined(arrow, named(from), named(to), elements));
  }
  change(board, elements, new Set(ids));
  return ids;
}

const newId = (): string => crypto.randomUUID().slice(0, 8);

/**
 * Works on a map of its own and shows it at the end: when one id is unknown, the error leaves the
 * drawing as it was, without the wishes before it.
 */
function update(board: Whiteboard, given: readonly ShortElement[]): readonly string[] {
  const elements = byId(board.elements);
  for (const wish of given) {
    const { from, h: height, id = '', text, to, w: width, x, y } = wish;
    const old = elements.get(id);
    if (!old || old.isDeleted) throw new Error(`there is no element "${id}"`);
    const place = { ...(x !== undefined && { x }), ...(y !== undefined && { y }) };
    const size = { ...(width !== undefined && { width }), ...(height !== undefined && { height }) };
    // Width and height count for shapes only. A text gets its size by being measured in change.
    elements.set(id, newElementWith(old, { ...place, ...(isShape(old.type) && size), ...styleOf(wish) } as never));
    if (text !== undefined) write(board, elements, id, text);
    // Fetched again, because the lines above have put a new object in place of the old one.
    const arrow = elements.get(id)!;
    if (arrow.type !== 'arrow' || (from ?? to) === undefined) continue;
    const { endBinding, startBinding } = arrow;
    // An end that is not named stays where it is bound: with only `to` given, the arrow keeps its
    // present start.
    elements.set(id, joined(arrow, from ?? startBinding?.elementId, to ?? endBinding?.elementId, elements));
  }
  const ids = given.map(({ id }) => id!);
  change(board, elements, new Set(ids));
  return ids;
}

/** Puts a text into the element, or in place of its text. */
function write(board: Whiteboard, elements: Map<string, Element>, id: string, text: string): void {
  const holder = elements.get(id)!;
  const old = holder.type === 'text' ? holder : textIn(elements, id);
  if (old) {
    // The component breaks lines in `text` to fit the holder and keeps the unbroken words in
    // `originalText`. Both are replaced; change then measures and breaks them anew.
    elements.set(old.id, newElementWith(old, { text, originalText: text } as never));
    return;
  }
  const { font } = LOOKS[board.lookNow];
  const { height, width, x, y } = holder;
  // A rectangle with the holder's id and place stands in for it, whatever its type. Only the text
  // made with it is kept, and that text already names the holder as its container.
  const box = { type: 'rectangle', id, x, y, width, height, label: { text, fontFamily: font.family } };
  const [, made] = convertToExcalidrawElements([box] as unknown as Skeletons, { regenerateIds: false });
  if (!made) return;
  elements.set(made.id, made);
  // The tie has two sides, so the holder must list the text too. What was bound before, such as
  // arrows, stays in the list.
  const boundElements = [...(holder.boundElements ?? []), { id: made.id, type: 'text' as const }];
  elements.set(id, newElementWith(holder, { boundElements }));
}

const textIn = (elements: ReadonlyMap<string, Element>, holder: string) =>
  [...elements.values()].find((one) => one.type === 'text' && one.containerId === holder && !one.isDeleted);

function remove(board: Whiteboard, ids: readonly string[]): readonly string[] {
  const elements = byId(board.elements);
  // Catches unknown ids and those deleted already. All are checked before anything is marked, so a
  // wrong id removes nothing.
  for (const id of ids) if (elements.get(id)?.isDeleted !== false) throw new Error(`there is no element "${id}"`);
  const gone = new Set(ids);
  const goes = (element: Element): boolean =>
    gone.has(element.id) || (element.type === 'text' && element.containerId !== null && gone.has(element.containerId));
  // Elements are marked and not dropped, since saving and merging must still hear of them. A text
  // goes with its holder.
  const left = board.elements.map((element) =>
    goes(element) ? newElementWith(element, { isDeleted: true }) : element,
  );
  board.change(restoreElements(left, null, { repairBindings: true }));
  return ids;
}

/** Shows the elements, with texts and arrows where the changed ones now are. */
function change(board: Whiteboard, elements: Map<string, Element>, changed: ReadonlySet<string>): void {
  const measured = byId(
    restoreElements([...elements.values()], null, { refreshDimensions: true, repairBindings: true }),
  );
  // Arrows follow when they or a shape at either end have changed; unbound ones keep their points.
  // Replacing values under existing keys during the loop neither reorders the map nor visits an
  // element twice.
  for (const element of measured.values()) {
    if (element.type === 'arrow') {
      const ends = [element.id, element.startBinding?.elementId, element.endBinding?.elementId];
      const follows = (element.startBinding ?? element.endBinding) && ends.some((id) => id && changed.has(id));
      if (follows)
        measured.set(
          element.id,
          routed(element, (id) => measured.get(id)),
        );
    }
  }
  // After the arrows, so that the label of a changed arrow is centred on its new route. A text of
  // 60 by 25 in a shape of 160 by 80 at 0, 0 comes to x = 50 and y = 27.5.
  for (const element of measured.values()) {
    if (element.type !== 'text' || !element.containerId || !changed.has(element.containerId)) continue;
    const holder = measured.get(element.containerId);
    if (!holder) continue;
    const [left, top, right, bottom] = getCommonBounds([holder]);
    const [x, y] = [(left + right - element.width) / 2, (top + bottom - element.height) / 2];
    measured.set(element.id, newElementWith(element, { x, y }));
  }
  board.change([...measured.values()]);
}

async function diagram(board: Whiteboard, text: string): Promise<readonly string[]> {
  const { parseMermaidToExcalidraw } = await import('@excalidraw/mermaid-to-excalidraw');
  const { elements: skeletons, files } = await parseMermaidToExcalidraw(text);
  const { font, roughness } = LOOKS[board.lookNow];
  // Ids are made anew here, so the same diagram can be added twice without a clash.
  const made = convertToExcalidrawElements(skeletons as unknown as Skeletons);
  if (made.length === 0) throw new Error('the diagram is empty');
  const [left, top] = getCommonBounds(made);
  const { x, y } = board.below;
  if (files) board.addPictures(files as never);
  // Moves all by the same distance, so that the top left corner of the whole comes to the free
  // place. With left = 10 and x = 100, an element at 30 goes to 120.
  const placed = made.map((element) => {
    const own = element.type === 'text' ? { fontFamily: font.family } : {};
    return newElementWith(element, { ...own, roughness, x: element.x + x - left, y: element.y + y - top } as never);
  });
  board.change(
    restoreElements([...board.elements, ...placed], null, { refreshDimensions: true, repairBindings: true }),
  );
  return placed.map(({ id }) => id);
}

async function image({ api }: Whiteboard): Promise<{ png: string }> {
  const elements = api.getSceneElements();
  if (elements.length === 0) throw new Error('the drawing is empty');
  const blob = await exported(elements, api.getFiles(), 24);
  // The part of the data URL after its comma, which is the bare base64.
  return { png: (await dataURLOf(blob)).split(',')[1]! };
}
