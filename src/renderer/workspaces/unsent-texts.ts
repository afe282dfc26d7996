// Texts that the engine does not take, because it is missing or stands still, and the one that is being written on the board. The
// page remembers them, so that none is lost when the window ends meanwhile: the next page sends them.

import type { Intent } from '../../shared/intents.ts';
import { attempt } from '../../shared/report.ts';
import { stillMakesSense } from '../../shared/still-makes-sense.ts';
import { arr } from '../../shared/validate.ts';
import { forget, remember, remembered } from '../base/remember.ts';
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
  send(store: WorkspaceStore): void {
    attempt(() => {
      const unsent = arr(JSON.parse(remembered(keyOf(store)) ?? '[]'), 'unsent');
      for (const { on = [], ...intent } of unsent as readonly Kept[]) {
        // the engine reads them with all care, and no start waits for that
        if (stillMakesSense(intent, store.view)) void store.intent(intent, withSent({ intent, on }));
      }
    });
  }

  keep(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    for (const { store, writing } of this.open.boards.values()) {
      const unsent = [...store.unsent.map(kept), ...(writing ? [writing] : [])];
      if (unsent.length > 0) remember(keyOf(store), JSON.stringify(unsent));
      else if (remembered(keyOf(store)) !== null) forget(keyOf(store));
    }
  }
}
