import type { App } from '../app.ts';

/** What came of the person's actions on cards. */
export function actionReaders({ canvas, cardsToast }: App) {
  return {
    cardsToast: () => ({ shown: cardsToast.shown, text: cardsToast.text }),
    folderTabs: (id: string) => canvas.current?.cards.get(id)?.folder ?? null,
  };
}
