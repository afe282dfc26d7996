/*
 * Keeps the window's copy of the engine's workspace list. `load` replaces it with what the engine
 * answers; `move` shows the new order at once, sends it, and then loads again. `changed` runs
 * after each replacement, while failures go to the toast.
 */
import { type Summary, parseWorkspaceList } from '../../shared/answers.ts';
import type { EngineApi } from '../base/api.ts';
import { parsed } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import type { Toast } from '../ui/toasts.ts';

/** The engine's workspaces, in the person's order. */
export class WorkspaceList {
  /**
   * Replaced as a whole, never altered in place.
   */
  items: readonly Summary[] = [];
  private readonly api: EngineApi;
  private readonly toast: Toast;
  private readonly changed: () => void;

  constructor(api: EngineApi, toast: Toast, changed: () => void) {
    this.api = api;
    this.toast = toast;
    this.changed = changed;
  }

  has(id: string): boolean {
    return this.items.some((workspace) => workspace.id === id);
  }

  name(id: string): string | null {
    return this.items.find((workspace) => workspace.id === id)?.name ?? null;
  }

  /** A refused or malformed list leaves the last one standing. */
  async load(): Promise<void> {
    const reply = parsed(await this.api.request('workspace.list', {}), parseWorkspaceList);
    if ('err' in reply) return this.toast(t('Não deu para listar os workspaces: %@', reply.err.msg), 'error');
    this.items = reply.ok;
    this.changed();
  }

  /** Moves a workspace before another, or to the end. The engine's order holds in the end. */
  async move(id: string, before: string | null): Promise<void> {
    const moved = this.items.find((workspace) => workspace.id === id);
    if (!moved) return;
    const rest = this.items.filter((workspace) => workspace !== moved);
    const at = rest.findIndex((workspace) => workspace.id === before);
    // With a, b, c, moving c before a finds a at 0 in the rest and gives c, a, b. Null, or an id
    // that is not in the rest, gives -1 and so the end.
    this.items = at < 0 ? [...rest, moved] : rest.toSpliced(at, 0, moved);
    this.changed();
    const reply = await this.api.request('workspace.order', { ids: this.items.map((workspace) => workspace.id) });
    if ('err' in reply) this.toast(t('Não consegui guardar a ordem: %@', reply.err.msg), 'error');
    // Also after a refusal: this is what puts the engine's order back on screen.
    await this.load();
  }
}
