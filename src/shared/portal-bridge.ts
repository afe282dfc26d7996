// What crosses between a portal's card and the browser that shows its page. A page is a tab of its guest: pop-ups are
// further tabs. Pages of the web are never trusted: what comes from them is shown or checked, and nothing more.
import type { Frame, Size } from './frame.ts';
import { LOCAL, type Target } from './target.ts';

export const PERMISSIONS = ['notifications', 'geolocation', 'microphone', 'camera', 'clipboard', 'downloads'] as const;
export type PortalPermission = (typeof PERMISSIONS)[number];

/**
 * The name of the folder of a card's own data, or of a profile's. It comes from a page. What pages of a server keep is apart: for
 * them `localhost` is another machine.
 */
export function storageName(id: unknown, profile: boolean, target: Target = LOCAL): string {
  if (typeof id !== 'string' || !/^[\w-]{1,80}$/.test(id)) throw new Error('no portal has this name');
  const server = target.kind === 'host' ? `@${encodeURIComponent(target.alias)}` : '';
  return `${profile ? 'profile' : 'portal'}-${id}${server}`;
}

export interface PortalStart {
  node: string;
  /** The profile whose cookies and site data the page has; null: the card's own. */
  profile: string | null;
  target: Target;
  view: PortalView;
  /** Pixels of the screen for each pixel of the window. */
  ratio: number;
}

export interface PortalView {
  /** Of the page, in its own pixels. */
  size: Size;
  /** Pixels of the picture for each of them. */
  scale: number;
  phone: boolean;
  /** The page is told the window's colours, not the desktop's. */
  dark: boolean;
  /** Nobody sees the card otherwise, so it gets no pictures. */
  shown: boolean;
  /** Where the page's own window can lie; null: pictures alone show it. */
  place: PortalPlace | null;
}

/** In the app's window, in pixels of the screen. */
export interface PortalPlace {
  at: Frame;
  /** The card does not move, and the view's scale is the one that it has there. */
  rests: boolean;
  /** What the app shows over the page. */
  covers: Frame[];
}

export interface PortalTab {
  tab: number;
  url: string;
  title: string;
}

export interface PortalPage extends PortalTab {
  back: boolean;
  forward: boolean;
  loading: boolean;
  /** Why the page could not be loaded, in the browser's words. */
  failure: string | null;
}

/** `page` is the tab on view. */
export interface PortalState {
  guest: number;
  page: PortalPage;
  tabs: PortalTab[];
}

/** `anew`: without what the browser has kept of it. */
export const PORTAL_STEPS = ['back', 'forward', 'reload', 'anew'] as const;
export type PortalStep = (typeof PORTAL_STEPS)[number];

const STEP_KEYS: Readonly<Record<string, PortalStep>> = {
  F5: 'reload',
  'Ctrl+F5': 'anew',
  'Ctrl+KeyR': 'reload',
  'Ctrl+Shift+KeyR': 'anew',
  'Alt+ArrowLeft': 'back',
  'Alt+ArrowRight': 'forward',
};

/** What a key does in any browser. */
export function stepOf(
  key: Record<'altKey' | 'ctrlKey' | 'shiftKey', boolean> & { code: string },
): PortalStep | undefined {
  const { altKey, code, ctrlKey, shiftKey } = key;
  return STEP_KEYS[(ctrlKey ? 'Ctrl+' : '') + (shiftKey ? 'Shift+' : '') + (altKey ? 'Alt+' : '') + code];
}

/** `anyway`: on to the page that did not open because nobody vouches for the server's identity. */
export type PortalGo = { url: string } | PortalStep | 'stop' | 'anyway';

/** In pixels of the page. `mods`: Alt 1, Ctrl 2, Meta 4, Shift 8. */
export type PortalInput =
  | {
      kind: 'press' | 'release' | 'move';
      x: number;
      y: number;
      button: number;
      buttons: number;
      clicks: number;
      mods: number;
    }
  | { kind: 'wheel'; x: number; y: number; dx: number; dy: number; mods: number }
  | { kind: 'keyDown' | 'keyUp'; key: string; code: string; keyCode: number; repeat: boolean; mods: number }
  /** Written by an input method, or pasted without a format. */
  | { kind: 'text'; text: string }
  /** What an input method is about to write. */
  | { kind: 'compose'; text: string };

export interface PortalChoice {
  label: string;
  group?: string;
  disabled?: boolean;
  selected?: boolean;
}

/** How far from the pointer; in a page that it has not been over, from the page's corner. */
export interface PortalSpot {
  dx: number;
  dy: number;
  fromCorner: boolean;
}

/** What the page script tells of the page, besides what it asks. */
export type PortalSign =
  | { kind: 'cursor'; cursor: string; tip: string }
  | ({ kind: 'menu'; link: string; image: string; editable: boolean; selection: boolean } & PortalSpot)
  | ({ kind: 'choices'; id: number; width: number; choices: PortalChoice[] } & PortalSpot)
  | ({ kind: 'value'; id: number; type: string; value: string; min: string; max: string } & PortalSpot)
  | { kind: 'notice'; id: number; title: string; body: string };

export type PortalSigned = PortalSign & { guest: number; tab: number; context: number };

export interface PortalAsked {
  id: number;
  guest: number;
  origin: string;
  kind: PortalPermission;
}

export interface PortalDownload {
  guest: number;
  id: string;
  name: string;
  path: string;
  state: 'running' | 'done' | 'failed';
  received: number;
  total: number;
}

export interface PortalDialog {
  id: number;
  guest: number;
  /** `login`: a server wants a name and a password, answered with a colon between them. */
  type: 'alert' | 'confirm' | 'prompt' | 'beforeunload' | 'login';
  /** The server, when it asks for a login. */
  message: string;
  value: string;
}

export interface PortalFound {
  index: number;
  count: number;
}

export interface PortalNotice {
  node: string;
  workspace: string;
  title: string;
  body: string;
  id: string;
  card: string;
  guest: number;
}

export interface PortalCookie {
  name: string;
  value: string;
  domain: string;
  path: string;
}

export interface PortalRequest {
  status: number;
  method: string;
  url: string;
}

type Listen<T> = (listener: (payload: T) => void) => () => void;
export type PortalAnswer<T = unknown> = { ok: T } | { err: string };

export interface PortalNative {
  /** Answers the guest and the address of its pictures. `laid`: its own window can lie over the card. */
  portalOpen(start: PortalStart): Promise<{ guest: number; pictures: string; laid: boolean }>;
  portalClose(guest: number): void;
  portalGo(guest: number, to: PortalGo): Promise<void>;
  portalView(guest: number, view: PortalView): void;
  /** Another card shows the page now, and has not heard what it asks of the person. */
  portalAskAgain(guest: number): void;
  portalTab(guest: number, tab: number, close?: boolean): void;
  /** `byAgent`: it is not the person who does it. */
  portalInput(guest: number, tab: number | null, input: PortalInput, byAgent: boolean): Promise<PortalAnswer>;
  /** Whether the person's keys go to it now. */
  portalKeyboard(guest: number, has: boolean): void;
  /** With the system's clipboard, which the page itself does not reach. */
  portalEdit(guest: number, command: 'copy' | 'cut' | 'paste' | 'selectAll'): Promise<void>;
  portalFind(guest: number, text: string, forward: boolean, fresh: boolean): Promise<PortalFound>;
  /** The person's choice in what a `PortalSigned` asked for; null: a click on the notice that it told of. */
  portalChosen(guest: number, tab: number, context: number, id: number, value: number | string | null): void;
  portalCopyImage(guest: number, address: string): Promise<void>;
  /** PNG in base64; `size`: of its longest side. */
  portalCapture(guest: number, size: number): Promise<string | null>;
  portalForget(node: string, profile?: boolean): Promise<void>;
  portalMoveCookies(node: string, profile: string): Promise<void>;
  portalPermissionAnswer(id: number, allowed: boolean): void;
  portalRemember(guest: number, origin: string, kind: PortalPermission, allowed: boolean): void;
  portalShowDownload(path: string): Promise<void>;
  portalDialogAnswer(id: number, answer: string | null): void;
  portalNotify(notice: PortalNotice): void;
  /** A host that counts as the messenger's site, for tests. */
  portalWhatsAppTestHost(): Promise<string | null>;

  portalAgentScript(guest: number, tab: number | null, code: string, world: 'page' | 'own'): Promise<PortalAnswer>;
  portalShot(guest: number, tab: number | null, shot: { full?: boolean }): Promise<PortalAnswer<string>>;
  portalTabs(guest: number): Promise<PortalTab[]>;
  portalSiteCookies(guest: number, url: string): Promise<PortalAnswer<PortalCookie[]>>;
  portalNetwork(guest: number, tab: number | null, limit: number): Promise<PortalAnswer<PortalRequest[]>>;
  /** The latest lines of its console, the last one last. */
  portalConsole(guest: number, limit: number): Promise<PortalAnswer<string[]>>;

  onPortalState: Listen<PortalState>;
  onPortalSign: Listen<PortalSigned>;
  onPortalGone: Listen<{ guest: number }>;
  onPortalPermission: Listen<PortalAsked>;
  onPortalDownload: Listen<PortalDownload>;
  onPortalDialog: Listen<PortalDialog>;
  /** The page no longer waits for an answer to this question. */
  onPortalMoot: Listen<{ id: number }>;
  onPortalNotificationClick: Listen<{ node: string; id: string }>;
}
