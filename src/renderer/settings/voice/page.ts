// The settings of the voice: the key of the speech service, and how speech becomes text.
import { report } from '../../../shared/report.ts';
import {
  INTENSITIES,
  KEY_PAGE,
  polishModel,
  SILENCE_CHOICES,
  THINKING_LEVELS,
  VOICE_DEFAULTS,
  VOICE_LANGUAGES,
  voiceAreDefaults,
  type VoiceSettings,
} from '../../../shared/voice/settings.ts';
import { t } from '../../base/i18n.ts';
import { orSealed } from '../../base/vault-place.ts';
import { button, Toggle } from '../../ui/forms.ts';
import { confirm } from '../../ui/sheet.ts';
import type { SettingsParts } from '../parts.ts';
import type { VoicePageHost } from './host.ts';
import { AnywhereSection } from './anywhere.ts';
import { KeyField } from './key-field.ts';
import { ModelChoice } from './model-choice.ts';
import { PolishTest } from './polish-test.ts';
import { block, footnote, segmented } from './rows.ts';
import { TextBox } from './text-box.ts';

/**
 * Builds the voice settings as a list of sections and sends the choices made in them to the host.
 * Each drawing reads `host.settings()` afresh, while the key field, the text boxes, the model list
 * and the test are objects that outlive it and hold what was typed or answered. Controls report
 * through `change`, which keeps the promise of the last update; the polish test waits for that
 * promise before it reads the settings. `reset` makes the key field and the text boxes anew, and
 * the constructor runs it once so that `draw` finds them.
 */
type Field = keyof VoiceSettings;
/**
 * The names of the fields that hold a boolean. `autoPolish` maps to its own name and `language` to
 * never; the index by `Field` at the end joins what is left into a union.
 */
type Switch = { [K in Field]: VoiceSettings[K] extends boolean ? K : never }[Field];

export class VoicePage {
  private readonly host: VoicePageHost;
  /**
   * This box, the next one and the key field are assigned in `reset`, which the constructor calls;
   * the `!` tells the type checker so.
   */
  private vocabulary!: TextBox;
  private instructions!: TextBox;
  private key!: KeyField;
  private readonly test: PolishTest;
  private readonly models: ModelChoice;
  private readonly anywhere: AnywhereSection;
  /** The last change. */
  private stored: Promise<void> = Promise.resolve();

  constructor(host: VoicePageHost) {
    this.host = host;
    // A function and not the promise itself: `stored` is replaced by every change, and the test
    // needs the one that is current when it runs.
    this.test = new PolishTest(host, () => this.stored);
    this.models = new ModelChoice(host);
    this.anywhere = new AnywhereSection(host, (patch) => this.change(patch));
    // Comes last because `reset` already uses `test`, and the callback it sets uses `models`.
    this.reset();
  }

  /** The settings open anew, in another window: an element of the closed one no longer hears the keyboard. */
  reset(): void {
    const { host } = this;
    this.key = new KeyField(host);
    // Runs after a removal as well as after a save, since either one makes the fetched list of
    // models out of date.
    this.key.onSaved = () => this.models.forget();
    this.test.forget();
    this.vocabulary = new TextBox({
      ...{ name: 'voice-vocabulary', label: t('Vocabulário'), height: 84 },
      placeholder: 'Iara\nCloud Run\nemb/handler.py',
      // The box waits for the returned promise, and until it settles takes no other text from a
      // drawing.
      save: (vocabulary) => this.change({ vocabulary }),
    });
    this.instructions = new TextBox({
      ...{ name: 'voice-instructions', label: t('Instruções extras'), height: 64 },
      placeholder: t('Ex.: use "você"; termos técnicos em inglês; sem emojis.'),
      save: (instructions) => this.change({ instructions }),
    });
  }

  draw(parts: SettingsParts): HTMLElement[] {
    const { section, row } = parts;
    // Drawings repeat, and `ask` itself sees to it that the service is not asked each time.
    // Without a key, or before it is known whether there is one, nothing is asked.
    if (this.key.saved) void this.models.ask().catch(report);
    return [
      section(t('API key do Gemini'), this.key.draw(true), keyNote()),
      ...this.anywhere.draw(parts),
      section(t('Transcrição'), ...this.transcription()),
      section(t('Arrumar o texto'), ...this.polishing(row)),
      section(t('Ao falar'), this.silence(row)),
      section(t('Onde fica'), footnote(whereText())),
      section(t('Configurações de fábrica'), this.factory(row)),
    ];
  }

  private change(patch: Partial<VoiceSettings>): Promise<void> {
    // The assignment happens in the same step as the call, so a test started right after a click
    // waits for the update of that click.
    return (this.stored = this.host.update(patch));
  }

  /**
   * `Switch` limits `field` to the boolean settings, so a wrong name or a field of another type
   * fails to compile.
   */
  private toggle(field: Switch, name: string, title: string, detail: string): HTMLElement {
    const el = new Toggle(title, detail, this.host.settings()[field], name);
    // The computed key makes a patch of this one field, which leaves the other settings out of the
    // update.
    el.onChange = (on) => void this.change({ [field]: on });
    return el.el;
  }

  private transcription(): HTMLElement[] {
    const { language, vocabulary } = this.host.settings();
    const names = {
      '': t('Do app'),
      auto: t('Detectar'),
      'pt-BR': 'Português',
      'en-US': 'English',
      'es-ES': 'Español',
    };
    // The shared list sets which languages appear and in what order; a language added there needs
    // its label in `names`.
    const choices = VOICE_LANGUAGES.map((value) => ({ value, label: names[value] }));
    const spoken = segmented({
      ...{ name: 'voice-language', label: t('Idioma da fala'), choices, value: language },
      // The control hands back a plain string. The cast holds because its choices were made from
      // `VOICE_LANGUAGES`.
      choose: (value) => void this.change({ language: value as VoiceSettings['language'] }),
    });
    return [
      block(t('Idioma da fala'), t('Ajuda a transcrição a acertar. Detectar troca de idioma no meio da fala.'), spoken),
      this.toggle(
        'smart',
        'voice-smart',
        t('Tirar hesitações já durante a fala'),
        t(
          'O modo SMART do Gemini limpa "é", "tipo" e repetições enquanto você fala. Desligado, você vê tudo como falou e o Arrumar limpa no fim.',
        ),
      ),
      block(
        t('Vocabulário'),
        t(
          'Nomes, siglas e termos que a transcrição e o Arrumar devem acertar, um por linha (os nomes dos cartões e servidores já entram sozinhos).',
        ),
        this.vocabulary.showing(vocabulary),
      ),
    ];
  }

  private polishing(row: SettingsParts['row']): HTMLElement[] {
    const { thinking, intensity, instructions } = this.host.settings();
    const [minimal, low, medium, high] = [t('Mínimo'), t('Baixo'), t('Médio'), t('Alto')];
    const levels = { minimal, low, medium, high, default: t('Do modelo') };
    // The first level of the shared list moves to the end: a, b, c would be shown as b, c, a. Only
    // the order on screen changes, not the values that are stored.
    const inOrder = [...THINKING_LEVELS.slice(1), THINKING_LEVELS[0]];
    const choices = inOrder.map((value) => ({ value, label: levels[value] }));
    const level = segmented({
      ...{ name: 'voice-thinking', label: t('Raciocínio'), choices, value: thinking },
      choose: (value) => void this.change({ thinking: value as VoiceSettings['thinking'] }),
    });

    // Looked up by value and not by position, so `INTENSITIES` alone sets the order of the
    // buttons.
    const amounts = { light: t('Leve'), normal: t('Normal'), rewrite: t('Reescrever') };
    const much = segmented({
      ...{ name: 'voice-intensity', label: t('Quanto mexer no texto'), value: intensity, width: 260 },
      choices: INTENSITIES.map((value) => ({ value, label: amounts[value] })),
      choose: (value) => void this.change({ intensity: value as VoiceSettings['intensity'] }),
    });

    // In the first text the shortcut is replaced in what `t` returns and not in its argument, so
    // the string handed to `t` stays as it is.
    return [
      this.toggle(
        'autoPolish',
        'voice-auto',
        t('Arrumar o texto automaticamente'),
        t(
          'Arruma o que você ditou assim que você para: as trocas ficam marcadas e ⌘Z desfaz. Desligado, selecione o texto e use o botão Arrumar que aparece em cima dele.',
        ).replace('⌘Z', 'Ctrl\u2009Z'),
      ),
      row(
        t('Modelo'),
        t('Os Flash são rápidos; os Pro capricham mais e demoram. O recomendado é o Gemini 3.8 Flash.'),
        this.models.picker(polishModel(this.host.settings()), (model) => void this.change({ polishModel: model })),
      ),
      block(
        t('Raciocínio'),
        t(
          'Mais raciocínio entende melhor as voltas atrás, mas demora mais. O que o modelo não aceitar cai para o nível seguinte.',
        ),
        level,
      ),
      row(t('Quanto mexer no texto'), intensityText(intensity), much),
      this.toggle(
        'fallback',
        'voice-fallback',
        t('Se o modelo falhar, usar o Gemini 3.5 Flash Lite'),
        t('Um modelo leve e rápido, para o texto não ficar sem arrumar.'),
      ),
      block(
        t('Instruções extras'),
        t('Como você quer o texto, em poucas palavras. Valem para tudo o que o Arrumar escreve.'),
        this.instructions.showing(instructions),
      ),
      block(
        t('Testar o Arrumar'),
        t('Uma frase como você falaria, arrumada com as escolhas acima.'),
        ...this.test.draw(this.key.saved),
      ),
    ];
  }

  private silence(row: SettingsParts['row']): HTMLElement {
    const title = t('Parar sozinho depois de um silêncio');
    // Numbers pass through the control as strings: a 5 would become '5' with the label '5 s', and
    // `Number` turns it back when chosen. Zero is falsy and so gets the label Nunca.
    const choices = SILENCE_CHOICES.map((seconds) => {
      return { value: String(seconds), label: seconds ? `${seconds} s` : t('Nunca') };
    });
    const pause = segmented({
      ...{ name: 'voice-silence', label: title, choices, value: String(this.host.settings().silenceStop), width: 240 },
      choose: (value) => void this.change({ silenceStop: Number(value) as VoiceSettings['silenceStop'] }),
    });
    const detail = t(
      'Depois de ouvir alguma coisa. Nunca: você para com um clique no microfone, ou com Enter, que já envia.',
    );
    return row(title, detail, pause);
  }

  private factory(row: SettingsParts['row']): HTMLElement {
    const restore = button(
      t('Restaurar padrões'),
      'secondary',
      () => void this.restore().catch(report),
      'voice-restore',
    );
    // Computed at each drawing, so the button wakes up with the first drawing after a setting has
    // left its default.
    restore.disabled = voiceAreDefaults(this.host.settings());
    return row(
      t('Restaurar os padrões da Voz'),
      t('Volta todas as escolhas acima ao que vem de fábrica. A API key continua guardada.'),
      restore,
    );
  }

  private async restore(): Promise<void> {
    const sure = await confirm({
      title: t('Restaurar os padrões da Voz?'),
      message: t(
        'Idioma, vocabulário, modelo, raciocínio, instruções e o que fazer ao inserir voltam ao que vem de fábrica. A API key do Gemini continua guardada.',
      ),
      confirm: t('Restaurar padrões'),
    });
    // Without a yes nothing is stored or drawn.
    if (!sure) return;
    // All defaults go out as one patch, and the refresh waits for it so that the controls read the
    // restored values. The key takes another way, through `KeyField` and `saveKey`.
    await this.change(VOICE_DEFAULTS);
    this.host.refresh();
  }
}

function keyNote(): HTMLElement {
  const before = t(
    'A voz vira texto no Gemini do Google (gemini-3.5-transcribe-live), com a sua chave e na sua conta. Crie uma chave de graça em',
  );
  // The address is shown without its scheme; `KEY_PAGE` itself stays whole for the link in the key
  // field.
  const start = `${before} ${KEY_PAGE.replace('https://', '')}`;
  const after = t('. Ela fica no cofre do sistema deste computador; o áudio não é guardado.');
  const sealed = t('. Ela fica cifrada neste computador; o áudio não é guardado.');
  // Both texts share their start and differ in where the key is kept. `orSealed` gets the first as
  // a finished element and the second as plain text.
  return orSealed(footnote(start + after), start + sealed);
}

/**
 * The last return serves 'normal', and would also describe a value added later until that value
 * gets its own branch.
 */
function intensityText(intensity: VoiceSettings['intensity']): string {
  if (intensity === 'light') return t('Leve: tira hesitações, repetições e voltas atrás, sem trocar suas palavras.');
  if (intensity === 'rewrite') {
    return t('Reescrever: pode reorganizar as frases para ficarem claras, sem mudar o sentido.');
  }
  return t('Normal: limpa e corrige pontuação, nomes de arquivos e termos ditados.');
}

/**
 * A function, so that `t` runs at each drawing and not once when the module loads.
 */
const whereText = (): string =>
  t(
    'O microfone está no campo de cada chat, no rodapé dos terminais e na aba das notas; o texto nasce onde está o cursor enquanto você fala, e o kestro fica no canto. Clique de novo no microfone para parar. Enter com a voz ligada envia na hora, com a frase que você ainda falava; esc tira só essa frase. A voz nunca aperta Enter sozinha. Para arrumar, selecione o texto e clique em Arrumar.',
  );
