// Asks the person about one command that an agent wants to run with a cloud account.

import type { CloudCommand } from '../../shared/approvals.ts';
import type { CloudApproval } from '../../shared/cloud.ts';
import { isAws, splitRole } from '../../shared/cloud-rules.ts';
import { inPlainSight } from '../../shared/steering.ts';
import { t } from '../base/i18n.ts';
import { ARM_MS } from '../base/typing-watch.ts';
import { joined } from '../cards/texts.ts';
import { asked } from '../ui/asked.ts';
import { drawn, h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';

/** `closed` runs after every answer too. */
export function cloudCommandSheet(
  { asker, cloud }: CloudCommand,
  reply: (answer: string) => void,
  closed: () => void,
): Sheet {
  // These two risks share the warning look. The flag picks the icon, the sheet's `danger`, and the
  // "heavy" classes of both the risk line and the command.
  const heavy = cloud.risk === 'guarded' || cloud.risk === 'credential';
  const sheet = new Sheet({
    icon: cloudIcon(heavy ? 'warning' : 'cloud', 19),
    title: t('%@ quer usar "%@"', asker.title, cloud.name),
    subtitle: approvalSubtitle(cloud),
    width: 580,
    name: 'cloud-command',
    danger: heavy,
    armMs: ARM_MS,
    // Submitting the sheet gives the same answer as the allow button: this one command, never the
    // 15 minutes.
    onSubmit: () => reply('once'),
    onClose: closed,
  });
  sheet.backdrop.classList.add('request', 'wrap-title');
  const mark = heavy ? 'warningFill' : cloud.risk === 'read' ? 'eye' : 'pencil';
  const risk = h('div', heavy ? 'cloud-risk heavy' : 'cloud-risk');
  risk.append(drawn('', cloudIcon(mark, 14)), riskText(cloud));
  const command = h('div', heavy ? 'request-command heavy' : 'request-command', inPlainSight(cloud.command));
  sheet.body.append(asked(command), risk, h('div', 'kest-note', whyText(cloud)));

  const buttons = [button(t('Recusar'), 'secondary', () => reply('refuse'), 'refuse')];
  // The third answer appears only if the request itself offers it. It is put between refusing and
  // allowing, and frees the whole account, not just the agent that asked.
  if (cloud.offersFree) {
    const free = button(t('Liberar por 15 min'), 'secondary', () => reply('free15'), 'free15');
    const title = t(
      'Libera a conta para ler e escrever por 15 minutos, para todos os agentes ligados a ela. Apagar e IAM ainda perguntam.',
    );
    tip(free, { title }, t('Liberar por 15 min'));
    buttons.push(free);
  }
  buttons.push(button(t('Permitir'), 'primary primary-action', () => reply('once'), 'once'));
  sheet.footerRight.append(...buttons);
  return sheet.open(sheet.el); // no button takes a stray Enter
}

/**
 * There is no default case: with strict type checking, a new kind of risk without a text here
 * fails to compile.
 */
function riskText({ risk }: CloudApproval): string {
  switch (risk) {
    case 'read':
      return t('Só lê.');
    case 'write':
      return t('Muda coisas na nuvem (cria, altera, publica).');
    case 'guarded':
      return t('Apaga recursos, mexe em permissões (IAM), mostra um segredo ou roda código.');
    case 'credential':
      return t('Entrega ao agente uma credencial da conta: com ela, ele age sem passar pelo Kestrun.');
  }
}

/**
 * The order of the tests picks the sentence. Credentials come first because they ask in every
 * mode. A guarded command gets its own sentence only in free mode; under "ask" it falls through to
 * the sentence about that mode. The last line is left for other risks that still ask although the
 * account is free.
 */
function reason({ risk, mode }: CloudApproval): string {
  if (risk === 'credential') return t('Credenciais sempre perguntam, em qualquer modo.');
  if (risk === 'guarded' && mode === 'free') {
    return t('Mesmo liberada, a conta pergunta antes de apagar ou mexer em IAM.');
  }
  if (mode === 'ask') return t('A conta está em "Perguntar": cada comando aparece aqui.');
  if (mode === 'read') return t('A conta está em "Leitura livre": só o que lê passa sem perguntar.');
  return t('A conta está liberada, mas isto ainda pergunta.');
}

export const whyText = (cloud: CloudApproval): string =>
  `${t('Roda neste computador, com o login desta conta: o que ela pode fazer, o comando pode.')} ${reason(cloud)}`;

/** Whose login it is, and where it works. */
export function approvalSubtitle(cloud: CloudApproval): string {
  const { accountName, email, name, project, region } = cloud;
  // For Google accounts `project` is a plain project name; for AWS the same field may hold account
  // and role together, which `splitRole` takes apart below.
  if (!isAws(cloud)) return joined(email || name, project ? t('projeto %@', project) : '');
  const role = splitRole(project);
  // With a role, "Prod" becomes "Prod 1234 / Admin"; if `accountName` is missing, the filter drops
  // it, so no blank is left in front. Without a role the email stands in.
  const who = role ? [accountName, `${role.account} / ${role.role}`].filter(Boolean).join(' ') : email;
  return joined('AWS', who, region ?? '');
}
