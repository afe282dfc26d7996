/*
 * Describes the board's loose items and its file cards, partly from the objects and partly from
 * the DOM they have drawn. Both readers look up the current board at each call and answer with
 * nulls or empty lists when there is none.
 */
import { FileCard } from '../attachments/card.ts';
import type { WindowParts } from '../window/parts.ts';

/**
 * A broken image also counts as complete, so loaded needs a natural width above 0 too. A video's
 * duration is NaN until its metadata is there and becomes 0; error 0 means no error.
 */
function describedFile(card: FileCard) {
  const picture = card.el.querySelector<HTMLImageElement>('.file-view > img');
  const video = card.el.querySelector('video');
  return {
    id: card.id,
    kind: card.file.kind,
    footer: card.footerText,
    pdf: card.pdf && { pages: card.pdf.pageCount, drawn: card.pdf.el.querySelectorAll('canvas').length },
    image: picture && { loaded: picture.complete && picture.naturalWidth > 0, width: picture.naturalWidth },
    video: video && {
      ready: video.readyState,
      duration: video.duration || 0,
      error: video.error?.code ?? 0,
    },
  };
}

/** The board's loose items, their tools, and the file cards. */
export function boardItemReaders({ canvas, extras }: WindowParts) {
  return {
    boardInfo: () => {
      const items = extras.now?.boardItems;
      const cards = [...(canvas.current?.cards.values() ?? [])];
      return {
        bar: items?.state() ?? null,
        tool: canvas.tool,
        defaults: structuredClone(items?.defaults ?? null),
        drawing: items?.tools.drawing ?? null,
        highlighted: items?.tools.highlighted?.id ?? null,
        files: cards.filter((card) => card instanceof FileCard).map(describedFile),
      };
    },
    fileNode: (id: string) => {
      const card = canvas.current?.cards.get(id);
      if (!card) return null;
      // For a card of another class the spread of null adds nothing and both fields stay null. The
      // spread has to come last to replace them for a FileCard.
      const shows = card instanceof FileCard ? { editor: card.editor !== null, wants: card.wantsEditor } : null;
      return { file: card.node.file ?? null, editor: null, wants: null, ...shows };
    },
  };
}
