export type { Point, Size } from '../../shared/frame.ts';
export * from '../../shared/rects.ts';
