// The step in which the person may give the key with which speech becomes text.
import { KEY_PAGE } from '../../shared/voice/settings.ts';
import { t } from '../base/i18n.ts';
import { orSealed } from '../base/vault-place.ts';
import { drawn, h } from '../ui/element.ts';
import { kestrunMark } from '../ui/icons.ts';
import type { Drawn, ScreenHost } from './host.ts';
import { footer, header } from './parts.ts';

/**
 * Leads back to the accounts and on to the last step whether or not a key was given. Nothing in it
 * is measured, so it answers no relayout.
 */
export function voiceStep(host: ScreenHost): Drawn {
  const el = h('div', 'setup-main');
  const text = t(
    'Dite para os terminais, os chats e as notas: o kestro ouve, escreve enquanto você fala e, no fim, arruma o texto. A voz vira texto no Gemini do Google, com uma API key sua.',
  );
  const key = h('div', 'setup-voice-key');
  // The host owns the field and may have none to give; the heading and the note are then shown
  // alone.
  const field = host.voiceField();
  // The address is shown as text to read, so its scheme is dropped.
  const page = KEY_PAGE.replace('https://', '');
  // Both wordings are prepared because the place where the key is kept differs: the system's
  // vault, or encrypted on this computer.
  const inVault = t('Crie uma de graça em %@. Ela fica no cofre do sistema deste computador.', page);
  const sealed = t('Crie uma de graça em %@. Ela fica cifrada neste computador.', page);
  const where = orSealed(h('div', 'setup-note', inVault), sealed);
  key.append(h('strong', '', t('API key do Gemini')), ...(field ? [field] : []), where);
  const box = h('div', 'setup-voice');
  box.append(drawn('setup-voice-mark', kestrunMark(44)), key);
  el.append(
    header(t('Falar em vez de digitar'), text),
    box,
    footer(
      t('Opcional: dá para cadastrar depois em Ajustes › Voz.'),
      null,
      () => host.go('accounts'),
      () => host.go('done'),
    ),
  );
  return { el };
}
