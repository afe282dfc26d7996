// How hot the computer is, in the steps that matter for keeping it awake.

/** From cool to hot. */
const LEVELS = ['nominal', 'fair', 'serious', 'critical'] as const;
export type HeatLevel = (typeof LEVELS)[number];

export interface HeatReading {
  heat: HeatLevel;
  /** The computer tells its temperature. */
  available: boolean;
}

/** Degrees Celsius. */
const HEAT_SERIOUS = 90;
const HEAT_CRITICAL = 97;
/** So far below the temperature at which the computer turns itself off. */
const TRIP_MARGIN = 3;

/** `criticalTrip`: where the computer turns itself off, when it tells. */
export function heatOf(celsius: number, criticalTrip: number | null = null): HeatLevel {
  if (celsius >= HEAT_CRITICAL || (criticalTrip !== null && celsius >= criticalTrip - TRIP_MARGIN)) return 'critical';
  return celsius >= HEAT_SERIOUS ? 'serious' : 'nominal';
}

export const hotter = (a: HeatLevel, b: HeatLevel): HeatLevel => (LEVELS.indexOf(b) > LEVELS.indexOf(a) ? b : a);
