import type { FileRef } from '../../../shared/files.ts';
import { LOCAL } from '../../../shared/target.ts';

/** What a copy put on the system's clipboard: files of this computer, or the paths of files elsewhere as text. */
export type Written = { readonly files: readonly string[] } | { readonly text: string } | null;

/** The system's clipboard, as it is now. */
export interface SystemClipboard {
  files(): Promise<readonly { readonly path: string; readonly isFolder: boolean }[]>;
  text(): Promise<string>;
}

/**
 * The files that a tree of this window copied last. They know their machine, which the system's clipboard cannot tell; they
 * count for as long as it still holds what the copy put there.
 */
export class FileClipboard {
  private refs: readonly FileRef[] = [];
  private written: Written = null;
  /** Who copies and pastes at once means the new files. */
  private copying: Promise<unknown> = Promise.resolve();

  copy(refs: readonly FileRef[], writing: Promise<Written>): Promise<void> {
    const copied = writing.then((written) => {
      this.refs = refs.map((ref) => ({ ...ref }));
      this.written = written;
    });
    this.copying = copied.catch(() => {});
    return copied;
  }

  /** What a paste takes now. */
  async current(system: SystemClipboard): Promise<readonly FileRef[]> {
    await this.copying;
    const { refs, written } = this;
    const files = await system.files();
    if (files.length > 0) {
      const ours = written && 'files' in written && isExactly(written.files, files);
      return ours && refs.length > 0 ? refs : files.map(({ path, isFolder }) => ({ target: LOCAL, path, isFolder }));
    }
    const copied = refs.length > 0 && written && 'text' in written;
    return copied && (await system.text()) === written.text ? refs : [];
  }
}

const isExactly = (written: readonly string[], files: readonly { readonly path: string }[]): boolean =>
  files.length === written.length && files.every(({ path }) => written.includes(path));

export const fileClipboard = new FileClipboard();
