// What is copied from a note, for programs that know styled text: they would show its signs as they are typed.

import { noteParser } from './note-language.ts';

type SyntaxNode = ReturnType<typeof noteParser.parse>['topNode'];

/** Reading a longer text would be felt. */
const MOST = 100_000;

const ELEMENTS: Readonly<Record<string, string>> = {
  Paragraph: 'p',
  Blockquote: 'blockquote',
  BulletList: 'ul',
  OrderedList: 'ol',
  ListItem: 'li',
  HorizontalRule: 'hr',
  StrongEmphasis: 'strong',
  Emphasis: 'em',
  Strikethrough: 's',
  InlineCode: 'code',
};
const LEFT_OUT = /^(Header|Emphasis|Strikethrough|Code|List|Quote|Link)Mark$|^LinkTitle$/;
/** Between what stands in them there are only blanks and the ends of lines. */
const HOLDERS = /^(Document|Blockquote|BulletList|OrderedList|ListItem)$/;

const elementOf = (name: string): string | undefined =>
  name.startsWith('ATXHeading') ? `h${name.at(-1)}` : ELEMENTS[name];

class Styled {
  private readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  /** Puts into `into` what stands in the node. */
  fill(into: Element, node: SyntaxNode): void {
    const holds = HOLDERS.test(node.name);
    let at = node.from;
    const before = (end: number): void => {
      if (!holds && end > at) this.write(into, this.text.slice(at, end));
    };
    for (let child = node.firstChild; child; child = child.nextSibling) {
      before(child.from);
      this.add(into, child);
      at = child.to;
    }
    before(node.to);
  }

  private add(into: Element, node: SyntaxNode): void {
    const { from, name, parent, to } = node;
    const text = this.text.slice(from, to);
    if (LEFT_OUT.test(name) || (name === 'URL' && parent?.name === 'Link')) return;
    if (name === 'TaskMarker') into.append(text === '[ ]' ? '☐' : '☑');
    else if (name === 'Escape') into.append(text.slice(1));
    else if (name === 'FencedCode') this.code(into, node);
    else if (name === 'Link' || name === 'URL') this.link(into, node);
    else if (parent?.name === 'ListItem' && (name === 'Paragraph' || name === 'Task')) this.fill(into, node);
    else {
      const tag = elementOf(name);
      if (tag === undefined) return this.write(into, text);
      this.fill(into.appendChild(document.createElement(tag)), node);
    }
  }

  private link(into: Element, node: SyntaxNode): void {
    const { from, to } = node.getChild('URL') ?? node;
    const address = this.text.slice(from, to);
    if (!/^(https?|mailto):/i.test(address)) return this.write(into, this.text.slice(node.from, node.to));
    const link = into.appendChild(document.createElement('a'));
    link.href = address;
    if (node.name === 'Link') this.fill(link, node);
    else link.append(address);
  }

  /** The fences are no part of it. */
  private code(into: Element, node: SyntaxNode): void {
    const isClosed = node.getChildren('CodeMark').length > 1;
    const lines = this.text.slice(node.from, node.to).split('\n');
    into.appendChild(document.createElement('pre')).append(lines.slice(1, isClosed ? -1 : undefined).join('\n'));
  }

  /** Each line of a note stands on its own. */
  private write(into: Element, text: string): void {
    const [first, ...others] = text.split('\n');
    into.append(into.hasChildNodes() ? first! : first!.trimStart());
    for (const line of others) into.append(document.createElement('br'), line.trimStart());
  }
}

/** A line that begins at the margin ends the list before it, as it looks in a note. */
function withListsEnded(text: string): string {
  let [inList, inCode] = [false, false];
  const lines = text.split('\n').map((line) => {
    if (/^\s*(```|~~~)/.test(line)) inCode = !inCode;
    const isItem = !inCode && /^\s*([-*+]|\d+[.)])\s/.test(line);
    const ends = inList && !isItem && /^\S/.test(line);
    inList = isItem || (inList && /^\s+\S/.test(line));
    return ends ? `\n${line}` : line;
  });
  return lines.join('\n');
}

/** The text as HTML; null when it is too long. */
export function styledText(copied: string): string | null {
  if (copied.length > MOST) return null;
  const text = withListsEnded(copied);
  const all = document.createElement('div');
  new Styled(text).fill(all, noteParser.parse(text).topNode);
  return all.innerHTML;
}
