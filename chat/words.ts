// Short forms of durations, paths and long texts.
import { state } from './state.ts';
import { t } from './texts.ts';

export function seconds(ms: number): string {
  const whole = Math.round(ms / 1000);
  return whole < 60 ? t('{0} s', whole) : t('{0} min {1} s', Math.floor(whole / 60), whole % 60);
}

export function firstLine(text: unknown, max = 120): string {
  const [line = ''] = asText(text).split('\n', 1);
  return line.length > max ? `${line.slice(0, max)}…` : line;
}

export const asText = (value: unknown): string => (value == null ? '' : String(value));

/** From the agent's folder, when the path lies in it. */
export function shortPath(path: unknown): string {
  const { cwd } = state.info;
  const full = asText(path);
  return cwd && full.startsWith(`${cwd}/`) ? full.slice(cwd.length + 1) : full;
}

export function basename(path: unknown): string {
  const full = asText(path);
  return full.split('/').findLast((part) => part !== '') ?? full;
}
