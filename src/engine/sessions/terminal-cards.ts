import { changeNode } from '../../shared/draft.ts';
import type { Node, TerminalSpec, Workspace } from '../../shared/workspace.ts';
import type { WorkspaceChange, Workspaces } from '../workspaces/index.ts';

export interface TerminalCard {
  readonly workspace: string;
  readonly id: string;
  readonly title: string;
  readonly terminal: TerminalSpec;
}

/** The terminal cards of all workspaces that are not archived. They are read when somebody first asks, and then follow every change. */
export class TerminalCards {
  private readonly workspaces: Pick<Workspaces, 'list' | 'find'>;
  private cards: Map<string, TerminalCard> | null = null;

  constructor(workspaces: Pick<Workspaces, 'list' | 'find' | 'changed' | 'listed'>) {
    this.workspaces = workspaces;
    workspaces.changed.on((change) => this.follow(change));
    workspaces.listed.on(() => (this.cards = null));
  }

  get(id: string): TerminalCard | undefined {
    return this.read().get(id);
  }

  all(): Iterable<TerminalCard> {
    return this.read().values();
  }

  private read(): Map<string, TerminalCard> {
    if (this.cards) return this.cards;
    this.cards = new Map();
    for (const { id } of this.workspaces.list()) this.add(this.workspaces.find(id));
    return this.cards;
  }

  /** A card that moves to another workspace leaves one and comes to the other, in either order. */
  private follow({ id, before, after }: WorkspaceChange): void {
    if (!this.cards || !this.workspaces.list().some((workspace) => workspace.id === id)) return;
    const left = new Set(after.nodes.map((node) => node.id));
    for (const node of before.nodes) {
      if (!left.has(node.id) && this.cards.get(node.id)?.workspace === id) this.cards.delete(node.id);
    }
    this.add(after);
  }

  private add(workspace: Workspace | undefined): void {
    for (const node of workspace?.nodes ?? []) {
      if (isTerminal(node)) this.cards!.set(node.id, { workspace: workspace!.id, ...facts(node) });
    }
  }
}

/** The folder that the card shows, and in which its program starts the next time. */
export function setFolder(workspaces: Workspaces, card: string, directory: string): void {
  const workspace = workspaces.workspaceOf(card);
  if (workspace === null) return;
  workspaces.change(workspace, (draft) => {
    changeNode(draft, card, (node) => (node.terminal ? { ...node, terminal: { ...node.terminal, directory } } : node));
  });
}

const isTerminal = (node: Node): node is Node & { terminal: TerminalSpec } => node.terminal !== undefined;
const facts = ({ id, title, terminal }: Node & { terminal: TerminalSpec }) => ({ id, title, terminal });
