// What the services of this process need of the desktop around them. The shell gives it; tests give small stand-ins.

import type { SystemClipboard, SystemNotice } from '../shell/index.ts';

export type { ClipboardFormats, SystemNotice } from '../shell/index.ts';

export type ClipboardAccess = Omit<SystemClipboard, 'handOver'>;

export interface OpenDialog {
  title?: string;
  /** The label of the dialog's button. */
  button?: string;
  several?: boolean;
  /** Where the dialog starts. */
  folder?: string;
}

export interface FileDialogs {
  /** The chosen paths: none when the person cancels or no window is there to ask. */
  pick(dialog: OpenDialog): Promise<string[]>;
}

export interface Opener {
  /** Opens a file or folder with the system's default application; fails when the system does. */
  openFile(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Hands an address to the program that the system has registered for it. */
  openAddress(address: string): Promise<void>;
}

export interface Notices {
  /** Null when this system shows no notifications. */
  show(notice: SystemNotice): Promise<{ close(): void } | null>;
}

/** The system's icon of a file, as PNG. */
export type FileIcon = (path: string, size: 'small' | 'large') => Promise<Uint8Array | null>;

export type Log = (...parts: unknown[]) => void;
