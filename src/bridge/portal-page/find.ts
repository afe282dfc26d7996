import type { PortalFound } from '../../shared/portal-bridge.ts';

const ALL = 'kest-found';
const CURRENT = 'kest-found-now';
/** More are not worth the time that marking them takes. */
const MOST = 2000;

const STYLE = `::highlight(${ALL}) { background: #f9dd7c; color: #161827 }
::highlight(${CURRENT}) { background: #e8a93a; color: #161827 }`;

function isVisible(text: Node): boolean {
  const el = text.parentElement;
  return (
    el !== null &&
    !/^(SCRIPT|STYLE|NOSCRIPT|TEMPLATE)$/.test(el.tagName) &&
    el.checkVisibility({ visibilityProperty: true })
  );
}

/** Marks the hits without touching the page's own elements. */
export class FindInPage {
  private hits: Range[] = [];
  private at = 0;
  private styled = false;

  run(text: string, forward: boolean, fresh: boolean): PortalFound {
    if (fresh || this.isOutdated) {
      this.hits = text ? this.search(text.toLowerCase()) : [];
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
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    while (texts.nextNode() && hits.length < MOST) {
      const node = texts.currentNode as Text;
      const content = node.data.toLowerCase();
      for (let from = content.indexOf(wanted); from >= 0; from = content.indexOf(wanted, from + wanted.length)) {
        if (from + wanted.length > node.length || !isVisible(node)) break;
        const range = document.createRange();
        range.setStart(node, from);
        range.setEnd(node, from + wanted.length);
        hits.push(range);
      }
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
