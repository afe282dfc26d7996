/**
 * Gives the figure's drawing its colours as three numbers from 0 to 255, so that they can be mixed
 * before they become CSS text.
 */
export type Rgb = readonly [red: number, green: number, blue: number];

/** The figure's own colours, which follow no theme. */
export const COLORS = {
  coral: [240, 100, 75],
  coralLight: [255, 159, 138],
  abyss: [31, 175, 176],
  abyssLight: [127, 220, 220],
  green: [63, 179, 127],
  tick: [205, 208, 225],
} as const satisfies Readonly<Record<string, Rgb>>;

export const INK = '#161827';
export const SUCKER = 'rgba(255,220,212,0.55)';

export const clamp01 = (value: number): number => Math.min(1, Math.max(0, value));

export const mix = (one: Rgb, other: Rgb, part: number): Rgb => {
  const blend = (index: 0 | 1 | 2) => one[index] + (other[index] - one[index]) * part;
  return [blend(0), blend(1), blend(2)];
};

/**
 * Mixed parts can have fractions and are rounded here; an opacity such as 1.15 becomes 1.
 */
export const css = (color: Rgb, opacity: number): string =>
  `rgba(${color.map(Math.round).join(',')},${clamp01(opacity)})`;
