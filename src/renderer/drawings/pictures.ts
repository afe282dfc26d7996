// Picture files that are put into a drawing.

import type { DroppedPicture } from '../../shared/drawings.ts';

export function fileToDataURL(file: File, name: string): Promise<DroppedPicture> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // The file's own name wins, and `name` steps in only when that is empty. readAsDataURL gives
    // text, so String() merely settles the type.
    reader.onload = () => resolve({ name: file.name || name, url: String(reader.result) });
    reader.onerror = () => reject(reader.error ?? new Error(file.name));
    reader.readAsDataURL(file);
  });
}
