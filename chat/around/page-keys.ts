// Who takes a key, in the message box and elsewhere in the page. A key held down acts once: what it would meet next, such
// as another request or an agent that just began, the person has not seen yet.
import { emptyBox, focusInput, input } from '../composer/box.ts';
import { send } from '../composer/send.ts';
import { interrupt, mayStop } from '../composer/stop.ts';
import { effortPanel } from '../menus/effort.ts';
import { closeMenu, menuKey } from '../menus/menu.ts';
import { usagePanel } from '../menus/usage.ts';
import { answerPermission, answerQuestion, isChoice, pendingPermission, showPermission } from '../requests/dock.ts';
import { state } from '../state.ts';
import { voiceKey } from '../voice/start.ts';
import { closeAside } from './aside.ts';

/** Closes what is open, else refuses what the agent asks, else stops the agent. */
function escape({ repeat }: KeyboardEvent): boolean {
  if (repeat) return true;
  if (closeMenu() || usagePanel.close() || effortPanel.close() || closeAside() || answerPermission('Escape'))
    return true;
  if (!mayStop()) return false;
  interrupt();
  return true;
}

/** A paste too; a space scrolls or presses a button. */
const writes = ({ key, code, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean => {
  if (altKey) return false;
  return ctrlKey || metaKey ? code === 'KeyV' : key.length === 1 && key !== ' ';
};

const isDigit = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): boolean =>
  /^[1-9]$/.test(key) && !ctrlKey && !altKey && !metaKey;

const permits = ({ key, repeat }: KeyboardEvent): boolean =>
  repeat ? pendingPermission() !== undefined : showPermission() || answerPermission(key);

function sendsNumber(): boolean {
  if (!isChoice(input.value)) return false;
  if (showPermission()) {
    input.select(); // whoever types the number again means the same one
    return true;
  }
  if (!answerPermission(input.value.trim())) return false;
  emptyBox();
  return true;
}

/** Enter without a word stops an agent that works. One that asks would take it for a refusal, which the person hardly means. */
const answersNothing = (): boolean =>
  state.requests.length > 0 && input.value.trim() === '' && state.attachments.length === 0;

function boxKey(event: KeyboardEvent): boolean {
  const { key, repeat, shiftKey } = event;
  if (voiceKey(event)) return true;
  if (key === 'Enter' && repeat && !shiftKey) return true;
  if (menuKey(key)) return true;
  if (key === 'Escape') return escape(event);
  if (key !== 'Enter' || shiftKey) return false;
  if (!answersNothing() && !sendsNumber()) send(event.ctrlKey || event.metaKey);
  return true;
}

function pageKey(event: KeyboardEvent): boolean {
  const { key } = event;
  if (key === 'Escape') return escape(event);
  if (document.activeElement?.matches('input, textarea')) return false;
  if (isDigit(event) && (permits(event) || (!event.repeat && answerQuestion(key)))) return true;
  if (writes(event)) focusInput(); // the key itself goes on there
  return false;
}

export function installKeys(): void {
  document.addEventListener('keydown', (event) => {
    if (event.isComposing) return; // the keys are the input method's
    const taken = event.target === input ? boxKey(event) : pageKey(event);
    if (taken) event.preventDefault();
  });
}
