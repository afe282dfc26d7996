// Switching to another branch, making one, and merging: three parts of one sheet. Each part builds its action, and says what
// the sheet's button reads and whether it can be pressed.

import { FilePath } from '../../shared/file-paths.ts';
import { parseBranches, type GitReport } from '../../shared/git.ts';
import { report as reportError } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, Segmented } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import type { BranchesPart, Repository } from './branches-part.ts';
import { GitSheet, type GitSheetContext } from './git-sheet.ts';
import { MergePart } from './merge-part.ts';
import { NewBranchPart } from './new-branch-part.ts';
import { SwitchPart } from './switch-part.ts';

export type BranchesKind = 'checkout' | 'newBranch' | 'merge';

/**
 * Does nothing when the context has no report. Otherwise the promise lasts until the branches have
 * been asked for and handed to the parts, not until the sheet closes.
 */
export async function openBranchesSheet(context: GitSheetContext, kind: BranchesKind): Promise<void> {
  const report = context.report();
  if (report) await new BranchesSheet(context, report, kind).open();
}

class BranchesSheet {
  private readonly repository: Repository;
  private readonly frame: GitSheet;
  private readonly parts: Readonly<Record<BranchesKind, BranchesPart>>;
  private readonly primary = button('', 'primary primary-action', () => this.submit(), 'primary');
  private readonly content = h('div', 'branches-part');
  private kind: BranchesKind;

  constructor(context: GitSheetContext, report: GitReport, kind: BranchesKind) {
    this.kind = kind;
    // All three parts hold this same object, so the list that open() assigns to it later reaches
    // them without being passed again.
    this.repository = { context, report, branches: [], redraw: () => this.draw() };
    this.frame = new GitSheet(context, {
      icon: 'branch',
      title: t('Branches de %@', FilePath.name(report.top)),
      subtitle: t('%@ · na branch %@', context.machine, report.status.branch ?? 'HEAD'),
      width: 580,
      name: 'git-branches',
      submit: () => this.submit(),
      redraw: () => this.draw(),
    });
    this.parts = {
      checkout: new SwitchPart(this.repository),
      newBranch: new NewBranchPart(this.repository),
      merge: new MergePart(this.repository),
    };
    const kinds = new Segmented(
      [
        { value: 'checkout', label: t('Trocar'), icon: treeIcon('swap', 14) },
        { value: 'newBranch', label: t('Nova branch'), icon: treeIcon('plusCircle', 14) },
        { value: 'merge', label: 'Merge', icon: treeIcon('merge', 14) },
      ],
      kind,
      'branches-kind',
    );
    // A failure shown for one kind says nothing about the next, so it is cleared with the change.
    kinds.onChange = (value) => {
      this.kind = value as BranchesKind;
      this.frame.fail(null);
      this.draw();
    };
    this.frame.fill(kinds.el, this.content);
    this.frame.sheet.footerRight.append(this.primary);
    this.draw();
  }

  private get part(): BranchesPart {
    return this.parts[this.kind];
  }

  async open(): Promise<void> {
    const { context, report } = this.repository;
    // The sheet opens before the request, so the parts must cope with an empty list until the
    // reply is there.
    this.frame.sheet.open(this.part.first);
    const reply = await context.request('git.branches', { target: context.target, top: report.top });
    // An error reply counts as no branches, and the parts still hear that loading is over.
    this.repository.branches = 'ok' in reply ? parseBranches(reply.ok) : [];
    // The hidden parts are told too, because the person may turn to them later without another
    // request.
    for (const part of Object.values(this.parts)) part.loaded?.();
    this.draw();
  }

  /**
   * The part updates first, since its label and action are read right after. Its element is put in
   * only when another one stood there: inserting the same element again would take the focus from
   * a field inside it.
   */
  private draw(): void {
    const { content, frame, part, primary } = this;
    part.update();
    if (content.firstChild !== part.el) content.replaceChildren(part.el);
    primary.textContent = part.label;
    primary.disabled = frame.busy || part.action === null;
  }

  private submit(): void {
    const { frame, part, primary } = this;
    const { action } = part;
    // The frame gets this method as its submit too, so a press of the button is not the only way
    // here and its state is checked again.
    if (primary.disabled || !action) return;
    void frame
      .run(action)
      .then((done) => done && frame.sheet.close())
      .catch(reportError);
  }
}
