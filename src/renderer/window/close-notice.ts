import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { ICONS } from '../ui/icons/form-icons.ts';
import { ask, currentSheet, message } from '../ui/sheet.ts';

const NAME = 'close-notice';

/** The person closes the window for the first time, and no tray icon could bring it back. It stays until the answer. */
export async function showCloseNotice(product: string): Promise<void> {
  if (currentSheet()?.name === NAME) return;
  const asked = ask({
    icon: ICONS.computer,
    title: t('O %@ continua rodando sem a janela', product),
    message: t(
      'Os alertas, a vigia dos agentes e o manter acordado seguem. Este Linux não tem bandeja: para ver a janela de novo, abra o Kestrun pelo menu de aplicativos. Para fechar de vez, Ctrl+Shift+Q na janela.',
    ),
    name: NAME,
    buttons: [
      { label: t('Entendi'), kind: 'primary', name: 'confirm' },
      { label: t('Sair do %@', product), kind: 'secondary', name: 'quit' },
    ],
  });
  const sheet = currentSheet();
  sheet?.el.classList.add('wrap-title');
  sheet?.body.append(message(t('Dá para mudar isso em Ajustes › Energia.')));
  native().closeNoticeAnswer((await asked) === 1 ? 'quit' : 'hide');
}
