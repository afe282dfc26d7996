// How much the model thinks: a panel with a track from faster to smarter.
import { el, wrap } from '../element.ts';
import { post } from '../link.ts';
import { effortName, ULTRA } from '../names.ts';
import { t } from '../texts.ts';
import { EffortTrack, placeOf } from './effort-track.ts';
import { currentEffort, currentModel, effortLevels } from './levels.ts';
import { ChipPanel } from './panels.ts';

/**
 * The panel calls renderEffort only when it opens, so track below is set up by then.
 */
export const effortPanel = new ChipPanel('effort', 'effort-chip', 40, renderEffort);

let track: EffortTrack | null = null;

/**
 * Prefers the model's own default and falls back to medium, but offers either only if it is among
 * the present levels.
 */
export function recommendedEffort(): string | undefined {
  const levels = effortLevels();
  return [currentModel()?.defaultEffort ?? '', 'medium'].find((level) => levels.includes(level));
}

export function renderEffort(): void {
  // A redraw replaces the track element, which would tear the thumb out of the person's hand
  // during a drag.
  if (!effortPanel.isOpen || track?.isHeld) return;
  const levels = effortLevels();
  const current = currentEffort();
  const recommended = recommendedEffort();
  // Without a usable current effort the thumb stands on the recommended level, or else on the
  // first. The name above still says that the model's default applies. An empty list gives an
  // empty string, which choose drops.
  const level = levels.find((one) => one === current) ?? recommended ?? levels[0] ?? '';

  const help = el('span', 'help', '?');
  help.title = [
    t('Quanto o modelo pensa antes de responder: à esquerda responde mais rápido, à direita pensa mais.'),
    t('O Ultracode, no fim, planeja e divide o trabalho entre vários agentes.'),
  ].join(' ');
  const name = el('span', 'effort-name', current ? effortName(current) : t('Padrão do modelo'));
  const below = el('div', 'effort-recommended', recommended && t('Recomendado'));
  below.style.setProperty('--at', placeOf(levels, recommended ?? ''));

  const { el: panel } = effortPanel;
  // Asked before the children are replaced, since the focused track leaves the page with them; the
  // new track then takes the focus.
  const hadKeyboard = panel.contains(document.activeElement);
  track = new EffortTrack(levels, level, choose);
  panel.classList.toggle('ultra', ULTRA.has(current ?? ''));
  panel.replaceChildren(
    wrap('div', 'effort-head', el('b', '', t('Effort')), name, help),
    wrap('div', 'effort-ends', el('span', '', t('Mais rápido')), el('span', '', t('Mais esperto'))),
    track.el,
    below,
  );
  if (hadKeyboard) track.el.focus();
}

function choose(level: string): void {
  // A drag that ends where it began, or an arrow key at the end of the track, posts nothing if
  // that level is already in force.
  if (level && level !== currentEffort()) post({ type: 'effort', value: level });
}
