// The content of a drawing, as the whiteboard's page and the engine hold it, and what page and window tell each other.

import { listOf, mapOf, oneOf, recordOf, type RecordOf } from './record.ts';
import { num, obj, str } from './validate.ts';

/** A whole drawing as text, pictures included: one message to the engine holds a little more. */
export const MOST_DRAWING_BYTES = 12 * 1024 * 1024;

/** Whatever the whiteboard puts into it; only these few fields mean something to others. */
export type DrawElement = Readonly<Record<string, unknown>> & { readonly id: string };

const parseElement = (value: unknown, path: string): DrawElement => {
  const element = obj(value, path);
  return { ...element, id: str(element.id, `${path}.id`) };
};

const parsePicture = recordOf({ id: str, mimeType: str, dataURL: str, created: num });
export type DrawPicture = ReturnType<typeof parsePicture>;

const SCENE = { elements: listOf(parseElement), files: mapOf(parsePicture) };

/** `files`: the pictures by their ids. A save may leave out those that the engine has. */
export type Scene = RecordOf<typeof SCENE>;
export const parseScene = recordOf(SCENE);

/** Revision 0: nobody has saved it yet. The scene may still hold something: a copied card begins with it. */
export interface LoadedDrawing {
  readonly rev: number;
  readonly scene: Scene | null;
}

export const parseLoadedDrawing = recordOf({
  rev: num,
  scene: (value: unknown, path: string) => (value == null ? null : parseScene(value, path)),
});

/** `missing`: pictures that the drawing shows and the engine does not have. */
export const parseSavedDrawing = recordOf({ rev: num, missing: listOf(str) });

// What agents do with drawings.

export const DRAW_OPS = ['read', 'add', 'update', 'remove', 'diagram', 'image'] as const;
export type DrawOp = (typeof DRAW_OPS)[number];

export type DrawLook = 'sketch' | 'clean';

export const parseDrawCall = recordOf({
  id: str,
  workspace: str,
  node: str,
  look: oneOf('sketch', 'clean'),
  op: oneOf(...DRAW_OPS),
  args: obj,
});
export type DrawCall = ReturnType<typeof parseDrawCall>;

export const parseDrawingChanged = recordOf({ workspace: str, node: str, rev: num });

/** An element as agents write and read it. Places and sizes are those of the drawing. */
export interface ShortElement {
  readonly id?: string;
  readonly type: string;
  readonly x?: number;
  readonly y?: number;
  readonly w?: number;
  readonly h?: number;
  readonly text?: string;
  /** Of arrows and lines: the elements that they join. */
  readonly from?: string;
  readonly to?: string;
  readonly color?: string;
  readonly background?: string;
}

// Between page and window.

export interface DrawCamera {
  readonly x: number;
  readonly y: number;
  readonly zoom: number;
}

const PICTURES: ReadonlySet<string> = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp', 'image/svg+xml']);
const MOST_PICTURE_BYTES = 8 * 1024 * 1024;

/** Whether a file can be put into a drawing. */
export const isPicture = ({ size, type }: { readonly size: number; readonly type: string }): boolean =>
  PICTURES.has(type) && size <= MOST_PICTURE_BYTES;

export interface DroppedPicture {
  readonly name: string;
  readonly url: string;
}

/** What the window asks of the page. */
export interface DrawCalls {
  /** Once, after "ready". Without a camera the whole drawing shows. */
  load: { readonly scene: Scene | null; readonly look: DrawLook; readonly camera: DrawCamera | null };
  /** Somebody else has saved meanwhile: both edits stay. */
  merge: { readonly scene: Scene };
  add: { readonly pictures: readonly DroppedPicture[] };
  run: { readonly id: string; readonly op: DrawOp; readonly args: Readonly<Record<string, unknown>> };
  theme: 'dark' | 'light';
  /** Whether a mouse wheel zooms the drawing or moves it. */
  wheel: boolean;
  look: DrawLook;
  /** Hands over at once what has changed, then "flushed" with this number. */
  flush: number;
  /** The engine lacks these pictures. */
  pictures: readonly string[];
  /** How large the canvas around shows the page: it paints as sharply. */
  scale: number;
}
export type DrawFn = keyof DrawCalls;

const FNS: Readonly<Record<DrawFn, true>> = {
  ...{ load: true, merge: true, add: true, run: true, theme: true, wheel: true, look: true },
  ...{ flush: true, pictures: true, scale: true },
};
export const isDrawFn = (name: unknown): name is DrawFn => typeof name === 'string' && Object.hasOwn(FNS, name);

/** What the page tells the window. */
export type DrawMessage =
  | { readonly type: 'ready' | 'escape' }
  | { readonly type: 'save'; readonly scene: Scene; readonly count: number }
  | { readonly type: 'flushed'; readonly number: number }
  | { readonly type: 'camera'; readonly camera: DrawCamera }
  /** The person follows a link of an element. */
  | { readonly type: 'link'; readonly url: string }
  | { readonly type: 'look'; readonly look: DrawLook }
  | { readonly type: 'answer'; readonly id: string; readonly ok?: unknown; readonly err?: string }
  | { readonly type: 'jsError'; readonly text: string };

/** What the page's address carries beside the language. */
export const DRAW_TEXTS = ['hint', 'lookLabel', 'sketch', 'clean', 'tooBig'] as const;
export type DrawText = (typeof DRAW_TEXTS)[number];
