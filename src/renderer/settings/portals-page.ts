import { t } from '../base/i18n.ts';
import { button } from '../ui/forms.ts';
import type { SettingsParts } from './parts.ts';

export interface PortalsPageHost {
  /** Opens the sheet with the profiles. */
  manageProfiles(): void;
}

export function portalsPage({ manageProfiles }: PortalsPageHost, { row, section }: SettingsParts): HTMLElement[] {
  const note = t('Os portais de um perfil dividem os logins; cada perfil fica à parte dos outros.');
  const manage = button(t('Gerenciar perfis…'), 'secondary', manageProfiles, 'manage-profiles');
  return [section(t('Perfis'), row(t('Perfis dos portais'), note, manage))];
}
