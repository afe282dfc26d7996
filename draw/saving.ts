// Hands the drawing to the window: when the pen is lifted, and while a text is written, since the page may end at any moment.

import { hashElementsVersion } from '@excalidraw/excalidraw';
import { MOST_DRAWING_BYTES, type DrawPicture, type Scene } from '../src/shared/drawings.ts';
import type { Element } from './elements.ts';
import { post } from './link.ts';
import { tooBig } from './notices.ts';
import type { Whiteboard } from './whiteboard.ts';

/** After the first change that was not handed over. */
const HAND_OVER_MS = 300;
/** A large drawing goes less often, but never later than this. So does one that the pen still draws. */
const LONGEST_MS = 3000;
/** Of the page's time. */
const SHARE = 0.02;
/** For so long a deleted element is still told of, so that no other edit brings it back. */
const REMEMBER_MS = 3_600_000;

export class Saving {
  private readonly board: Whiteboard;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** How long the page was busy with it last. */
  private took = 0;
  private isPenDown = false;
  private handed: number | null = null;
  /** Pictures that the window was given already. */
  private readonly known = new Set<string>();

  constructor(board: Whiteboard) {
    this.board = board;
    board.changed = () => this.changed();
    addEventListener('pointerdown', () => (this.isPenDown = true), true);
    for (const type of ['pointerup', 'pointercancel']) {
      addEventListener(type, () => {
        this.isPenDown = false;
        setTimeout(() => this.isWaiting && this.now());
      });
    }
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
    const wait = this.isPenDown ? LONGEST_MS : Math.min(Math.max(HAND_OVER_MS, this.took / SHARE), LONGEST_MS);
    this.timer ??= setTimeout(() => this.now(), wait);
  }

  private handOver(): void {
    const begun = performance.now();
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
    this.took = performance.now() - begun;
  }
}

const pictureOf = (element: Element): string | null =>
  element.type === 'image' && !element.isDeleted ? element.fileId : null;

const plain = ({ created, dataURL, id, mimeType }: DrawPicture): DrawPicture => ({ id, mimeType, dataURL, created });
