import { say } from './say.ts';

/** The page's title, whenever it changes. */
export function tellTitle(): void {
  if (window.top !== window) return;
  let told = '';
  const look = (): void => {
    if (document.title === told) return;
    told = document.title;
    say({ kind: 'title', title: told.slice(0, 500) });
  };
  const follow = (): void => {
    look();
    new MutationObserver(look).observe(document.head, { childList: true, characterData: true, subtree: true });
  };
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', follow);
  else follow();
}
