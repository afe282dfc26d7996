// Texts that the engine does not take, because it is missing or stands still, and the one that is being written on the board. The
// page remembers them, so that none is lost when the window ends meanwhile: the next page sends them.

import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { stillMakesSense } from '../../shared/still-makes-sense.ts';
import { arr } from '../../shared/validate.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { keepText, keptText } from '../base/kept-texts.ts';
import { withSent, type Unsent, type WorkspaceStore } from './store.ts';

/** An engine that is well answers within a fraction of this. */
const LATE_MS = 300;

const keyOf = (store: WorkspaceStore): string => `unsent.${store.id}`;

/** What the page remembers of each. `over`: what stood there before the text that was being written. */
type Kept = Intent & { readonly on?: readonly string[]; readonly over?: string };

const kept = ({ intent, on }: Unsent): Kept => (on.length > 0 ? { ...intent, on } : intent);

function standing(intent: Intent, { nodes }: Workspace): string | undefined {
  const id = intent.kind === 'setText' ? intent.node : intent.kind === 'setDrawing' ? intent.nodes[0] : undefined;
  const node = nodes.find((one) => one.id === id);
  return node?.text?.text ?? node?.drawing?.text;
}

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
    addEventListener('pagehide', () => void this.keep());
  }

  /** A text may be on its way, or have arrived. */
  changed(): void {
    this.timer ??= setTimeout(() => void this.keep(), LATE_MS);
  }

  /** What an earlier page could not send. */
  async send(store: WorkspaceStore): Promise<void> {
    const text = await keptText(keyOf(store));
    if (text === undefined) return;
    this.held.add(store.id);
    for (const { on = [], over, ...intent } of arr(JSON.parse(text), 'unsent') as readonly Kept[]) {
      if (over !== undefined && standing(intent, store.view) !== over) continue; // it was written to its end
      // the engine reads them with all care, and no start waits for that
      if (stillMakesSense(intent, store.view)) void store.intent(intent, withSent({ intent, on }));
    }
    this.changed();
  }

  async keep(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    const changes = [...this.open.boards.values()].map(({ store, writing }) => {
      const unsent: Kept[] = store.unsent.map(kept);
      if (writing) unsent.push({ ...writing, over: standing(writing, store.view) });
      if (unsent.length === 0 && !this.held.delete(store.id)) return undefined;
      if (unsent.length > 0) this.held.add(store.id);
      return keepText(keyOf(store), unsent.length > 0 ? JSON.stringify(unsent) : null);
    });
    await Promise.all(changes).catch(report);
  }
}
