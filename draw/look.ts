// A drawing looks drawn by hand, or clean: straight lines and a plain font. Codes keep their font in both.

import { FONT_FAMILY, newElementWith } from '@excalidraw/excalidraw';
import type { DrawLook } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';

export const LOOKS = {
  sketch: { roughness: 1, font: { name: 'Excalifont', family: FONT_FAMILY.Excalifont } },
  clean: { roughness: 0, font: { name: 'Nunito', family: FONT_FAMILY.Nunito } },
} as const;

const OTHER = { sketch: 'clean', clean: 'sketch' } as const;

/** Answers the elements in that look. What a person has drawn in a way of its own stays so. */
export function inLook(elements: readonly Element[], look: DrawLook): readonly Element[] {
  const { font, roughness } = LOOKS[look];
  const old: number = LOOKS[OTHER[look]].font.family;
  return elements.map((element) => {
    if (element.type === 'text') {
      return element.fontFamily === old ? newElementWith(element, { fontFamily: font.family }) : element;
    }
    return hasLook(element, look) ? element : newElementWith(element, { roughness });
  });
}

const hasLook = ({ roughness }: Element, look: DrawLook): boolean => (look === 'clean') === (roughness === 0);

/** The card changed its look while no page showed the drawing. */
export function isInOtherLook(elements: readonly Element[], look: DrawLook): boolean {
  const old: number = LOOKS[OTHER[look]].font.family;
  const isOther = (element: Element): boolean =>
    element.type === 'text' ? element.fontFamily === old : !hasLook(element, look);
  return elements.length > 0 && elements.every(isOther);
}
