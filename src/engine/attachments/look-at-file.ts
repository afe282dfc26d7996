// What a file card shows of a file, and how large the card becomes.
import { stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import type { Size } from '../../shared/frame.ts';

export interface SeenFile {
  readonly path: string;
  readonly name: string;
  /** "image", "video", "pdf", "folder" or "other" */
  readonly kind: string;
  readonly size: number;
  /** Of the new card. */
  readonly card: Size;
}

/** Only what the window can show itself. */
const KINDS: Readonly<Record<string, readonly string[]>> = {
  image: ['.png', '.jpg', '.jpeg', '.jpe', '.jfif', '.gif', '.webp', '.bmp', '.svg', '.ico', '.avif'],
  video: ['.mp4', '.m4v', '.mov', '.qt', '.webm', '.mkv', '.ogv'],
  pdf: ['.pdf'],
};

/** The tab above the content, and the foot below it. */
const AROUND = 34 + 28;
const ICON: Size = { w: 240, h: 160 };
const VIDEO: Size = { w: 480, h: 300 };
const PICTURE: Size = { w: 480, h: 360 - AROUND };
const LEAST: Size = { w: 180, h: 60 };

function kindOf(path: string): string {
  const ending = extname(path).toLowerCase();
  return Object.keys(KINDS).find((kind) => KINDS[kind]!.includes(ending)) ?? 'other';
}

/** The picture's own proportions, never larger than itself. */
export function pictureCard({ w, h }: Size): Size {
  const scale = Math.min(1, PICTURE.w / w, PICTURE.h / h);
  return { w: Math.round(Math.max(LEAST.w, w * scale)), h: Math.round(Math.max(LEAST.h, h * scale)) + AROUND };
}

async function pictureSize(path: string): Promise<Size> {
  try {
    const { default: sharp } = await import('sharp'); // a large library that most starts never need
    const { width, height, orientation = 1 } = await sharp(path).metadata();
    return orientation > 4 ? { w: height, h: width } : { w: width, h: height }; // it lies on its side
  } catch {
    return PICTURE;
  }
}

export async function lookAtFile(path: string): Promise<SeenFile> {
  const found = await stat(path);
  const name = basename(path);
  if (found.isDirectory()) return { path, name, kind: 'folder', size: 0, card: ICON };
  const kind = kindOf(path);
  const card = kind === 'image' ? pictureCard(await pictureSize(path)) : kind === 'video' ? VIDEO : ICON;
  return { path, name, kind, size: found.size, card };
}
