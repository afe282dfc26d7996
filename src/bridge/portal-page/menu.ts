import { spot } from './fields.ts';
import { innermost, say } from './say.ts';

const isField = (el: Element): boolean =>
  (el instanceof HTMLInputElement && !/^(button|checkbox|radio|range|color|file|submit|reset|image)$/.test(el.type)) ||
  el instanceof HTMLTextAreaElement ||
  (el instanceof HTMLElement && el.isContentEditable);

/** A right click for which the page has no menu of its own. */
export function tellMenu(): void {
  addEventListener('contextmenu', (event) => {
    if (event.defaultPrevented || !event.isTrusted) return; // a page that opened it by itself would have the person paste
    event.preventDefault();
    const target = innermost(event);
    if (!target) return;
    const link = target.closest<HTMLAnchorElement>('a[href]')?.href ?? '';
    const image = target instanceof HTMLImageElement && target.naturalWidth > 0 ? target.currentSrc : '';
    const editable = isField(target);
    const selected = String(getSelection());
    const selection = (editable ? selected : selected.trim()) !== '';
    const at = spot(event.clientX, event.clientY);
    say({ kind: 'menu', link: String(link), image, editable, selection, ...at });
  });
}
