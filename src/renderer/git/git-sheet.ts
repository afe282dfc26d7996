// The frame that the sheets about a repository share, and their small parts. A sheet builds one action and hands it to the
// tree; what fails shows in the sheet, which stays open.

import type { GitReport } from '../../shared/git.ts';
import type { GitAction } from '../../shared/git-actions.ts';
import type { Target } from '../../shared/target.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';
import type { TasksAgentHook } from './tasks-agent.ts';

export interface GitSheetContext extends EngineApi {
  /** The tree's report of this moment. */
  report(): GitReport | null;
  readonly target: Target;
  readonly machine: string;
  readonly tasks: TasksAgentHook | null;
  /** null when it was done, else what to show. */
  run(action: GitAction): Promise<string | null>;
  /** Pushes as the tree's menu does: a failure shows in the window's notice. */
  push(): void;
}

export interface GitSheetOptions {
  readonly icon: string;
  readonly title: string;
  readonly subtitle: string;
  readonly width: number;
  readonly name: string;
  readonly submit?: () => void;
  /** The busy state has changed. */
  redraw(): void;
}

export class GitSheet {
  readonly sheet: Sheet;
  busy = false;
  private readonly context: GitSheetContext;
  private readonly redraw: () => void;
  private readonly spinner = h('i', 'spinner');
  private readonly failure = h('pre', 'git-output');

  constructor(context: GitSheetContext, { icon, title, subtitle, width, name, submit, redraw }: GitSheetOptions) {
    this.context = context;
    this.redraw = redraw;
    this.sheet = new Sheet({ icon: treeIcon(icon, 19), title, subtitle, width, name, ink: true, onSubmit: submit });
    this.spinner.hidden = true;
    this.failure.role = 'alert';
    this.failure.tabIndex = 0;
    this.fail(null);
    this.sheet.footerRight.append(
      this.spinner,
      button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel'),
    );
  }

  /** The failure, if there is one, stands last. */
  fill(...parts: readonly HTMLElement[]): void {
    this.sheet.body.append(...parts, this.failure);
  }

  fail(text: string | null): void {
    this.failure.textContent = text;
    this.failure.hidden = !text;
    if (text) this.failure.scrollIntoView({ block: 'nearest' });
  }

  /** True when it was done. */
  async run(action: GitAction): Promise<boolean> {
    this.setBusy(true);
    this.fail(null);
    let failure: string | null = null;
    try {
      failure = await this.context.run(action);
    } finally {
      this.setBusy(false);
    }
    this.fail(failure);
    return failure === null;
  }

  private setBusy(busy: boolean): void {
    this.busy = busy;
    this.spinner.hidden = !busy;
    this.redraw();
  }
}

export const repositoryPlace = ({ machine }: GitSheetContext, { top }: GitReport): string => `${machine} · ${top}`;

/** How many changes there are to commit. */
export const changeCount = ({ status }: GitReport): number =>
  Object.values(status.changes).filter((change) => change !== 'ignored').length;

/** A box to tick, with its label. */
export class Check {
  readonly el = h('label', 'git-check');
  readonly box = h('input');
  private readonly label = h('span');

  constructor(label: string, on: boolean, changed: (on: boolean) => void, name = '') {
    this.box.type = 'checkbox';
    this.box.name = name;
    this.el.append(this.box, this.label);
    listen(this.box, 'change', () => changed(this.box.checked));
    this.show(label, on);
  }

  show(label: string, on: boolean, disabled = false): void {
    this.label.textContent = label;
    this.box.checked = on;
    this.box.disabled = disabled;
    this.el.classList.toggle('disabled', disabled);
  }
}
