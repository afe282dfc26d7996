// Pictures for an agent's chat, shrunk to what the agents accept.
import type { ChatImage } from '../shared/bridge.ts';
import { fieldsOf } from '../shared/validate.ts';

const MAX_SIDE = 2000;
const MAX_BYTES = 1_000_000;
const JPEG_QUALITIES = [85, 70, 55];

export function fittedSize(width: number, height: number): { width: number; height: number } {
  const scale = Math.min(1, MAX_SIDE / (Math.max(width, height) || 1));
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

export interface Picture {
  mediaType: string;
  bytes: Uint8Array;
}

/** Gives the picture unchanged when it is small enough, cannot be decoded, or does not get smaller. */
export async function fitChatImage(picture: Picture): Promise<Picture> {
  if (picture.mediaType === 'image/gif') return picture; // its animation would be lost
  try {
    const best = await smallest(picture);
    return best.bytes.length < picture.bytes.length ? best : picture;
  } catch {
    return picture;
  }
}

async function smallest(picture: Picture): Promise<Picture> {
  const { default: sharp } = await import('sharp'); // a large library that most starts never need
  const source = sharp(picture.bytes).autoOrient();
  const { autoOrient } = await source.metadata();
  const { width, height } = autoOrient;
  if (Math.max(width, height) <= MAX_SIDE && picture.bytes.length <= MAX_BYTES) return picture;
  const target = fittedSize(width, height);
  const image = target.width < width ? source.resize({ ...target, fit: 'fill' }) : source;
  let best: Picture = { mediaType: 'image/png', bytes: await image.clone().png().toBuffer() };
  for (const quality of JPEG_QUALITIES) {
    if (best.bytes.length <= MAX_BYTES) break;
    const bytes = await image.clone().flatten({ background: 'white' }).jpeg({ quality }).toBuffer();
    if (bytes.length < best.bytes.length) best = { mediaType: 'image/jpeg', bytes };
  }
  return best;
}

export function toChatImage({ mediaType, bytes }: Picture): ChatImage {
  return { mediaType, data: Buffer.from(bytes).toString('base64') };
}

/** The same for a picture that a page hands over; null when it is none. */
export async function fitPageImage(image: unknown): Promise<ChatImage | null> {
  const { mediaType, data } = fieldsOf(image);
  if (typeof mediaType !== 'string' || typeof data !== 'string') return null;
  return toChatImage(await fitChatImage({ mediaType, bytes: Buffer.from(data, 'base64') }));
}
