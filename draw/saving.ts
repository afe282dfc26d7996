// Hands the drawing to the window: when the pen is lifted, or when nothing has changed for a moment.

import { hashElementsVersion } from '@excalidraw/excalidraw';
import { MOST_DRAWING_BYTES, type DrawPicture, type Scene } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';
import { post } from './link.ts';
import { tooBig } from './notices.ts';
import type { Whiteboard } from './whiteboard.ts';

const PAUSE_MS = 500;
/** Who writes a long text without a pause must not lose it. */
const LONGEST_MS = 3000;
/** For so long a deleted element is still told of, so that no other edit brings it back. */
const REMEMBER_MS = 3_600_000;

export class Saving {
  private readonly board: Whiteboard;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** When the first change was made that is not handed over. */
  private since = 0;
  private handed: number | null = null;
  /** Pictures that the window was given already. */
  private readonly known = new Set<string>();

  constructor(board: Whiteboard) {
    this.board = board;
    board.changed = () => this.changed();
    addEventListener('pointerup', () => setTimeout(() => this.isWaiting && this.now()));
    addEventListener('blur', () => this.isWaiting && this.now());
  }

  /** The drawing has come from the window. `more`: the page has something that the window does not know. */
  begin(scene: Scene | null, more: boolean): void {
    this.handed = more ? -1 : this.version;
    if (scene) this.know(scene);
    this.changed();
  }

  know({ files }: Scene): void {
    for (const id of Object.keys(files)) this.known.add(id);
  }

  /** These pictures did not arrive. */
  again(missing: readonly string[]): void {
    const { pictures } = this.board;
    const here = missing.filter((id) => pictures[id]);
    for (const id of here) this.known.delete(id);
    if (here.length > 0) this.handOver();
  }

  now(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (this.handed !== null && this.version !== this.handed) this.handOver();
  }

  private get isWaiting(): boolean {
    return this.timer !== undefined;
  }

  private get version(): number {
    return hashElementsVersion(this.board.elements);
  }

  private changed(): void {
    if (this.handed === null || this.version === this.handed) return;
    const now = performance.now();
    if (!this.isWaiting) this.since = now;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.now(), Math.min(PAUSE_MS, this.since + LONGEST_MS - now));
  }

  private handOver(): void {
    const { elements, pictures } = this.board;
    this.handed = this.version;
    const since = Date.now() - REMEMBER_MS;
    const kept = elements.filter(({ isDeleted, updated }) => !isDeleted || updated > since);
    const shown = [...new Set(kept.flatMap((element) => pictureOf(element) ?? []))].flatMap((id) => pictures[id] ?? []);
    const size = shown.reduce((sum, { dataURL }) => sum + dataURL.length, JSON.stringify(kept).length);
    tooBig.show(size > MOST_DRAWING_BYTES);
    if (size > MOST_DRAWING_BYTES) return;
    const files = Object.fromEntries(
      shown.filter(({ id }) => !this.known.has(id)).map((file) => [file.id, plain(file)]),
    );
    const scene = { elements: kept, files } as unknown as Scene;
    this.know(scene);
    post({ type: 'save', scene, count: elements.filter(({ isDeleted }) => !isDeleted).length });
  }
}

const pictureOf = (element: Element): string | null =>
  element.type === 'image' && !element.isDeleted ? element.fileId : null;

const plain = ({ created, dataURL, id, mimeType }: DrawPicture): DrawPicture => ({ id, mimeType, dataURL, created });
