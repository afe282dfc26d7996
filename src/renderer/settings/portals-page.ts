/*
 * Draws the sending limits for WhatsApp and, where the host offers it, the way to the portal
 * profiles. Each picker reports a single field, which is joined with the other stored limits
 * before anything is decided. A change that allows more than before and more than the standard
 * waits for the person's consent. Whatever the answer, the page is then refreshed from the host.
 */
import {
  isLooser,
  looserThanStandard,
  sanitizeWhatsAppLimits,
  WA_DAILY,
  WA_HOURLY,
  WA_INTERVALS,
  type WhatsAppLimits,
} from '../../shared/settings.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, Picker } from '../ui/forms.ts';
import { confirm } from '../ui/sheet.ts';
import type { SettingsParts } from './parts.ts';

export interface PortalsPageHost {
  /** How many messages agents may send in the person's WhatsApp. */
  limits(): WhatsAppLimits;
  /**
   * Receives the full set of limits, already sanitized, and not only the field that changed.
   */
  change(limits: WhatsAppLimits): Promise<unknown>;
  refresh(): void;
  /** Opens the sheet with the profiles, where there are any. */
  manageProfiles?(): void;
}

/**
 * Whole seconds stay bare and others get one decimal: 5 gives "5" and 2.5 gives "2.5".
 */
const seconds = (value: number): string => (Number.isInteger(value) ? String(value) : value.toFixed(1));

export function portalsPage(host: PortalsPageHost, { row, section }: SettingsParts): HTMLElement[] {
  const stored = host.limits();
  const picker = (
    field: keyof WhatsAppLimits,
    name: string,
    values: readonly number[],
    label: (value: number) => string = String,
  ): HTMLElement => {
    const choices = values.map((value) => ({ value: String(value), label: label(value) }));
    const el = new Picker(choices, String(stored[field]), name);
    el.el.classList.add('settings-limit');
    // The picker deals in texts, so the value is turned back into a number before it joins the
    // limits. Nobody awaits the choice, so its failures go to the report.
    el.onChange = (value) => void choose(host, { [field]: Number(value) }).catch(report);
    return el.el;
  };
  const sending = section(
    t('WhatsApp dos agentes'),
    row(
      t('Intervalo entre mensagens'),
      t('Um agente manda no máximo uma mensagem nesse tempo (em cada conta do WhatsApp).'),
      picker('interval', 'whatsapp-interval', WA_INTERVALS, (value) => t('%@ s', seconds(value))),
    ),
    row(
      t('Mensagens por hora'),
      t('Somando todos os agentes, em cada conta do WhatsApp.'),
      picker('perHour', 'whatsapp-per-hour', WA_HOURLY),
    ),
    row(
      t('Mensagens por dia'),
      t('Nas últimas 24 horas, somando os envios avulsos e os disparos.'),
      picker('perDay', 'whatsapp-per-day', WA_DAILY),
    ),
    h(
      'div',
      'kest-note',
      t(
        'O WhatsApp não permite automação oficialmente: quanto mais mensagens, maior o risco de o número ser bloqueado. O padrão é 1 a cada 5 s, 60 por hora e 300 por dia; os agentes só mandam para conversas que já existem e, a não ser que você mude no cartão, com a sua aprovação. Um disparo para várias conversas sempre pede a sua aprovação e espera de 10 a 30 s entre as mensagens.',
      ),
    ),
  );
  const { manageProfiles } = host;
  // Without this method the section about profiles is left out altogether.
  if (!manageProfiles) return [sending];
  const note = t('Os portais de um perfil dividem os logins; cada perfil fica à parte dos outros.');
  const manage = button(t('Gerenciar perfis…'), 'secondary', manageProfiles, 'manage-profiles');
  return [sending, section(t('Perfis'), row(t('Perfis dos portais'), note, manage))];
}

async function choose(host: PortalsPageHost, change: Partial<WhatsAppLimits>): Promise<void> {
  // Read again at the moment of choosing, since the limits may have changed after the page was
  // drawn.
  const stored = host.limits();
  // Sanitized before the comparison, so that the numbers in the question are the ones handed to
  // the host.
  const limits = sanitizeWhatsAppLimits({ ...stored, ...change });
  // Both conditions must hold for the question. From 30 to 60 an hour is looser but within the
  // standard, so it passes; from 60 to 90 asks. Lowering a limit that is still above the standard
  // passes too, so the way back is never held up.
  const agreed =
    !(isLooser(limits, stored) && looserThanStandard(limits)) ||
    (await confirm({
      title: t('Deixar os agentes mandarem mais?'),
      message: t(
        'Com 1 mensagem a cada %@ s, até %lld por hora e %lld por dia, o WhatsApp fica mais perto de ver o número como automação e bloqueá-lo. O padrão é 1 a cada 5 s, 60 por hora e 300 por dia.',
        seconds(limits.interval),
        limits.perHour,
        limits.perDay,
      ),
      confirm: t('Deixar'),
      name: 'whatsapp-limits-risk',
    }));
  if (agreed) await host.change(limits);
  // Also needed after a refusal: the picker already shows the refused value, and drawing from the
  // stored limits puts the old one back.
  host.refresh();
}
