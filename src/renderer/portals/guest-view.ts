// The border between a portal's card and whatever shows its page. The card knows nothing of how that is done.
import type {
  PortalAsked,
  PortalCookie,
  PortalDialog,
  PortalDownload,
  PortalFound,
  PortalGo,
  PortalInput,
  PortalRequest,
  PortalSigned,
  PortalState,
  PortalTab,
} from '../../shared/portal-bridge.ts';
import type { Signal } from '../../shared/signal.ts';
import type { Target } from '../../shared/target.ts';
import type { Point, Size } from '../../shared/workspace.ts';

export interface GuestPlace {
  readonly node: string;
  /** Null: the card's own cookies and site data. */
  readonly profile: string | null;
  readonly target: Target;
}

export interface GuestLook {
  readonly size: Size;
  readonly phone: boolean;
  readonly shown: boolean;
}

export interface GuestView {
  /** Shows the page, and takes mouse and keyboard for it. */
  readonly el: HTMLElement;
  /** Where the pointer was last, in the window. */
  readonly pointer: Point;
  /** 0 while there is no page. */
  readonly id: number;
  /** The last that `state` told. A page that comes with its card from another workspace has one from the beginning. */
  readonly latest: PortalState | null;
  /** Pictures so far. */
  readonly drawn: number;
  readonly state: Signal<PortalState>;
  readonly sign: Signal<PortalSigned>;
  readonly asked: Signal<PortalAsked>;
  readonly dialog: Signal<PortalDialog>;
  /** The page no longer waits for an answer to the question of this number. */
  readonly moot: Signal<number>;
  readonly download: Signal<PortalDownload>;
  /** The page ended by itself. */
  readonly gone: Signal<void>;

  /** Loads the page; the first time also whatever it takes to show one. */
  go(to: PortalGo): Promise<void>;
  look(look: GuestLook): void;
  focus(): void;
  /** A press that began before the page had the mouse. */
  press(event: PointerEvent): void;

  find(text: string, forward: boolean, fresh: boolean): Promise<PortalFound>;
  edit(command: 'copy' | 'cut' | 'paste' | 'selectAll'): Promise<void>;
  copyImage(address: string): Promise<void>;
  choose(from: PortalSigned, id: number, value: number | string | null): void;
  tab(tab: number, close?: boolean): void;

  // for agents; these fail with what the page said
  script(code: string): Promise<unknown>;
  input(input: PortalInput): Promise<void>;
  /** PNG in base64. */
  picture(): Promise<string>;
  tabs(): Promise<PortalTab[]>;
  cookies(url: string): Promise<PortalCookie[]>;
  requests(limit: number): Promise<PortalRequest[]>;
  /** The latest lines that the page has printed. */
  console(limit: number): Promise<string[]>;

  dispose(): void;
  /** The same, but the page stays open for the view that the card has in its next workspace. */
  leave(): void;
}
