/*
 * Finds a text in a note, marks each hit and selects one of them. A search sends the new marks and
 * the selection in one transaction; the state field keeps the marks and moves them along with
 * later edits. They are not searched anew when the text changes, so they stay until the next
 * search or until they are cleared.
 */
import { SearchCursor } from '@codemirror/search';
import { StateEffect, StateField } from '@codemirror/state';
import { Decoration, EditorView, type DecorationSet } from '@codemirror/view';

export interface FoundText {
  /** The hit in view, from 1. */
  index: number;
  count: number;
}

const setMarks = StateEffect.define<DecorationSet>();

/** Marks what was found. */
export const findMarks = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(marks, { changes, effects }) {
    const set = effects.find((effect) => effect.is(setMarks));
    return set ? (set.value as DecorationSet) : marks.map(changes);
  },
  provide: (field) => EditorView.decorations.from(field),
});

const HIT = Decoration.mark({ class: 'md-hit' });
const CURRENT = Decoration.mark({ class: 'md-hit current' });

/** Searches a note without regard to capital letters. */
export class NoteFind {
  private readonly view: EditorView;

  constructor(view: EditorView) {
    this.view = view;
  }

  /**
   * A fresh forward search may stay on a hit that begins where the selection does; otherwise it
   * starts behind the selection. With hits at 0–2 and 5–7 and the first selected, fresh answers 1
   * and not fresh answers 2. Backward ignores fresh.
   */
  find(text: string, forward: boolean, fresh: boolean): FoundText {
    const { view } = this;
    const hits = text === '' ? [] : this.hits(text);
    const { from, to } = view.state.selection.main;
    let index: number;
    if (forward) index = hits.findIndex((hit) => (fresh ? hit.from >= from : hit.from >= to));
    else index = hits.findLastIndex((hit) => hit.to <= from);
    // With no hits this gives 0 or -1; both leave current undefined, so the selection stays and
    // the answer is index 0, count 0.
    if (index < 0) index = forward ? 0 : hits.length - 1; // round the end
    const current = hits[index];
    // Decoration.set needs sorted ranges; the hits already come in document order.
    const marks = hits.map((hit) => (hit === current ? CURRENT : HIT).range(hit.from, hit.to));
    view.dispatch({
      effects: setMarks.of(Decoration.set(marks)),
      ...(current && { selection: { anchor: current.from, head: current.to }, scrollIntoView: true }),
    });
    return { index: current ? index + 1 : 0, count: hits.length };
  }

  clear(): void {
    this.view.dispatch({ effects: setMarks.of(Decoration.none) });
  }

  private hits(text: string): { from: number; to: number }[] {
    const cursor = new SearchCursor(this.view.state.doc, text, undefined, undefined, (part) => part.toLowerCase());
    return [...cursor].map(({ from, to }) => ({ from, to }));
  }
}
