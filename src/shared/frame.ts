/*
 * Turns unknown values into points and rectangles field by field, handing down a path such as
 * `frame.w` so that a failed check can tell where it failed.
 */
import { num, obj, ProtocolError } from './validate.ts';

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly w: number;
  readonly h: number;
}

/** A rectangle, in canvas units unless its name tells otherwise. */
export interface Frame extends Point, Size {}

export function parsePoint(value: unknown, path: string): Point {
  const { x, y } = obj(value, path);
  return { x: num(x, `${path}.x`), y: num(y, `${path}.y`) };
}

export function parseFrame(value: unknown, path = 'frame'): Frame {
  const frame = obj(value, path);
  const w = num(frame.w, `${path}.w`);
  const h = num(frame.h, `${path}.h`);
  // Zero passes, so an empty rectangle is valid; only sizes below zero are refused.
  if (w < 0 || h < 0) throw new ProtocolError(`${path}: tamanho negativo`);
  return { x: num(frame.x, `${path}.x`), y: num(frame.y, `${path}.y`), w, h };
}
