import { icon } from './element.ts';
import { t } from './texts.ts';

/** What failed: seen by its colour, and read aloud. */
export function faultMark(): HTMLElement {
  const mark = icon('cross', 'fault');
  mark.role = 'img';
  mark.ariaLabel = t('falhou');
  return mark;
}
