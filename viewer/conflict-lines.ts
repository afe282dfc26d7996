// The parts of a text between git's conflict markers, each side on a ground of its own.
import { RangeSetBuilder, StateEffect, StateField, type Text } from '@codemirror/state';
import { Decoration, EditorView, type DecorationSet } from '@codemirror/view';
import type { PaneConflict } from '../src/shared/viewer.ts';

export const setConflicts = StateEffect.define<readonly PaneConflict[]>();

const line = (side: string, label?: string) =>
  Decoration.line({ class: `conflict ${side}`, ...(label && { attributes: { 'data-label': label } }) });
const OURS = line('ours');
const THEIRS = line('theirs');
const BASE = line('base');
const MARKER = line('marker');

/** The window found them in the text that it sent: a line that the text no longer has is left out. */
function grounds(text: Text, conflicts: readonly PaneConflict[]): DecorationSet {
  const builder = new RangeSetBuilder<Decoration>();
  for (const { start, base, separator, end, oursLabel, theirsLabel } of conflicts) {
    for (let number = start; number <= Math.min(end, text.lines); number++) {
      const marks =
        number === start
          ? line('marker', oursLabel)
          : number === end
            ? line('marker', theirsLabel)
            : number === separator || number === base
              ? MARKER
              : number > separator
                ? THEIRS
                : base && number > base
                  ? BASE
                  : OURS;
      const { from } = text.line(number);
      builder.add(from, from, marks);
    }
  }
  return builder.finish();
}

export const conflictLines = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(shown, { changes, effects, newDoc }) {
    let next = shown.map(changes);
    for (const effect of effects) if (effect.is(setConflicts)) next = grounds(newDoc, effect.value);
    return next;
  },
  provide: (field) => EditorView.decorations.from(field),
});
