// What the window shows over an element. The browser tells it only for what takes the mouse, so the tree is read as it is
// drawn: at each step up from the element, whatever stands above the branch that it is on.

const order = (el: Element): number => Number(getComputedStyle(el).zIndex) || 0;

const meets = (one: DOMRect, other: DOMRect): boolean =>
  one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top;

export function coversOf(el: Element): DOMRect[] {
  const area = el.getBoundingClientRect();
  const covers: DOMRect[] = [];
  for (let branch = el; branch.parentElement && branch !== document.body; branch = branch.parentElement) {
    const own = order(branch);
    let isLater = false;
    for (const other of branch.parentElement.children) {
      if (other === branch) isLater = true;
      else if (isLater ? order(other) >= own : order(other) > own) addDrawn(other, area, covers);
    }
  }
  return covers;
}

/** Of the element and what is in it, the outermost boxes that draw anything. */
function addDrawn(el: Element, area: DOMRect, covers: DOMRect[]): void {
  if (!el.checkVisibility({ opacityProperty: true, visibilityProperty: true, contentVisibilityAuto: true })) {
    // its own children may show all the same
    const { display, visibility } = getComputedStyle(el);
    if (display !== 'contents' && visibility !== 'hidden') return;
  } else if (draws(el)) {
    const box = el.getBoundingClientRect();
    if (meets(box, area)) covers.push(box);
    return;
  }
  if (el instanceof SVGElement) return;
  for (const child of el.children) addDrawn(child, area, covers);
}

function draws(el: Element): boolean {
  if (el instanceof SVGElement) return el instanceof SVGGeometryElement;
  if (/^(CANVAS|IMG|VIDEO|IFRAME|INPUT|TEXTAREA)$/.test(el.tagName)) return true;
  const { backgroundColor, backgroundImage, borderTopWidth, boxShadow } = getComputedStyle(el);
  if (backgroundImage !== 'none' || !/^rgba\(.*, 0\)$/.test(backgroundColor)) return true;
  if (borderTopWidth !== '0px' || boxShadow !== 'none') return true;
  return [...el.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue!.trim() !== '');
}
