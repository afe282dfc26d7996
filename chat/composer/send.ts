// What becomes of the text in the message box: a word to the agent, a refusal with instructions, a command, or a stop.
import { ask } from '../around/aside.ts';
import { scrollToBottom } from '../conversation/reading.ts';
import { post } from '../link.ts';
import { closeMenu } from '../menus/menu.ts';
import { answeredPermission } from '../requests/dock.ts';
import { isAtWork, state } from '../state.ts';
import { renderAttachments } from './attachments.ts';
import { emptyBox, input } from './box.ts';
import { localCommand, offersSideQuestion } from './page-commands.ts';
import { interrupt, sent } from './stop.ts';
import { shellCommand, sideQuestion, wholeCommand } from './written.ts';

/** Enter or the button, pressed twice, sends once: the second press does not stop the agent. */
const TWICE_MS = 500;

let sentAt = -Infinity;

/** `now`: the agent's present work makes way for the message. */
export function send(now = false): void {
  const text = input.value.trimEnd();
  if (text === '' && state.attachments.length === 0) {
    if (isAtWork() && performance.now() - sentAt > TWICE_MS) interrupt();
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
  sent(text);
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
