// The rail beside the steps: how far the person has come, and the way back.
import { railSteps, type RailStep, type SetupStep } from '../../shared/setup.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { kestrunMark, setupIcon } from '../ui/icons.ts';
import type { ScreenHost } from './host.ts';

const titleOf = (step: RailStep): string => {
  switch (step) {
    case 'install':
      return t('Instalar');
    case 'tools':
      return t('Ferramentas');
    case 'accounts':
      return t('Contas');
    case 'voice':
      return t('Voz');
    case 'done':
      return t('Pronto');
  }
};

/**
 * Drawn anew with each step, so it keeps no state; the list depends on whether there is a voice
 * step.
 */
export function rail(host: ScreenHost, step: SetupStep): HTMLElement {
  const el = h('nav', 'setup-rail');
  el.ariaLabel = t('Passos');
  const brand = h('div', 'setup-brand');
  brand.append(drawn('', kestrunMark(30)), h('strong', '', 'Kestrun'));
  const steps = railSteps(host.hasVoice);
  // `findIndex` gives -1 for a step that the rail does not list; the first entry is then the
  // current one.
  const current = Math.max(
    0,
    steps.findIndex((one) => one === step),
  );
  const list = h('ol', 'setup-steps');
  list.append(...steps.map((one, index) => railStep(host, one, index, current)));
  el.append(brand, list);
  // A missing machine or system leaves no stray dot, and without both there is no line at all.
  const place = [host.status?.machine, host.status?.system].filter(Boolean).join(' · ');
  if (place) {
    const foot = drawn('setup-place', setupIcon('laptop', 15));
    foot.append(h('span', '', place));
    el.append(foot);
  }
  return el;
}

function railStep(host: ScreenHost, step: RailStep, index: number, current: number): HTMLElement {
  // Done means only that it lies before the current step, whatever the status says. With `current`
  // at 2, entries 0 and 1 get a check and the next shows the number 3.
  const isDone = index < current;
  const el = h('li');
  const button = h('button', 'setup-step');
  button.type = 'button';
  button.dataset.step = step;
  button.classList.toggle('done', isDone);
  const circle = isDone ? drawn('setup-circle', setupIcon('check', 13, { stroke: 2.4 })) : h('span', 'setup-circle');
  if (!isDone) circle.textContent = String(index + 1);
  button.append(circle, h('span', '', titleOf(step)));
  if (index === current) button.setAttribute('aria-current', 'step');
  // The way leads only back. `install` is an entry of the rail but not a step that `go()` could
  // show, so it stays without a click even when done.
  if (isDone && step !== 'install') onClick(button, () => host.go(step));
  else {
    button.tabIndex = -1;
    button.ariaDisabled = 'true';
  }
  el.append(button);
  return el;
}
