// Asks the person whether a Maestro may close a card that it did not recruit.

import type { MaestroClose } from '../../shared/approvals.ts';
import { t } from '../base/i18n.ts';
import { ARM_MS } from '../base/typing-watch.ts';
import { button } from '../ui/forms.ts';
import { ICONS } from '../ui/icons/form-icons.ts';
import { message, Sheet } from '../ui/sheet.ts';

/** `closed` runs after every answer too. */
export function maestroCloseSheet(
  { maestro, card }: MaestroClose,
  reply: (answer: string) => void,
  closed: () => void,
): Sheet {
  const sheet = new Sheet({
    icon: ICONS.warning,
    title: t('O Maestro "%@" quer fechar "%@"', maestro.title, card.title),
    width: 440,
    name: 'maestro-close',
    armMs: ARM_MS,
    onSubmit: () => reply('close'),
    onClose: closed,
  });
  sheet.el.classList.add('wrap-title');
  sheet.body.append(message(t('Esse cartão não foi recrutado por ele. Se for um terminal, a sessão dele termina.')));
  sheet.footerRight.append(
    button(t('Não'), 'secondary', () => reply('keep'), 'keep'),
    button(t('Fechar'), 'primary primary-action', () => reply('close'), 'close'),
  );
  return sheet.open(sheet.el); // no button takes a stray Enter
}
