// Draws markdown as it reads: its signs are hidden except around the cursor, and list and task marks become what they stand
// for. While the mouse is down nothing appears or goes, or the letters would move away under the pointer.

import { ensureSyntaxTree, syntaxTree } from '@codemirror/language';
import type { EditorState, Range } from '@codemirror/state';
import {
  Decoration,
  EditorView,
  ViewPlugin,
  WidgetType,
  type DecorationSet,
  type PluginValue,
  type ViewUpdate,
} from '@codemirror/view';

/** How the window words the box of a task. */
export const TASK_PHRASE = 'task';

/**
 * Headings of level four to six look like level three.
 */
const DEEPEST_HEADING = 3;
/**
 * The most milliseconds that one drawing may spend on finishing the parse. Past that it uses the
 * tree there is.
 */
const PARSE_MS = 50;

const INLINE: Readonly<Record<string, Decoration>> = {
  StrongEmphasis: Decoration.mark({ class: 'md-bold' }),
  Emphasis: Decoration.mark({ class: 'md-italic' }),
  Strikethrough: Decoration.mark({ class: 'md-struck' }),
  InlineCode: Decoration.mark({ class: 'md-code' }),
};

const HIDDEN = Decoration.replace({});
const INDENT = Decoration.mark({ class: 'md-indent' });
const NUMBER = Decoration.mark({ class: 'md-number' });
const SIGN = Decoration.mark({ class: 'md-sign' });
const line = (name: string) => Decoration.line({ class: name });
const ITEM = line('md-item');
const DONE = line('md-done');
const QUOTE = line('md-quote');
const CODE_LINE = line('md-block');
const OPENING = line('md-block md-opening');
const CLOSING = line('md-block md-closing');
const HEADINGS = Array.from({ length: DEEPEST_HEADING }, (_, index) => line(`md-h${index + 1}`));

class Bullet extends WidgetType {
  /**
   * All bullets are alike, so the editor can keep the element it has.
   */
  override eq(): boolean {
    return true;
  }

  toDOM(): HTMLElement {
    const el = document.createElement('span');
    el.className = 'md-bullet';
    return el;
  }
}

class Task extends WidgetType {
  readonly done: boolean;

  constructor(done: boolean) {
    super();
    this.done = done;
  }

  /**
   * A box with the same tick keeps its element when the decorations are built anew.
   */
  override eq({ done }: Task): boolean {
    return done === this.done;
  }

  toDOM({ state }: EditorView): HTMLElement {
    const el = document.createElement('span');
    el.className = 'md-task';
    el.role = 'checkbox';
    el.ariaChecked = String(this.done);
    el.ariaLabel = state.phrase(TASK_PHRASE);
    return el;
  }

  /**
   * Lets a press on the box reach the mousedown handler below; by default the editor ignores the
   * events of widgets.
   */
  override ignoreEvent(): boolean {
    return false;
  }
}

const BULLET = Decoration.replace({ widget: new Bullet() });
const TASKS = [false, true].map((done) => Decoration.replace({ widget: new Task(done) }));

interface Drawn {
  readonly all: DecorationSet;
  /** The cursor steps over these as over one letter. */
  readonly whole: DecorationSet;
}

/**
 * Gathers the decorations for one moment of the view, all in the constructor. It is never brought
 * up to date: each change needs a new one.
 */
class Drawing {
  private readonly state: EditorState;
  private readonly focused: boolean;
  private readonly all: Range<Decoration>[] = [];
  private readonly whole: Range<Decoration>[] = [];

  constructor(view: EditorView) {
    this.state = view.state;
    this.focused = view.hasFocus;
    // signs that are shown first and hidden a moment later would flicker
    const tree = ensureSyntaxTree(view.state, view.viewport.to, PARSE_MS) ?? syntaxTree(view.state);
    for (const { from, to } of view.visibleRanges) tree.iterate({ from, to, enter: (node) => this.draw(node) });
  }

  get drawn(): Drawn {
    // The ranges come in the order of the tree, not of the text: a code block styles all its lines
    // before its opening fence is drawn. Without the sorting flag the set would refuse them.
    return { all: Decoration.set(this.all, true), whole: Decoration.set(this.whole, true) };
  }

  private draw({ name, from, to, node }: { name: string; from: number; to: number; node: Node }): void {
    const { doc } = this.state;
    const parent = node.parent;
    const inline = INLINE[name];
    if (inline) this.all.push(inline.range(from, to));
    else if (name.startsWith('ATXHeading')) {
      // ATXHeading5 gives 5, which is cut to 3, so the line gets md-h3.
      const level = Math.min(DEEPEST_HEADING, Number(name.at(-1)));
      this.all.push(HEADINGS[level - 1]!.range(doc.lineAt(from).from));
    } else if (name === 'HeaderMark' && parent) {
      // Only an opening sign takes the blanks behind it along: in "## Um" the range is 0 to 3. A
      // closing sign goes alone.
      const opens = from === parent.from;
      const blank = opens ? this.blanks(to) : 0;
      this.hide(from, to + blank, parent);
    } else if ((name === 'EmphasisMark' || name === 'StrikethroughMark') && parent) this.hide(from, to, parent);
    else if (name === 'CodeMark' && parent?.name === 'InlineCode') this.hide(from, to, parent);
    else if (name === 'FencedCode') this.codeBlock(from, to);
    else if ((name === 'CodeMark' || name === 'CodeInfo') && parent) this.hide(from, to, parent);
    else if (name === 'ListMark' && parent) this.listMark(from, to, parent);
    else if (name === 'QuoteMark') {
      this.all.push(QUOTE.range(doc.lineAt(from).from));
      // The cursor's line counts here, not the whole quote, so the signs of the other lines stay
      // hidden.
      this.hide(from, to + this.blanks(to), doc.lineAt(from));
    }
  }

  private codeBlock(from: number, to: number): void {
    const { doc } = this.state;
    const last = doc.lineAt(to).number;
    const first = doc.lineAt(from).number;
    // A block still being typed has no closing look. A lone opening fence must not count as its
    // own end, hence last > first.
    const closed = last > first && /^\s*(```|~~~)/.test(doc.line(last).text);
    for (let number = first; number <= last; number++) {
      const look = number === first ? OPENING : closed && number === last ? CLOSING : CODE_LINE;
      this.all.push(look.range(doc.line(number).from));
    }
  }

  private listMark(from: number, to: number, item: Node): void {
    const { doc } = this.state;
    const blank = this.blanks(to);
    const start = doc.lineAt(from).from;
    if (blank === 0) return; // it may become anything yet
    this.all.push(ITEM.range(start));
    // A mark decoration may not be empty, so an item at the start of its line gets none.
    if (from > start) this.all.push(INDENT.range(start, from));
    if (item.parent?.name === 'OrderedList') {
      // The number stays as text, styled with one blank. That blank exists, as the check above has
      // shown.
      this.all.push(NUMBER.range(from, to + 1));
      return;
    }
    const marker = item.getChild('Task')?.firstChild;
    if (!marker) return this.replace(BULLET, from, to + 1);
    // The one letter between the brackets decides: anything but a blank is done.
    const done = doc.sliceString(marker.from + 1, marker.to - 1) !== ' ';
    if (done) this.all.push(DONE.range(start));
    // In "- [x] um" the marker is at 2 to 5 and one blank follows, so the box replaces 0 to 6. At
    // the end of a line no blank is taken, since a plugin may not replace line breaks.
    this.replace(TASKS[Number(done)]!, from, marker.to + Math.min(1, this.blanks(marker.to)));
  }

  /**
   * Only widgets go into both sets. Hidden signs stay out of the second, so the cursor can move in
   * among them.
   */
  private replace(decoration: Decoration, from: number, to: number): void {
    const range = decoration.range(from, to);
    this.all.push(range);
    this.whole.push(range);
  }

  /** Shows the signs, faintly, while the cursor is within what they belong to. */
  private hide(from: number, to: number, within: { from: number; to: number }): void {
    // Touching the edge is enough: with "**um**" at 0 to 6, a cursor at 6 still shows the signs on
    // both sides. Without focus they are all hidden.
    const near =
      this.focused && this.state.selection.ranges.some((range) => range.from <= within.to && range.to >= within.from);
    if (to > from) this.all.push((near ? SIGN : HIDDEN).range(from, to));
  }

  private blanks(at: number): number {
    const { doc } = this.state;
    const rest = doc.sliceString(at, doc.lineAt(at).to);
    return rest.length - rest.trimStart().length;
  }
}

/**
 * A node of the syntax tree, not the DOM's Node.
 */
type Node = ReturnType<ReturnType<typeof syntaxTree>['resolve']>;

class MarkdownLook implements PluginValue {
  drawn: Drawn;
  private pressed = false;
  /**
   * Asks the next update to draw, whatever has changed.
   */
  private late = false;
  private readonly view: EditorView;

  constructor(view: EditorView) {
    this.view = view;
    this.drawn = new Drawing(view).drawn;
  }

  update({ docChanged, viewportChanged, selectionSet, focusChanged, startState, state, view }: ViewUpdate): void {
    // The parser also goes on in the background, so the tree can change while the text does not.
    const parsed = syntaxTree(startState) !== syntaxTree(state);
    const moved = selectionSet || focusChanged;
    // A held mouse button only puts off drawings for a moved cursor or focus; new text, viewport
    // or tree is drawn even then.
    if (docChanged || viewportChanged || parsed || this.late || (moved && !this.pressed)) {
      this.late = false;
      this.drawn = new Drawing(view).drawn;
    }
  }

  press(): void {
    if (this.pressed) return;
    this.pressed = true;
    // Listens on the window, because the button may be let go outside the editor, or after the
    // window has lost the focus.
    for (const type of ['mouseup', 'blur']) addEventListener(type, this.release);
  }

  /**
   * Also runs when the editor drops the plugin, so that a later mouseup does not dispatch to a
   * view that is gone.
   */
  destroy(): void {
    for (const type of ['mouseup', 'blur']) removeEventListener(type, this.release);
  }

  private readonly release = (): void => {
    this.destroy();
    this.pressed = false;
    this.late = true;
    // An empty transaction, just to make update run. Both flags must be set before it, as update
    // reads them at once.
    this.view.dispatch({});
  };
}

/** A click on a task's box ticks it, or takes the tick away. */
function tick(view: EditorView, box: HTMLElement): void {
  const at = view.posAtDOM(box);
  const { from, text } = view.state.doc.lineAt(at);
  const sign = /^\s*[-*+] +\[([ xX])\]/.exec(text);
  if (!sign || view.state.readOnly) return;
  // The match ends with the bracket, so the letter to change is two back: for "- [ ] um" at 0 the
  // match has 5 letters and the place is 3.
  const place = from + sign[0].length - 2;
  view.dispatch({ changes: { from: place, to: place + 1, insert: sign[1] === ' ' ? 'x' : ' ' }, userEvent: 'input' });
}

export const drawnMarkdown = ViewPlugin.fromClass(MarkdownLook, {
  decorations: ({ drawn }) => drawn.all,
  provide: (plugin) => EditorView.atomicRanges.of((view) => view.plugin(plugin)?.drawn.whole ?? Decoration.none),
  eventHandlers: {
    mousedown(event, view) {
      const box = (event.target as HTMLElement).closest<HTMLElement>('.md-task');
      if (box && event.button === 0) {
        // Keeps the click from moving the cursor or the focus; a ticked box does not start a press
        // either.
        event.preventDefault();
        tick(view, box);
        return true;
      }
      this.press();
      return false;
    },
  },
});
