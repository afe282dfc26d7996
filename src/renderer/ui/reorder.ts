// Dragging an entry of a list to another place. The entry follows the pointer and the others glide aside; the list
// itself changes only when its owner draws it again after `drop`.

import { Disposers } from '../../shared/disposers.ts';
import { type ReorderItem, ReorderMath } from '../geometry/reorder-math.ts';
import { EdgeScroll } from './edge-scroll.ts';
import { listen } from './element.ts';

export interface ReorderEntry {
  id: string;
  /** One entry may span several elements, such as a row and the rows under it. */
  els: readonly HTMLElement[];
}

export interface ReorderList {
  axis: 'x' | 'y';
  /** The entries in their current order. */
  items(): readonly ReorderEntry[];
  enabled?(): boolean;
  /** The release counts as outside the list, which makes the drop nothing. */
  away?(event: PointerEvent): boolean;
  drop(id: string, math: ReorderMath, slot: number): void;
}

const START_PX = 5;
const GLIDE_MS = 220; // a little longer than the glide of the style sheet

let running: Drag | undefined;
let swallowing = false;

export function isReordering(): boolean {
  return running !== undefined;
}

/** Swallows the click that comes straight after a drag's release, and no later one. */
export function swallowTheRelease(): void {
  swallowing = true;
  setTimeout(() => (swallowing = false));
}

if (typeof window !== 'undefined') {
  const stop = (event: Event) => {
    event.stopImmediatePropagation();
    event.preventDefault();
  };
  listen(
    window,
    'click',
    (event) => {
      if (!swallowing) return;
      swallowing = false;
      stop(event);
    },
    true,
  );
  listen(
    window,
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !running) return;
      stop(event);
      running.cancel();
    },
    true,
  );
}

/** Makes the element the drag handle of the entry `id`; call it again for the elements of each new drawing. */
export function reorderable(handle: HTMLElement, id: string, list: ReorderList): void {
  listen(handle, 'pointerdown', (event) => {
    const plain = event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey && !event.altKey;
    if (plain && !running && (list.enabled?.() ?? true)) press(id, list, handle, event);
  });
}

/** What a press holds on to until its release. */
interface Grip {
  id: string;
  list: ReorderList;
  handle: HTMLElement;
  pointer: number;
  letGo(): void;
}

function press(id: string, list: ReorderList, handle: HTMLElement, down: PointerEvent): void {
  const owned = new Disposers();
  const grip: Grip = { id, list, handle, pointer: down.pointerId, letGo: () => owned.dispose() };
  let drag: Drag | undefined;
  const on = (type: 'pointermove' | 'pointerup' | 'pointercancel', run: (event: PointerEvent) => void) => {
    const own = (event: PointerEvent) => {
      if (event.pointerId === grip.pointer) run(event);
    };
    owned.add(listen(handle.ownerDocument.defaultView!, type, own, true));
  };
  on('pointermove', (event) => {
    const [dx, dy] = [event.clientX - down.clientX, event.clientY - down.clientY];
    if (!drag && Math.hypot(dx, dy) >= START_PX) drag = beginDrag(grip);
    if (list.axis === 'x') drag?.move(dx, event.clientX);
    else drag?.move(dy, event.clientY);
  });
  on('pointerup', (event) => {
    grip.letGo();
    drag?.release(event);
  });
  on('pointercancel', () => {
    grip.letGo();
    drag?.cancel();
  });
}

/** Nothing when the entry has no visible element. The places are measured here, once. */
function beginDrag(grip: Grip): Drag | undefined {
  if (running) return undefined;
  const entries = grip.list.items();
  const math = new ReorderMath(entries.flatMap((entry) => measure(entry, grip.list.axis) ?? []));
  if (math.items.some(({ id }) => id === grip.id)) running = new Drag(grip, entries, math);
  return running;
}

class Drag {
  private readonly grip: Grip;
  private readonly entries: readonly ReorderEntry[];
  private readonly math: ReorderMath;
  private readonly body: HTMLElement;
  private readonly scroll: EdgeScroll;
  private slot: number;
  /** How far the pointer has gone. */
  private way = 0;

  constructor(grip: Grip, entries: readonly ReorderEntry[], math: ReorderMath) {
    this.grip = grip;
    this.entries = entries;
    this.math = math;
    this.slot = math.items.findIndex(({ id }) => id === grip.id);
    this.scroll = new EdgeScroll(grip.handle, grip.list.axis, () => this.place());
    this.body = grip.handle.ownerDocument.body;
    this.body.classList.add('reordering');
    for (const el of entries.find(({ id }) => id === grip.id)!.els) el.classList.add('reorder-lifted');
    try {
      grip.handle.setPointerCapture(grip.pointer);
    } catch {
      // the pointer has gone already; its moves are heard on the window all the same
    }
  }

  /** `at`: where the pointer is now. */
  move(way: number, at: number): void {
    this.way = way;
    this.place();
    this.scroll.hold(at);
  }

  private place(): void {
    const { id: dragged, list } = this.grip;
    const offset = this.way + this.scroll.distance;
    const slot = this.math.slot(dragged, offset);
    const glides = slot !== this.slot;
    this.slot = slot;
    for (const { id, els } of this.entries) {
      const lifted = id === dragged;
      const distance = lifted ? offset : this.math.shift(id, dragged, slot);
      for (const el of els) {
        if (lifted) el.classList.remove('reorder-gliding');
        else if (glides) el.classList.add('reorder-gliding');
        el.style.transform = distance ? `translate${list.axis.toUpperCase()}(${distance}px)` : '';
      }
    }
  }

  release(event: PointerEvent): void {
    this.end();
    const { id, list } = this.grip;
    const stays = this.math.isOwnPlace(id, this.slot) || (list.away?.(event) ?? false);
    this.clear(stays);
    if (!stays) list.drop(id, this.math, this.slot);
  }

  cancel(): void {
    this.end();
    this.clear(true);
  }

  private end(): void {
    const { handle, pointer, letGo } = this.grip;
    letGo();
    this.scroll.dispose();
    if (handle.hasPointerCapture(pointer)) handle.releasePointerCapture(pointer);
    running = undefined;
    swallowTheRelease();
  }

  private clear(gliding: boolean): void {
    const els = this.entries.flatMap((entry) => entry.els);
    for (const el of els) {
      el.classList.remove('reorder-lifted');
      el.classList.toggle('reorder-gliding', gliding);
      el.style.transform = '';
    }
    if (gliding) setTimeout(() => els.forEach((el) => el.classList.remove('reorder-gliding')), GLIDE_MS);
    this.body.classList.remove('reordering');
  }
}

function measure({ id, els }: ReorderEntry, axis: 'x' | 'y'): ReorderItem | undefined {
  const rects = els.map((el) => el.getBoundingClientRect()).filter(({ width, height }) => width || height);
  if (rects.length === 0) return undefined;
  const start = Math.min(...rects.map((rect) => (axis === 'x' ? rect.left : rect.top)));
  const end = Math.max(...rects.map((rect) => (axis === 'x' ? rect.right : rect.bottom)));
  return { id, start, length: end - start };
}
