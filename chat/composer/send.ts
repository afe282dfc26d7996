// What becomes of the text in the message box: a word to the agent, a refusal with instructions, a command, or a stop.
import type { UserItem } from '../../src/shared/chat.ts';
import type { ChatImage } from '../../src/shared/chat-messages.ts';
import { ask } from '../around/aside.ts';
import { scrollToBottom } from '../conversation/reading.ts';
import { post } from '../link.ts';
import { closeMenu } from '../menus/menu.ts';
import { answeredPermission } from '../requests/dock.ts';
import { state } from '../state.ts';
import { attachImages, renderAttachments } from './attachments.ts';
import { boxChanged, emptyBox, input, typeOver } from './box.ts';
import { localCommand, offersSideQuestion } from './page-commands.ts';
import { shellCommand, sideQuestion, wholeCommand } from './written.ts';

/** Enter or the button, pressed twice, sends once: the second press does not stop the agent. */
const TWICE_MS = 500;

let sentAt = -Infinity;

/** `now`: the agent's present work makes way for the message. */
export function send(now = false): void {
  const text = input.value.trimEnd();
  if (text === '' && state.attachments.length === 0) {
    if (state.status.busy && performance.now() - sentAt > TWICE_MS) interrupt();
    return;
  }
  sentAt = performance.now();
  const question = offersSideQuestion() ? sideQuestion(text) : '';
  if (question) {
    ask(question);
    return;
  }
  const { attachments } = state;
  if (attachments.length === 0 && runs(text)) return;
  closeMenu();
  const permission = answeredPermission();
  if (permission && attachments.length === 0) {
    post({ type: 'deny', id: permission.id, message: text, written: text });
    emptyBox();
    return;
  }
  post({ type: 'send', text, now, images: attachments.map(({ mediaType, data }) => ({ mediaType, data })) });
  state.attachments = [];
  emptyBox();
  renderAttachments();
  scrollToBottom();
}

/** Whether the text was a command. */
function runs(text: string): boolean {
  const name = wholeCommand(text);
  const own = localCommand(name);
  const action = state.info.commands?.find((command) => command.name === name)?.action;
  const shell = shellCommand(text);
  if (own) own.run();
  else if (action) runAction(action);
  else if (shell) {
    post({ type: 'shell', command: shell, written: text });
    closeMenu();
    emptyBox();
    scrollToBottom();
  }
  return Boolean(own || action) || shell !== null;
}

/** A command of the agent that the engine carries out itself. */
export function runAction(action: string): void {
  closeMenu();
  const written = input.value;
  emptyBox();
  post({ type: action, written });
}

/** Stops the agent. A message that it has not answered yet comes back into an empty box, with its pictures. What waited to be
 *  read comes back from the engine. */
export function interrupt(): void {
  post({ type: 'interrupt' });
  const message = unanswered();
  if (!message || input.value.trim() !== '') return;
  if (!message.text && state.attachments.length > 0) return; // they are back already
  const pictures = (message.images ?? []).filter(({ data }) => data !== undefined);
  attachImages(pictures.map(({ type, data }) => ({ mediaType: type, data }) as ChatImage));
  if (!message.text) return;
  typeOver(0, input.value.length, message.text);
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
  return last?.queued ? undefined : last;
}
