import { byId, el, icon } from '../element.ts';
import { isAtWork, state } from '../state.ts';
import { t } from '../texts.ts';
import { shellCommand } from './written.ts';

const input = byId<HTMLTextAreaElement>('input');
const send = byId<HTMLButtonElement>('send');
const composer = byId('composer');
const field = byId('field');

/** Both stay in the button, as the mark below stays in the page: see `setWords`. */
const drawings = { send: icon('arrowUp'), stop: icon('stop') };
send.append(drawings.send, drawings.stop);

const shellMark = el('p', '', t('Comando no servidor do cartão · Enter roda, a saída entra na conversa'));
shellMark.id = 'shell-mark';
field.before(shellMark);

/** The button sends what the box holds; with nothing to send, it stops the agent's work. */
export function renderSend(): void {
  const typed = input.value.trim() !== '' || state.attachments.length > 0;
  const stop = isAtWork() && !typed;
  const look = stop ? 'stop' : typed ? 'ready' : 'idle';
  if (send.dataset.look !== look) {
    send.dataset.look = look;
    send.title = send.ariaLabel = stop ? t('Parar (esc)') : t('Enviar (Enter)');
    drawings.send.hidden = stop;
    drawings.stop.hidden = !stop;
    send.disabled = !stop && !typed;
  }
  renderShellMode();
}

/** Says where a command that begins with "!" will run. */
function renderShellMode(): void {
  const on = shellCommand(input.value) !== null && state.attachments.length === 0;
  composer.classList.toggle('shell', on);
  shellMark.hidden = !on;
}
