import { t } from '../i18n.ts';
import { withKeys } from '../shortcuts.ts';
import { panelRow } from '../sidebar/panel-row.ts';
import { nuvemIcon } from '../ui/icons.ts';

/** Stands below the workspace whose saved groups it leads to. */
export const savedRow = (count: number, open: boolean, toggle: () => void): HTMLButtonElement =>
  panelRow({
    icon: nuvemIcon('bookmark', 16, { stroke: 1.7 }),
    label: t('Grupos salvos'),
    key: 'saved',
    title: withKeys(t('Grupos salvos deste workspace (⇧⌘Y)')),
    ...{ count, open, toggle },
  });
