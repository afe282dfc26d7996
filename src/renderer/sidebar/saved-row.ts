import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { cloudIcon } from '../ui/icons.ts';
import { panelRow } from '../ui/panel-row.ts';

/** Stands below the workspace whose saved groups it leads to. */
export const savedRow = (count: number, open: boolean, toggle: () => void): HTMLButtonElement =>
  panelRow({
    icon: cloudIcon('bookmark', 16, { stroke: 1.7 }),
    label: t('Grupos salvos'),
    key: 'saved',
    title: withKeys(t('Grupos salvos deste workspace (⇧⌘Y)')),
    ...{ count, open, toggle },
  });
