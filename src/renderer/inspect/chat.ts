/*
 * Reports the chat view of a terminal card together with which of its two faces can be seen.
 */
import type { WindowParts } from '../window/parts.ts';

/**
 * A missing element counts as not visible. The option makes visibility: hidden count as well, not
 * just display: none.
 */
const isVisible = (el: Element | null | undefined): boolean =>
  el?.checkVisibility({ visibilityProperty: true }) === true;

export function chatReaders({ canvas }: WindowParts) {
  return {
    /** The chat face of a terminal card, in whichever open workspace it is. */
    chat: (id: string) => {
      const card = [...canvas.boards.values()].flatMap((board) => board.terminals).find((one) => one.id === id);
      const view = card?.chat;
      // The same null stands for an unknown id and for a terminal that has no chat view.
      if (!view) return null;
      return {
        shows: card.showsChat,
        attached: view.attached,
        ready: view.queue.isReady,
        pending: view.queue.pending.length,
        focused: view.hasFocus,
        visible: isVisible(view.el),
        emulatorVisible: isVisible(card.term.element),
        ...structuredClone(view.stats),
      };
    },
  };
}
