// Finds a text in the conversation. A match lies inside one text node, so nothing has to be added to the page to show it.

/** By the letters of the person's language, in either case. */
const lower = (text: string, locale: string): string => text.toLocaleLowerCase(locale);

/** Known by its class: asking for its boxes would lay out the whole conversation. */
const FOLDED = '.group:not(.open) > .group-steps, .row:not(.open) > .row-body, .unseen';

const skipFolded = (node: Node): number =>
  node instanceof Element && node.matches(FOLDED) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT;

/** In the order of the page; never overlapping. Text in folded parts is left out. */
export function findMatches(root: Node, query: string, locale: string): Range[] {
  const wanted = lower(query, locale);
  const found: Range[] = [];
  if (wanted === '') return found;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, skipFolded);
  while (walker.nextNode()) {
    const node = walker.currentNode;
    if (!(node instanceof Text)) continue;
    const text = lower(node.data, locale);
    let at = text.indexOf(wanted);
    // another length in lower case would put the offsets wrong
    if (at < 0 || text.length !== node.data.length) continue;
    for (; at >= 0; at = text.indexOf(wanted, at + wanted.length)) {
      const range = document.createRange();
      range.setStart(node, at);
      range.setEnd(node, at + wanted.length);
      found.push(range);
    }
  }
  return found;
}
