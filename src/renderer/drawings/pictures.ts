// Picture files that are put into a drawing.

import type { DroppedPicture } from '../../shared/drawings.ts';

const TYPES: ReadonlySet<string> = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/svg+xml']);
const MOST_BYTES = 8 * 1024 * 1024;

export const isPicture = ({ size, type }: File): boolean => TYPES.has(type) && size <= MOST_BYTES;

export function fileToDataURL(file: File, name: string): Promise<DroppedPicture> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve({ name: file.name || name, url: String(reader.result) });
    reader.onerror = () => reject(reader.error ?? new Error(file.name));
    reader.readAsDataURL(file);
  });
}
