import type { FileRef } from '../../shared/files.ts';

/** Under this type a drag carries files of any machine, as a list of `FileRef` in JSON. */
export const DRAG_TYPE = 'application/x-kest-file-refs';

/**
 * The drag of tree items that this window has under way. A drop takes them only when it carries that very payload: any page
 * or program can put a list of paths on a drag of its own.
 */
export const treeDrag = {
  payload: null as string | null,
  started(payload: string): void {
    this.payload = payload;
    document.body.classList.add('dragging-files');
  },
  ended(): void {
    this.payload = null;
    document.body.classList.remove('dragging-files');
  },
  owns(payload: string): boolean {
    return this.payload !== null && payload === this.payload;
  },
};

/** Fills a drag that begins. Items are only ever copied by it. */
export function dragItems(data: DataTransfer, refs: readonly FileRef[]): void {
  const payload = JSON.stringify(refs);
  data.setData(DRAG_TYPE, payload);
  data.setData('text/plain', refs.map(({ path }) => path).join('\n'));
  data.effectAllowed = 'copy';
  treeDrag.started(payload);
}
