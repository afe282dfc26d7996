import { t } from '../base/i18n.ts';

/** The page names its fixed texts in Portuguese, in `data-t` (content) and `data-t-title` (title and label). */
export function localize(root: ParentNode = document): void {
  for (const el of root.querySelectorAll<HTMLElement>('[data-t]')) el.textContent = t(el.dataset.t!);
  for (const el of root.querySelectorAll<HTMLElement>('[data-t-title]')) {
    const title = t(el.dataset.tTitle!);
    el.title = title;
    el.setAttribute('aria-label', title);
  }
}
