import type { Camera, Frame } from '../../shared/workspace.ts';
import type { Point } from './rects.ts';

// The window's camera: a canvas point p shows at the window point (x + p.x × zoom, y + p.y × zoom). The engine keeps
// another record of the same shape, the canvas point at the corner of the view; it is read once, by `fromEngineCamera`.

/** A rectangle of the window, in window pixels. */
export interface ViewArea {
  left: number;
  top: number;
  w: number;
  h: number;
}

export const MIN_ZOOM = 0.2;
export const MAX_ZOOM = 2;

export const clampZoom = (zoom: number): number => Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, zoom));

export function toWorld(cam: Camera, sx: number, sy: number): Point {
  return { x: (sx - cam.x) / cam.zoom, y: (sy - cam.y) / cam.zoom };
}

export function toScreen(cam: Camera, wx: number, wy: number): Point {
  return { x: cam.x + wx * cam.zoom, y: cam.y + wy * cam.zoom };
}

/** Where a canvas rectangle shows in the window. */
export function screenFrame(cam: Camera, frame: Frame): Frame {
  return { ...toScreen(cam, frame.x, frame.y), w: frame.w * cam.zoom, h: frame.h * cam.zoom };
}

/** Zooms about a window point: what is under it stays under it. */
export function zoomAt(cam: Camera, sx: number, sy: number, factor: number): Camera {
  const zoom = clampZoom(cam.zoom * factor);
  if (zoom === cam.zoom) return cam;
  const under = toWorld(cam, sx, sy);
  return { x: sx - under.x * zoom, y: sy - under.y * zoom, zoom };
}

export function zoomCentered(cam: Camera, zoom: number, area: ViewArea): Camera {
  return zoomAt(cam, area.left + area.w / 2, area.top + area.h / 2, clampZoom(zoom) / cam.zoom);
}

/** The canvas rectangle in view, in whole units. */
export function visibleRect(cam: Camera, area: ViewArea): Frame {
  return {
    x: Math.round((area.left - cam.x) / cam.zoom) + 0,
    y: Math.round((area.top - cam.y) / cam.zoom) + 0,
    w: Math.round(area.w / cam.zoom),
    h: Math.round(area.h / cam.zoom),
  };
}

/** The zoom factor of one mouse notch. */
export const NOTCH_FACTOR = 1.12;

/** Wheel deltas in pixels; `deltaMode` is 0 for pixels, 1 for lines, 2 for pages. */
export const wheelPixels = (delta: number, deltaMode: number): number => delta * ([1, 16, 400][deltaMode] ?? 1);

export const pinchZoom = (pixels: number): number => Math.exp(-0.01 * pixels);

/** For a wheel event that comes alone, without the gesture around it: a large delta is one notch of a mouse. */
export function wheelZoomFactor(deltaY: number, deltaMode: number): number {
  const pixels = wheelPixels(deltaY, deltaMode);
  return Math.abs(pixels) >= 50 ? NOTCH_FACTOR ** -Math.sign(pixels) : pinchZoom(pixels);
}

export function fromEngineCamera(camera: Camera, left = 0): Camera {
  const zoom = clampZoom(camera.zoom || 1);
  return { x: left - camera.x * zoom, y: -camera.y * zoom + 0, zoom };
}

/** The camera that centres a canvas rectangle in a rectangle of the window. */
export function centred(frame: Frame, area: Frame, zoom: number): Camera {
  return {
    x: area.x + area.w / 2 - (frame.x + frame.w / 2) * zoom,
    y: area.y + area.h / 2 - (frame.y + frame.h / 2) * zoom,
    zoom,
  };
}

/** The camera that shows a frame whole, at most at its own size. */
export function focusCamera(frame: Frame, area: Frame, margin = 40): Camera {
  const across = (area.w - 2 * margin) / Math.max(1, frame.w);
  const down = (area.h - 2 * margin) / Math.max(1, frame.h);
  return centred(frame, area, clampZoom(Math.min(1, across, down)));
}
