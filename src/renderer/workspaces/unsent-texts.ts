// Texts that the engine does not take, because it is missing or stands still, and the one that is being written on the board. The
// page remembers them, so that none is lost when the window ends meanwhile: the next page sends them.

import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { stillMakesSense } from '../../shared/still-makes-sense.ts';
import { arr } from '../../shared/validate.ts';
import { keepText, keptText } from '../base/kept-texts.ts';
import { withSent, type Unsent, type WorkspaceStore } from './store.ts';

/** An engine that is well answers within a fraction of this. */
const LATE_MS = 300;

const keyOf = (store: WorkspaceStore): string => `unsent.${store.id}`;

/** What the page remembers of each. */
type Kept = Intent & { readonly on?: readonly string[] };

const kept = ({ intent, on }: Unsent): Kept => (on.length > 0 ? { ...intent, on } : intent);

interface Open {
  readonly boards: ReadonlyMap<string, { readonly store: WorkspaceStore; readonly writing: Intent | null }>;
}

export class UnsentTexts {
  private readonly open: Open;
  /** The workspaces of which the page remembers something. */
  private readonly held = new Set<string>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(open: Open) {
    this.open = open;
    addEventListener('pagehide', () => this.keep());
  }

  /** A text may be on its way, or have arrived. */
  changed(): void {
    this.timer ??= setTimeout(() => this.keep(), LATE_MS);
  }

  /** What an earlier page could not send. */
  async send(store: WorkspaceStore): Promise<void> {
    const text = await keptText(keyOf(store));
    if (text === undefined) return;
    this.held.add(store.id);
    for (const { on = [], ...intent } of arr(JSON.parse(text), 'unsent') as readonly Kept[]) {
      // the engine reads them with all care, and no start waits for that
      if (stillMakesSense(intent, store.view)) void store.intent(intent, withSent({ intent, on }));
    }
    this.changed();
  }

  private keep(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    for (const { store, writing } of this.open.boards.values()) {
      const unsent = [...store.unsent.map(kept), ...(writing ? [writing] : [])];
      if (unsent.length === 0 && !this.held.delete(store.id)) continue;
      if (unsent.length > 0) this.held.add(store.id);
      keepText(keyOf(store), unsent.length > 0 ? JSON.stringify(unsent) : null).catch(report);
    }
  }
}
