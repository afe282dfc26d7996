// What changed in a file: its lines with both their numbers, and a ground for each side. It is a text as any other, so it
// can be marked, searched and asked about.
import { EditorState, RangeSetBuilder, StateEffect, StateField, Text } from '@codemirror/state';
import { Decoration, EditorView, gutter, GutterMarker, WidgetType, type DecorationSet } from '@codemirror/view';
import type { FileDiff } from '../src/shared/git.ts';
import type { PaneFile } from '../src/shared/viewer.ts';
import { colorsOf, type Colored } from './diff-colors.ts';
import { rowsOf, type DiffRow } from './diff-rows.ts';
import { reading } from './editor-setup.ts';
import { el, wrap } from './element.ts';
import { grammarOf } from './languages.ts';
import { pickLines, type Picked } from './picked-lines.ts';

/**
 * Stands above the first row of a hunk and is no part of the text, so it is neither searched nor
 * counted as a line.
 */
class HunkHead extends WidgetType {
  readonly header: string;

  constructor(header: string) {
    super();
    this.header = header;
  }

  override eq({ header }: HunkHead): boolean {
    return header === this.header;
  }

  override toDOM(): HTMLElement {
    return el('div', 'hunk', this.header);
  }
}

/**
 * `elementClass` goes on the gutter's cell, which lets the style sheet give it the ground of its
 * line.
 */
class Beside extends GutterMarker {
  private readonly text: string;

  constructor(text: string, kind: string) {
    super();
    this.text = text;
    this.elementClass = `side-${kind}`;
  }

  /**
   * CodeMirror keeps the old cell when this is true. The text alone would not do: an empty number
   * can stand beside an added row and a removed one.
   */
  override eq({ text, elementClass }: Beside): boolean {
    return text === this.text && elementClass === this.elementClass;
  }

  override toDOM(): Node {
    return document.createTextNode(this.text);
  }
}

const SIGNS = { a: '+', r: '−', c: ' ' } as const;
const GROUNDS = {
  a: Decoration.line({ class: 'diff-added' }),
  r: Decoration.line({ class: 'diff-removed' }),
  c: null,
} as const;

/**
 * The builder takes ranges only in order, and at one position by their side. The head, a block
 * before the line, therefore has to be added ahead of the line's ground.
 */
function grounds(rows: readonly DiffRow[], text: Text): DecorationSet {
  const builder = new RangeSetBuilder<Decoration>();
  rows.forEach(({ header, k }, index) => {
    const { from } = text.line(index + 1);
    if (header !== undefined) {
      builder.add(from, from, Decoration.widget({ widget: new HunkHead(header), block: true, side: -1 }));
    }
    const ground = GROUNDS[k];
    if (ground) builder.add(from, from, ground);
  });
  return builder.finish();
}

const setColors = StateEffect.define<readonly Colored[]>();

/**
 * Empty until `color` sends its ranges. They are not mapped through changes, because the text is
 * read-only and each new diff gets a state of its own.
 */
const coloring = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(shown, { effects, newDoc }) {
    for (const effect of effects) {
      if (!effect.is(setColors)) continue;
      const builder = new RangeSetBuilder<Decoration>();
      // These have to come by row and then by start, as `colorsOf` sorts them, or the builder
      // throws. Their offsets count within the row: 2 to 5 in a row that begins at 40 becomes 42
      // to 45.
      for (const { row, from, to, classes } of effect.value) {
        const { from: start } = newDoc.line(row + 1);
        builder.add(start + from, start + to, Decoration.mark({ class: classes }));
      }
      return builder.finish();
    }
    return shown;
  },
  provide: (field) => EditorView.decorations.from(field),
});

/**
 * `show` puts up the plain rows at once and `color` adds the classes when the grammar is there.
 * Row i is line i + 1 of the document throughout; gutters, grounds, colours and the selection all
 * rest on that.
 */
export class DiffView {
  readonly view = new EditorView();
  private readonly command = el('code');
  private readonly added = el('span', 'added');
  private readonly removed = el('span', 'removed');
  readonly el = wrap('diff', wrap('diff-head', this.command, this.added, this.removed), this.view.dom);
  private readonly picked: (lines: Picked | null) => void;
  /**
   * A new object for each diff put up, so `color` can tell by identity whether its own is still
   * there.
   */
  private shown: { readonly path: string; readonly diff: string } | null = null;

  constructor(picked: (lines: Picked | null) => void) {
    this.picked = picked;
  }

  /** `text` is what the file holds now. */
  show({ diffCommand = '', keepPosition, name, path }: PaneFile, diff: FileDiff, text: string): void {
    this.command.textContent = this.command.title = diffCommand;
    this.added.textContent = `+${diff.added}`;
    this.removed.textContent = `−${diff.removed}`;
    const mark = JSON.stringify(diff);
    // The same diff again leaves the editor as it is, with its selection and scroll position.
    if (this.shown?.path === path && this.shown.diff === mark) return;
    // Read before `setState` replaces the document, and only kept for the same file.
    const top = keepPosition && this.shown?.path === path ? this.view.scrollDOM.scrollTop : 0;
    this.shown = { path, diff: mark };
    const rows = rowsOf(diff);
    this.view.setState(this.stateOf(rows));
    this.view.scrollDOM.scrollTo(0, top);
    void this.color(name, rows, diff, text);
  }

  private stateOf(rows: readonly DiffRow[]): EditorState {
    // A text needs at least one line. For the empty one `rowAt` finds no row, and the gutters stay
    // blank.
    const doc = Text.of(rows.length > 0 ? rows.map(({ t }) => t) : ['']);
    const rowAt = (view: EditorView, position: number): DiffRow | undefined =>
      rows[view.state.doc.lineAt(position).number - 1];
    const beside = (className: string, textOf: (row: DiffRow) => string) =>
      gutter({
        class: `diff-gutter ${className}`,
        lineMarker: (view, { from }) => {
          const row = rowAt(view, from);
          return row ? new Beside(textOf(row), row.k) : null;
        },
        // Sets the gutter's width from the start. Numbers rise down a diff, so the large ones are
        // sought in the last 400 rows; a last row with old 9 and new 12 gives "12", and no rows
        // give "0".
        initialSpacer: () =>
          new Beside(String(Math.max(0, ...rows.slice(-400).map(({ o, n }) => Math.max(o ?? 0, n ?? 0)))), 'c'),
        domEventHandlers: { mousedown: pickLines },
      });
    return EditorState.create({
      doc,
      extensions: [
        beside('old', ({ o }) => String(o ?? '')),
        beside('new', ({ n }) => String(n ?? '')),
        beside('sign', ({ k }) => SIGNS[k]),
        reading,
        EditorState.readOnly.of(true),
        EditorView.decorations.of(grounds(rows, doc)),
        coloring,
        EditorView.updateListener.of(({ selectionSet, state }) => {
          // An emptied selection is reported too, as null.
          if (selectionSet) this.picked(pickedRows(rows, state));
        }),
      ],
    });
  }

  private async color(name: string, rows: readonly DiffRow[], diff: FileDiff, text: string): Promise<void> {
    const { shown } = this;
    const { later, now } = grammarOf(name);
    const support = now ?? (await later);
    // While the grammar loaded, another diff may have come up, and these rows would no longer fit
    // its lines.
    if (!support || shown !== this.shown) return;
    this.view.dispatch({ effects: setColors.of(colorsOf(rows, diff, text, support.language)) });
  }
}

/** The lines are those of the file as it is now; removed ones count as the place where they were. */
function pickedRows(rows: readonly DiffRow[], { doc, selection }: EditorState): Picked | null {
  const { empty, from, to } = selection.main;
  if (empty) return null;
  const first = doc.lineAt(from).number - 1;
  const end = doc.lineAt(to);
  const last = end.from === to && end.number > first + 1 ? end.number - 2 : end.number - 1;
  const chosen = rows.slice(first, last + 1);
  const numbers = chosen.flatMap(({ n }) => n ?? []);
  const before = rows.slice(0, first).findLast(({ n }) => n !== undefined)?.n ?? 1;
  const signed = chosen.some(({ k }) => k === 'r');
  return {
    from: numbers[0] ?? before,
    to: numbers.at(-1) ?? before,
    // Signs come in only when a removed row is among the chosen; otherwise the excerpt is the
    // file's text as it stands. The minus is the plain one of diffs, not the one in `SIGNS`.
    excerpt: () => chosen.map(({ k, t }) => (signed ? ({ a: '+', r: '-', c: ' ' } as const)[k] + t : t)).join('\n'),
  };
}
