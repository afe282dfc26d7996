import { t } from '../base/i18n.ts';

/** The box of what the person is asked to allow: it says so when not all of it is in sight. */
export function asked(box: HTMLElement): HTMLElement {
  box.dataset.more = t('Continua abaixo');
  return box;
}
