// Runs inside the page: what a machine can say against how the window looks now.

/** Room for glyphs that are drawn past their own line. */
const SLACK = 1;
/**
 * Parts whose inside `seen` leaves out, so neither they nor their descendants are judged.
 */
const NOT_OURS = '.xterm, .terminal-history, iframe, .traffic-lights, .ft-seti';

/**
 * Makes the name that a finding starts with: the id, or else up to two classes, or else the tag,
 * then an attribute and up to 40 characters of text. Findings are made unique by their full text,
 * so two elements with the same name and fault become one.
 */
const nameOf = (el: Element): string => {
  const own = el.getAttribute('name') ?? el.getAttribute('data-test') ?? el.getAttribute('data-action');
  const classes = [...el.classList]
    .slice(0, 2)
    .map((name) => `.${name}`)
    .join('');
  const text = (el.textContent ?? '').trim().replace(/\s+/g, ' ').slice(0, 40);
  return `${el.id ? `#${el.id}` : classes || el.localName}${own ? `[${own}]` : ''}${text ? ` “${text}”` : ''}`;
};

const seen = (el: Element): boolean =>
  el.checkVisibility({ opacityProperty: true, visibilityProperty: true }) && !el.closest(NOT_OURS);

/**
 * Clamps to the last pixel inside, since a point at `end` itself hits nothing: 1300 in a window of
 * 1280 becomes 1279.
 */
const inside = (value: number, end: number): number => Math.min(Math.max(value, 0), end - 1);

/**
 * Whether the person sees the middle of it, or another point at half its height, and nothing over it. Of what leaves the
 * window the nearest point inside counts.
 */
function onTop(el: Element, across = 0.5): boolean {
  const { left, top, width, height } = el.getBoundingClientRect();
  const hit = document.elementFromPoint(
    inside(left + width * across, innerWidth),
    inside(top + height / 2, innerHeight),
  );
  // A hit on a descendant counts, and so does one on an ancestor: `elementFromPoint` passes over
  // an element without pointer events and finds what holds it.
  return hit !== null && (el.contains(hit) || hit.contains(el));
}

type Color = [number, number, number, number];

/**
 * One pixel that all calls of `parsed` share.
 */
const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;

/**
 * Lets the browser read any CSS colour syntax by painting it and reading the bytes back. Without
 * clearing first, a translucent colour would mix with the one before it.
 */
function parsed(color: string): Color {
  pen.clearRect(0, 0, 1, 1);
  pen.fillStyle = color;
  pen.fillRect(0, 0, 1, 1);
  const [r, g, b, a] = pen.getImageData(0, 0, 1, 1).data;
  return [r!, g!, b!, a! / 255];
}

/**
 * Lays a colour on an opaque one; the alpha of `under` is not looked at. White at 0.5 over black
 * gives 127.5 in each channel.
 */
const over = ([r, g, b, a]: Color, under: Color): Color => [
  r * a + under[0] * (1 - a),
  g * a + under[1] * (1 - a),
  b * a + under[2] * (1 - a),
  1,
];

const isDark = () => matchMedia('(prefers-color-scheme: dark)').matches;

/** Null where a picture lies behind the text. */
function ground(el: Element): Color | null {
  // Collected from the element outwards, so the nearest layer comes first.
  const layers: Color[] = [];
  for (let at: Element | null = el; at; at = at.parentElement) {
    // The kind of fill depends on where the judged element is, not on the ancestor that the walk
    // has reached: text in a tab is held against the tab's fill.
    const shape = at.querySelector(`:scope > .card-outline .${el.closest('.tab') ? 'tabfill' : 'fill'}`);
    if (shape) {
      layers.push(parsed(getComputedStyle(shape).fill)); // a card is drawn behind its content
      break;
    }
    const { backgroundColor, backgroundImage } = getComputedStyle(at);
    if (backgroundImage !== 'none') return null;
    const color = parsed(backgroundColor);
    layers.push(color);
    // Nothing behind an opaque layer can show through, so the walk ends.
    if (color[3] > 0.99) break;
  }
  const base = parsed(getComputedStyle(document.body).backgroundColor);
  if (base[3] === 0) layers.push(parsed(isDark() ? '#161827' : '#fff')); // a framed page shows the card under it
  // Painting starts with the farthest layer. A fallback pushed last is therefore painted first,
  // and an opaque layer found before covers it.
  return layers.reverse().reduce((under, color) => over(color, under), base);
}

/**
 * Relative luminance as WCAG defines it: each sRGB channel is made linear, then weighted. The
 * weights add up to 1, so black gives 0 and white 1.
 */
function light([r, g, b]: Color): number {
  const [x, y, z] = [r, g, b].map((part) => {
    const value = part / 255;
    return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * x! + 0.7152 * y! + 0.0722 * z!;
}

function contrast(a: Color, b: Color): number {
  // Sorted, so the order of the arguments does not matter and the ratio is at least 1; black and
  // white give 1.05 / 0.05 = 21.
  const [dark, bright] = [light(a), light(b)].sort((one, other) => one - other);
  return (bright! + 0.05) / (dark! + 0.05);
}

/** How opaque an element is with everything around it. */
function opacity(el: Element): number {
  let all = 1;
  // Opacity does not inherit but multiplies: 0.5 inside 0.5 leaves 0.25.
  for (let at: Element | null = el; at; at = at.parentElement) all *= Number(getComputedStyle(at).opacity);
  return all;
}

function pale(el: Element): string | null {
  // Disabled controls are meant to look faint and have no least contrast.
  if (el.closest(':disabled, [aria-disabled=true], .disabled')) return null;
  const style = getComputedStyle(el);
  const behind = ground(el);
  if (!behind) return null;
  const [r, g, b, a] = parsed(style.color);
  // The colour is thinned by the opacity of the element and its ancestors before it is laid on the
  // ground, so faded text is measured as it is seen.
  const ratio = contrast(over([r, g, b, a * opacity(el)], behind), behind);
  const size = Number.parseFloat(style.fontSize);
  const isText = el.localName !== 'svg';
  // Icons and large text need 3, other text 4.5. Large is 24 px, or 18.6 px when bold: 20 px at
  // weight 700 needs 3, at weight 400 it needs 4.5. The exact ratio is compared, so 4.46 fails
  // although it is reported as 4.5.
  const least = !isText || size >= 24 || (size >= 18.6 && Number(style.fontWeight) >= 700) ? 3 : 4.5;
  return ratio < least ? `contrast ${ratio.toFixed(1)}` : null;
}

/**
 * Looks at direct text nodes only, so a wrapper is not judged for the text of its children.
 */
const hasOwnText = (el: Element): boolean =>
  [...el.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.textContent!.trim() !== '');

function cut(el: HTMLElement): string | null {
  const { overflowX, overflowY, textOverflow, display } = getComputedStyle(el);
  // An inline box has a client width of 0, which would make any text look too wide.
  if (display === 'inline' || el.closest('.cut, [contenteditable], textarea')) return null;
  // An ellipsis is left to `shortened`, and a box that scrolls can still show the rest.
  if (textOverflow === 'ellipsis' || ['auto', 'scroll'].includes(overflowX)) return null;
  if (el.scrollWidth > el.clientWidth + SLACK) return `text ${el.scrollWidth - el.clientWidth} px too wide`;
  const clips = ['hidden', 'clip'].includes(overflowY);
  // Height counts only where the box clips it, with 3 px of room in all: 24 px of content in 20 px
  // is a fault, 23 px is not.
  return clips && el.scrollHeight > el.clientHeight + SLACK + 2 ? 'text cut at the bottom' : null;
}

/** Buttons and labels that are cut with an ellipsis although they are no names of the person's. */
function shortened(el: HTMLElement): string | null {
  if (!el.closest('button') || el.closest('.side-row, .tab-chip')) return null;
  if (getComputedStyle(el).textOverflow !== 'ellipsis') return null;
  return el.scrollWidth > el.clientWidth + SLACK ? 'shortened' : null;
}

function outside(el: Element): string | null {
  // Cards on the canvas and content of a scrolling box may lie outside the window, since they can
  // be moved into it.
  if (el.closest('#worlds') || scrolls(el)) return null;
  const { left, top, right, bottom } = el.getBoundingClientRect();
  const far = left < -SLACK || top < -SLACK || right > innerWidth + SLACK || bottom > innerHeight + SLACK;
  return far ? 'leaves the window' : null;
}

function scrolls(el: Element): boolean {
  // Starts at the parent, so a scrolling box itself must still fit the window.
  for (let at = el.parentElement; at; at = at.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(at);
    if (`${overflowX} ${overflowY}`.match(/auto|scroll/)) return true;
  }
  return false;
}

const CONTROLS = 'button, input, textarea, select, a[href], [role=button], [role=tab], [tabindex="0"]';
/** What floats over the canvas, each in a place of its own. */
const FLOATING = '.bar, .zoombar, .gb-capsule, .toast, .cards-toast, .sidebar, .leader-hint, .side-floating > *';
/** What opens over everything else and may hide it. */
const OPENED =
  '.kest-menu, .sheet, .ql-panel, #usage, #effort, .side-panel, .button-panel, .workspace-list, .palette, .server-palette';

function overlaps(): string[] {
  const found: string[] = [];
  // Two elements are compared when they are in the same opened panel or both in none, because a
  // panel may cover what is below it. A control and its container overlap by nature.
  const together = (el: Element, other: Element) =>
    el.closest(OPENED) === other.closest(OPENED) && !el.contains(other) && !other.contains(el);
  const pairs = (els: readonly Element[]) => {
    const boxes = els.map((el) => ({ el, box: el.getBoundingClientRect() }));
    boxes.forEach(({ el, box }, index) => {
      // Each pair is looked at once, from the earlier element.
      for (const { el: other, box: their } of boxes.slice(index + 1)) {
        if (!together(el, other)) continue;
        const width = Math.min(box.right, their.right) - Math.max(box.left, their.left);
        const height = Math.min(box.bottom, their.bottom) - Math.max(box.top, their.top);
        // Both sides must share more than 2 px, so touching borders pass. Boxes apart from each
        // other give a negative width or height.
        if (width > 2 && height > 2) found.push(`${nameOf(el)} overlaps ${nameOf(other)}`);
      }
    });
  };
  pairs([...document.querySelectorAll(FLOATING)].filter((el) => seen(el) && !el.closest('.hidden')));
  const controls = [...document.querySelectorAll(CONTROLS)].filter(
    (el) =>
      seen(el) &&
      !el.closest('#worlds') &&
      !el.matches('input, input + button, .picker') &&
      [0.05, 0.5, 0.95].some((across) => onTop(el, across)),
  );
  pairs(controls);
  return found;
}

/** Everything but the focus. */
export function judge(): string[] {
  const found = overlaps();
  for (const el of document.querySelectorAll<HTMLElement>('body *')) {
    // The shapes in an icon are skipped; the icon is judged as a whole.
    if (el.closest('svg') !== null && el.localName !== 'svg') continue;
    const text = hasOwnText(el);
    const mark = el.localName === 'svg' && el.closest('button') !== null;
    if ((!text && !mark) || !seen(el) || !onTop(el)) continue;
    // An icon has no text to cut, so only its place and contrast count, and it is reported under
    // the name of its button.
    const faults = text ? [cut(el), shortened(el), outside(el), pale(el)] : [outside(el), pale(el)];
    for (const fault of faults) if (fault) found.push(`${nameOf(mark ? el.closest('button')! : el)}: ${fault}`);
  }
  return [...new Set(found)];
}

const LOOKS = ['outline', 'boxShadow', 'borderColor', 'backgroundColor', 'textDecoration'] as const;
/**
 * Takes in up to three ancestors, because a wrapper may draw the focus ring for the control inside
 * it.
 */
const look = (el: Element): string => {
  const parts: Element[] = [];
  for (let at: Element | null = el; at && parts.length < 4; at = at.parentElement) parts.push(at);
  return parts.map((part) => LOOKS.map((name) => getComputedStyle(part)[name]).join()).join();
};

/** Controls that look the same with the keyboard on them. A key must have been pressed before. */
export function unfocusable(): string[] {
  // With transitions on, the style read right after `focus` would still be the old one, and a good
  // ring would be reported as missing.
  const still = document.createElement('style');
  still.textContent = '* { transition: none !important }';
  document.head.append(still);
  const before = document.activeElement as HTMLElement | null;
  const found: string[] = [];
  for (const el of document.querySelectorAll<HTMLElement>(CONTROLS)) {
    // What already has the focus is left out: its resting look would include the ring, so nothing
    // would change.
    if (!seen(el) || el.tabIndex < 0 || !onTop(el) || el.matches(':disabled') || el === before) continue;
    const rest = look(el);
    // Scrolling would move the elements that `onTop` has yet to probe.
    el.focus({ preventScroll: true });
    // An element that did not take the focus is no finding, since its look had no cause to change.
    if (document.activeElement === el && look(el) === rest) found.push(`${nameOf(el)}: no visible focus`);
  }
  before?.focus({ preventScroll: true });
  still.remove();
  return [...new Set(found)];
}
