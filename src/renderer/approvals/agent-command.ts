// Asks the person whether an agent may use another card.

import type { AgentCommand, How } from '../../shared/approvals.ts';
import { inPlainSight } from '../../shared/steering.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { ARM_MS } from '../base/typing-watch.ts';
import { asked } from '../ui/asked.ts';
import { h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { maestroIcon } from '../ui/icons/maestro-icons.ts';
import { markup } from '../ui/markup.ts';
import { Sheet } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';

/** `closed` runs after every answer too. */
export function agentCommandSheet(request: AgentCommand, reply: (answer: string) => void, closed: () => void): Sheet {
  const { asker, command, from, fromAlias } = request;
  // Set only when the asker's server has an alias and the feature is on. It decides the wider
  // sheet, the longer note and the extra button together.
  const trusted = from && fromAlias && has('trustedServers') ? from : null;
  const sheet = new Sheet({
    icon: maestroIcon('shieldAlert', 19),
    title: titleOf(request),
    subtitle: subtitleOf(request),
    width: trusted ? 680 : 560,
    name: 'agent-command',
    armMs: ARM_MS,
    // Submitting the sheet allows this one request, the same as the primary button.
    onSubmit: () => reply('once'),
    onClose: closed,
  });
  sheet.backdrop.classList.add('request', 'wrap-title');
  // The command goes through `inPlainSight` before it is shown, and the box is left out when the
  // request has none.
  if (command) sheet.body.append(asked(h('div', 'request-command', inPlainSight(command))));
  sheet.body.append(h('div', 'kest-note', noteOf(asker.title, from, trusted)));
  // The lasting answer stands on the left, apart from the answers that end with the request or the
  // session.
  if (trusted) sheet.footerLeft.append(trustButton(trusted, () => reply('trust')));
  sheet.footerRight.append(
    button(t('Recusar'), 'secondary', () => reply('refuse'), 'refuse'),
    button(t('Permitir nesta sessão'), 'secondary', () => reply('session'), 'session'),
    button(t('Permitir'), 'primary primary-action', () => reply('once'), 'once'),
  );
  // The sheet itself takes the first focus instead of a button.
  return sheet.open(sheet.el); // no button takes a stray Enter
}

/**
 * The asker's title comes first in each sentence and the card's second. Kinds without a case of
 * their own, such as 'keys' and 'outOfSight', get the sentence about running something.
 */
function titleOf({ asker: { title: asker }, shell: { title: card }, how }: AgentCommand): string {
  switch (how) {
    case 'message':
      return t('%@ quer mandar uma mensagem a "%@"', asker, card);
    case 'screen':
      return t('%@ quer ler a tela de "%@"', asker, card);
    case 'recruit':
      // For a new terminal the second name is the place where it opens; when it is empty, the
      // sentence speaks of this computer.
      return card
        ? t('%@ quer abrir um terminal em %@', asker, card)
        : t('%@ quer abrir um terminal neste computador', asker);
    case 'connect':
      return t('%@ quer ligar %@', asker, card);
    case 'copy':
      return t('%@ quer copiar arquivos em "%@"', asker, card);
    default:
      return t('%@ quer rodar em "%@"', asker, card);
  }
}

/**
 * Names the way in which the agent would act. Each kind has its own case and there is no default,
 * so a kind added to `How` needs a label here too.
 */
function howLabel(how: How): string {
  switch (how) {
    case 'card':
      return t('no cartão');
    case 'outOfSight':
      return t('por fora do cartão');
    case 'keys':
      return t('teclas');
    case 'copy':
      return t('cópia de arquivo');
    case 'message':
      return t('mensagem ao agente');
    case 'screen':
      return t('leitura da tela');
    case 'recruit':
      return t('terminal novo');
    case 'connect':
      return t('ligação de cartões');
    case 'whatsapp':
      return t('mensagem do WhatsApp');
    case 'whatsappControl':
      return t('controle do WhatsApp');
  }
}

/**
 * A request from web1 to read a screen, with no machine given, reads "de web1 para Este computador
 * · leitura da tela". Without `from` the first part falls away.
 */
function subtitleOf({ from, machine, how }: AgentCommand): string {
  const where = machine || t('Este computador');
  return from ? t('de %@ para %@ · %@', from, where, howLabel(how)) : t('%@ · %@', where, howLabel(how));
}

/**
 * Picks one of three notes by where the asker runs. The trusted case is tested first because
 * `from` is set there too, and its text also explains the lasting answer. With no `from`, the note
 * is about the shell's own setting.
 */
function noteOf(asker: string, from: string | undefined, trusted: string | null): string {
  if (trusted) {
    return t(
      '%@ roda em %@, outra máquina. Quem administra esse servidor consegue agir como esse cartão: permita só se confia nele. "Nesta sessão" vale para estes dois cartões até o Kestrun fechar; "Sempre confiar" vale para todos os cartões de %@, até você desligar em Editar servidor › Avançado.',
      ...[asker, trusted, trusted],
    );
  }
  if (from) {
    return t(
      '%@ roda em %@, outra máquina. Quem administra esse servidor consegue agir como esse cartão: permita só se confia nele. "Nesta sessão" vale para estes dois cartões até o Kestrun fechar.',
      ...[asker, from],
    );
  }
  return t(
    'Este shell está em "Perguntar" (botão direito no cartão › Comandos de agentes). "Nesta sessão" vale para este agente neste shell até o Kestrun fechar.',
  );
}

/**
 * Builds the button that answers with 'trust'. The tip spells out how far that reaches: cards of
 * that server stop asking when they act on the person's other machines.
 */
function trustButton(server: string, trust: () => void): HTMLButtonElement {
  const label = t('Sempre confiar em %@', server);
  const el = button(label, 'secondary', trust, 'trust');
  // Setting the markup replaces the button's text with the icon, so the label is appended again
  // afterwards. As a text node, the server's name in it is not read as markup.
  el.innerHTML = markup(maestroIcon('shieldCheck', 15));
  el.append(label);
  const title = t(
    'Marca %@ como servidor confiável: os cartões de lá deixam de perguntar ao agir nas suas outras máquinas.',
    server,
  );
  tip(el, { title }, label);
  return el;
}
