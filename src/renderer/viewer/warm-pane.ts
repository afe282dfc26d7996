// A page that has been read when a file is opened shows it at once. So one is made where the person is about to open a
// file, unseen, and stays there: a frame that is moved loads again.

import { ViewerPane } from './viewer-pane.ts';

let warm: { readonly place: HTMLElement; readonly pane: ViewerPane } | null = null;

export function warmPane(place: HTMLElement): void {
  if (warm?.place === place && warm.pane.el.isConnected) return;
  warm?.pane.dispose();
  const pane = new ViewerPane();
  pane.el.classList.add('warm');
  place.append(pane.el);
  warm = { place, pane };
}

/** The pane stands in its place already. */
export function takePane(place: HTMLElement, lazy: boolean): ViewerPane {
  if (warm?.place === place && warm.pane.el.isConnected) {
    const { pane } = warm;
    warm = null;
    pane.el.classList.remove('warm');
    return pane;
  }
  const pane = new ViewerPane(lazy);
  place.append(pane.el);
  return pane;
}
