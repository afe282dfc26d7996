import type { GitBranch, GitReport } from '../../shared/git.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import type { GitSheetContext } from './git-sheet.ts';

export interface BranchesPart {
  readonly el: HTMLElement;
  /** Gets the keyboard when the sheet opens; without it the sheet's first control. */
  readonly first?: HTMLElement;
  readonly label: string;
  /** null: the button cannot be pressed. */
  readonly action: GitAction | null;
  update(): void;
  /** The branches have come. */
  loaded?(): void;
}

/** What the parts know of the repository. */
export interface Repository {
  readonly context: GitSheetContext;
  readonly report: GitReport;
  /** Empty until they have come. */
  branches: readonly GitBranch[];
  /** Something that the person did changes what the sheet shows. */
  redraw(): void;
}
