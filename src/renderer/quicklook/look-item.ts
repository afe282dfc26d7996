import { report } from '../../shared/report.ts';
import { native } from '../base/native.ts';
import { openPath } from '../ui/open-guard.ts';

/** A file of this computer. */
export interface LocalFile {
  readonly name: string;
  /** From the top of the computer on. */
  readonly path: string;
  /** It was brought here to be looked at: this removes it. */
  readonly remove?: () => void;
}

export type LookKind = 'image' | 'video' | 'pdf';

export interface LookItem {
  readonly name: string;
  /** Where its bytes are fetched. */
  readonly url: string;
  /** Left out, its name decides. */
  readonly kind?: LookKind;
  /** Opens it with the system's application. */
  readonly open?: () => void;
  /** Nobody looks at it any more. */
  readonly closed?: () => void;
}

const EXTENSIONS: Readonly<Record<LookKind, readonly string[]>> = {
  image: ['png', 'jpg', 'jpeg', 'gif', 'webp', 'bmp', 'svg', 'ico', 'avif', 'heic', 'tif', 'tiff'],
  video: ['mp4', 'm4v', 'mov', 'webm', 'ogv', 'mkv'],
  pdf: ['pdf'],
};

/** Null: the file is tried as a text. */
export function lookKind(name: string): LookKind | null {
  const dot = name.lastIndexOf('.');
  const extension = dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
  const kinds = Object.keys(EXTENSIONS) as LookKind[];
  return kinds.find((kind) => EXTENSIONS[kind].includes(extension)) ?? null;
}

/** Those that the window may show, in their order. */
export async function itemsOf(files: readonly LocalFile[]): Promise<LookItem[]> {
  const urls = await Promise.all(files.map(({ path }) => native().lookURL(path)));
  return files.flatMap(({ name, path, remove }, index) => {
    const url = urls[index];
    if (!url) return [];
    let isOpen = false; // in an application, which goes on when Quick Look is closed
    const open = () => {
      isOpen = true;
      void openPath(path).catch(report);
    };
    return [{ name, url, open, closed: () => isOpen || remove?.() }];
  });
}
