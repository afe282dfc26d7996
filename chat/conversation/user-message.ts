/*
 * Draws a person's message as a bubble with its pictures, a note when it came from elsewhere, and
 * lines about its delivery. The flags come from the item, except for `sending`, which is looked up
 * in `state` by id. The buttons only post a message with that id, and nothing is redrawn here.
 */
import type { ShownImage, UserItem } from '../../src/shared/chat.ts';
import { button, el, spinner, wrap } from '../element.ts';
import { withKeys } from '../keys.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { t, type Piece } from '../texts.ts';

/** What the person wrote, and what became of it on its way to the agent. */
export function renderUser(item: UserItem): HTMLElement {
  const { id, text, images = [], origin, streaming, queued, dropped, failed } = item;
  const foreign = origin !== undefined;
  const looks = { foreign, pending: streaming, sending: state.sending.has(id), queued, dropped, failed };
  const made = wrap(
    'div',
    'user',
    foreign &&
      el('div', 'user-note', origin === 'app' ? t('Recado do Kestrun') : t('Mensagem de outro agente pelo Kestrun')),
    images.length > 0 && wrap('div', 'pictures', ...images.map(picture)),
    text && el('div', 'bubble', text),
    ...fate(item),
  );
  // `Boolean` matters: `toggle` with undefined as its second argument acts as if it had none, and
  // would add the class to this new element.
  for (const [look, on] of Object.entries(looks)) made.classList.toggle(look, Boolean(on));
  return made;
}

function picture({ type, data }: ShownImage): HTMLElement {
  // A picture that came without its data is told in words.
  if (!data) return el('span', 'picture-missing', t('[imagem grande]'));
  const image = el('img');
  image.src = `data:${type};base64,${data}`;
  image.alt = '';
  return image;
}

/**
 * The flags are checked one by one, so a message can have several lines, in this order.
 */
function fate({ id, queued, dropped, failed }: UserItem): Piece[] {
  const lines: Piece[] = [];
  if (queued) {
    const now = button(t('Enviar agora'), 'link-button', () => post({ type: 'sendNow', id }));
    now.title = withKeys(t('Interrompe o que o agente está fazendo e entrega esta mensagem já (⌘↩ ao enviar)'));
    // While a request is open, the queue waits for the person's answer, and the words say so.
    const until =
      state.requests.length > 0
        ? t('Na fila: o agente lê depois da sua resposta')
        : t('Na fila: o agente lê quando terminar o que está fazendo');
    lines.push(wrap('div', 'user-note', until, now));
  }
  if (dropped) lines.push(el('div', 'user-note', t('Não enviada: o agente foi parado antes de lê-la')));
  if (state.sending.has(id)) lines.push(wrap('div', 'user-note', spinner(), t('Enviando…')));
  if (failed) {
    const again = button(t('Tentar de novo'), 'link-button', () => post({ type: 'resend', id }));
    lines.push(wrap('div', 'user-note error', t('Não enviada'), again));
  }
  return lines;
}
