import { isCard } from '../../shared/folders.ts';
import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { typingNow } from '../base/typing-watch.ts';
import { endWriting } from '../board-items/edit-text.ts';
import type { CardView } from '../cards/card.ts';
import { midX, midY } from '../geometry/rects.ts';
import { NoteCard } from '../notes/card.ts';
import { TerminalCard } from '../terminals/card.ts';
import { confirm } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';
import { typeAhead, type Ahead } from '../ui/type-ahead.ts';
import { engineThere } from '../workspaces/engine-state.ts';
import type { Outcome } from '../workspaces/store.ts';
import type { Board } from './board.ts';
import type { Canvas } from './canvas.ts';
import { deleteQuestion } from './delete-question.ts';

/** They take the keyboard as soon as they are there; what is typed until then is meant for them, not for the card before. */
const CREATING: ReadonlySet<Intent['kind']> = new Set(['createTerminal', 'createNote', 'newTab']);
const CLOSING: ReadonlySet<Intent['kind']> = new Set(['deleteNodes', 'archiveNodes', 'discardNodes']);

export interface IntentsHost {
  ready(): boolean;
  canvas: Canvas;
  toast: Toast;
  /** What is unsaved in those cards. False: they must stay. */
  settle(cards: readonly string[]): Promise<boolean>;
  /** Terminals rest there when they are closed; null while the engine keeps no history. */
  history(): { closeTerminals(board: Board, ids: readonly string[]): Promise<boolean> } | null;
}

/** The one road of every change that the window makes to a workspace. */
export class Intents {
  /** Neither view nor keyboard go to these terminals: they were drawn with a tool, or are not the last of several. */
  readonly drawn = new WeakSet<Intent>();
  /** What has waited for a terminal since before it could be asked for. */
  readonly ahead = new WeakMap<Intent, Ahead>();
  /** The engine has made the change. */
  readonly made = new Signal<{ readonly board: Board; readonly intent: Intent; readonly created: readonly string[] }>();
  private readonly host: IntentsHost;
  /** The card that the person was using when they closed it, and the one that has had the keyboard since. */
  private left: { readonly board: Board; readonly id: string; readonly next: CardView } | null = null;

  constructor(host: IntentsHost) {
    this.host = host;
  }

  get ready(): boolean {
    return this.host.ready();
  }

  /** `direct` deletes without a question: it was asked, or must not be. */
  send(board: Board, intent: Intent, direct = false): void {
    if (!engineThere(this.host)) {
      board.render(); // a gesture may have moved cards on screen
      return;
    }
    if (intent.kind === 'deleteNodes' && !direct) {
      this.confirmDelete(board, intent.nodes).catch(report);
      return;
    }
    const opens = CREATING.has(intent.kind) && !this.drawn.has(intent);
    const ahead = opens ? (this.ahead.get(intent) ?? typeAhead(this.host.canvas.viewport)) : undefined;
    const inUse = board.cards.get(board.chosen.activeId ?? '');
    board.store
      .intent(intent)
      .then((outcome) => this.arrived(board, intent, outcome, inUse, ahead))
      .catch(report);
    if (inUse && CLOSING.has(intent.kind) && !board.cards.has(inUse.id)) this.goOnBeside(board, inUse);
  }

  /** Texts and shapes go without a question, and closed terminals rest in the history. */
  async confirmDelete(board: Board, ids: readonly string[]): Promise<void> {
    endWriting(); // what undo brings back has the last words too
    const wanted = new Set(ids);
    const nodes = board.store.view.nodes.filter((node) => wanted.has(node.id));
    if (nodes.length === 0) return;
    const edited = new Set(nodes.filter(({ id }) => board.isUnsaved(id)));
    if (edited.size > 0 && !(await this.host.settle(ids))) return;
    const isTerminal = (node: Node) => node.kind === 'terminal';
    const history = this.host.history();
    const terminals = history ? nodes.filter(isTerminal).map((node) => node.id) : [];
    if (terminals.length > 0 && !(await history!.closeTerminals(board, terminals))) return;
    const rest = nodes.filter((node) => !terminals.includes(node.id));
    if (rest.length === 0) return;
    const asked = rest.filter((node) => !isTerminal(node) && !edited.has(node)); // one question is enough
    if (asked.some(isCard)) {
      const question = { ...deleteQuestion(asked), confirm: t('Excluir'), danger: true, name: 'delete-cards' };
      if (!(await confirm(question))) return;
    }
    this.send(board, { kind: 'deleteNodes', nodes: rest.map((node) => node.id) }, true);
  }

  /** The person has closed the card that they were using: the nearest one of its kind takes the keyboard. */
  private goOnBeside(board: Board, inUse: CardView): void {
    const { frame, node } = inUse;
    const { canvas } = this.host;
    if (canvas.current !== board || canvas.tabsMode) return;
    const away = (card: CardView) => Math.hypot(midX(card.frame) - midX(frame), midY(card.frame) - midY(frame));
    const alike = [...board.cards.values()].filter((card) => card.node.kind === node.kind);
    const [next] = alike.toSorted((a, b) => away(a) - away(b));
    if (!next) return canvas.viewport.focus({ preventScroll: true });
    canvas.moves.reveal(next);
    canvas.focusCard(next);
    canvas.markKeyboardByTab(next); // until the person writes there, Ctrl+Z brings the closed one back
    this.left = { board, id: inUse.id, next };
  }

  /** A closed card that has come back has the keyboard again, unless the person has gone on writing elsewhere. */
  goBack(board: Board): void {
    const { left } = this;
    const card = left?.board === board ? board.cards.get(left.id) : undefined;
    if (!left || !card) return;
    this.left = null;
    const { canvas } = this.host;
    if (canvas.current !== board || canvas.keyboardByTab !== left.next) return;
    canvas.moves.reveal(card);
    canvas.focusCard(card);
    canvas.markKeyboardByTab(card);
  }

  /**
   * A new terminal, tab or note comes into view and takes the keyboard. A drawn terminal is only selected, and so is what
   * comes when the person has gone on elsewhere: in the card `inUse`, whose tab opens again. The view stays while they write.
   */
  private arrived(board: Board, intent: Intent, outcome: Outcome, inUse?: CardView, ahead?: Ahead): void {
    const typed = ahead?.() ?? '';
    if (outcome.status !== 'ok') {
      if (document.activeElement === document.body) this.host.canvas.resume();
      return;
    }
    this.made.emit({ board, intent, created: outcome.created });
    if (!CREATING.has(intent.kind)) return;
    const canvas = this.host.canvas;
    const card = board.cards.get(outcome.created[0] ?? '');
    if (!card || canvas.current !== board) return;
    const drawn = this.drawn.has(intent);
    if (ahead?.left && canvas.tabsMode) canvas.focusCard(inUse ?? card);
    else {
      const stays = drawn || (ahead?.left && typingNow());
      if (!stays) canvas.moves.revealNew(card);
      if (drawn || ahead?.left) canvas.select([card.id]);
      else canvas.focusCard(card);
    }
    if (typed && card instanceof TerminalCard) card.goOnTyping(typed);
    if (card instanceof NoteCard) card.insert(typed);
  }
}
