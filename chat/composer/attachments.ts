// Pictures that go with the next message.
import { tell } from '../../src/framed/window-link.ts';
import type { ChatImage } from '../../src/shared/chat-messages.ts';
import { button, byId, el, icon, wrap } from '../element.ts';
import { hold } from '../held.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { renderSend } from './send-button.ts';

const TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];

const list = byId('attachments');

/** What the engine has heard last from this page. It keeps them for the next one. */
let kept: readonly ChatImage[] | null = null;

function keep(): void {
  kept = state.attachments;
  post({ type: 'pictures', images: kept });
}

export function renderAttachments(): void {
  list.replaceChildren(...state.attachments.map(thumbnail));
  if (state.attachments.length > 0 || kept?.length) keep();
  hold('pictures', state.attachments.length > 0);
  renderSend();
}

function thumbnail(image: ChatImage): HTMLElement {
  const picture = el('img');
  picture.src = `data:${image.mediaType};base64,${image.data}`;
  picture.alt = t('Imagem anexada');
  const away = button('', 'attachment-away', () => {
    state.attachments = state.attachments.filter((other) => other !== image);
    renderAttachments();
    byId('input').focus();
  });
  away.append(icon('cross'));
  away.title = away.ariaLabel = t('Tirar esta imagem');
  return wrap('div', 'attachment', picture, away);
}

export function attachImages(images: readonly ChatImage[]): void {
  state.attachments = [...state.attachments, ...images];
  renderAttachments();
}

/** Those of the page before this one, unless this one has had its own: they may have changed while the engine was away. */
export function restoreAttachments(images: readonly ChatImage[]): void {
  if (kept) keep();
  else attachImages(images);
}

/** A larger picture goes the way of dropped files: the window shrinks it to what a message carries. */
const LARGE = 1_000_000;

/** Takes only the kinds of pictures that agents read. */
export function addImageFile(file: File): void {
  if (!TYPES.includes(file.type)) return;
  if (file.size > LARGE) {
    tell({ kestDrop: { files: [file] } });
    return;
  }
  const reader = new FileReader();
  reader.addEventListener('load', () => {
    const address = String(reader.result);
    attachImages([{ mediaType: file.type as ChatImage['mediaType'], data: address.slice(address.indexOf(',') + 1) }]);
  });
  reader.readAsDataURL(file);
}

/** A paste that carries files brings those and no text. Others than pictures go the way of dropped ones. */
export function pasteFiles(paste: ClipboardEvent): void {
  const files = [...(paste.clipboardData?.files ?? [])];
  if (files.length === 0) return;
  paste.preventDefault();
  const isPicture = ({ type }: File) => type.startsWith('image/');
  files.filter(isPicture).forEach(addImageFile);
  const others = files.filter((file) => !isPicture(file));
  if (others.length > 0) tell({ kestDrop: { files: others } });
}
