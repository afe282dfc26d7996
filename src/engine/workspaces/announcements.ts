import type { Patch, UndoState } from '../../shared/answers.ts';
import type { Events } from '../method.ts';

/**
 * Tells the window of changes, in their order. The window takes a patch and the answer of the same change in either order;
 * it looks calmer when the answer that names a new cable, group or folder comes first.
 */
export class Announcements {
  private readonly events: Events;
  private readonly waiting: (() => void)[] = [];

  constructor(events: Events) {
    this.events = events;
  }

  changed(patch: Patch, undo: UndoState | null, afterAnswer = false): void {
    this.waiting.push(() => {
      this.events.send('workspace.patch', patch);
      if (undo) this.events.send('undo.changed', undo);
    });
    if (afterAnswer) setImmediate(() => this.flush());
    else this.flush();
  }

  undoChanged(undo: UndoState): void {
    this.waiting.push(() => this.events.send('undo.changed', undo));
    this.flush();
  }

  listChanged(): void {
    this.events.send('workspace.list.changed', {});
  }

  private flush(): void {
    for (const send of this.waiting.splice(0)) send();
  }
}
