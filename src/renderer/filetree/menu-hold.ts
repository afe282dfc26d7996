import type { TreeListing } from './listing.ts';

/** The rows do not change under an open menu. */
export function holdWhileOpen(listing: TreeListing, menu: HTMLElement, closed?: () => void): void {
  listing.hold('menu');
  const watch = new MutationObserver(() => {
    if (menu.isConnected) return;
    watch.disconnect();
    listing.release('menu');
    closed?.();
  });
  watch.observe(menu.parentElement!, { childList: true });
}
