// How a web page in a portal and the process that shows it talk, through a script that runs before the page's own. The page
// could say the same things as that script, so they are no more than any page may ask.
import type { PortalFound, PortalPermission, PortalSign, PortalStep } from './portal-bridge.ts';

/** Taken away from the page before its own scripts run. */
export const PORTAL_SAY = 'kestPortalSay';
export const PORTAL_HEAR = 'kestPortalHear';

export type PortalSaid =
  | PortalSign
  | { kind: 'title'; title: string }
  | { kind: 'drag' }
  | { kind: 'go'; to: PortalStep }
  /** The page wants to be printed, or a frame in it: then what that shows. */
  | { kind: 'print'; frame?: { title: string; html: string } }
  /** The page has taken the pointer. */
  | { kind: 'locked' }
  | { kind: 'ask'; id: number; permission: PortalPermission }
  | { kind: 'copied'; text: string; html: string };

export interface PortalHears {
  /** The person has answered, or had answered before: the browser knows now. */
  answered(id: number): void;
  chosen(id: number, value: number | string): void;
  noticeClicked(id: number): void;
  /** Puts text on the clipboard of the page's browser, from where the page pastes it. */
  hold(text: string): void;
  find(text: string, forward: boolean, fresh: boolean): PortalFound;
  /** The file of what it wanted to print is whole, or there is none. */
  printed(): void;
  /** Gives the pointer back. */
  unlock(): void;
}
