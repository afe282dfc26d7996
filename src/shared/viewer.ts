// What the window and the file pane's page tell each other. The window shows a file, and the page says what the person does
// with it. The window never trusts the page's path: it asks the engine for its own.

import type { FileVersion } from './files.ts';
import type { FileDiff, GitChange } from './git.ts';

/** A terminal that the person can send something to from a tree. */
export interface TreeAgent {
  readonly id: string;
  readonly title: string;
  /** The agent's name, or "Terminal". */
  readonly kind: string;
  /** Linked to the tree by a cable. Without any such, all agents of the tree's machine are offered. */
  readonly linked: boolean;
}

/** The lines of git's markers around a conflict, counted from 1. */
export interface ConflictLines {
  readonly start: number;
  /** What both sides began from follows it. */
  readonly base?: number;
  readonly separator: number;
  readonly end: number;
}

export interface PaneConflict extends ConflictLines {
  readonly oursLabel: string;
  readonly theirsLabel: string;
}

export type PaneKind = 'text' | 'image' | 'binary' | 'toobig' | 'missing' | 'error';

/** A file as the page shows it. */
export interface PaneFile {
  readonly path: string;
  readonly name: string;
  /** Its folder, as far as it helps to tell where it lies. */
  readonly dir: string;
  /** Its path in the repository, or in the tree. */
  readonly relative: string;
  readonly kind: PaneKind;
  /** Sizes as people read them: the file's, and the greatest that the pane shows. */
  readonly size: string;
  readonly limit: string;
  readonly mode: 'file' | 'diff';
  readonly fontSize: number;
  /** The same file again: it stays where it is scrolled to. */
  readonly keepPosition: boolean;
  readonly agents: readonly TreeAgent[];
  readonly branch: string;
  readonly editable: boolean;
  readonly encoding?: string;
  readonly eol?: 'CRLF' | 'LF';
  /** Why the text cannot be edited. */
  readonly readonly?: string;
  readonly version?: FileVersion;
  /** Where a link leads. */
  readonly link?: string;
  /** Left out when the page has this very version. */
  readonly text?: string;
  /** An unsaved edit that the page lost, and the version that it began from. */
  readonly draft?: string;
  readonly draftBase?: FileVersion;
  /** A data URL, and a line about it. */
  readonly image?: string;
  readonly imageInfo?: string;
  readonly message?: string;
  readonly change?: GitChange;
  readonly letter?: string;
  readonly changeWords?: string;
  readonly diff?: FileDiff;
  /** The command that the diff stands for. */
  readonly diffCommand?: string;
  readonly conflicts?: readonly PaneConflict[];
}

/** What the window may call on the page, each with its one argument. */
export interface ViewerCalls {
  show: PaneFile;
  /** Another file is being read: what is typed until it comes would be lost. */
  leaving: { readonly name: string };
  setAgents: readonly TreeAgent[];
  /** Which agents got a question; the page shows `message` when none did. */
  asked: { readonly reached: readonly string[]; readonly message?: string };
  /** Answered by the message "save". */
  save: null;
  saved: { readonly version: FileVersion };
  notSaved: { readonly message: string };
  /** A save found that the file is no longer what the edit began from. */
  changed: { readonly missing?: true };
  /** The edit goes. */
  discard: null;
  /** What the person typed for the text before they were back in it. */
  type: string;
}

export type ViewerFn = keyof ViewerCalls;

const FNS: Readonly<Record<ViewerFn, true>> = {
  show: true,
  leaving: true,
  setAgents: true,
  asked: true,
  save: true,
  saved: true,
  notSaved: true,
  changed: true,
  discard: true,
  type: true,
};

export const isViewerFn = (name: unknown): name is ViewerFn => typeof name === 'string' && Object.hasOwn(FNS, name);

/** A text on its way to the disk. `base` is the version that the edit began from. */
export interface EditedText {
  readonly path: string;
  readonly text: string;
  readonly base: FileVersion | null;
}

/** What the page says. */
export type ViewerMessage =
  | { readonly type: 'ready' | 'close' | 'quickLook' }
  /** A text was shown without its text, and the page has no editor for it. */
  | { readonly type: 'needText'; readonly path: string }
  | { readonly type: 'mode'; readonly diff: boolean }
  | { readonly type: 'fontSize'; readonly value: number }
  | {
      readonly type: 'ask';
      /** Lines, counted from 1. */
      readonly from: number;
      readonly to: number;
      readonly excerpt: string;
      readonly comment: string;
      readonly agents: readonly string[];
      readonly language: string;
    }
  | { readonly type: 'keep'; readonly side: 'ours' | 'theirs' }
  | { readonly type: 'resolve'; readonly agent: string }
  | { readonly type: 'dirty'; readonly path: string; readonly dirty: boolean }
  | ({ readonly type: 'draft' } & EditedText)
  | ({ readonly type: 'save'; readonly force?: true } & EditedText)
  | { readonly type: 'focus'; readonly focused: boolean }
  | { readonly type: 'find'; readonly open: boolean }
  | { readonly type: 'jsError'; readonly text: string };

export const FONT_SIZES = { least: 9, most: 24, usual: 12.5, step: 0.5 } as const;
