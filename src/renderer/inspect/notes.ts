/*
 * Describes a note card: its text and state from the card, and its lines as the editor has drawn
 * them.
 */
import { NoteCard } from '../notes/card.ts';
import type { WindowParts } from '../window/parts.ts';

/**
 * The word boundaries keep longer names out: md-h1 matches, md-h12 and md-h4 do not.
 */
const HEADING = /\bmd-h[123]\b/;

/** One note in detail; `shown` holds its lines as they are drawn. */
function described(card: NoteCard) {
  const { editor } = card;
  // CodeMirror keeps only the lines near the viewport in the DOM, so a long note may give fewer
  // lines than its text has.
  const lines = [...card.area.querySelectorAll<HTMLElement>('.cm-line')];
  return {
    text: card.text,
    editable: card.editable,
    notice: card.notice,
    focused: card.hasFocus,
    selection: editor?.selection ?? null,
    raw: editor?.raw ?? false,
    fontSize: card.fontSize,
    color: card.color,
    shown: lines.map((line) => ({ text: line.textContent, heading: HEADING.exec(line.className)?.[0] ?? null })),
  };
}

export function noteReaders({ canvas }: WindowParts) {
  return {
    note: (id: string) => {
      const card = canvas.current?.cards.get(id);
      return card instanceof NoteCard ? described(card) : null;
    },
  };
}
