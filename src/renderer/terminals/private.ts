// What the terminal card needs of the emulator and its public interface does not give. The emulator's version is
// pinned; everything that reaches inside stands here, and in `packed-lines.ts`.

import type { Terminal } from '@xterm/xterm';
import type { Size } from '../../shared/frame.ts';

interface WidthTable {
  readonly version: string;
  wcwidth(codePoint: number): 0 | 1 | 2;
  /**
   * How a sign stands behind the one before. Of what it answers, bit 0 tells that both share a cell, bits 1 and 2 how wide
   * that is, and the others are the table's own, for the next sign.
   */
  charProperties(codePoint: number, before: number): number;
}

/** Of an escape sequence. */
interface Parameters {
  readonly params: Int32Array;
}

/** What the emulator does as often as a program says. */
const STEPS = [
  ...(['scrollUp', 'scrollDown', 'insertLines', 'deleteLines'] as const),
  ...(['cursorForwardTab', 'cursorBackwardTab', 'repeatPrecedingCharacter'] as const),
];

/** Where output is written into the lines. */
interface Input extends Record<(typeof STEPS)[number], (parameters: Parameters) => boolean> {
  _parseBuffer: Uint32Array;
  readonly _activeBuffer: {
    x: number;
    readonly y: number;
    readonly ybase: number;
    /** Three numbers for each cell: its sign with its width, and the look of text and ground. */
    readonly lines: { get(line: number): { readonly _data: Uint32Array } };
  };
  readonly _curAttrData: { readonly fg: number; readonly bg: number };
  readonly _charsetService: { readonly charset?: object };
  readonly _coreService: { readonly modes: { readonly insertMode: boolean } };
  print(signs: Uint32Array, start: number, end: number): void;
  parse(output: string | Uint8Array, more?: boolean): unknown;
}

/** What the emulator measures its font in. */
interface Measuring {
  _canvas?: object;
  _ctx?: object;
}

/** How wide signs are, as one terminal knows it. */
interface SignWidths {
  readonly _font: string;
  readonly _fontSize: number;
  readonly _weight: string | number;
  readonly _weightBold: string | number;
  _measure(sign: string, variant: number): number;
}

/** The screen of programs that fill the window. */
interface FullScreen {
  readonly lines: { readonly length: number; get(line: number): { resize(cols: number, fill: object): void } };
  getNullCell(): object;
}

interface Core {
  _inputHandler: Input;
  readonly _bufferService: { readonly buffers: { readonly alt: FullScreen } };
  unicodeService: { _activeProvider: WidthTable; activeVersion: string; register(table: WidthTable): void };
  _selectionService?: { shouldForceSelection(event: MouseEvent): boolean };
  _renderService?: {
    dimensions: { css: { canvas: { height: number }; cell: { width: number; height: number } } };
    /** Forgets how wide each sign is. */
    handleDevicePixelRatioChange(): void;
    handleSelectionChanged(start: unknown, end: unknown, inColumns: boolean): void;
    readonly _renderer: { readonly value?: { readonly _widthCache?: SignWidths } };
    _renderDebouncer: {
      _renderCallback(start: number, end: number): void;
      refresh(start: number, end: number, rows: number): void;
    };
  };
  _charSizeService?: { width: number; height: number; readonly _measureStrategy: Measuring };
  onWillOpen(run: () => void): void;
  /** `mainDocument` makes the elements of the scroll bar. */
  readonly _coreBrowserService?: { mainDocument: Document };
  /** Holds the scroll bar. */
  readonly _viewport?: { _sync(line?: number): void };
  /** Puts the field that takes the keys under the cursor. */
  _syncTextArea(): void;
  _compositionHelper?: { keydown(event: KeyboardEvent): boolean; _finalizeComposition(): void; _isComposing: boolean };
  /** Text that the browser has put into that field. */
  _inputEvent(event: InputEvent): boolean;
  /** The last key was sent as the letter that it gives. */
  _keyPressHandled: boolean;
  /** The next key may give a letter with the one before, so what it sends is left to the browser. */
  _unprocessedDeadKey: boolean;
}

const core = (terminal: Terminal) => (terminal as unknown as { _core: Core })._core;

/** As large as the emulator makes it for much output at once. */
const parseBuffer = new Uint32Array(128 * 1024);

/**
 * The emulator reads its output through a buffer that is only used until a piece is read. One for all terminals saves up to
 * half a megabyte for each. So nothing that hears of output while it is read may write to another terminal at once.
 */
export function shareParseBuffer(terminal: Terminal): void {
  core(terminal)._inputHandler._parseBuffer = parseBuffer;
}

/**
 * The emulator takes one step after the other, as often as a program tells it: a few bytes, as in a file that is no text, would
 * hold up the window for a minute. Behind the last line or column no step changes anything.
 */
export function limitSteps(terminal: Terminal): void {
  const input = core(terminal)._inputHandler;
  for (const name of STEPS) {
    const run = input[name].bind(input);
    input[name] = (parameters) => {
      const { rows, cols } = terminal;
      const most = name === 'repeatPrecedingCharacter' ? rows * cols : Math.max(rows, cols);
      parameters.params[0] = Math.min(parameters.params[0]!, most);
      return run(parameters);
    };
  }
}

/** Shorter runs are not worth it. */
const PLAIN_RUN = 8;
const ONE_COLUMN = 1 << 22;
/** Set in the look of the ground when there is more to a sign than colours: a link, a curly line. */
const MORE = 1 << 28;

const isPlain = (sign: number): boolean => sign >= 0x20 && sign <= 0x7e;

/**
 * The emulator asks of each sign how wide it is and whether it joins the one before. Most output is plain text: the first sign
 * of a line goes the emulator's way, which knows what it meets there, and those behind it are written straight into the line.
 */
export function printPlainFast(terminal: Terminal): void {
  const input = core(terminal)._inputHandler;
  const print = input.print.bind(input);
  input.print = (signs, start, end) => {
    const { _activeBuffer: screen, _curAttrData: look } = input;
    const { fg, bg } = look;
    const plain = !(bg & MORE) && !input._charsetService.charset && !input._coreService.modes.insertMode;
    let at = start;
    while (plain && end - at > PLAIN_RUN) {
      print(signs, at, ++at);
      if (!isPlain(signs[at - 1]!)) continue; // what comes next may join it
      const cells = screen.lines.get(screen.ybase + screen.y)._data;
      const last = Math.min(end - 1, at + terminal.cols - screen.x);
      const from = at;
      for (let cell = 3 * screen.x; at < last && isPlain(signs[at]!); at++) {
        cells[cell++] = signs[at]! | ONE_COLUMN;
        cells[cell++] = fg;
        cells[cell++] = bg;
      }
      screen.x += at - from;
    }
    print(signs, at, end);
  };
}

/**
 * The emulator keeps what stood behind the last column of a full screen that became narrower. The document renderer draws
 * it as well, and between two pixels a sliver of it would show at the edge.
 */
export function cutFullScreen(terminal: Terminal): void {
  terminal.onResize(({ cols }) => {
    const { alt } = core(terminal)._bufferService.buffers; // another one after each reset
    for (let line = 0; line < alt.lines.length; line++) alt.lines.get(line).resize(cols, alt.getNullCell());
  });
}

/** The size of one cell in CSS pixels; none before the emulator has measured it. */
export function cellSize(terminal: Terminal): Size | undefined {
  const cell = core(terminal)._renderService?.dimensions.css.cell;
  return cell && cell.width > 0 && cell.height > 0 ? { w: cell.width, h: cell.height } : undefined;
}

/** The measured size of one character in CSS pixels, before any rounding; 0 before it is measured. */
export function characterSize(terminal: Terminal): Size {
  const { width = 0, height = 0 } = core(terminal)._charSizeService ?? {};
  return { w: width, h: height };
}

/** Measures and draws again what was first drawn without its font. */
export function drawAnew(terminal: Terminal): void {
  core(terminal)._renderService?.handleDevicePixelRatioChange();
  terminal.clearTextureAtlas();
}

/**
 * Puts a rule before the emulator's own about which mouse events select text although the program asked for the
 * mouse. Call it once, after the emulator was opened.
 */
export function forceSelection(terminal: Terminal, rule: (event: MouseEvent, own: boolean) => boolean): void {
  const service = core(terminal)._selectionService;
  if (!service) throw new Error('the emulator is not open');
  const own = service.shouldForceSelection.bind(service);
  service.shouldForceSelection = (event) => rule(event, own(event));
}

/** A selection of nothing. Told of none, the document renderer keeps the last one and shows it again in the next size. */
const NOTHING = [0, 0] as const;

/** Between two drawings of a screen that is written over before anybody can read it. */
const FLOOD_MS = 50;

/**
 * Drawing a screen takes longer than to read what fills it. So a flood is drawn a few times a second, and its end at once;
 * and while nothing is selected, a scrolled line does not draw the whole screen a second time. Call it once, after the
 * emulator was opened.
 */
export function drawLess(terminal: Terminal, isFlooded: () => boolean): void {
  const inside = core(terminal);
  const service = inside._renderService!;
  const debouncer = service._renderDebouncer;
  const draw = debouncer._renderCallback;
  const followCursor = inside._syncTextArea.bind(inside);
  inside._syncTextArea = () => {};
  let drawnAt = 0;
  debouncer._renderCallback = (start, end) => {
    const now = performance.now();
    if (now - drawnAt < FLOOD_MS && isFlooded()) return debouncer.refresh(start, end, terminal.rows);
    drawnAt = now;
    draw(start, end);
    followCursor();
  };
  const select = service.handleSelectionChanged.bind(service);
  let selected = false;
  service.handleSelectionChanged = (start, end, inColumns) => {
    if (start && end) select(start, end, inColumns);
    else if (start || selected) select(NOTHING, NOTHING, inColumns);
    selected = Boolean(start);
  };
}

/** Call it before the emulator is opened. */
export function makeScrollBarWith(terminal: Terminal, page: Document): void {
  const inside = core(terminal);
  inside.onWillOpen(() => (inside._coreBrowserService!.mainDocument = page));
}

/**
 * The emulator brings its scroll bar into place with every new line, and shows it for a while each time: two timers for each
 * line of a long output. Once for each piece of output is enough. Call it once, after the emulator was opened.
 */
export function calmScrollBar(terminal: Terminal): void {
  const { _inputHandler: input, _viewport: bar, _renderService: service } = core(terminal);
  const place = bar!._sync.bind(bar);
  const parse = input.parse.bind(input);
  let reading = false;
  let moved = false;
  bar!._sync = (line) => {
    if (reading) moved = true;
    else place(line);
  };
  input.parse = (output, more) => {
    reading = true;
    try {
      return parse(output, more);
    } finally {
      reading = false;
      if (moved) place();
      moved = false;
    }
  };
  // resized out of sight, a screen learns its new height only after its scroll bar, which would offer to scroll nothing
  let height = 0;
  terminal.onRender(() => {
    const { canvas } = service!.dimensions.css;
    if (canvas.height === height) return;
    height = canvas.height;
    place();
  });
}

/**
 * What an input method or a dead key gives, the emulator looks for in its field a moment later. Keys that came meanwhile lost
 * letters, doubled them or changed their order. The browser tells each text once, in the order of the keys. Call it once,
 * after the emulator was opened.
 */
export function sendTextAtOnce(terminal: Terminal): void {
  const inside = core(terminal);
  const composing = inside._compositionHelper!;
  composing.keydown = ({ key, keyCode, ctrlKey, altKey, metaKey }) => {
    // a lone AltGr took the arrow or the Ctrl+C that came next
    if (key.length > 1 || ctrlKey || altKey || metaKey) inside._unprocessedDeadKey = false;
    return keyCode !== 229; // the input method has this key
  };
  composing._finalizeComposition = () => {
    composing._isComposing = false;
    terminal.element!.querySelector('.composition-view')!.classList.remove('active');
  };
  terminal.textarea!.addEventListener('compositionend', ({ data }) => {
    if (data) terminal.input(data);
  });
  inside._inputEvent = ({ data, inputType }) => {
    if (composing._isComposing) return false; // also when a dead key is taken back, which the browser tells as a deletion
    const sent = inside._keyPressHandled;
    inside._keyPressHandled = false;
    if (inputType === 'deleteContentBackward') terminal.input('\x7f');
    else if (inputType === 'insertText' && data && !sent) terminal.input(data);
    return false;
  };
}

let measuring: Measuring | undefined;

/**
 * The canvas in which the emulator measures its font keeps some 60 KB of what it has measured. The font is named each time, so
 * one canvas serves all terminals. Call it once, after the emulator was opened.
 */
export function shareMeasuring(terminal: Terminal): void {
  const own = core(terminal)._charSizeService!._measureStrategy;
  measuring ??= { _canvas: own._canvas, _ctx: own._ctx };
  Object.assign(own, measuring);
}

/** Each zoom of a sharp terminal brings another size of the font. */
const MOST_WIDTHS = 20_000;
const signWidths = new Map<string, number>();
let sharesWidths = false;

/**
 * The emulator measures each sign that it draws in the page, which is laid out every time. What one terminal has measured, the
 * others know. Call it after the emulator was opened.
 */
export function shareWidths(terminal: Terminal): void {
  const own = core(terminal)._renderService?._renderer.value?._widthCache;
  if (!own || sharesWidths) return;
  sharesWidths = true;
  const every = Object.getPrototypeOf(own) as SignWidths;
  const measure = every._measure;
  every._measure = function (this: SignWidths, sign, variant) {
    const { _font: font, _fontSize: size, _weight: weight, _weightBold: bold } = this;
    const key = [font, size, weight, bold, devicePixelRatio, variant, sign].join(' ');
    const width = signWidths.get(key) ?? measure.call(this, sign, variant);
    if (signWidths.size > MOST_WIDTHS) forgetWidths();
    if (width > 0) signWidths.set(key, width); // in a hidden card it has none
    return width;
  };
}

/** They were measured without their font. */
export const forgetWidths = (): void => signWidths.clear();

/** The element that holds the cells, and receives the events that the card makes. */
export function screenElement(terminal: Terminal): HTMLElement | null {
  return terminal.element?.querySelector<HTMLElement>('.xterm-screen') ?? null;
}

const EMOJI_FROM = 0x231a;

function emojiSet(): Set<number> {
  const set = new Set<number>();
  const ranges = [
    [EMOJI_FROM, 0x2b55],
    [0x1f004, 0x1faff],
  ] as const;
  for (const [from, to] of ranges) {
    for (let code = from; code <= to; code++) {
      if (/^(?!\p{RI})\p{Emoji_Presentation}$/u.test(String.fromCodePoint(code))) set.add(code);
    }
  }
  return set;
}

let wideTable: WidthTable | undefined;

const JOINER = 0x200d;
const FLAGS = [0x1f1e6, 0x1f1ff] as const;
const SHARED_CELL = 1;
const TWO_COLUMNS = 2 << 1;
const WIDTH = 3 << 1;
const AFTER_JOINER = 1 << 3;
const HALF_FLAG = 2 << 3;

/**
 * The emulator's own table is older than most emoji and gives them one column. Programs and tmux count two, also for a flag,
 * which is two signs, and for several that a joiner makes one: everything behind them would stand some columns off.
 *
 * All terminals share one table: with one for each, the browser could no longer compile the look-up into the code that
 * prints, and five terminals would print a third slower than one.
 */
export function useWideEmoji(terminal: Terminal): void {
  const { unicodeService } = core(terminal);
  wideTable ??= makeWideTable(unicodeService._activeProvider);
  unicodeService.register(wideTable);
  unicodeService.activeVersion = wideTable.version;
}

function makeWideTable(own: WidthTable): WidthTable {
  let wide: Set<number> | undefined; // made for the first sign that may be one
  const isWide = (code: number): boolean => (wide ??= emojiSet()).has(code);
  return Object.assign(Object.create(own) as WidthTable, {
    version: 'emoji',
    wcwidth: (code: number) => (code >= EMOJI_FROM && isWide(code) ? 2 : own.wcwidth(code)),
    charProperties(this: WidthTable, code: number, before: number): number {
      const alone = own.charProperties.call(this, code, before);
      if (code < 0x80) return alone;
      if (code === JOINER) return alone | AFTER_JOINER;
      if (before & AFTER_JOINER && before & WIDTH) return (before & WIDTH) | SHARED_CELL;
      if (code < FLAGS[0] || code > FLAGS[1]) return alone;
      return before & HALF_FLAG ? TWO_COLUMNS | SHARED_CELL : alone | HALF_FLAG;
    },
  });
}
