import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { setupIcon } from '../ui/icons.ts';

/** What happens in a group: how many cards wait for the person, how many are done, whether an agent works. */
export interface GroupSignals {
  asking: number;
  done: number;
  working: boolean;
}

/** The width of a check mark. */
export const CHECK = 9;

export const doneText = (count: number): string => (count === 1 ? t('1 terminou') : t('%lld terminaram', count));
export const askingText = (count: number): string =>
  count === 1 ? t('1 pedindo você') : t('%lld pedindo você', count);

export function doneBadge(count: number, className: string): HTMLElement {
  const badge = drawn(className, setupIcon('check', CHECK, { stroke: 3 }));
  if (count > 1) badge.append(String(count));
  badge.title = doneText(count);
  return badge;
}

/** One mark for each thing that happens, the most urgent last. */
export function signalMarks({ working, done, asking }: GroupSignals): HTMLElement[] {
  const marks: HTMLElement[] = [];
  if (working) {
    const spinner = h('span', 'spinner');
    spinner.title = t('trabalhando');
    marks.push(spinner);
  }
  if (done) marks.push(doneBadge(done, 'count done'));
  if (asking) {
    const badge = h('span', 'count asking', String(asking));
    badge.title = askingText(asking);
    marks.push(badge);
  }
  return marks;
}
