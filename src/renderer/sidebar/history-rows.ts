// What the sidebar shows of the history: all sessions, the closed cards of the workspace on screen, archived workspaces.

import type { Point } from '../../shared/frame.ts';
import type { ArchivedWorkspace } from '../../shared/history.ts';
import { conversationAge } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { tintIcon } from '../ui/colors.ts';
import { h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { hicon, icon, workspaceIcon } from '../ui/icons.ts';
import { panelRow } from '../ui/panel-row.ts';
import { onMenu, sideRow } from '../ui/side-row.ts';
import { tip } from '../ui/tip.ts';

export function sessionsRow(open: () => void): HTMLButtonElement {
  const trailing = [h('span', 'hint', 'Ctrl⇧H')];
  const label = t('Todas as sessões');
  const row = sideRow({ icon: hicon('sessions', 17, 1.7), label, key: 'sessions', trailing });
  const title = t(
    'Todas as conversas, por servidor e pasta: as dos cartões e as que começaram fora do Kestrun (Ctrl⇧H)',
  );
  tip(row, { title }, `${label}: ${title}`);
  onClick(row, open);
  return row;
}

export const historyRow = (count: number, open: boolean, toggle: () => void): HTMLButtonElement =>
  panelRow({
    icon: hicon('archive', 16, 1.7),
    label: t('Histórico'),
    key: 'history',
    title: t('Os cartões fechados neste espaço, para reabrir no mesmo lugar (Ctrl⇧Y)'),
    ...{ count, open, toggle },
  });

export function archivedRow(
  { id, name, icon: symbol, color, archivedAt }: ArchivedWorkspace,
  open: () => void,
  menu: (at: Point) => void,
): HTMLButtonElement {
  const row = sideRow({
    icon: icon(workspaceIcon(symbol), 18),
    label: name,
    key: id,
    trailing: [h('span', 'number', conversationAge(archivedAt))],
  });
  row.classList.add('archived');
  tintIcon(row.querySelector('.ico')!, color);
  onClick(row, open);
  onMenu(row, menu);
  return row;
}
