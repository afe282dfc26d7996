import type { WindowParts } from '../window/parts.ts';

/** What came of the person's actions on cards. */
export function actionReaders({ canvas, cardsToast }: WindowParts) {
  return {
    cardsToast: () => ({ shown: cardsToast.shown, text: cardsToast.text }),
    folderTabs: (id: string) => canvas.current?.cards.get(id)?.folder ?? null,
  };
}
