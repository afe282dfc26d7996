import { say } from './say.ts';

/** The page's title, whenever it changes. Also that it has none: until then the card shows the title of the page before. */
export function tellTitle(): void {
  if (window.top !== window || location.protocol === 'chrome-error:') return; // the card tells why a page did not come
  let told: string | null = null;
  const look = (): void => {
    if (document.title === told) return;
    told = document.title;
    say({ kind: 'title', title: told.slice(0, 500) });
  };
  const follow = (): void => {
    look();
    new MutationObserver(look).observe(document.head, { childList: true, characterData: true, subtree: true });
  };
  addEventListener('DOMContentLoaded', follow); // a pop-up's first page gets the window of the empty one before it
  if (document.readyState !== 'loading') follow();
}
