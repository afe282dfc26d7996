// The two sheets that stand before a dictation: the speech service needs a key, and the system a permission.
import { report } from '../../shared/report.ts';
import { KEY_PAGE } from '../../shared/voice/settings.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { orSealed } from '../base/vault-place.ts';
import { onWindows } from '../base/on-windows.ts';
import { button } from '../ui/forms.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { message, Sheet } from '../ui/sheet.ts';

const WAVEFORM = drawing('<path d="M3 10v4M6.6 7v10M10.2 4v16M13.8 8v8M17.4 5.5v13M21 10v4"/>', 20, { stroke: 1.7 });
const MIC_SLASH = drawing(
  '<path d="M3 3l18 18M15 9.5V5a3 3 0 0 0-5.8-1M9 9v3a3 3 0 0 0 4.8 2.4M5 10v2a7 7 0 0 0 11.6 5.2M19 10v2a7 7 0 0 1-.4 2.3M12 19v3"/>',
  20,
  { stroke: 1.7 },
);

const WIDTH = 460;

/**
 * Submitting the sheet and its primary button do the same: close it and go on to the settings. The
 * other button also opens the page where a key is made.
 */
export function askForKey(openSettings: () => void): void {
  // Names sheet before it is declared, which works because it runs only on a press or a submit,
  // after the constant is set.
  const toSettings = () => {
    sheet.close();
    openSettings();
  };
  const sheet = new Sheet({
    icon: WAVEFORM,
    title: t('Para falar com o Kestrun, cadastre uma API key do Gemini'),
    width: WIDTH,
    name: 'voice-key',
    onSubmit: toSettings,
  });
  sheet.el.classList.add('wrap-title');
  const before = t('A voz vira texto no Gemini do Google, com a sua chave. Crie uma de graça em');
  // The scheme is cut off for reading only; the button below opens the full KEY_PAGE.
  const start = `${before} ${KEY_PAGE.replace('https://', '')}`;
  const after = t(' e cole em Ajustes › Voz. Ela fica no cofre do sistema deste computador.');
  const sealed = t(' e cole em Ajustes › Voz. Ela fica cifrada neste computador.');
  // Both wordings share their start and differ in where the key is kept: in the system's vault, or
  // encrypted on this computer. The first is passed as a finished message, the second as plain
  // text.
  sheet.body.append(orSealed(message(start + after), start + sealed));
  const create = button(t('Criar a chave no Google'), 'secondary', () => {
    // The settings come up first, so they are there to take the key even if the browser fails to
    // open; that failure goes to report.
    toSettings();
    native().openExternal(KEY_PAGE).catch(report);
  });
  const open = button(t('Abrir Ajustes'), 'primary primary-action', toSettings);
  sheet.footerLeft.append(create);
  sheet.footerRight.append(
    button(t('Cancelar'), 'secondary', () => sheet.close()),
    open,
  );
  sheet.open(open);
}

/**
 * Only on Windows is there a settings page to send the person to. Elsewhere the text names the
 * sound servers to check, and the one button just closes the sheet.
 */
export function microphoneDenied(): void {
  const hasSettings = onWindows();
  const sheet = new Sheet({
    icon: MIC_SLASH,
    title: t('O Kestrun não pode ouvir o microfone'),
    width: WIDTH,
    name: 'voice-mic',
    onSubmit: () => sheet.close(),
  });
  const close = () => sheet.close();
  const openSettings = () => {
    close();
    native().voiceMicSettings().catch(report);
  };
  const why = hasSettings
    ? t('Permita o Kestrun em Configurações › Privacidade e segurança › Microfone e tente de novo.')
    : t(
        'Confira se há um microfone ligado e se o sistema deixa o Kestrun usá-lo (o PipeWire ou o PulseAudio), e tente de novo.',
      );
  // One variable holds whichever button is the main one, so the footer and the call to open need
  // no second case.
  const main = hasSettings
    ? button(t('Abrir as Configurações'), 'primary primary-action', openSettings)
    : button(t('OK'), 'primary primary-action', close);
  sheet.body.append(message(why));
  // Cancel stands only beside the button that leads to the settings; next to OK it would do the
  // same thing twice.
  if (hasSettings) sheet.footerRight.append(button(t('Cancelar'), 'secondary', close));
  sheet.footerRight.append(main);
  sheet.open(main);
}
