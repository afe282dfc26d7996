/*
 * Builds the settings' page that says which events of an agent alert the person, and where.
 * alertsPage takes the settings as they are when it is drawn, and a switch sends a patch of its
 * own field to the host. How much appears depends on the engine: if it decides by itself what
 * alerts, just the section on where remains. Otherwise a main switch leads the page and leaves the
 * other sections inert while it is off.
 */
import type { AlertSettings } from '../../shared/settings.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, Segmented, Toggle } from '../ui/forms.ts';
import type { SettingsParts } from './parts.ts';
import { type JudgeHost, judgeSection } from './tasks-section.ts';

export interface AlertsPageHost {
  settings(): AlertSettings;
  change(patch: Partial<AlertSettings>): void;
  playSound(): void;
  /** The engine alerts as the person wishes. */
  readonly tellsEngine: boolean;
  /** Whether the engine watches workspaces that are not open. */
  readonly watchesAll: boolean;
  /** Nothing while the engine has no agent for small tasks. */
  readonly judge?: JudgeHost | undefined;
}

/**
 * The names of the boolean settings. A field maps to its own name or to never, and the final index
 * joins them into a union, from which never drops out: `enabled` stays, `soundKind` does not. So a
 * toggle can read and patch a field by its name.
 */
type Switch = { [K in keyof AlertSettings]: AlertSettings[K] extends boolean ? K : never }[keyof AlertSettings];

export function alertsPage(host: AlertsPageHost, { section, row }: SettingsParts): HTMLElement[] {
  const alerts = host.settings();
  // Without a name of its own, the field `asking` gets the control name `alerts-asking`.
  const toggle = (field: Switch, label: string, detail = '', name = `alerts-${field}`): HTMLElement => {
    const el = new Toggle(label, detail, alerts[field], name);
    el.onChange = (on) => host.change({ [field]: on });
    return el.el;
  };
  const where = section(
    t('Onde avisa'),
    row(t('No cartão, na barra lateral e no painel Agora'), '', h('span', 'kest-note', t('sempre'))),
    toggle(
      'notify',
      t('Notificação do sistema (também com o Kestrun na frente)'),
      t('Clicar nela leva ao cartão.'),
      'notify',
    ),
    toggle(
      'badge',
      t('Número no ícone'),
      t('No lançador do Linux e na barra de tarefas do Windows: quantos cartões esperam você.'),
      'badge',
    ),
    row(t('Som'), '', soundChoice(host)),
  );
  if (!host.tellsEngine) {
    const about = t('O motor decide quando um agente precisa de você. Aqui você só escolhe onde o app avisa.');
    where.append(h('div', 'kest-note', about));
    return [where];
  }
  const rest = [
    section(
      t('O que avisa'),
      toggle('asking', t('Pedindo você: permissão, pergunta ou plano para aprovar')),
      toggle('done', t('Terminou: o turno acabou e nada vai continuar sozinho')),
      h(
        'div',
        'kest-note',
        t(
          'O cartão que você está olhando não avisa: com o Kestrun na frente e ele no modo padrão, no modo foco ou selecionado.',
        ),
      ),
    ),
    ...(host.watchesAll ? [section(t('Em segundo plano'), toggle('background', ...background()))] : []),
    where,
    ...(host.judge ? [judgeSection(host.judge, { section, row })] : []),
  ];
  // The section with the main switch is not among these, so alerts can be turned on again.
  for (const part of rest) part.inert = !alerts.enabled;
  const about = has('maestro')
    ? t('Todos os agentes, no terminal e no chat. Os recrutas de um Maestro avisam pelo Maestro.')
    : '';
  return [
    section(t('Precisam de você'), toggle('enabled', t('Avisar quando um agente precisa de você'), about)),
    ...rest,
  ];
}

/**
 * The pair is spread into toggle's arguments. It is a function so that t runs when the page is
 * drawn and not when the module loads.
 */
const background = (): [label: string, detail: string] => [
  t('Vigiar os workspaces que não estão abertos'),
  t(
    'Mantém a conexão com os servidores dos agentes (também depois de o computador dormir ou a rede cair) e olha, a cada poucos segundos, os agentes e os chats que você não está vendo. Em segundo plano nada pede senha: um servidor cuja senha não está no cofre espera você salvá-la em Servidores. Desligado, só avisa o que você já abriu nesta execução.',
  ),
];

/**
 * Shows two settings, `sound` and `soundKind`, as one choice. With sound off, `none` is chosen
 * whatever the kind. Choosing `none` sends just a false `sound` and leaves the kind out of the
 * patch; choosing `system` sends both, so it also turns the sound on.
 */
function soundChoice(host: AlertsPageHost): HTMLElement {
  const { sound, soundKind } = host.settings();
  const choices = [
    { value: 'kestrun', label: 'Kestrun' },
    { value: 'system', label: t('Do sistema') },
    { value: 'none', label: t('Nenhum') },
  ];
  const choice = new Segmented(choices, sound ? soundKind : 'none', 'sound');
  choice.onChange = (kind) =>
    host.change(kind === 'none' ? { sound: false } : { sound: true, soundKind: kind as AlertSettings['soundKind'] });
  const listen = button(t('Ouvir'), 'secondary small', () => host.playSound(), 'listen');
  listen.disabled = !sound;
  const el = h('div', 'settings-buttons');
  el.append(choice.el, listen);
  return el;
}
