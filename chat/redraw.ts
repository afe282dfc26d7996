import { byId } from './element.ts';

/** Fills a box anew. Elements that carry a `data-key` keep the keyboard and their scroll offset; from one that has gone it goes to the message box. */
export function redraw(box: HTMLElement, ...content: readonly (Node | string)[]): void {
  const keyed = (): HTMLElement[] => [...box.querySelectorAll<HTMLElement>('[data-key]')];
  const offsets = new Map(keyed().map((el) => [el.dataset.key, el.scrollTop]));
  const hadKeyboard = box.contains(document.activeElement);
  const focused = hadKeyboard ? (document.activeElement as HTMLElement).dataset.key : undefined;
  box.replaceChildren(...content);
  for (const el of keyed()) {
    const offset = offsets.get(el.dataset.key);
    if (offset) el.scrollTop = offset;
    if (focused !== undefined && el.dataset.key === focused) el.focus({ preventScroll: true });
  }
  if (hadKeyboard && !box.contains(document.activeElement)) byId('input').focus({ preventScroll: true });
}
