/*
 * Draws a small SVG ring whose arc shows how much of the context window is in use. The drawing is
 * put in once, when the module loads; from then on renderContext reads state.info and changes only
 * the arc, the texts and the warning class.
 */
import { byId } from '../element.ts';
import { setDrawing } from '../markup.ts';
import { state } from '../state.ts';
import { LOCALE, t } from '../texts.ts';

const RADIUS = 6;
const AROUND = 2 * Math.PI * RADIUS;
/** From here on the ring warns. */
const HIGH = 80;

const ring = byId('context');

const circle = (className: string, more = ''): string =>
  `<circle class="${className}" cx="8" cy="8" r="${RADIUS}" fill="none" stroke-width="2"${more}/>`;

setDrawing(
  ring,
  `<svg viewBox="0 0 16 16" width="16" height="16" aria-hidden="true">` +
    `${circle('track')}${circle('fill', ' stroke-linecap="round" transform="rotate(-90 8 8)"')}</svg>`,
);
const fill = ring.querySelector<SVGCircleElement>('.fill')!;

/** How full the agent's context is. */
export function renderContext(): void {
  const { contextUsed: used, contextWindow: window, usageWindow } = state.info;
  ring.hidden = !used || !window;
  if (!used || !window) {
    delete ring.dataset.share;
    return;
  }
  // Rounded before it is compared with HIGH, so 79.6% already counts as 80 and warns. Above a full
  // window it stays at 100.
  const share = Math.min(100, Math.round((used / window) * 100));
  const number = (count: number): string => count.toLocaleString(LOCALE);
  const usage = usageWindow === undefined ? '' : ` · ${t('uso das últimas 5 h: {0}%', Math.round(usageWindow * 100))}`;
  ring.title = ring.ariaLabel = t('{0}% do contexto: {1} de {2} tokens', share, number(used), number(window)) + usage;
  ring.dataset.share = String(share);
  ring.classList.toggle('high', share >= HIGH);
  fill.style.display = share > 0 ? '' : 'none'; // its round ends would show
  // One dash, then a gap as long as the whole circle, so no second dash appears. At 25% the dash
  // is about 9.4 of 37.7.
  fill.setAttribute('stroke-dasharray', `${(AROUND * share) / 100} ${AROUND}`);
}
