// A document as it looks now, as text: with what was written into its fields, drawn, and styled by its scripts, but without these.

const rulesOf = (sheet: CSSStyleSheet): string => [...sheet.cssRules].map(({ cssText }) => cssText).join('\n');

function styled(rules: string): HTMLStyleElement {
  const style = document.createElement('style');
  style.textContent = rules;
  return style;
}

function drawn(canvas: HTMLCanvasElement): HTMLImageElement | null {
  const { width, height, className, style } = canvas;
  const picture = Object.assign(new Image(width, height), { className });
  picture.style.cssText = style.cssText;
  try {
    picture.src = canvas.toDataURL();
  } catch {
    return null; // what other sites have given may not be read
  }
  return picture;
}

function bring(copy: Element, el: Element): void {
  if (el instanceof HTMLInputElement) {
    copy.setAttribute('value', el.value);
    copy.toggleAttribute('checked', el.checked);
  } else if (el instanceof HTMLTextAreaElement) copy.textContent = el.value;
  else if (el instanceof HTMLOptionElement) copy.toggleAttribute('selected', el.selected);
  else if (el instanceof HTMLStyleElement && el.sheet) copy.textContent = rulesOf(el.sheet);
  else if (el instanceof HTMLCanvasElement) copy.replaceWith(drawn(el) ?? copy);
  else if (/^(no)?script$/i.test(el.tagName)) copy.remove();
}

export function copyOf({ adoptedStyleSheets, baseURI, documentElement: root }: Document): string {
  const whole = document.implementation.createHTMLDocument().importNode(root, true); // there nothing loads, plays or runs
  const copies = [...whole.querySelectorAll('*')];
  for (const [index, el] of [...root.querySelectorAll('*')].entries()) bring(copies[index]!, el);
  const base = Object.assign(document.createElement('base'), { href: baseURI });
  whole.querySelector('head')?.prepend(base);
  whole.append(...adoptedStyleSheets.map((sheet) => styled(rulesOf(sheet))));
  return `<!doctype html>${whole.outerHTML}`;
}
