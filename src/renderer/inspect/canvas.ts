import type { App } from '../app.ts';
import type { CardView } from '../canvas/card.ts';
import { canUseWebgl } from '../canvas/terminal.ts';

/** Where an element stands in the window. */
export function screenRect(el: Element) {
  const { x, y, width: w, height: h } = el.getBoundingClientRect();
  return { x, y, w, h };
}

const described = (card: CardView, selected: boolean) => ({
  id: card.id,
  kind: card.node.kind,
  title: card.node.title,
  frame: { ...card.frame },
  screen: screenRect(card.el),
  selected,
});

/** The shown workspace, its cards and the canvas around them. */
export function canvasReaders({ canvas, groups, tools, undo }: App) {
  return {
    current: () => {
      const board = canvas.current;
      return (
        board && {
          id: board.id,
          rev: board.store.rev,
          cam: { ...board.cam },
          selection: [...board.selection],
          nodes: board.store.view.nodes,
        }
      );
    },
    view: () => canvas.current?.store.view ?? null,
    cards: () => {
      const board = canvas.current;
      return board ? [...board.cards.values()].map((card) => described(card, board.selection.has(card.id))) : [];
    },
    board: () => {
      const board = canvas.current;
      return (
        board && {
          selectedGroup: board.selectedGroup,
          selectedCable: board.selectedCable,
          linking: canvas.isLinking,
        }
      );
    },
    undo: () => ({
      state: canvas.current?.store.undo ?? null,
      undo: undo.undoAction(),
      redo: undo.redoAction(),
    }),
    dropTarget: () => [...(canvas.current?.cards.values() ?? [])].find((card) => card.dropTarget)?.id ?? null,
    tool: () => canvas.tool,
    cardDraw: () => ({
      drawing: canvas.cardDraw.drawing,
      last: canvas.cardDraw.last,
      frames: [...tools.drawn],
    }),
    marquee: () => {
      const { hidden, dataset } = canvas.marquee;
      const dash = canvas.marquee.querySelector('rect')?.getAttribute('stroke-dasharray');
      return hidden ? null : { box: screenRect(canvas.marquee), line: Number(dataset.line), dash };
    },
    settles: () => canvas.settles,
    lifted: () => canvas.current?.liftedId ?? null,
    standardIds: () => canvas.standard.ids().toSorted(),
    readingArea: () => canvas.standard.area,
    canvasArea: () => canvas.canvasArea,
    cameraGoal: () => canvas.cameraGoal,
    wheel: () => ({ source: canvas.wheelRouter.lastSource, mouseZooms: canvas.wheelZooms }),
    webgl: () => canUseWebgl(),
    groupBar: () => ({
      shown: groups.shown.shownIds,
      hidden: groups.shown.hiddenIds,
      moreOpen: groups.shown.isMoreOpen,
      lit: groups.lit,
      lastClick: groups.lastClick,
    }),
  };
}
