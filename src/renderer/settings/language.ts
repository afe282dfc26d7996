/*
 * Names the languages and carries out a change of language, which needs the window to load again.
 * The steps run from the least to the most final: ask the person, settle unsaved work, store,
 * reload. Stopping at one of them leaves out those after it.
 */
import type { LanguageChoice } from '../../shared/settings.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import type { UnsavedWork } from '../base/unsaved-work.ts';
import { confirm } from '../ui/sheet.ts';
import type { Preferences } from './preferences.ts';

const NAMES: Readonly<Record<Exclude<LanguageChoice, 'system'>, string>> = {
  'pt-BR': 'Português (Brasil)',
  en: 'English',
  es: 'Español',
};

export const languageName = (language: LanguageChoice): string =>
  language === 'system' ? t('Igual ao sistema') : NAMES[language];

/** The page is built in one language, so another one opens it again. Terminals go on meanwhile. */
export async function chooseLanguage(
  language: LanguageChoice,
  preferences: Preferences,
  unsaved: UnsavedWork,
): Promise<void> {
  if (language === preferences.current.language) return;
  const agreed = await confirm({
    title: t('Reabrir o Kestrun em %@?', languageName(language)),
    message: t('O idioma muda quando o app abre de novo. Terminais e chats continuam rodando nas sessões deles.'),
    confirm: t('Reabrir agora'),
    name: 'language',
  });
  if (!agreed || !(await unsaved.readyToLeave())) return;
  await preferences.update({ language });
  // A failed store does not throw here, so the stored value is compared: reloading without it
  // would bring back the old language.
  if (preferences.current.language === language) await native().reload();
}
