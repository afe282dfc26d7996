// Pictures that were dropped on the card or pasted: each comes into the middle of the view, in a size that a drawing can hold.

import { CaptureUpdateAction, convertToExcalidrawElements } from '@excalidraw/excalidraw';
import type { DrawPicture, DroppedPicture } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';
import { dataURLOf } from './exported.ts';
import type { Whiteboard } from './whiteboard.ts';

const MOST_PIXELS = 1440;
/** Of the visible part, beside each other pictures stay readable. */
const SHARE = 0.5;
const GAP = 24;

interface Drawn {
  readonly picture: DrawPicture;
  readonly w: number;
  readonly h: number;
}

export async function addPictures(board: Whiteboard, dropped: readonly DroppedPicture[]): Promise<void> {
  const drawn = await Promise.all(dropped.map(prepared));
  const { height, scrollX, scrollY, width, zoom } = board.api.getAppState();
  const view = { w: width / zoom.value, h: height / zoom.value };
  const sized = drawn.map(({ h, picture, w }) => {
    const scale = Math.min(1, (view.w * SHARE) / w, (view.h * SHARE) / h);
    return { picture, w: w * scale, h: h * scale };
  });
  let x = view.w / 2 - scrollX - sized.reduce((sum, { w }) => sum + w + GAP, -GAP) / 2;
  const made = convertToExcalidrawElements(
    sized.map(({ h, picture, w }) => {
      const element = { type: 'image', fileId: picture.id, x, y: view.h / 2 - scrollY - h / 2, width: w, height: h };
      x += w + GAP;
      return { ...element, status: 'saved' } as never;
    }),
  ) as readonly Element[];
  board.addPictures(Object.fromEntries(sized.map(({ picture }) => [picture.id, picture])));
  board.api.updateScene({
    elements: [...board.elements, ...made],
    appState: { selectedElementIds: Object.fromEntries(made.map(({ id }) => [id, true as const])) },
    captureUpdate: CaptureUpdateAction.IMMEDIATELY,
  });
}

/** The drawing component would add them in a step that cannot be taken back. Beside a text it decides which of both is meant. */
export function pastePictures(board: Whiteboard): void {
  const pasted = (event: ClipboardEvent): void => {
    const { files, types } = event.clipboardData!;
    const pictures = [...files].filter(({ type }) => type.startsWith('image/'));
    if (pictures.length === 0 || types.includes('text/plain')) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    Promise.all(pictures.map(async (file) => ({ name: file.name, url: await dataURLOf(file) })))
      .then((read) => addPictures(board, read))
      .catch(reportError);
  };
  addEventListener('paste', pasted, true);
}

/** Drawings know no animation, and little use for more pixels than a screen has. */
async function prepared({ url }: DroppedPicture): Promise<Drawn> {
  const image = new Image();
  image.src = url;
  await image.decode();
  const { naturalHeight, naturalWidth } = image;
  const [w, h] = [naturalWidth || MOST_PIXELS / 4, naturalHeight || MOST_PIXELS / 4]; // some vector pictures have no size
  const scale = Math.min(1, MOST_PIXELS / Math.max(w, h));
  const dataURL = scale < 1 ? shrunk(image, Math.round(w * scale), Math.round(h * scale)) : url;
  const mimeType = /^data:([^;,]+)/.exec(dataURL)?.[1] ?? 'image/png';
  const picture = { id: await idOf(dataURL), mimeType, dataURL, created: Date.now() };
  return { picture, w: w * scale, h: h * scale };
}

function shrunk(image: HTMLImageElement, width: number, height: number): string {
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width, height });
  canvas.getContext('2d')!.drawImage(image, 0, 0, width, height);
  return canvas.toDataURL('image/webp', 0.9);
}

async function idOf(content: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-1', new TextEncoder().encode(content));
  return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
