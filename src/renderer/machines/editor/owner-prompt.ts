/*
 * Offers once to have the system ask for the owner's password before secrets are shown, and
 * registers with the engine on a yes. Any state but “unregistered”, or an earlier offer, ends it
 * without a question, and a refused registration goes to the failed callback.
 */
import type { VaultState } from '../../../shared/machine-records.ts';
import type { EngineApi } from '../../base/api.ts';
import { t } from '../../base/i18n.ts';
import { remember, remembered } from '../../base/remember.ts';
import { ICONS } from '../../ui/icons.ts';
import { ask } from '../../ui/sheet.ts';

const OFFERED = 'ownerPromptOffered';

/** The system asks for the owner's password only for programs that it has been told of. The person is asked about it once. */
export async function offerOwnerPrompt(
  api: EngineApi,
  state: VaultState | null,
  failed: (text: string) => void,
): Promise<void> {
  if (state?.prompt !== 'unregistered' || remembered(OFFERED)) return;
  // Noted before the question, so that a no or a failed registration counts as offered too.
  remember(OFFERED, '1');
  const choice = await ask({
    name: 'owner-prompt',
    icon: ICONS.shield,
    title: t('Pedir a sua senha antes de mostrar segredos?'),
    message: t(
      'Hoje basta confirmar na janela do Kestrun. O sistema pode pedir a sua senha antes de mostrar ou copiar um segredo: para isso, ele pede a de administrador agora, uma vez.',
    ),
    buttons: [{ label: t('Ativar'), kind: 'primary', name: 'register' }],
    cancel: t('Agora não'),
  });
  if (choice !== 0) return;
  const reply = await api.request('owner.register', {});
  if ('err' in reply) failed(reply.err.msg);
}
