// The settings' page of agent accounts. It is drawn anew whenever the list of accounts or of machines changes.

import type { AgentAccount } from '../../shared/agent-accounts.ts';
import { report } from '../../shared/report.ts';
import { accountDetail } from '../agents/account-texts.ts';
import { deleteSheet } from '../agents/delete-sheet.ts';
import { importSheet } from '../agents/import-sheet.ts';
import { type AccountSheetHost, newAccountSheet } from '../agents/new-account-sheet.ts';
import { t } from '../base/i18n.ts';
import { machineValue } from '../machines/choices.ts';
import { h } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import type { Toast } from '../ui/toasts.ts';
import type { SettingsParts } from './parts.ts';

export interface AgentsPageHost extends AccountSheetHost {
  /** Opens a new terminal card in the account. */
  openCard(account: AgentAccount): void;
  readonly toast: Toast;
}

/**
 * Returns the page as a list of sections: the introduction with its buttons, one for each machine
 * shown, with group headers between them, and an explanation at the end.
 */
export function agentsPage(host: AgentsPageHost, { section, row }: SettingsParts): HTMLElement[] {
  const { accounts } = host.accounts;
  const buttons = h('div', 'settings-buttons');
  buttons.append(
    button(t('Importar…'), 'secondary', () => importSheet(host, ''), 'accounts-import'),
    button(
      t('Nova conta…'),
      'primary',
      () => newAccountSheet(host, { machine: '', created: host.openCard }),
      'accounts-new',
    ),
  );
  const intro = row(
    t('Mais de uma conta por agente'),
    t(
      'Cada conta do Claude Code ou do Codex fica numa pasta própria, com o login e as conversas dela. Ao abrir um cartão você escolhe a conta.',
    ),
    buttons,
  );
  const page = [section(t('Contas'), intro)];
  let group: string | undefined;
  for (const machine of host.machines()) {
    // An account belongs to the machine whose value its target gives.
    const own = accounts.filter(({ target }) => machineValue(target) === machine.value);
    // The empty value is this computer, shown even without an account; another machine appears
    // once it has one.
    if (machine.value !== '' && own.length === 0) continue;
    // A header comes where the group differs from that of the machine drawn before: groups A, A, B
    // give two headers. It relies on machines of one group standing together, as A, B, A would
    // draw A twice. A machine skipped above leaves `group` as it was, so the header still comes
    // before the first one shown.
    if (machine.group && machine.group !== group) page.push(groupHeader(machine.group));
    group = machine.group;
    const rows = own.map((account) => accountRow(host, account, row));
    // Shown just in this computer's section, because another machine without accounts was skipped
    // above.
    const none = h('div', 'kest-note', t('Nenhuma conta além da Principal nesta máquina.'));
    const machineSection = section(machine.label, ...(rows.length > 0 ? rows : [none]));
    machineSection.dataset.machine = machine.value || 'local';
    page.push(machineSection);
  }
  const how = t(
    'A conta Principal é a pasta padrão de cada agente (~/.claude, ~/.codex) e continua como sempre. Uma chave de API fica só no cofre deste computador: o agente a pede ao Kestrun quando começa, então contas com chave precisam do Kestrun aberto para iniciar. O Cursor CLI guarda o login no chaveiro para a máquina toda e por isso ainda não tem contas.',
  );
  return [...page, section(t('Como funciona'), h('div', 'kest-note', how))];
}

function groupHeader(name: string): HTMLElement {
  const el = h('div', 'settings-group');
  // Just the icon goes in as markup. The name is appended as text, so an angle bracket in it shows
  // as a character.
  el.innerHTML = markup(icon('folder', 14));
  el.append(name);
  return el;
}

function accountRow(host: AgentsPageHost, account: AgentAccount, row: SettingsParts['row']): HTMLElement {
  const { id, name, isDefault } = account;
  const controls = h('div', 'settings-buttons');
  const starTitle = isDefault ? t('Deixar de ser a padrão') : t('Usar como padrão');
  // The row changes when the engine's event brings the new list.
  const setDefault = () =>
    void host.accounts.request('agents.accounts.update', { id, isDefault: !isDefault }).catch(report);
  const star = iconButton(icon('star', 16), { title: starTitle }, setDefault, 'account-default');
  // The star tells the default in three ways that must agree: the title names what a press will
  // do, `lit` is for the eye, and the pressed state is for assistive technology.
  star.classList.toggle('lit', isDefault);
  star.ariaPressed = String(isDefault);
  const deletion = () => void deleteSheet(host.accounts, account, host.toast);
  const remove = iconButton(icon('trash', 16), { title: t('Apagar a conta') }, deletion, 'account-delete');
  controls.append(
    button(t('Abrir cartão'), 'secondary small', () => host.openCard(account), 'account-open'),
    star,
    remove,
  );
  const el = row(name, accountDetail(account), controls);
  el.dataset.account = id;
  // Relies on `row` giving the title an element of the class settings-row-title; without one this
  // line throws, and for default accounts alone.
  if (isDefault) el.querySelector('.settings-row-title')!.append(h('span', 'badge', t('Padrão')));
  return el;
}
