// The emulator's document renderer writes a style sheet of its own into the page for every terminal, several hundred
// rules each, and the browser goes over all sheets and all elements whenever one is added. With a hundred terminals that
// takes seconds. The sheets say the same of every terminal with the same theme and font, so here they share one.

interface SharedSheet {
  /** The class that puts an emulator under the sheet. */
  readonly look: string;
  readonly el: HTMLStyleElement;
  users: number;
}

/** Unused sheets are kept for the next terminal up to this many; each zoom of a sharp terminal makes another one. */
const MOST_KEPT = 12;
const OWNER = /\.xterm-dom-renderer-owner-(\d+)/;

const sheets = new Map<string, SharedSheet>();
let made = 0;

/** The rules without the number of the terminal that they were written for. */
function unowned(css: string): string {
  const owner = OWNER.exec(css)?.[1] ?? '';
  return css
    .replaceAll(`.xterm-dom-renderer-owner-${owner}`, '.%look%')
    .replaceAll(new RegExp(`(blink_[a-z]+)_${owner}\\b`, 'g'), '$1_%look%');
}

function use(css: string): SharedSheet {
  let sheet = sheets.get(css);
  if (!sheet) {
    const look = `term-look-${made++}`;
    const el = document.createElement('style');
    el.textContent = css.replaceAll('%look%', look);
    document.head.append(el);
    sheet = { look, el, users: 0 };
    sheets.set(css, sheet);
  }
  sheet.users++;
  return sheet;
}

function release(sheet: SharedSheet | undefined): void {
  if (!sheet || --sheet.users > 0 || sheets.size <= MOST_KEPT) return;
  sheet.el.remove();
  for (const [css, one] of sheets) if (one === sheet) sheets.delete(css);
}

/** Stands in the emulator for its style element, and passes the rules on to a shared sheet. */
function styleStandIn(): HTMLElement {
  const standIn = document.createElement('i');
  standIn.hidden = true;
  let sheet: SharedSheet | undefined;
  let emulator: Element | null = null;
  const change = (next?: SharedSheet) => {
    emulator ??= standIn.closest('.xterm');
    if (sheet) emulator?.classList.remove(sheet.look);
    if (next) emulator?.classList.add(next.look);
    release(sheet);
    sheet = next;
  };
  Object.defineProperty(standIn, 'textContent', {
    set(css: string) {
      change(use(unowned(css)));
    },
  });
  standIn.remove = () => {
    change();
    HTMLElement.prototype.remove.call(standIn);
  };
  return standIn;
}

/** The page's document, but for its style elements. */
const documentWith = (makeStyle: () => HTMLElement): Document =>
  new Proxy(document, {
    get(page, name) {
      if (name === 'createElement') return (tag: string) => (tag === 'style' ? makeStyle() : page.createElement(tag));
      const value: unknown = Reflect.get(page, name, page);
      return typeof value === 'function' ? (value as () => unknown).bind(page) : value;
    },
  });

/** For the emulator's option `documentOverride`. */
export const emulatorDocument = documentWith(styleStandIn);

/** The scroll bar brings another sheet for each terminal. Its colours stand in this window's style sheet. */
export const scrollBarDocument = documentWith(() => document.createElement('template'));
