// Asks the person whether an agent may send messages in their WhatsApp, or use its page freely.
import type { AgentCommand, WhatsAppBatch } from '../../shared/approvals.ts';
import type { Batch } from '../../shared/messenger.ts';
import { t } from '../base/i18n.ts';
import { ARM_MS } from '../base/typing-watch.ts';
import { asked } from '../ui/asked.ts';
import { h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { maestroIcon } from '../ui/icons/maestro-icons.ts';
import { Sheet } from '../ui/sheet.ts';

/**
 * The words in which the sheets of this file differ; `open` supplies what they share.
 */
interface About {
  readonly title: string;
  readonly subtitle: string;
  readonly name: string;
  readonly note: string;
  /** What Enter answers. */
  readonly agree: string;
}

/**
 * Builds the shared part but does not put it on screen. The callers first add their content and
 * their agreeing buttons, then call `sheet.open` themselves. The button that refuses goes in here,
 * so it comes before theirs.
 */
function open(
  { title, subtitle, name, note, agree }: About,
  reply: (answer: string) => void,
  closed: () => void,
): Sheet {
  const icon = maestroIcon('bubbles', 19);
  // Enter gives the same answer as the sheet's primary button, so `agree` and that button must be
  // kept in step.
  const onSubmit = () => reply(agree);
  const sheet = new Sheet({ icon, title, subtitle, width: 560, name, armMs: ARM_MS, onSubmit, onClose: closed });
  sheet.backdrop.classList.add('request', 'wrap-title');
  sheet.body.append(h('div', 'kest-note', note));
  sheet.footerRight.append(button(t('Recusar'), 'secondary', () => reply('refuse'), 'refuse'));
  return sheet;
}

/**
 * Serves two requests: free control of the page, which can be allowed only for the session, and a
 * single message, which can be allowed once or for the conversation.
 */
export function messengerSheet(
  { asker, shell, how, command }: AgentCommand,
  reply: (answer: string) => void,
  closed: () => void,
): Sheet {
  // Any other `how` that gets here is treated as a message to send.
  const isControl = how === 'whatsappControl';
  const about = isControl
    ? {
        title: t('%@ quer controlar o WhatsApp livremente', asker.title),
        subtitle: t('%@ · clicar, digitar, rodar scripts', shell.title),
        note: t(
          'O controle livre deixa este agente mexer no WhatsApp Web do portal como você: sem a aprovação de cada mensagem nem os limites. Vale para ele até o Kestrun fechar. Para ler e mandar com a sua aprovação, ele tem o kest whatsapp.',
        ),
        agree: 'session',
      }
    : {
        title: t('%@ quer mandar uma mensagem no WhatsApp', asker.title),
        subtitle: shell.title,
        note: t(
          'Este WhatsApp está em "Perguntar" (menu do cartão › Envio pelos agentes). "Nesta conversa" vale para este agente nesta conversa até o Kestrun fechar; os limites (Ajustes › Portais) valem sempre.',
        ),
        agree: 'once',
      };
  const sheet = open({ ...about, name: 'agent-command' }, reply, closed);
  // Put before the note that `open` has appended, so the person reads what is asked first.
  sheet.body.prepend(asked(h('div', 'request-command message', command)));
  // The same answer stands behind a primary button for control and a secondary one for a message,
  // where sending once is the main choice.
  const session = () => reply('session');
  if (isControl) {
    sheet.footerRight.append(button(t('Permitir nesta sessão'), 'primary primary-action', session, 'session'));
  } else {
    sheet.footerRight.append(
      button(t('Permitir nesta conversa'), 'secondary', session, 'session'),
      button(t('Mandar'), 'primary primary-action', () => reply('once'), 'once'),
    );
  }
  return sheet.open(sheet.el); // no button takes a stray Enter
}

/**
 * Shows a whole batch before it starts: who gets it, sample texts, how long it takes and who is
 * left out. It can only be approved or refused as a whole.
 */
export function batchSheet(
  { asker, shell, batch }: WhatsAppBatch,
  reply: (answer: string) => void,
  closed: () => void,
): Sheet {
  const { count, recipients, more, previews, refused } = batch;
  const about = {
    title: t('%@ quer disparar %lld mensagens no WhatsApp', asker.title, count),
    subtitle: shell.title,
    name: 'whatsapp-batch',
    note: t(
      'Um disparo sempre pede a sua aprovação, mesmo com o envio Livre, e só vai para conversas e contatos que já existem. Você acompanha e para no cartão do portal.',
    ),
    agree: 'approve',
  };
  const sheet = open(about, reply, closed);
  const box = h('div', 'request-command message batch');
  // Adds a heading and its text as neighbours in the box; the order of the calls below is the
  // order on the sheet.
  const part = (title: string, text: string) => box.append(h('h3', '', title), h('div', '', text));
  // `recipients` may be only the first names, with `more` counting the rest: Ana and Rui with
  // `more` 3 read "Ana, Rui e mais 3".
  part(t('Para'), recipients.join(', ') + (more > 0 ? t(' e mais %lld', more) : ''));
  for (const { to, text } of previews) part(t('Para %@:', to), text);
  part(t('Quanto leva'), batchTiming(batch));
  if (refused.length > 0) part(t('Ficam de fora (não achadas, repetidas ou sem texto)'), refused.join(', '));
  sheet.body.prepend(asked(box));
  sheet.footerRight.append(button(t('Disparar'), 'primary primary-action', () => reply('approve'), 'approve'));
  return sheet.open(sheet.el);
}

/**
 * Whole numbers stay bare and others get one decimal: 4 gives "4", 7.46 gives "7.5".
 */
const seconds = (value: number): string => (Number.isInteger(value) ? String(value) : value.toFixed(1));

/**
 * The pace is a range in seconds, such as "4–7.5", while the total goes through `batchDuration`.
 */
const batchTiming = (batch: Batch): string =>
  t(
    'Cerca de %@: uma mensagem a cada %@ s, dentro dos limites (%lld por hora, %lld por dia).',
    batchDuration(batch.seconds),
    `${seconds(batch.paceMin)}–${seconds(batch.paceMax)}`,
    batch.perHour,
    batch.perDay,
  );

/**
 * Takes seconds and gives at most two units: 5400 gives "1 h 30 min", and 90000 gives "1 d 1 h". A
 * unit that comes to zero after the first is left out.
 */
export function batchDuration(total: number): string {
  // Rounded up before it is split, so 3599 becomes 60 minutes and reads "1 h", not "60 min". A
  // total of 0 still reads "1 min".
  const minutes = Math.max(1, Math.ceil(total / 60));
  if (minutes < 60) return t('%lld min', minutes);
  const hours = Math.floor(minutes / 60);
  // From a day on the odd minutes are dropped: 90060 seconds are 1501 minutes, and still read "1 d
  // 1 h".
  if (hours >= 24) {
    const [days, rest] = [Math.floor(hours / 24), hours % 24];
    return rest > 0 ? t('%lld d %lld h', days, rest) : t('%lld d', days);
  }
  return minutes % 60 > 0 ? t('%lld h %lld min', hours, minutes % 60) : t('%lld h', hours);
}
