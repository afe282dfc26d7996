// Stopping the agent, and what comes back into the message box then. The last message that had no answer is there again at once,
// and the engine gives back what the agent had not been given. A message may be on its way just then: it comes back as soon as the
// page sees how far it came.
import type { ChatItem, UserItem } from '../../src/shared/chat.ts';
import type { ChatImage, ChatUnread } from '../../src/shared/chat-messages.ts';
import { post } from '../link.ts';
import { closeMenu } from '../menus/menu.ts';
import { isAtWork, state } from '../state.ts';
import { attachImages } from './attachments.ts';
import { boxChanged, input, returnText, typeOver } from './box.ts';

/** The text of the last message, until the conversation shows it. */
let underway: string | null = null;
/** The text of a message that is still to come back. */
let owed: string | null = null;
/** The text that the last stop has put into the box. The engine may give it back too. */
let returned: string | null = null;

export function sent(text: string): void {
  underway = text;
  owed = returned = null;
}

export const mayStop = (): boolean => isAtWork() || underway !== null;

export function interrupt(): void {
  post({ type: 'interrupt' });
  returned = null;
  owed = underway ?? unanswered()?.text ?? null;
  comeBack((text) => typeOver(0, input.value.length, text));
}

/** The conversation shows these now; after a reset, nothing else. */
export function messagesShown(items: readonly ChatItem[], reset: boolean): void {
  if (reset || items.some((item) => item.kind === 'user' && item.text === underway)) underway = null;
  comeBack(returnText); // to type would bring the keyboard along
}

/** Into an empty box, with its pictures. */
function comeBack(put: (text: string) => void): void {
  if (owed === null || underway !== null) return;
  const message = unanswered();
  if (message?.text !== owed || message.queued) return;
  owed = null;
  if (input.value.trim() !== '') return;
  if (!message.text && state.attachments.length > 0) return; // they are back already
  const pictures = (message.images ?? []).filter(({ data }) => data !== undefined);
  attachImages(pictures.map(({ type, data }) => ({ mediaType: type, data }) as ChatImage));
  if (!message.text) return;
  returned = message.text;
  put(message.text);
  closeMenu(); // a command that came back is not being chosen again
  boxChanged();
}

function unanswered(): UserItem | undefined {
  const { items, order } = state;
  const sorted = [...items.values()].toSorted((one, other) => order.get(one.id)! - order.get(other.id)!);
  let last: UserItem | undefined;
  for (const item of sorted) {
    if (item.kind === 'user' && item.origin === undefined) last = item;
    else if (item.kind === 'text' || item.kind === 'tool') last = undefined;
  }
  return last?.dropped ? undefined : last;
}

/** What nobody has read, as the engine and the window return it. */
export function giveBack({ text, images }: ChatUnread): void {
  if (text === underway) underway = null;
  if (text === owed) owed = null;
  if (text === returned) returned = null;
  else if (input.value !== text) returnText(text);
  const missing = images.filter(({ data }) => !state.attachments.some((attached) => attached.data === data));
  if (missing.length > 0) attachImages(missing);
}
