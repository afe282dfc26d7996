import type { VersionNow } from '../../../shared/files.ts';

/** The file that is open beside the tree, as the card keeps it current. */
export interface OpenFile {
  readonly path: string;
  /** Binary or very big: the engine would read it whole at every change of its folder, so it is not watched. */
  readonly isHeavy: boolean;
  /** Shown as text that can be edited: its version matters. */
  readonly editsText: boolean;
  /** It has unsaved edits. */
  readonly isDirty: boolean;
  /** Its editor has the keyboard. */
  readonly hasKeyboard: boolean;
  /** What the machine holds now. */
  versionNow(version: VersionNow): void;

  // What file operations tell it. They find it through `open-file-moves.ts`.

  /** Asks what becomes of unsaved edits. False: the person cancelled, or a save failed. */
  settle(): Promise<boolean>;
  /** The file has this path now. */
  movedTo(path: string): void;
  /** The file is gone. */
  close(): void;
}
