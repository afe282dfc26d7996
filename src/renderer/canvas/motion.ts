import type { Frame } from '../../shared/workspace.ts';

// Card flights: an element stands at its new place at once and only its transform is animated, so nothing is laid out
// while it flies. `base` is the scale that the element already carries: 1 for a card of the canvas, 1 / zoom for one
// that shows at screen size inside the zoomed world.

/** How long a camera animation takes. */
export const CAMERA_MS = 220;

/** The app's light mode: no flights, cameras jump. */
export const motionPrefs = { lite: false };

/** The step response of a critically damped spring. */
export const springAt = (omega: number, t: number): number => 1 - (1 + omega * t) * Math.exp(-omega * t);

export interface Easing {
  easing: string;
  duration: number;
}

export function springEasing(stiffness = 260, mass = 1, samples = 32): Easing {
  const omega = Math.sqrt(stiffness / mass);
  const duration = 9.23 / omega; // within 0.1 % of rest
  const points = Array.from({ length: samples + 1 }, (_, i) => {
    const value = i === samples ? 1 : springAt(omega, (i / samples) * duration);
    return `${value.toFixed(4)} ${((i / samples) * 100).toFixed(2)}%`;
  });
  return { easing: `linear(${points.join(', ')})`, duration: Math.round(duration * 1000) };
}

export const FLIGHT = springEasing(260);

export function reducedMotion(): boolean {
  if (motionPrefs.lite) return true;
  try {
    return matchMedia('(prefers-reduced-motion: reduce)').matches;
  } catch {
    return false;
  }
}

export const easeInOut = (t: number): number => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2);

/** Shows an element that is laid out at `to` over the rectangle `from`. */
export function transformFrom(from: Frame, to: Frame, base = 1): string {
  const scale = [(from.w / Math.max(1, to.w)) * base, (from.h / Math.max(1, to.h)) * base];
  return `translate(${(from.x - to.x) * base}px, ${(from.y - to.y) * base}px) scale(${scale.join(', ')})`;
}

export const identity = (base = 1): string => `translate(0px, 0px) scale(${base}, ${base})`;

const NAME = 'flight';

export function cancelFlight(el: Element): void {
  for (const animation of el.getAnimations()) if (animation.id === NAME) animation.cancel();
}

const skipped = (from: Frame, to: Frame) => reducedMotion() || from.w < 1 || to.w < 1;

/** The element already stands at `to` and flies there from `from`. */
export function arrive(el: Element, from: Frame, to: Frame, base = 1): Animation | null {
  if (skipped(from, to)) return null;
  cancelFlight(el);
  return el.animate([{ transform: transformFrom(from, to, base) }, { transform: identity(base) }], {
    ...FLIGHT,
    id: NAME,
  });
}

/** The element shows at `at` and flies to `to`; `done` runs once, whether it gets there or is cancelled. */
export function leave(el: Element, at: Frame, to: Frame, base: number, done: () => void): void {
  if (skipped(at, to)) {
    done();
    return;
  }
  cancelFlight(el);
  const flight = el.animate([{ transform: identity(base) }, { transform: transformFrom(to, at, base) }], {
    ...FLIGHT,
    id: NAME,
    fill: 'forwards',
  });
  let ended = false;
  const end = () => {
    if (ended) return;
    ended = true;
    done();
    flight.cancel(); // lets go of the held end state, now that the element stands elsewhere
  };
  flight.onfinish = end;
  flight.oncancel = end;
}
