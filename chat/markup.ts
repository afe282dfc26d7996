// The two kinds of markup that the page takes: its own drawings, and the bodies of messages that the engine made from
// markdown. The page runs under trusted types, so no other text can become elements.

interface Policy {
  createHTML(markup: string): string;
}

interface PolicyFactory {
  createPolicy(name: string, rules: Policy): Policy;
}

const factory = (globalThis as { trustedTypes?: PolicyFactory }).trustedTypes;
const policy = factory?.createPolicy('kestrun-chat', { createHTML: (markup) => markup });

const trusted = (markup: string): string => policy?.createHTML(markup) ?? markup;

export function setDrawing(el: Element, drawing: string): void {
  el.innerHTML = trusted(drawing);
}

/** Reads markup of the engine. Nothing in it loads or runs before it stands in the page. */
export function fromEngine(html: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = trusted(html);
  return template.content;
}
