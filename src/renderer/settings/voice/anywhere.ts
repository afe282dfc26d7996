// Dictation into other programs: by a tap of a key, or, where the desktop keeps programs apart, by a shortcut of the desktop
// and with its permission to paste.
import { report } from '../../../shared/report.ts';
import type { LinuxAnywhere } from '../../../shared/voice/anywhere.ts';
import { MINI_IDLE_CHOICES, type VoiceSettings } from '../../../shared/voice/settings.ts';
import { t } from '../../base/i18n.ts';
import { h } from '../../ui/element.ts';
import { button, Toggle } from '../../ui/forms.ts';
import { confirm } from '../../ui/sheet.ts';
import type { SettingsParts } from '../parts.ts';
import { statusLine } from '../status-line.ts';
import type { VoicePageHost } from './host.ts';
import { block, footnote, segmented } from './rows.ts';

/**
 * Named in the texts while the desktop reports no binding of its own. It is a suggestion only: the
 * key caps are drawn from a real binding.
 */
const USUAL_KEYS = 'Super+Alt+V';

/**
 * Draws the section from the settings and from an answer that the host gives later. The first draw
 * shows nothing and starts the question; the answer is stored and the host is asked to refresh,
 * which draws the section again. The fields keep what must outlast such redraws, since the
 * elements are built anew each time.
 */
export class AnywhereSection {
  private readonly host: VoicePageHost;
  private readonly change: (patch: Partial<VoiceSettings>) => Promise<void>;
  /**
   * Null both before the first answer and where dictation into other programs is impossible; in
   * either case the section is not drawn.
   */
  private way: LinuxAnywhere | 'tap' | null = null;
  /** For which value of the switch the way was asked. */
  private asked: boolean | null = null;
  /**
   * True from the person's consent in the sheet until the desktop has answered.
   */
  private allowing = false;
  /**
   * Why the last request for permission failed. While it is not empty it replaces the usual
   * explanation in the permission row.
   */
  private refusal = '';
  private copied = false;

  constructor(host: VoicePageHost, change: (patch: Partial<VoiceSettings>) => Promise<void>) {
    this.host = host;
    this.change = change;
  }

  draw(parts: SettingsParts): HTMLElement[] {
    const { anywhere } = this.host.settings();
    // Asks again only when the switch differs from the value last asked for. With the switch going
    // from on to off, true no longer equals false and one new question goes out; until its answer
    // comes, the former way is still drawn.
    if (this.asked !== anywhere) void this.ask().catch(report);
    const { way } = this;
    if (!way) return [];
    const rows = way === 'tap' ? this.byTap(parts) : this.byShortcut(way, parts);
    return [parts.section(t('Em qualquer app'), ...rows)];
  }

  private async ask(): Promise<void> {
    // Set before the await, so that draws in the meantime, and the one caused by the refresh
    // below, find the values equal. Set afterwards, each draw while waiting would send another
    // question.
    this.asked = this.host.settings().anywhere;
    this.way = await this.host.anywhere();
    this.host.refresh();
  }

  private toggle(detail: string): HTMLElement {
    const el = new Toggle(t('Ditar em qualquer app'), detail, this.host.settings().anywhere, 'voice-anywhere');
    el.onChange = (anywhere) => void this.change({ anywhere });
    return el.el;
  }

  private byTap({ row }: SettingsParts): HTMLElement[] {
    const { anywhere, miniIdle } = this.host.settings();
    const toggle = this.toggle(
      t(
        'Toque o Alt direito sozinho em qualquer app: o kestro aparece no canto, ouve e cola cada frase onde está o cursor. Enter envia com a frase que você ainda falava. Com um texto selecionado, dois toques no Alt direito arrumam esse texto.',
      ),
    );
    if (!anywhere) return [toggle, footnote(t('Desligado, nada fica de olho no teclado.'))];
    const title = t('Parar sem fala');
    const idle = segmented({
      ...{ name: 'voice-mini-idle', label: title, value: String(miniIdle), width: 290 },
      choices: MINI_IDLE_CHOICES.map((seconds) => {
        // Choices travel as strings and are turned back into numbers when chosen. Zero is the one
        // that reads 'Nunca'; 30 would read '30 s'.
        return { value: String(seconds), label: seconds ? `${seconds} s` : t('Nunca') };
      }),
      choose: (value) => void this.change({ miniIdle: Number(value) as VoiceSettings['miniIdle'] }),
    });
    const detail = t(
      'Depois desse tempo sem você falar, ele cola o que ouviu e para, para não ficar ouvindo esquecido. Nunca: só um novo toque no Alt direito ou o Esc param.',
    );
    return [
      toggle,
      statusLine('voice-anywhere-status', 'on', t('Pronto: toque o Alt direito em qualquer app.')),
      row(title, detail, idle),
      footnote(
        t(
          'O Kestrun fica de olho só no Alt direito tocado sozinho (e, enquanto você dita, no Esc e no Enter, que ele segura um instante até a frase entrar), nunca no que você digita. O Alt direito com outra tecla (AltGr, acentos) continua igual. Com o Kestrun na frente, o toque dita no cartão selecionado.',
        ),
      ),
    ];
  }

  private byShortcut(way: LinuxAnywhere, { row }: SettingsParts): HTMLElement[] {
    const keys = way.binding ?? USUAL_KEYS;
    const toggle = this.toggle(
      t(
        'Aperte %@ em qualquer app: o kestro abre por cima, ouve e cola o texto onde está o cursor. Nunca aperta Enter.',
        keys,
      ),
    );
    // While switched off, the shortcut and permission rows are left out, so the desktop is not
    // asked for anything from here.
    if (!this.host.settings().anywhere) {
      return [toggle, footnote(t('Desligado, nenhum atalho do sistema chama o Kestrun.'))];
    }
    return [
      toggle,
      this.state(way, keys),
      way.binding ? row(t('Atalho'), gnomeText(), keyCaps(way.binding)) : this.command(way),
      row(t('Permissão para colar'), this.refusal || permissionText(), this.permission(way)),
      footnote(
        t(
          'Com o Kestrun na frente, o atalho dita no cartão selecionado. Depois de colar, o texto fica copiado (o que estava copiado antes não volta). O Kestrun não vê o que você digita.',
        ),
      ),
    ];
  }

  /**
   * Names one missing step at a time, the shortcut before the permission. With both missing the
   * person is told about the shortcut first, and 'on' needs both.
   */
  private state({ binding, allowed }: LinuxAnywhere, keys: string): HTMLElement {
    const name = 'voice-anywhere-status';
    if (!binding) return statusLine(name, 'waiting', t('Falta o atalho: crie um com o comando abaixo.'));
    if (!allowed) return statusLine(name, 'waiting', t('Falta permitir que o Kestrun cole.'));
    return statusLine(name, 'on', t('Pronto: aperte %@ em qualquer app.', keys));
  }

  /**
   * Takes the place of the key caps while there is no binding. The person makes the shortcut by
   * hand with this command; on GNOME the text says that creating it did not work, elsewhere that
   * it has to be done by hand.
   */
  private command({ gnome, command }: LinuxAnywhere): HTMLElement {
    const copy = () => {
      this.host.copy(command);
      this.copied = true;
      this.host.refresh();
    };
    const line = h('div', 'voice-key-line');
    const label = this.copied ? t('Copiado') : t('Copiar');
    line.append(h('code', 'code-box', command), button(label, 'secondary', copy, 'voice-anywhere-copy'));
    const detail = gnome
      ? t(
          'Não deu para criar o atalho do GNOME. Crie um em Configurações › Teclado › Atalhos personalizados com este comando:',
        )
      : t('Crie um atalho de teclado no seu sistema com este comando (o Kestrun cria sozinho só no GNOME):');
    return block(t('Atalho'), detail, line);
  }

  private permission({ allowed }: LinuxAnywhere): HTMLElement {
    if (allowed) return statusLine('voice-anywhere-allowed', 'on', t('Permitida'));
    const label = this.allowing ? t('Esperando o sistema…') : t('Permitir…');
    const el = button(label, 'primary', () => void this.allow().catch(report), 'voice-anywhere-allow');
    // Keeps a second request from starting while the desktop's own question is still open.
    el.disabled = this.allowing;
    return el;
  }

  /**
   * Explains first, then lets the desktop ask. Cancelling the sheet changes nothing, and an
   * earlier refusal stays on the page.
   */
  private async allow(): Promise<void> {
    const sure = await confirm({
      title: t('Permitir que o Kestrun cole?'),
      message: t(
        'Em seguida o sistema pergunta se o Kestrun pode controlar o teclado. Ele usa isso só para apertar Shift+Insert e colar o que você ditou, nunca outra tecla. A resposta fica guardada.',
      ),
      confirm: t('Continuar'),
    });
    if (!sure) return;
    this.allowing = true;
    this.refusal = '';
    // Draws the waiting label and the disabled button before the long wait for the desktop begins.
    this.host.refresh();
    const { granted, refused, error = '' } = await this.host.allowAnywhere();
    this.allowing = false;
    // A refusal is told apart from a request that ended without permission for another reason,
    // which shows the error text. A grant leaves the message empty.
    if (refused) this.refusal = t('O sistema recusou. Peça de novo quando quiser.');
    else if (!granted) this.refusal = t('O sistema não respondeu: %@', error);
    // The switch has not changed, so a draw alone would not ask again. This fetches the new
    // permission state, and its refresh also shows the outcome.
    await this.ask();
  }
}

/**
 * One cap for each part between plus signs: 'Super+Alt+V' gives three.
 */
function keyCaps(binding: string): HTMLElement {
  const el = h('span', 'voice-bar-hint');
  el.append(...binding.split('+').map((key) => h('kbd', '', key)));
  return el;
}

const gnomeText = (): string =>
  t('Um atalho do GNOME que o Kestrun criou. Para trocar a tecla: Configurações › Teclado › Atalhos personalizados.');

const permissionText = (): string =>
  t(
    'O Linux só deixa um app apertar teclas noutro com a sua permissão. O sistema pergunta uma vez; o Kestrun aperta só Shift+Insert para colar.',
  );
