import { numbers, outlinePath, bandPath, roundedPolygon, tabFillPath } from './outline.ts';
import type { LineWidths } from './outline.ts';

const SVG = 'http://www.w3.org/2000/svg';

export const svgElement = <K extends keyof SVGElementTagNameMap>(tag: K, className = ''): SVGElementTagNameMap[K] => {
  const el = document.createElementNS(SVG, tag);
  if (className) el.setAttribute('class', className);
  return el;
};

const DROP_RADIUS = 14;
const DROP_SPACE = 4;

export interface OutlineLook {
  w: number;
  h: number;
  header: number;
  /** Where the card's own tab begins, and its width. */
  tabX: number;
  tabW: number;
  /** How far the tabs of its folder reach. */
  tabRow: number;
  /** The tab spans the card: the top edge has no step. */
  full: boolean;
  /** The selection shows. */
  ring: boolean;
  /** An alert shows. */
  edge: boolean;
  /** The tab's status shows. */
  band: boolean;
  /** Dropping here joins the dragged cards to this one. */
  drop: boolean;
  widths: LineWidths;
}

/** The vector drawing under a card's content: fill, border, status band, alert edge, selection ring, drop mark. */
export class CardOutline {
  readonly svg = svgElement('svg', 'card-outline');
  readonly group = this.svg.appendChild(svgElement('g'));
  private readonly fill = this.path('fill');
  private readonly tabFill = this.path('tabfill');
  private readonly border = this.path('border');
  private readonly band = this.path('band');
  private readonly edge = this.path('edge');
  private readonly ring = this.path('ring');
  readonly dropMark = this.path('drop-mark');
  private shifted = '0 0';

  constructor() {
    this.svg.setAttribute('aria-hidden', 'true');
  }

  private path(className: string): SVGPathElement {
    return this.group.appendChild(svgElement('path', className));
  }

  /**
   * The page puts a drawing's origin on a whole unit of the world, so a card at a fractional place would get its
   * lines up to half a pixel off, and blurred. The drawing steps back by the fraction, its content forward.
   */
  shift(x: number, y: number): void {
    const fx = x - Math.floor(x);
    const fy = y - Math.floor(y);
    const key = `${fx} ${fy}`;
    if (key === this.shifted) return;
    this.shifted = key;
    this.svg.style.left = fx ? `${-fx}px` : '';
    this.svg.style.top = fy ? `${-fy}px` : '';
    if (fx || fy) this.group.setAttribute('transform', `translate(${fx} ${fy})`);
    else this.group.removeAttribute('transform');
  }

  /** Paths that do not show are left as they are. */
  draw(look: OutlineLook): void {
    const { w, h, header, tabX, full, widths } = look;
    const tabW = full ? w : look.tabW;
    const outline = (outset: number) => outlinePath(w, h, look.tabW, header, full, outset, undefined, undefined, tabX);
    const stroked = (path: SVGPathElement, d: string, width: number) => {
      path.setAttribute('d', d);
      path.setAttribute('stroke-width', numbers(width));
    };
    const inTab = (path: SVGPathElement, d: string) => {
      path.setAttribute('d', d);
      if (tabX) path.setAttribute('transform', `translate(${numbers(tabX, 0)})`);
      else path.removeAttribute('transform');
    };
    this.fill.setAttribute('d', outline(0));
    inTab(this.tabFill, tabFillPath(tabW, header));
    stroked(this.border, outline(-widths.line / 2), widths.line);
    if (look.band) inTab(this.band, bandPath(tabW, header, widths.band));
    if (look.ring) {
      stroked(this.ring, outline(widths.ringOutset), widths.ring);
      this.ring.style.clipPath = look.tabRow > tabW ? besideTabs(look) : '';
    }
    if (look.edge) stroked(this.edge, outline(widths.edgeOutset), widths.edge);
    if (look.drop) stroked(this.dropMark, dropPath(tabX, tabW, header), widths.ring);
  }
}

/** Closed tabs stand on the ring, which would show in the gaps between them. A clip begins at the outer edge of the line. */
function besideTabs({ w, h, header, tabX, tabW, tabRow, widths }: OutlineLook): string {
  const edge = widths.ringOutset + widths.ring / 2;
  const box = (x: number, y: number, right: number, bottom: number) =>
    `M${numbers(x, y)}H${numbers(right)}V${numbers(bottom)}H${numbers(x)}Z`;
  const gap = (from: number, to: number) => box(from + edge, header, to + edge, header + widths.ring);
  return `path(evenodd, '${box(0, 0, w + 2 * edge, h + 2 * edge)}${gap(0, tabX)}${gap(tabX + tabW, tabRow)}')`;
}

function dropPath(tabX: number, tabW: number, header: number): string {
  const left = tabX - DROP_SPACE;
  const right = tabX + tabW + DROP_SPACE;
  const bottom = header + DROP_SPACE;
  return roundedPolygon([
    [left, -DROP_SPACE, DROP_RADIUS],
    [right, -DROP_SPACE, DROP_RADIUS],
    [right, bottom, DROP_RADIUS],
    [left, bottom, DROP_RADIUS],
  ]);
}
