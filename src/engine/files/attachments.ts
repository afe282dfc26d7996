import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { FileInfo } from '../../shared/card-specs.ts';

export interface LocatedFile {
  readonly path: string;
  readonly name: string;
  readonly kind: string;
  readonly size: number;
  readonly exists: boolean;
}

/** Where the file of a card lies on this computer: in the engine's own folder, or where the person has it. */
export async function locateFile({ asset, path, name, kind, size }: FileInfo, folder: string): Promise<LocatedFile> {
  const place = asset ? join(folder, 'attachments', basename(asset)) : (path ?? '');
  const found = place ? await stat(place).catch(() => null) : null;
  return { path: place, name, kind, size: found?.size ?? size, exists: found !== null };
}
