// A side question of the person, and its answer: both stay out of the conversation.
import type { ChatAside } from '../../src/shared/chat.ts';
import { emptyBox } from '../composer/box.ts';
import { button, byId, el, icon, wrap } from '../element.ts';
import { post } from '../link.ts';
import { closeMenu } from '../menus/menu.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { mdBox } from '../tools/panels.ts';

const panel = byId('aside');

/**
 * Shows the question at once as being asked, without waiting for the other side. It replaces an
 * earlier aside, since the state has room for one.
 */
export function ask(question: string): void {
  post({ type: 'btw', question, written: `/btw ${question}` });
  closeMenu();
  emptyBox();
  state.aside = { question, state: 'asking' };
  renderAside();
}

/**
 * Builds the panel anew from the state on each call, so whoever changes state.aside must call this
 * afterwards. Without an aside the panel is emptied as well as hidden, and no old answer stays in
 * the page.
 */
export function renderAside(): void {
  const { aside } = state;
  panel.hidden = aside === null;
  if (!aside) {
    panel.replaceChildren();
    return;
  }
  const close = button('', 'quiet-button icon-button', closeAside);
  close.title = close.ariaLabel = t('Fechar (esc)');
  close.append(icon('cross'));
  const title = wrap('b', '', t('Pergunta rápida'));
  const head = wrap('div', 'aside-head', icon('question'), title, el('span', 'hint', t('fora da conversa')), close);
  const box = wrap('div', 'box', head, el('p', 'aside-question', aside.question), ...answerOf(aside));
  panel.replaceChildren(box);
}

/**
 * While the answer is awaited, a note is shown only for a retry, in place of the usual words. Any
 * state other than the three tested here counts as answered: the text, with the note as a hint
 * below it.
 */
function answerOf({ state: now, note, error, html }: ChatAside): HTMLElement[] {
  if (now === 'asking' || now === 'retrying') {
    return [el('p', 'shimmer', (now === 'retrying' && note) || t('Pensando…'))];
  }
  if (now === 'failed') {
    return [wrap('div', 'notice error', icon('warning'), el('p', '', error || t('Não deu para responder.')))];
  }
  return [mdBox(html ?? ''), ...(note ? [el('p', 'hint', note)] : [])];
}

/** Answers whether there was one to close. */
export function closeAside(): boolean {
  // The escape key in page-keys.ts tries one thing after another until one answers true. False
  // lets it go on to the next, and nothing is posted when no aside was open.
  if (!state.aside) return false;
  state.aside = null;
  renderAside();
  post({ type: 'btwClose' });
  return true;
}
