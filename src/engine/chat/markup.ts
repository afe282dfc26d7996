// Makes the markup of the chat page from what agents write in markdown. The page inserts it as it comes, so nothing of the
// source may become an element or an attribute by itself: raw HTML is escaped, and only the attributes named here stay.
import type MarkdownIt from 'markdown-it';

type Library = InstanceType<typeof MarkdownIt>;

export type Markup = (markdown: string) => string;

type Tokens = ReturnType<Library['parse']>;

const ATTRIBUTES: ReadonlySet<string> = new Set(['href', 'title', 'src', 'alt', 'start']);
const LANGUAGE = /^[\w+#.-]{1,40}/;
const PICTURE = /^data:image\/(png|jpeg|gif|webp);base64,/i;

let loading: Promise<Markup> | undefined;

/** The library is read when the first chat opens. */
export function loadMarkup(): Promise<Markup> {
  return (loading ??= import('markdown-it').then(({ default: Markdown }) => markupOf(new Markdown({ linkify: true }))));
}

function markupOf(markdown: Library): Markup {
  const { escapeHtml } = markdown.utils;
  markdown.linkify.set({ fuzzyLink: false, fuzzyEmail: false }); // "README.md" is a file, not an address
  const code = (text: string, info = ''): string => {
    const [language] = LANGUAGE.exec(info) ?? [];
    const data = language ? ` data-lang="${escapeHtml(language)}"` : '';
    return `<pre${data}><code>${escapeHtml(text.replace(/\n$/, ''))}</code></pre>\n`;
  };
  markdown.renderer.rules.fence = (tokens, index) => code(tokens[index]!.content, tokens[index]!.info.trim());
  markdown.renderer.rules.code_block = (tokens, index) => code(tokens[index]!.content);
  markdown.core.ruler.push('plain', ({ tokens }) => plain(tokens));
  const image = markdown.renderer.rules.image!;
  markdown.renderer.rules.image = (tokens, index, ...rest) => {
    const { attrs, content } = tokens[index]!;
    const source = String(attrs?.find(([name]) => name === 'src')?.[1] ?? '');
    // anything else would be fetched, and tell its sender that it is being read
    if (!PICTURE.test(source)) return `<a href="${escapeHtml(source)}">${escapeHtml(content || source)}</a>`;
    return image(tokens, index, ...rest);
  };
  return (source) => markdown.render(source);
}

/** Tables bring their own `style`. */
function plain(tokens: Tokens): void {
  for (const token of tokens) {
    if (token.attrs) token.attrs = token.attrs.filter(([name]) => ATTRIBUTES.has(name));
    if (token.children) plain(token.children);
  }
}
