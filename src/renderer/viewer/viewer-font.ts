import { FONT_SIZES } from '../../shared/viewer.ts';

const KEY = 'kest.viewerFontSize';

/** The size of the letters in every file pane. */
export const viewerFont = {
  get size(): number {
    const size = Number(localStorage.getItem(KEY));
    return size >= FONT_SIZES.least && size <= FONT_SIZES.most ? size : FONT_SIZES.usual;
  },
  set size(size: number) {
    localStorage.setItem(KEY, String(size));
  },
};
