import { post } from './link.ts';

/** The page never leaves itself: the window decides what becomes of a link. */
export function openLinks(): void {
  const clicked = (event: MouseEvent): void => {
    const link = (event.target as Element).closest('a[href]');
    if (!link) return;
    event.preventDefault();
    event.stopPropagation();
    post({ type: 'open', url: link.getAttribute('href') });
  };
  document.addEventListener('click', clicked, true);
  document.addEventListener('auxclick', clicked, true);
}
