// What another version of the program does to the agents at work: those in terminals go on, one in a chat ends with the engine.
import { t } from '../base/i18n.ts';
import { ICONS } from '../ui/icons/form-icons.ts';
import { ask } from '../ui/sheet.ts';

/** `chats`: how many of them work. */
export function whoGoesOn(chats: number): string {
  if (chats === 0) return t('Os terminais e os agentes continuam.');
  return chats === 1
    ? t('Os terminais continuam, mas um agente trabalha num chat e para no meio.')
    : t('Os terminais continuam, mas %@ agentes trabalham em chats e param no meio.', chats);
}

/** The person may rather wait until they have finished. */
export async function mayStop(chats: number): Promise<boolean> {
  if (chats === 0) return true;
  const choice = await ask({
    icon: ICONS.computer,
    title: t('Reiniciar agora?'),
    message: whoGoesOn(chats),
    name: 'restart',
    buttons: [{ label: t('Reiniciar agora'), kind: 'primary', name: 'confirm' }],
    cancel: t('Depois'),
  });
  return choice === 0;
}
