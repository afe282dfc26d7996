/*
 * Builds the general page from one reading of the stored settings: appearance, language, sizes of
 * new cards, terminal font, mouse wheel and the light mode. Apart from the language picker, the
 * controls keep no result of their own: a choice goes to the host as a patch, and the host's
 * update ends once the window shows the stored answer. The language takes another path, through
 * the host's own method, because it needs the window to open again. The elements come back as a
 * list of sections for the caller to place.
 */
import {
  type GeneralSettings,
  type LanguageChoice,
  LANGUAGES,
  NOTE_SIZES,
  type Settings,
  TERMINAL_SIZES,
} from '../../shared/settings.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { Picker, Segmented, Toggle } from '../ui/forms.ts';
import { AppearanceTiles } from './appearance-tiles.ts';
import { languageName } from './language.ts';
import { optionCard, type SettingsParts, stepper } from './parts.ts';

export interface GeneralPageHost {
  settings(): Settings;
  /** Ends once the window shows the stored answer. */
  update(patch: unknown): Promise<void>;
  chooseLanguage(language: LanguageChoice): void;
}

export function generalPage(host: GeneralPageHost, { section, row }: SettingsParts): HTMLElement[] {
  const { appearance, language, lite, general } = host.settings();
  // Wraps a change to one field as a patch of the general group, so the other fields of that group
  // are not sent along. Appearance, language and light mode sit outside this group and don't go
  // through here.
  const change = (patch: Partial<GeneralSettings>) => void host.update({ general: patch });

  const languages = LANGUAGES.map((value) => ({ value, label: languageName(value) }));
  const picker = new Picker(languages, language, 'language');
  picker.onChange = (chosen) => {
    // The picker goes back to the language in use before the host is asked, so a refused or failed
    // change leaves it showing the right one.
    picker.set(language); // it changes only when the window opens again
    host.chooseLanguage(chosen as LanguageChoice);
  };

  const terminals = sizes('terminal-size', TERMINAL_SIZES, general.terminalSize);
  terminals.onChange = (size) => change({ terminalSize: size as GeneralSettings['terminalSize'] });
  const notes = sizes('note-size', NOTE_SIZES, general.noteSize);
  notes.onChange = (size) => change({ noteSize: size as GeneralSettings['noteSize'] });

  const sample = h('div', 'font-sample cut', `claude --resume · ${general.fontSize} pt`);
  // The sample takes the stored size, not a pending one, so it follows a step only when the page
  // is built again.
  sample.style.fontSize = `${general.fontSize}px`;
  const fontSize = stepper(general.fontSize, (size) => change({ fontSize: size }));
  const font = row(t('Fonte dos terminais'), sample, fontSize);

  const wheel = h('div', 'option-cards');
  // The option cards have the role of radios, which need a group around them to be announced as
  // one choice.
  wheel.role = 'radiogroup';
  wheel.append(
    optionCard({
      title: t('Dá zoom, como a pinça'),
      detail: t('Com Alt a roda move o canvas. No touchpad, dois dedos continuam movendo e a pinça dá zoom.'),
      selected: general.mouseWheel === 'zoom',
      name: 'wheel-zoom',
      choose: () => change({ mouseWheel: 'zoom' }),
    }),
    optionCard({
      title: t('Move o canvas'),
      detail: t('Com Ctrl ou Alt a roda dá zoom. No touchpad, dois dedos movem e a pinça dá zoom.'),
      selected: general.mouseWheel === 'move',
      name: 'wheel-pan',
      choose: () => change({ mouseWheel: 'move' }),
    }),
  );

  const light = new Toggle(
    t('Modo leve'),
    t(
      'Sem o desfoque atrás do modo foco e sem as animações dos cartões e da vista: para máquinas mais fracas e área de trabalho remota.',
    ),
    lite,
    'lite',
  );
  // Light mode is a setting at the top level, so it goes straight to the host and not through the
  // general patch.
  light.onChange = (on) => void host.update({ lite: on });

  return [
    section(t('Aparência'), new AppearanceTiles(appearance, (chosen) => void host.update({ appearance: chosen })).el),
    section(
      t('Idioma e cartões novos'),
      row(t('Idioma'), t('O Kestrun reabre para trocar.'), wide(picker.el, 220)),
      row(t('Terminais novos'), t('Leitura: a tela a 100%.'), wide(terminals.el, 330)),
      row(
        t('Notas novas'),
        t('Os tamanhos seguem a grade de 20 pt do canvas, para combinar com o encaixe magnético.'),
        wide(notes.el, 240),
      ),
      font,
    ),
    section(t('Roda do mouse no canvas'), wheel),
    section(t('Desempenho'), light.el),
  ];
}

function sizes(name: string, offered: readonly string[], chosen: string): Segmented {
  // A size such as "400x300" is shown as "400×300", while the value handed back keeps its plain x.
  // A value that leaves no text gets the label for reading instead.
  const choices = offered.map((value) => ({ value, label: value.replace('x', '×') || t('Leitura') }));
  return new Segmented(choices, chosen, name);
}

function wide(el: HTMLElement, width: number): HTMLElement {
  el.style.width = `${width}px`;
  return el;
}
