/*
 * Draws the settings' page on keeping the computer awake: the mode, the closed lid, the
 * protections and running without a window. energyPage reads settings and status for one drawing,
 * and a control sends just its own field through host.update. The status comes apart from the
 * settings and may be null; the mode and the protections can be set even then, and their texts
 * fall back to the ordinary ones. The rows about the lid come from another module, which receives
 * the same host and the state of its test.
 */
import { type KeepAwakeStatus, statusText } from '../../shared/keep-awake.ts';
import { BATTERY_OPTIONS, type KeepAwakeSettings, LIMIT_OPTIONS } from '../../shared/settings.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { Picker, Toggle } from '../ui/forms.ts';
import type { EnergyPageHost } from './energy-host.ts';
import { type LockTest, lidRows } from './lid-rows.ts';
import { optionCard, type SettingsParts } from './parts.ts';
import { type StatusKind, statusLine } from './status-line.ts';

export function energyPage(host: EnergyPageHost, parts: SettingsParts, test: LockTest): HTMLElement[] {
  const { section } = parts;
  const { keepAwake, keepRunning } = host.settings();
  const status = host.status();
  const change = (patch: Partial<KeepAwakeSettings>) => void host.update({ keepAwake: patch });

  const lid = section(t('Com a tampa fechada'), ...lidRows(host, parts, test));
  const guards = section(t('Proteções'), ...guardRows(keepAwake, status, parts, change));
  // With the mode off these have nothing to act on. The mode's cards stay outside, so that it can
  // be turned on again.
  lid.inert = guards.inert = keepAwake.mode === 'off';

  const running = new Toggle(t('Continuar rodando ao fechar a janela'), runningNote(host), keepRunning, 'keep-running');
  running.onChange = (on) => void host.update({ keepRunning: on });
  return [
    section(
      t('Manter acordado'),
      modeCards(keepAwake.mode, (mode) => change({ mode })),
      statusLine('awake-status', ...awakeState(status)),
      note(
        t(
          'A tela pode apagar como sempre; o computador não dorme. Os agentes nos servidores também param quando o computador dorme: a conexão cai.',
        ),
      ),
    ),
    lid,
    guards,
    section(
      t('Sem janela'),
      running.el,
      ...(has('portals')
        ? [note(t('Com a janela fechada, os portais não funcionam: abra a janela para um agente usar um portal.'))]
        : []),
    ),
  ];
}

const note = (text: string): HTMLElement => h('div', 'kest-note', text);

/**
 * The pair is spread into statusLine after its name. A stop or a refusal comes before `awake`:
 * with `refused` and `awake` both true the state is `error`. With neither a stop nor a refusal,
 * `awake` decides between `on` and `idle`.
 */
function awakeState(status: KeepAwakeStatus | null): [StatusKind, string] {
  if (!status) return ['idle', t('Sem o processo principal ainda.')];
  const failed = status.stopped || status.refused;
  return [failed ? 'error' : status.awake ? 'on' : 'idle', statusText(status, t)];
}

function modeCards(current: KeepAwakeSettings['mode'], choose: (mode: KeepAwakeSettings['mode']) => void): HTMLElement {
  // The mark comes from the mode in force when drawn; a press just reports the mode chosen.
  const card = (mode: KeepAwakeSettings['mode'], title: string, detail: string) =>
    optionCard({ title, detail, selected: mode === current, name: `awake-${mode}`, choose: () => choose(mode) });
  const el = h('div', 'option-cards three');
  el.role = 'radiogroup';
  el.ariaLabel = t('Manter acordado');
  el.append(
    card('off', t('Desligado'), t('O computador dorme como sempre.')),
    card(
      'working',
      t('Enquanto agentes trabalham'),
      t('Um cartão trabalhando ou esperando sua aprovação, e mais 10 minutos.'),
    ),
    card('always', t('Sempre'), t('Enquanto o Kestrun estiver aberto.')),
  );
  return el;
}

function guardRows(
  { batteryMinimum, acOnly, thermalGuard, limitHours }: KeepAwakeSettings,
  status: KeepAwakeStatus | null,
  { row }: SettingsParts,
  change: (patch: Partial<KeepAwakeSettings>) => void,
): HTMLElement[] {
  // Zero stands for no minimum: 20 reads `20%`, 0 reads `Sem mínimo`.
  const percent = (value: number) => (value ? `${value}%` : t('Sem mínimo'));
  const battery = picker('awake-battery', BATTERY_OPTIONS, batteryMinimum, percent, (value) =>
    change({ batteryMinimum: value }),
  );
  // Zero likewise means no limit, while 4 would read `4 h`.
  const hours = (value: number) => (value ? `${value} h` : t('Sem limite'));
  const limit = picker('awake-limit', LIMIT_OPTIONS, limitHours, hours, (value) => change({ limitHours: value }));
  const plugged = new Toggle(t('Só na tomada'), t('Na bateria, o computador dorme como sempre.'), acOnly, 'awake-ac');
  plugged.onChange = (on) => change({ acOnly: on });
  // Compared with false and not by falsiness: while the status is null it is not known whether the
  // temperature can be read, and the ordinary note is shown.
  const heatNote =
    status?.heatAvailable === false
      ? t('Este computador não informa a temperatura ao Kestrun: a proteção não tem como agir aqui.')
      : t('No limite, ou quente demais por 5 minutos (numa mochila, numa capa).');
  const heat = new Toggle(t('Parar se o computador esquentar'), heatNote, thermalGuard, 'awake-heat');
  heat.onChange = (on) => change({ thermalGuard: on });
  return [
    row(t('Bateria mínima'), t('Na bateria, abaixo disso o computador volta a dormir.'), battery),
    plugged.el,
    heat.el,
    row(t('Limite de tempo'), t('Acordado no máximo esse tempo seguido.'), limit),
    note(t('Quando uma proteção desliga o manter acordado, o Kestrun avisa numa notificação.')),
  ];
}

/**
 * The picker works with strings and the settings with numbers, so 20 goes in as `20` and comes
 * back as 20. The cast holds as long as the picker reports just values it was offered.
 */
function picker<T extends number>(
  name: string,
  offered: readonly T[],
  current: T,
  label: (value: T) => string,
  choose: (value: T) => void,
): HTMLElement {
  const choices = offered.map((value) => ({ value: String(value), label: label(value) }));
  const el = new Picker(choices, String(current), name);
  el.onChange = (value) => choose(Number(value) as T);
  el.el.classList.add('settings-limit');
  return el.el;
}

/**
 * `status` is taken out of the host and called by itself, so it must not depend on `this`. The
 * first text needs Linux and a status that says there is no tray; a null status gives undefined,
 * not false, and so the text about the tray.
 */
function runningNote({ platform, status }: EnergyPageHost): string {
  if (platform === 'linux' && status()?.tray === false) {
    return t(
      'Os alertas, a vigia dos agentes e o manter acordado seguem. Este Linux não tem bandeja: abra o Kestrun de novo pelo menu de aplicativos para ver a janela; Ctrl+Shift+Q, nela, fecha o Kestrun.',
    );
  }
  return t(
    'Os alertas, a vigia dos agentes e o manter acordado seguem. O ícone na bandeja abre a janela de novo; Sair, nele, fecha o Kestrun.',
  );
}
