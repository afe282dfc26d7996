// Pictures that come from elsewhere, in a size that a drawing can hold: to the pointer, or into the middle of the view.

import { CaptureUpdateAction, convertToExcalidrawElements } from '@excalidraw/excalidraw';
import { isPicture, type DrawPicture, type DroppedPicture } from '../src/shared/drawings.ts';
import type { Point } from '../src/shared/workspace.ts';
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

/**
 * The component makes no step of the pictures that it takes itself: an undo would take them back with what was drawn after
 * them, and not before.
 */
export function takePictures(board: Whiteboard): void {
  let pointer: Point | undefined;
  const follow = ({ clientX: x, clientY: y }: MouseEvent): void => void (pointer = { x, y });
  const take = (event: Event, data: DataTransfer | null): void => {
    const pictures = [...(data?.files ?? [])].filter(isPicture);
    if (pictures.length === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    void Promise.all(pictures.map(async (file) => ({ name: file.name, url: await dataURLOf(file) })))
      .then((dropped) => addPictures(board, dropped, pointer))
      .catch(reportError);
  };
  addEventListener('pointermove', follow, true);
  const pasted = (event: ClipboardEvent): void => {
    const { clipboardData } = event;
    if (!clipboardData?.types.includes('text/plain')) take(event, clipboardData); // cells of a table bring a picture too
  };
  addEventListener('paste', pasted, true);
  addEventListener(
    'drop',
    (event) => {
      follow(event);
      take(event, event.dataTransfer);
    },
    true,
  );
}

/** `at`: a point of the page. */
export async function addPictures(board: Whiteboard, dropped: readonly DroppedPicture[], at?: Point): Promise<void> {
  const drawn = await Promise.all(dropped.map(prepared));
  const { height, offsetLeft, offsetTop, scrollX, scrollY, width, zoom } = board.api.getAppState();
  const view = { w: width / zoom.value, h: height / zoom.value };
  const middle = at
    ? { x: (at.x - offsetLeft) / zoom.value, y: (at.y - offsetTop) / zoom.value }
    : { x: view.w / 2, y: view.h / 2 };
  const sized = drawn.map(({ h, picture, w }) => {
    const scale = Math.min(1, (view.w * SHARE) / w, (view.h * SHARE) / h);
    return { picture, w: w * scale, h: h * scale };
  });
  let x = middle.x - scrollX - sized.reduce((sum, { w }) => sum + w + GAP, -GAP) / 2;
  const made = convertToExcalidrawElements(
    sized.map(({ h, picture, w }) => {
      const element = { type: 'image', fileId: picture.id, x, y: middle.y - scrollY - h / 2, width: w, height: h };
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
