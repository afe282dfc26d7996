// A picture of an element as the page lays it out: fills, borders, drawings and text, for where no page can show.

/** A PNG file as a data address, in the pixels of the screen; empty where nothing can be drawn. */
export function pictureOf(element: HTMLElement): string {
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d');
  const { left, top, width, height } = element.getBoundingClientRect();
  // The bitmap has screen pixels: an element 100 wide at a ratio of 1.5 gets 150. The scaling
  // below lets the rest work in CSS pixels.
  canvas.width = Math.round(width * devicePixelRatio);
  canvas.height = Math.round(height * devicePixelRatio);
  if (!pen) return '';
  pen.scale(devicePixelRatio, devicePixelRatio);
  // Moves the element's corner to 0, 0, so all painting below can use page rectangles unchanged,
  // even for an element at top -200.
  pen.translate(-left, -top);
  paint(pen, element);
  return canvas.toDataURL('image/png');
}

/**
 * Paints the box first and then the children in document order, so later ones cover earlier ones.
 */
function paint(pen: CanvasRenderingContext2D, element: Element): void {
  const style = getComputedStyle(element);
  const { x, y, width, height } = element.getBoundingClientRect();
  // Paired with the `restore` at the end, which keeps a clip from reaching the element's siblings.
  pen.save();
  pen.beginPath();
  // The top border and the top left corner stand for all sides and corners.
  const border = parseFloat(style.borderTopWidth) || 0;
  // A stroke lies half on each side of its path. Moved in by half the border, a 2 px stroke on a
  // box 100 wide covers 0 to 2 and 98 to 100.
  pen.roundRect(x + border / 2, y + border / 2, width - border, height - border, parseFloat(style.borderTopLeftRadius));
  pen.fillStyle = style.backgroundColor;
  pen.fill();
  pen.lineWidth = border;
  pen.strokeStyle = style.borderTopColor;
  // A canvas ignores a line width of 0 and keeps the former one, so a box without a border must
  // not be stroked.
  if (border > 0) pen.stroke();
  // Clips to the path just drawn, so it has to come before the children.
  if (style.overflow !== 'visible') pen.clip();
  if (element instanceof SVGSVGElement) drawing(pen, element);
  else {
    for (const child of element.childNodes) {
      if (child instanceof Element) paint(pen, child);
      else if (child instanceof Text) write(pen, child, style);
    }
  }
  pen.restore();
}

/** Its paths, with their own colours. */
function drawing(pen: CanvasRenderingContext2D, svg: SVGSVGElement): void {
  const { x, y, width } = svg.getBoundingClientRect();
  const view = svg.viewBox.baseVal;
  pen.translate(x, y);
  // One factor serves both directions: a view box 10 wide shown at 20 px gives 2.
  pen.scale(width / view.width, width / view.width);
  pen.translate(-view.x, -view.y);
  for (const part of svg.querySelectorAll('path')) {
    const { fill, stroke, strokeWidth, strokeLinecap, strokeLinejoin } = getComputedStyle(part);
    const path = new Path2D(part.getAttribute('d') ?? '');
    pen.fillStyle = fill;
    // `none` is no canvas colour; assigning it leaves the former one in place, so the path has to
    // be skipped here.
    if (fill !== 'none') pen.fill(path);
    Object.assign(pen, { strokeStyle: stroke, lineWidth: parseFloat(strokeWidth) });
    Object.assign(pen, { lineCap: strokeLinecap, lineJoin: strokeLinejoin });
    if (stroke !== 'none') pen.stroke(path);
  }
}

function write(pen: CanvasRenderingContext2D, text: Text, style: CSSStyleDeclaration): void {
  pen.font = style.font;
  pen.fillStyle = style.color;
  const ascent = pen.measureText('x').fontBoundingBoxAscent;
  // `fillText` wants the baseline, while a line's `y` is its top, hence the ascent.
  for (const { x, y, words } of linesOf(text)) pen.fillText(words, x, y + ascent);
}

/** As the page has broken them. */
function linesOf(text: Text): { x: number; y: number; words: string }[] {
  const lines: { x: number; y: number; words: string }[] = [];
  const range = document.createRange();
  let at = 0;
  // Goes by whole code points, so a character of two code units moves `at` by 2 and is never
  // split.
  for (const letter of text.data) {
    range.setStart(text, at);
    range.setEnd(text, (at += letter.length));
    const place = range.getClientRects()[0];
    // Text that is not laid out has no rectangle and is left out.
    if (!place) continue;
    const last = lines.at(-1);
    // Tops less than 1 px apart count as one line; a greater difference starts a new one.
    if (last && Math.abs(last.y - place.y) < 1) last.words += letter;
    else lines.push({ x: place.x, y: place.y, words: letter });
  }
  return lines;
}
