// Alerts and work come for cards of every workspace, and the window holds only those that it has opened. This keeps a copy
// of each other one, to name its cards and count its terminals.
import { parseOpened } from '../../shared/answers.ts';
import type { Workspace } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/api.ts';

export interface DirectoryCard {
  readonly title: string;
  readonly workspace: string;
  readonly group: string | null;
  /** null for a group without a name too. */
  readonly groupName: string | null;
}

export interface OpenWorkspaces {
  view(id: string): Workspace | null;
  ids(): Iterable<string>;
}

/** A copy that is younger is not read again, even when it lacks a card. */
const FRESH_MS = 3000;
const RETRY_MS = 30_000;

interface Copy {
  readonly workspace: Workspace;
  readonly at: number;
}

export class CardDirectory {
  /** A copy has come. */
  onChange: () => void = () => {};
  private readonly api: EngineApi;
  private readonly open: OpenWorkspaces;
  private readonly copies = new Map<string, Copy>();
  private readonly reading = new Map<string, Promise<void>>();
  private readonly failed = new Map<string, number>();

  constructor(api: EngineApi, open: OpenWorkspaces) {
    this.api = api;
    this.open = open;
  }

  /** null before it has been read. */
  view(id: string): Workspace | null {
    return this.open.view(id) ?? this.copies.get(id)?.workspace ?? null;
  }

  /** Without a workspace all that are known are searched. */
  find(card: string, workspace?: string): DirectoryCard | null {
    const ids = workspace === undefined ? new Set([...this.open.ids(), ...this.copies.keys()]) : [workspace];
    for (const id of ids) {
      const view = this.view(id);
      const node = view?.nodes.find((one) => one.id === card);
      if (!view || !node) continue;
      const group = node.group ?? null;
      return { title: node.title, workspace: view.id, group, groupName: (group && view.groups[group]) || null };
    }
    return null;
  }

  /** Reads the workspaces that are not known yet, and again those that may hold one of the cards. */
  ensure(workspaces: Iterable<string>, cards: Iterable<string> = []): void {
    const now = Date.now();
    const isMissing = [...cards].some((card) => !this.find(card));
    for (const id of new Set(workspaces)) {
      const copy = this.copies.get(id);
      const isKnown = copy && (!isMissing || now - copy.at < FRESH_MS);
      const hasFailed = now - (this.failed.get(id) ?? -Infinity) < RETRY_MS;
      if (!isKnown && !hasFailed && !this.open.view(id) && !this.reading.has(id))
        this.reading.set(id, this.readOne(id));
    }
  }

  /** Answers when all of them have been read, or could not be. */
  async read(workspaces: readonly string[]): Promise<void> {
    this.ensure(workspaces);
    await Promise.all(workspaces.map((id) => this.reading.get(id)));
  }

  /** Workspaces that have left the list are forgotten. */
  keepOnly(listed: readonly string[]): void {
    for (const known of [this.copies, this.failed]) {
      for (const id of known.keys()) if (!listed.includes(id)) known.delete(id);
    }
  }

  /** null before the copy has been read. */
  terminalCount(id: string): number | null {
    const copy = this.copies.get(id);
    return copy ? copy.workspace.nodes.filter(({ terminal }) => terminal).length : null;
  }

  /** Somebody changed a workspace. */
  changed(id: string): void {
    if (this.open.view(id) || !this.copies.delete(id)) return;
    this.ensure([id]);
  }

  private async readOne(id: string): Promise<void> {
    const reply = await this.api.request('workspace.open', { id });
    this.reading.delete(id);
    try {
      if ('err' in reply) throw new Error(reply.err.msg);
      this.copies.set(id, { workspace: parseOpened(reply.ok).workspace, at: Date.now() });
      this.failed.delete(id);
    } catch {
      this.failed.set(id, Date.now());
      return;
    }
    this.onChange();
  }
}
