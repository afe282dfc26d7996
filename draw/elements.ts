/*
 * Gives the drawing modules one short name for the library's element type.
 */
import type { ExcalidrawElement } from '@excalidraw/excalidraw/element/types';

export type Element = ExcalidrawElement;
