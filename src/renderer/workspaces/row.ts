import type { Summary } from '../../shared/answers.ts';
import { t } from '../base/i18n.ts';
import { tintIcon } from '../ui/colors.ts';
import { h } from '../ui/element.ts';
import { icon, workspaceIcon } from '../ui/icons.ts';
import { sideRow, spinner, terminalCount } from '../ui/side-row.ts';
import { tip } from '../ui/tip.ts';

export interface WorkspaceSignal {
  /** How many of its cards wait for the person. */
  readonly alerts: number;
  readonly working: boolean;
}

export interface WorkspaceRowState {
  selected: boolean;
  terminals: number;
  signal?: WorkspaceSignal | undefined;
}

/** A workspace as the sidebar and the workspaces panel show it. What a press does is the caller's. */
export function workspaceRow(
  workspace: Summary,
  { selected, terminals, signal }: WorkspaceRowState,
): HTMLButtonElement {
  const trailing: HTMLElement[] = [];
  if (signal?.working) trailing.push(spinner(t('Um agente trabalha neste workspace')));
  if (signal?.alerts) trailing.push(asking(signal.alerts));
  trailing.push(...terminalCount(terminals, terminals === 1 ? t('1 terminal') : t('%lld terminais', terminals)));
  const row = sideRow({
    icon: icon(workspaceIcon(workspace.icon), 18),
    label: workspace.name,
    key: workspace.id,
    selected,
    trailing,
  });
  row.title = workspace.name; // where it is cut
  if (selected) row.ariaCurrent = 'true';
  tintIcon(row.querySelector('.ico')!, workspace.color);
  return row;
}

function asking(alerts: number): HTMLElement {
  const el = h('span', 'count asking', String(alerts));
  tip(el, { title: alerts === 1 ? t('1 cartão precisa de você') : t('%lld cartões precisam de você', alerts) });
  return el;
}
