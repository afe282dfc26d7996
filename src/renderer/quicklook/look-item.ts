import { report } from '../../shared/report.ts';
import { native } from '../base/native.ts';
import { openPath } from '../ui/open-guard.ts';

/** A file of this computer. */
export interface LocalFile {
  readonly name: string;
  /** From the top of the computer on. */
  readonly path: string;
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
  return files.flatMap(({ name, path }, index) => {
    const url = urls[index];
    return url ? [{ name, url, open: () => void openPath(path).catch(report) }] : [];
  });
}
