/*
 * Makes the reload and device entries for a card's page. The device entry offers the opposite of
 * the present view, read once when the entries are made, so they must be made anew after a change.
 */
import { savedDevice } from '../../shared/portal-device.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import type { MenuItem } from '../ui/menu.ts';
import type { PortalCard } from './card.ts';

/** What menus and headers offer of a card's page. */
export function pageActions(card: PortalCard): { readonly reload: MenuItem; readonly device: MenuItem } {
  const isPhone = savedDevice(card.spec.device).kind === 'phone';
  return {
    reload: {
      label: t('Recarregar'),
      icon: cardIcon(CardIcon.reload),
      // Nobody awaits a menu action, so a failed reload ends in `report`.
      run: () => void card.go('reload').catch(report),
    },
    device: isPhone
      ? { label: t('Ver como desktop'), icon: cardIcon(CardIcon.desktop), run: () => card.setDevice(null) }
      : { label: t('Ver como celular'), icon: cardIcon(CardIcon.mobile), run: () => card.setDevice('mobile') },
  };
}
