import type { View } from '../tabs/host.ts';
import type { WindowParts } from '../window/parts.ts';

/** All elements whose `data-test` begins with this. */
const named = (prefix: string): HTMLElement[] => [
  ...document.querySelectorAll<HTMLElement>(`[data-test^="${prefix}"]`),
];

const shows = (el: Element): boolean => el.getClientRects().length > 0;

/** Tabs mode: what shows of it, and the roads of its gestures. */
export function tabsReaders({ canvas, extras }: WindowParts) {
  const mode = () => extras.now?.tabs;
  const screen = () => mode()?.screen;
  return {
    tabs: () => ({
      active: screen()?.active ?? false,
      open: screen()?.open ?? null,
      card: screen()?.activeTabCard ?? null,
      current: screen()?.currentCard ?? null,
      panes: Object.fromEntries(screen()?.paneFrames ?? []),
      headers: Object.fromEntries(
        named('pane-head:').map((header) => [
          header.dataset.test!.slice('pane-head:'.length),
          [...header.querySelectorAll<HTMLElement>('.pane-button, .pane-actions > :not(.pane-button)')]
            .filter(shows)
            .map((el) => el.dataset.test ?? el.className),
        ]),
      ),
      chips: named('tab:').map((chip) => ({
        card: chip.dataset.test!.slice('tab:'.length),
        active: chip.classList.contains('active'),
        title: chip.querySelector('.cut')?.textContent ?? '',
        shown: shows(chip),
      })),
      groups: mode()?.groups.rows() ?? [],
    }),

    setView: (view: View) => mode()?.setView(view),
    tabsSplit: (card: string, beside: string) => screen()?.splitBeside(card, beside, 'right'),
    /** How long it took until the card's pane showed, in milliseconds; −1 when it does not show by the next frame. */
    tabsActivate: (card: string): Promise<number> => {
      const began = performance.now();
      screen()?.activate(card, false);
      return new Promise((settle) => {
        requestAnimationFrame(() => settle(canvas.current?.cards.get(card)?.tabPane ? performance.now() - began : -1));
      });
    },
    tabsDrop: (drop: { card: string; x: number; y: number } | null) =>
      drop ? screen()?.dropAt(drop.card, drop.x, drop.y) : screen()?.hideDropMark(),
    newTabsGroup: () => mode()?.newGroup(),
  };
}
