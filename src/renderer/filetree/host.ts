import type { FileTree } from '../../shared/card-specs.ts';
import type { Target } from '../../shared/target.ts';
import type { Frame } from '../../shared/workspace.ts';
import type { Tone } from '../app/toasts.ts';
import type { EngineApi } from '../engine-api.ts';
import type { Choice } from '../ui/forms.ts';

/** A terminal that the person can send something to from a tree. */
export interface TreeAgent {
  readonly id: string;
  readonly title: string;
  /** The agent's name, or "Terminal". */
  readonly kind: string;
  /** Linked to the tree by a cable. Without any such, all agents of the tree's machine are offered. */
  readonly linked: boolean;
}

/** What a tree card asks of the window around it. `id` is the card's. */
export interface FileTreeHost extends EngineApi {
  /** Stores the card's record, once the code that runs now has finished: a tree also saves while its board renders. */
  save(id: string, tree: FileTree, frame?: Frame): void;
  toast(text: string, tone?: Tone): void;
  machineName(target: Target): string;
  /** The machine that the tree is held to by the cable to a terminal. */
  lockedTarget(id: string): Target | null;
  /** Trees that nobody sees ask the engine nothing. */
  isShown(id: string): boolean;
  /** The person used the card. */
  touched(id: string): void;
  /** These folders changed: every tree of that machine lists those of them that it shows. */
  refreshTrees(folders: readonly string[], target: Target): void;
  /** For pickers and menus; see `machineTarget`. */
  machines(): readonly Choice[];
  agents(id: string): readonly TreeAgent[];
  /** The window lays the card out: it does not widen itself. */
  inStandardMode(id: string): boolean;
}
