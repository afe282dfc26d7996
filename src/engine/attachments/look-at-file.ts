// What a file card shows of a file, and how large the card becomes.
import { readFile, stat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import type { Size } from '../../shared/frame.ts';
import { readText } from '../files/text-format.ts';

export interface SeenFile {
  readonly path: string;
  readonly name: string;
  /** "image", "video", "pdf", "folder" or "other" */
  readonly kind: string;
  readonly size: number;
  /** The window can edit it. */
  readonly text: boolean;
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
const CARDS: Readonly<Record<string, Size>> = { video: { w: 480, h: 300 }, pdf: { w: 480, h: 640 } };
const PICTURE: Size = { w: 480, h: 360 - AROUND };
const LEAST: Size = { w: 180, h: 60 };
/** The window shows no longer texts. */
const MOST_TEXT = 2 * 1024 * 1024;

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

/** `name`: under which the file was known where it comes from. */
export async function lookAtFile(path: string, name = basename(path)): Promise<SeenFile> {
  const found = await stat(path);
  const { size } = found;
  if (found.isDirectory()) return { path, name, kind: 'folder', size: 0, text: false, card: ICON };
  const kind = kindOf(name);
  const card = kind === 'image' ? pictureCard(await pictureSize(path)) : (CARDS[kind] ?? ICON);
  const mayBeText = kind === 'other' && found.isFile() && size <= MOST_TEXT;
  return { path, name, kind, size, text: mayBeText && readText(await readFile(path)) !== null, card };
}
