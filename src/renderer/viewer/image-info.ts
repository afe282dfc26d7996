import { byteCount } from '../../shared/byte-count.ts';
import { FilePath } from '../../shared/file-paths.ts';
import type { Language } from '../base/i18n.ts';

/** A line about a picture. Empty when the browser cannot read it. */
export async function imageInfo(url: string, bytes: number, path: string, language: Language): Promise<string> {
  const image = new Image();
  image.src = url;
  try {
    await image.decode();
  } catch {
    return '';
  }
  const extension = FilePath.name(path).split('.').at(-1)!.toUpperCase();
  return `${image.naturalWidth} × ${image.naturalHeight} · ${extension} · ${byteCount(bytes, language)}`;
}
