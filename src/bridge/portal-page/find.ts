import type { PortalFound } from '../../shared/portal-bridge.ts';

const ALL = 'kest-found';
const CURRENT = 'kest-found-now';
/** More are not worth the time that marking them takes. */
const MOST = 2000;
const SPACES = /\s+/g;
/** These do not end a line. To ask for the style of each element takes seconds on long pages. */
const INLINE: ReadonlySet<string> = new Set(
  'A ABBR B BDI BDO CITE CODE DEL DFN EM FONT I INS KBD LABEL MARK Q S SAMP SMALL SPAN STRONG SUB SUP TIME U VAR'.split(
    ' ',
  ),
);
/** Stands between paragraphs, where nobody finds it. */
const END = '\n';

const STYLE = `::highlight(${ALL}) { background: #f9dd7c; color: #161827 }
::highlight(${CURRENT}) { background: #e8a93a; color: #161827 }`;

/** What stands in a text, and where each part of it comes from. */
interface Words {
  readonly text: string;
  readonly parts: readonly { readonly node: Text; readonly from: number; readonly skips: number }[];
}

/** As the person reads it: in one piece across links and colours, however its source breaks the lines. */
function wordsOf(root: Element): Words {
  const parts: { node: Text; from: number; skips: number }[] = [];
  const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const pieces: string[] = [];
  let from = 0;
  let last: Element | null = null;
  let isApart = true; // from what stands before, by a space or more
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text;
    let block = node.parentElement;
    if (!block?.checkVisibility({ visibilityProperty: true })) continue;
    while (block && INLINE.has(block.tagName)) block = block.parentElement;
    const isNext = block === last && !(node.previousSibling instanceof HTMLBRElement);
    const content = node.data.replace(SPACES, ' ');
    const skips = content.startsWith(' ') && (isApart || !isNext) ? 1 : 0;
    const small = content.toLowerCase();
    const piece = (small.length === content.length ? small : content).slice(skips); // some letters have longer small ones
    if (!isNext) from++;
    parts.push({ node, from, skips });
    pieces.push(isNext ? piece : END + piece);
    from += piece.length;
    last = block;
    isApart = piece === '' ? isApart || !isNext : piece.endsWith(' ');
  }
  return { text: pieces.join(''), parts };
}

/** The place in the node's own text of what stands so far behind its beginning, when each gap is one letter. */
function placeIn(data: string, wanted: number): number {
  let count = 0;
  for (const { 0: piece, index } of data.matchAll(/\s+|\S+/g)) {
    const length = piece.trim() === '' ? 1 : piece.length;
    if (wanted < count + length) return index + wanted - count;
    count += length;
  }
  return data.length;
}

/** Marks the hits without touching the page's own elements. */
export class FindInPage {
  private hits: Range[] = [];
  private at = 0;
  private styled = false;

  run(text: string, forward: boolean, fresh: boolean): PortalFound {
    if (fresh || this.isOutdated) {
      this.hits = text ? this.search(text.toLowerCase().replace(SPACES, ' ')) : [];
      this.at = Math.max(
        0,
        this.hits.findIndex((hit) => hit.getBoundingClientRect().bottom > 0),
      );
    } else if (this.hits.length > 0) {
      this.at = (this.at + (forward ? 1 : -1) + this.hits.length) % this.hits.length;
    }
    this.mark();
    return { index: this.hits.length && this.at + 1, count: this.hits.length };
  }

  /** The page has come, or changed, since it was searched. */
  private get isOutdated(): boolean {
    return this.hits.length === 0 || this.hits.some(({ collapsed }) => collapsed);
  }

  private search(wanted: string): Range[] {
    const hits: Range[] = [];
    if (!document.body) return hits;
    const { parts, text } = wordsOf(document.body);
    let at = 0;
    const placeOf = (index: number): [Text, number] => {
      while (parts[at + 1] && parts[at + 1]!.from <= index) at++;
      const { from, node, skips } = parts[at]!;
      return [node, placeIn(node.data, index - from + skips)];
    };
    for (
      let from = text.indexOf(wanted);
      from >= 0 && hits.length < MOST;
      from = text.indexOf(wanted, from + wanted.length)
    ) {
      const range = document.createRange();
      range.setStart(...placeOf(from));
      const [node, last] = placeOf(from + wanted.length - 1);
      range.setEnd(node, last + 1);
      hits.push(range);
    }
    return hits;
  }

  private mark(): void {
    const { highlights } = CSS;
    highlights.delete(ALL);
    highlights.delete(CURRENT);
    const hit = this.hits[this.at];
    if (!hit) return;
    if (!this.styled) {
      const sheet = new CSSStyleSheet();
      sheet.replaceSync(STYLE);
      document.adoptedStyleSheets.push(sheet);
      this.styled = true;
    }
    highlights.set(ALL, new Highlight(...this.hits));
    const current = new Highlight(hit);
    current.priority = 1;
    highlights.set(CURRENT, current);
    const { top, bottom } = hit.getBoundingClientRect();
    if (top < 0 || bottom > innerHeight) hit.startContainer.parentElement?.scrollIntoView({ block: 'center' });
  }
}
