import type { FileTree } from '../../shared/card-specs.ts';
import type { FileRef } from '../../shared/files.ts';
import type { HostKey } from '../../shared/machine-records.ts';
import type { Target } from '../../shared/target.ts';
import type { TreeAgent } from '../../shared/viewer.ts';
import type { Frame } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/engine-api.ts';
import type { GitNotice } from '../git/git-error.ts';
import type { TasksAgentHook } from '../git/tasks-agent.ts';
import type { LocalFile } from '../quicklook/look-item.ts';
import type { Choice } from '../ui/forms.ts';
import type { Tone } from '../ui/toasts.ts';

export type { TreeAgent };

/** What a tree card asks of the window around it. `id` is the card's. */
export interface FileTreeHost extends EngineApi {
  /** Stores the card's record, once the code that runs now has finished: a tree also saves while its board renders. */
  save(id: string, tree: FileTree, frame?: Frame): void;
  toast(text: string, tone?: Tone): void;
  machineName(target: Target): string;
  /** The key of the server that waits for the person. */
  waitingKey(target: Target): HostKey | undefined;
  /** Asks them about it. */
  trustKey(key: HostKey): Promise<boolean>;
  /** The machine that the tree is held to by the cable to a terminal. */
  lockedTarget(id: string): Target | null;
  /** Trees that nobody sees ask the engine nothing. */
  isShown(id: string): boolean;
  /** The person opened something at the card's right side: the view follows. Answers how to go back when it closes. */
  bringIn(id: string): () => void;
  /** The person used the card. */
  touched(id: string): void;
  /** Ctrl and the wheel over the page beside the tree; the point is one of the window. */
  zoom(id: string, deltaY: number, deltaMode: number, x: number, y: number): void;
  /** Shows files of this computer over the window. */
  quickLook(files: readonly LocalFile[]): void;
  /** These folders changed: every tree of that machine lists those of them that it shows. */
  refreshTrees(folders: readonly string[], target: Target): void;
  /** For pickers and menus; see `machineTarget`. */
  machines(): readonly Choice[];
  /** Whom the tree can send a path. */
  agents(id: string): readonly TreeAgent[];
  /** Whom it can ask about a file. */
  askable(id: string): readonly TreeAgent[];
  /** Copies into a folder of any machine; true only when the copy has arrived whole. */
  copy(item: FileRef, into: Target, folder: string, name: string, replace: boolean): Promise<boolean>;
  showGitError(notice: GitNotice): void;
  /** Shows an item of this computer in the system's file manager. */
  showInFolder(path: string): void;
  /** Types the paths into a terminal, as they are on its machine. */
  typeInto(terminal: string, refs: readonly FileRef[]): void;
  tasksAgent(): TasksAgentHook | null;
  /** The window lays the card out: it does not widen itself. */
  inStandardMode(id: string): boolean;
}
