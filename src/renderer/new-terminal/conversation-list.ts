// The conversations that the chosen agent keeps for the folder, and what is known of an id that was typed.

import type { SavedConversation } from '../../shared/conversations.ts';
import { choiceInfo, traitsOf } from '../agents/choices.ts';
import { age } from '../base/age.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { iconButton, onClick } from '../ui/forms.ts';
import { setupIcon, treeIcon } from '../ui/icons.ts';
import { pill } from '../ui/panel.ts';
import { replaceRows, walkRows } from '../ui/row-keys.ts';
import { label, resumable, rows, searching, type SheetState } from './state.ts';

/**
 * The list decides nothing itself: it reports clicks here and shows a choice once it comes back in
 * the state given to update.
 */
export interface ConversationListHost {
  machineName(): string;
  /** null: a new one. */
  choose(id: string | null): void;
  useFolder(): void;
  reload(): void;
}

/**
 * Pixels for one row, from which the height of the list is computed. If rows are drawn at another
 * height, the half row at the end no longer comes out as half.
 */
const ROW_HEIGHT = 42;
/** Half a row more tells that the list goes on. */
const MOST_ROWS = 3.5;

export class ConversationList {
  readonly el = h('div', 'kest-field conversations');
  private readonly count = h('span', 'number');
  private readonly spinner = h('span', 'spinner');
  private readonly box = h('div', 'conversation-box');
  private readonly note = h('div', 'conversation-note');
  private readonly list = h('div', 'conversation-rows');
  private readonly host: ConversationListHost;
  /**
   * The key of what was last drawn; update compares with it to leave the rows alone when nothing
   * in them changed.
   */
  private shown = '';

  constructor(host: ConversationListHost) {
    this.host = host;
    const again = { title: t('Procurar de novo') };
    const reload = iconButton(setupIcon('reload', 13), again, () => host.reload(), 'sessions-reload');
    const head = h('div', 'list-head');
    head.append(h('span', 'kest-label', t('Sessões nesta pasta')), this.count, this.spinner, reload);
    this.list.role = 'radiogroup';
    this.list.ariaLabel = t('Sessões nesta pasta');
    this.note.role = 'status';
    // The selector has to match the class that row gives to its buttons.
    walkRows(this.list, '.conversation');
    this.box.append(this.note, this.list);
    this.el.append(head, this.box);
  }

  update(state: SheetState): void {
    // Hidden where the options are not offered or the agent cannot resume a session. The key stays
    // as it was, so the same content can reappear without being rebuilt.
    this.el.hidden = !state.offer.options || !traitsOf(state.agent)?.resumes;
    if (this.el.hidden) return;
    this.spinner.hidden = !searching(state);
    const own = !resumable(state);
    const saved = own ? [] : rows(state);
    const { conversation, located, agent } = state;
    // Holds the parts of the state that the note and the rows are drawn from; a new part has to be
    // added here or its change will not show. A running search counts only while there are no
    // rows, so searching again over a filled list does not rebuild it.
    const key = JSON.stringify([agent, own, saved, conversation, located, searching(state) && saved.length === 0]);
    if (key === this.shown) return;
    this.shown = key;
    this.count.textContent = own ? '' : `· ${saved.length}`;
    this.note.replaceChildren(...(own ? [ownCommand(state)] : this.lookup(state)));
    this.note.hidden = this.note.childElementCount === 0;
    this.list.hidden = own;
    if (own) return;
    // Three outcomes: an id marks that session, null marks the row for a new one, and undefined,
    // for any other kind, marks no row.
    const chosen = conversation.kind === 'saved' ? conversation.id : conversation.kind === 'new' ? null : undefined;
    // While a list is on its way, the box keeps the room that it had.
    if (!searching(state)) this.list.style.minHeight = `${ROW_HEIGHT * Math.min(saved.length + 1, MOST_ROWS)}px`;
    // The limit is 42 × 3.5 = 147 px. One saved session and the row for a new one need 84 px; with
    // five saved ones the list stays at 147 and scrolls.
    this.list.style.maxHeight = `${ROW_HEIGHT * MOST_ROWS}px`;
    replaceRows(this.list, [
      this.row(null, chosen === null, newRow()),
      ...saved.map((row) => this.row(row.id, chosen === row.id, savedRow(row, choiceInfo(agent).icon))),
    ]);
  }

  private row(id: string | null, chosen: boolean, content: Node[]): HTMLElement {
    const el = h('button', chosen ? 'conversation chosen' : 'conversation');
    el.type = 'button';
    el.role = 'radio';
    el.ariaChecked = String(chosen);
    // The row for a new session has no id and gets the empty key, while a click on it still
    // reports null.
    el.dataset.key = id ?? '';
    el.append(...content);
    onClick(el, () => this.host.choose(id));
    return el;
  }

  /**
   * Returns the contents of the note line. An empty array, when no id is looked up or the session
   * is in this folder, makes update hide the note.
   */
  private lookup(state: SheetState): HTMLElement[] {
    const { located } = state;
    const machine = this.host.machineName();
    const say = (text: string, mark = 'dot failed') => [h('span', mark), h('span', 'grow', text)];
    switch (located.kind) {
      case 'none':
      case 'here':
        return [];
      case 'searching':
        return say(t('Procurando essa sessão em %@…', machine), 'spinner');
      case 'elsewhere': {
        // Offered in this case alone, because here the session was found and the other folder is
        // known.
        const use = pill(t('Usar essa pasta'), () => this.host.useFolder());
        use.name = 'use-folder';
        return [...say(t('Essa sessão é de outra pasta: %@', located.folder), 'dot waiting'), use];
      }
      case 'missing':
        return say(t('Não achei essa sessão em %@.', machine));
      case 'invalid':
        return say(t('Cole o id da sessão (ex.: 01a18aae-f2ec-…) ou a linha %@.', resumeExample(state)));
    }
  }
}

export const resumeExample = ({ agent }: SheetState): string => traitsOf(agent)?.resumeExample ?? '';

function ownCommand({ agent }: SheetState): HTMLElement {
  const text = t(
    'Com um comando próprio, o cartão roda só esse comando. Para retomar uma sessão, deixe o Comando como %@.',
    choiceInfo(agent).program,
  );
  return h('span', 'grow', text);
}

function texts(title: HTMLElement, line: string): HTMLElement {
  const el = h('span', 'conversation-text');
  el.append(title, h('span', 'conversation-line cut', line));
  return el;
}

function newRow(): Node[] {
  const title = h('span', 'cut', t('Nova sessão'));
  return [drawn('ico', treeIcon('plusCircle', 16)), texts(title, t('uma conversa nova nesta pasta'))];
}

function savedRow({ id, title, updated, owner }: SavedConversation, drawing: string): Node[] {
  const name = h('span', title ? 'cut' : 'cut untitled', title || t('Sem título'));
  // Empty parts are dropped together with their separator: an id that begins 01a18aae-f2ec gives
  // “01a18aae · ” and the age, or just “01a18aae” when the age is empty.
  const line = [id.slice(0, 8), age(updated)].filter(Boolean).join(' · ');
  // A session held by a card names that card and takes the running colour; one without an owner is
  // labelled as outside the app, in the muted colour.
  const place = h('span', 'badge cut', owner ? t('no cartão %@', owner.title) : t('fora do Kestrun'));
  place.style.setProperty('--badge', owner ? 'var(--running-edge)' : 'var(--muted)');
  return [drawn('ico', drawing), texts(name, line), place];
}

/** What was understood of a pasted command line. */
export function recognisedText(state: SheetState): string {
  // Continuing the last session has no id to name, so it has its own sentence. Anything else that
  // is not a conversation gives an empty text.
  const start = state.recognised?.start;
  if (start?.kind === 'last') return t('Entendi: é o %@ continuando a última sessão desta pasta.', label(state));
  if (start?.kind !== 'conversation') return '';
  return t('Entendi: é o %@ retomando a sessão %@.', label(state), start.id.slice(0, 8));
}
