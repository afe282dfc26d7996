import { t } from '../base/i18n.ts';
import { section, Segmented } from '../ui/forms.ts';
import type { AccountDraft } from './account-draft.ts';
import { modeTitle } from './clock.ts';
import { drawLock } from './locks.ts';
import { note } from './sheet-notes.ts';

/** What agents may do whose cards are joined to the account's card. */
export function agentsSection(draft: AccountDraft): HTMLElement {
  const mode = new Segmented(
    (['ask', 'read'] as const).map((value) => ({ value, label: modeTitle(value) })),
    draft.mode,
    'mode',
  );
  mode.el.ariaLabel = t('Agentes ligados');
  for (const segment of mode.buttons.values()) drawLock(segment);
  mode.onChange = (value) => (draft.mode = value as 'ask' | 'read');
  const agents = t(
    'Perguntar: cada comando de um agente aparece para você permitir. Liberar por um tempo (ler e escrever sem perguntar) fica no próprio cartão. Sem tentáculo, nenhum agente vê a conta.',
  );
  return section(t('Agentes ligados por tentáculo'), mode.el, note(agents));
}
