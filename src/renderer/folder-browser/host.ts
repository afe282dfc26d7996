// What the folder browser needs of the window around it, and how others reach it.
import type { Target } from '../../shared/target.ts';
import type { EngineApi } from '../base/engine-api.ts';

export interface FolderBrowserHost extends EngineApi {
  machineName(target: Target): string;
}

export interface BrowseOptions {
  /** The panel fills this element instead of standing over the window. */
  readonly into?: HTMLElement;
  /** Closes the browser without a choice. */
  readonly signal?: AbortSignal;
}

/** The chosen folder, its home written as "~"; null when the person gave up. */
export type BrowseFolder = (
  host: FolderBrowserHost,
  target: Target,
  start: string,
  options?: BrowseOptions,
) => Promise<string | null>;

/** The browser loads after the window's start; the window fills in how. */
export const folderBrowser: { load: () => Promise<BrowseFolder> } = {
  load: () => Promise.reject(new Error('this window has no folder browser')),
};
