// What the steps of the setup are made of.
import { agentIcon } from '../../shared/coding-agents.ts';
import type { Point } from '../../shared/frame.ts';
import type { SetupToolName } from '../../shared/setup.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { kestrunMark, setupIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';

export interface Look {
  readonly icon: string;
  readonly color: string;
}

/**
 * The Record type asks for an entry for every tool name, so a new tool does not compile until it
 * has a look here.
 */
export const LOOK: Readonly<Record<SetupToolName | 'server' | 'kestrun', Look>> = {
  tmux: { icon: 'split2', color: '#1FAFB0' },
  claude: { icon: 'seal', color: '#E8A87D' },
  codex: { icon: 'brain', color: '#9EB5FF' },
  cursor: { icon: agentIcon('cursor'), color: '#6E6E73' },
  antigravity: { icon: agentIcon('antigravity'), color: '#8B5CF6' },
  server: { icon: 'server', color: '#4A9BE0' },
  kestrun: { icon: 'grid4', color: '#4A9BE0' },
};

export function iconTile({ icon, color }: Look, size: number): HTMLElement {
  // The icon takes a bit more than half of the tile: for 40 that is 40 × 0.45 × 1.15 = 20.7,
  // rounded to 21.
  const el = drawn('setup-tile tinted', setupIcon(icon, Math.round(size * 0.45 * 1.15), { stroke: 1.6 }));
  el.style.setProperty('--tint', color);
  el.style.setProperty('--size', `${size}px`);
  return el;
}

interface ButtonParts {
  /** Stands before the label. */
  readonly icon?: string;
  /** An arrow that leads on. */
  readonly arrow?: boolean;
  readonly disabled?: boolean;
}

/**
 * `action` becomes `data-action`, by which the screen finds the focused button again after a
 * redraw and the Enter key finds the main one. Two buttons of a step should not share it.
 */
export function setupButton(
  label: string,
  kind: string,
  action: string,
  run: () => void,
  { icon, arrow = false, disabled = false }: ButtonParts = {},
): HTMLButtonElement {
  const el = button(label, `${kind} setup-button`, run);
  el.dataset.action = action;
  el.disabled = disabled;
  if (icon) el.prepend(drawn('', setupIcon(icon, 14)));
  if (arrow) el.append(drawn('', setupIcon('arrowRight', 14)));
  return el;
}

export const spinner = (): HTMLElement => h('span', 'spinner');

/** A cable from one point to another, with a knot at each end. */
export function cable(from: Point, to: Point, { sway = 40, width = 3.5 } = {}): string {
  // The bends lie 35% of the way in from each end, shifted by `sway`: down at the start, up at the
  // end. From (350, 130) to (120, 240) with a sway of 24, `across` is -80.5 and the bends are
  // (269.5, 154) and (200.5, 216).
  const across = 0.35 * (to.x - from.x);
  const bend = `C${from.x + across} ${from.y + sway} ${to.x - across} ${to.y - sway} ${to.x} ${to.y}`;
  const knot = ({ x, y }: Point) => `<circle cx="${x}" cy="${y}" r="${1.3 * width}"/>`;
  return `<path stroke-width="${width}" d="M${from.x} ${from.y}${bend}"/>${knot(from)}${knot(to)}`;
}

/** Cables between what stands in the same parent. */
export function cables(width: number, height: number, body: string): HTMLElement {
  // The viewBox has the size of the element, so one unit is one pixel and cables can use the same
  // coordinates as `placed()`.
  const size = `viewBox="0 0 ${width} ${height}" width="${width}" height="${height}"`;
  return drawn('setup-cables', `<svg ${size} aria-hidden="true">${body}</svg>`);
}

export function glowingMark(size = 92): HTMLElement {
  const el = drawn('setup-mark', kestrunMark(size));
  el.style.setProperty('--size', `${size}px`);
  return el;
}

/** What is drawn at fixed places, made smaller where the window has no room for it. `rest`: the height of all else. */
export function stage(width: number, height: number, rest: number, ...parts: HTMLElement[]) {
  const el = h('div', 'setup-stage');
  Object.assign(el.style, { width: `${width}px`, height: `${height}px` });
  el.append(...parts);
  const fit = () => {
    // The tighter direction wins. For a 760 × 380 stage with a rest of 240 in a 600 × 600 window,
    // 552 / 760 = 0.73 beats 360 / 380 = 0.95. The result stays between 0.3 and 1, so the picture
    // is never enlarged, and a window lower than `rest` gives 0.3 instead of a negative zoom.
    const room = Math.min((innerWidth - 48) / width, (innerHeight - rest) / height);
    el.style.zoom = String(Math.max(0.3, Math.min(1, room)));
  };
  return { el, fit };
}

/**
 * Returns the same element, so it can wrap a new one in place. Without `width` no inline width is
 * written.
 */
export function placed<T extends HTMLElement>(el: T, x: number, y: number, width?: number): T {
  Object.assign(el.style, { left: `${x}px`, top: `${y}px`, ...(width !== undefined && { width: `${width}px` }) });
  return el;
}

export function header(title: string, text: string): HTMLElement {
  const el = h('header', 'setup-head');
  el.append(h('h1', 'setup-title', title), h('p', 'setup-text', text));
  return el;
}

/** The bar below a step: a remark, and the ways back and on. */
export function footer(note: string, icon: string | null, back: () => void, next: () => void): HTMLElement {
  const el = h('footer', 'setup-foot');
  const left = h('div', 'setup-remark');
  // Has to come before the note is appended, because setting `innerHTML` replaces all that is
  // inside.
  if (icon) left.innerHTML = markup(setupIcon(icon, 14));
  left.append(h('span', '', note));
  el.append(
    left,
    setupButton(t('Voltar'), 'secondary', 'back', back),
    setupButton(t('Continuar'), 'primary', 'continue', next, { arrow: true }),
  );
  return el;
}
