import { PORTAL_SAY, type PortalSaid } from '../../shared/portal-link.ts';

const place = globalThis as unknown as Record<string, ((text: string) => void) | undefined>;
const post = place[PORTAL_SAY];
delete place[PORTAL_SAY];
const write = JSON.stringify; // as it is now: the page may put its own in its place

/** The browser may give a new page this way only after its first script. Then this script runs once more. */
export const canSay = post !== undefined;

export function say(message: PortalSaid): void {
  post?.(write(message));
}

/** The element itself, also inside a component. */
export const innermost = (event: Event): Element | null => {
  const [target] = event.composedPath();
  return target instanceof Element ? target : null;
};
