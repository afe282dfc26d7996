/*
 * Turns the open board and the canvas around it into plain records: cards, selection, camera,
 * group bar and running gestures. Every reader goes through canvas.current when called, so it
 * follows a switch of workspace; without a board the answers are null, undefined or empty. Frames
 * are in the card's own numbers, screen rectangles in window pixels.
 */
import type { Node } from '../../shared/workspace.ts';
import type { CardView } from '../cards/card.ts';
import { pinnedCard } from '../geometry/group-summaries.ts';
import { canUseWebgl } from '../terminals/gpu.ts';
import type { WindowParts } from '../window/parts.ts';

/** Where an element stands in the window. */
export function screenRect(el: Element) {
  // Measured after CSS transforms, so a zoomed element gives its size as seen: 300 wide at a scale
  // of 0.5 gives w 150.
  const { x, y, width: w, height: h } = el.getBoundingClientRect();
  return { x, y, w, h };
}

/**
 * The frame is copied so that a later move of the card leaves the record alone; frame and screen
 * differ as soon as the camera pans or zooms.
 */
const described = (card: CardView, selected: boolean) => ({
  id: card.id,
  kind: card.node.kind,
  title: card.node.title,
  frame: { ...card.frame },
  screen: screenRect(card.el),
  selected,
});

/**
 * Null while hidden. line comes from the data-line attribute and is NaN without one; dash is null
 * when there is no rect or it has a solid stroke.
 */
function marqueeShown(el: HTMLElement) {
  if (el.hidden) return null;
  const dash = el.querySelector('rect')?.getAttribute('stroke-dasharray') ?? null;
  // A DOMRect keeps its values in getters on the prototype, which a spread would miss; toJSON
  // gives them as own properties.
  return { ...(el.getBoundingClientRect().toJSON() as DOMRect), line: Number(el.dataset.line), dash };
}

/** The pinned card of each group, if it has one. */
function pinnedCards(nodes: readonly Node[]) {
  // Nodes without a group fall out through the empty array, and the Set leaves one entry per
  // group: a, none, a, b gives a and b.
  const groups = new Set(nodes.flatMap(({ group }) => group ?? []));
  return Object.fromEntries([...groups].map((group) => [group, pinnedCard(nodes, group)]));
}

/** The shown workspace, its cards and the canvas around them. */
export function canvasReaders({ canvas, groups, tools, undo }: WindowParts) {
  return {
    current: () => {
      // Camera and selection are copies, but nodes is the store's own list: read it, do not change
      // it.
      const board = canvas.current;
      return (
        board && {
          id: board.id,
          rev: board.store.rev,
          cam: { ...board.cam },
          selection: [...board.chosen.selection],
          nodes: board.store.view.nodes,
        }
      );
    },
    view: () => canvas.current?.store.view ?? null,
    cards: () => {
      const board = canvas.current;
      return board ? [...board.cards.values()].map((card) => described(card, board.chosen.selection.has(card.id))) : [];
    },
    board: () => {
      const board = canvas.current;
      return (
        board && {
          selectedGroup: board.chosen.selectedGroup,
          selectedCable: board.chosen.selectedCable,
          linking: canvas.isLinking,
        }
      );
    },
    undo: () => ({
      state: canvas.current?.store.undo ?? null,
      undo: undo.undoAction(),
      redo: undo.redoAction(),
    }),
    // The first card marked as drop target, or null when none is.
    dropTarget: () => [...(canvas.current?.cards.values() ?? [])].find((card) => card.dropTarget)?.id ?? null,
    tool: () => canvas.tool,
    cardDraw: () => ({
      drawing: canvas.cardDraw.drawing,
      last: canvas.cardDraw.last,
      frames: [...tools.drawn],
      marquee: marqueeShown(canvas.marquee),
    }),
    settles: () => canvas.view.settles,
    lifted: () => canvas.focus.liftedId,
    // Sorted into a new array, so the answer does not depend on the order in which the ids are
    // kept.
    standardIds: () => canvas.standard.ids().toSorted(),
    readingArea: () => canvas.standard.area,
    canvasArea: () => canvas.areas.canvasArea,
    cameraGoal: () => canvas.view.goal,
    wheel: () => ({ source: canvas.wheel.lastSource, mouseZooms: canvas.wheel.mouseWheelZooms }),
    webgl: () => canUseWebgl(),
    groupBar: () => ({
      shown: groups.shown.shownIds,
      hidden: groups.shown.hiddenIds,
      moreOpen: groups.shown.isMoreOpen,
      lit: groups.lit,
      pinned: pinnedCards(canvas.current?.store.view.nodes ?? []),
      lastClick: groups.lastClick,
    }),
  };
}
