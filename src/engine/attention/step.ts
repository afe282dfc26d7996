import type { Sign } from './signs.ts';

/** What two looks at an agent, one after the other, mean for its card. */
export type Step =
  /** It works, or has ended: nothing of what it wanted before holds any longer. */
  | { readonly kind: 'drop' }
  | { readonly kind: 'ask' }
  /** It has finished, unless it goes on by itself within this time. */
  | { readonly kind: 'end'; readonly after: number };

/** A command in the background wakes its agent when it ends. */
export const WAKES_MS = 30_000;
/** One that goes on for so long serves the person, as a site's server does: the agent itself has finished. */
export const SERVES_MS = 180_000;

export function stepBetween(before: Sign | undefined, now: Sign | undefined): Step | null {
  if (!now) return before ? { kind: 'drop' } : null;
  const isNew = before?.doing !== now.doing;
  const hasTurned = before !== undefined && before.turn !== '' && before.turn !== now.turn;
  switch (now.doing) {
    case 'working':
      return isNew ? { kind: 'drop' } : null;
    case 'asking':
      return isNew || hasTurned ? { kind: 'ask' } : null;
    case 'behind':
      return before && (isNew || hasTurned) ? { kind: 'end', after: SERVES_MS } : null;
    case 'still':
      if (!before || (!isNew && !hasTurned)) return null; // it may have finished long ago
      return { kind: 'end', after: before.doing === 'behind' ? WAKES_MS : 0 };
  }
}
