import { isCard } from '../../shared/folders.ts';
import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import { Signal } from '../../shared/signal.ts';
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { AT_CARD_MS, msSinceKey } from '../base/typing-watch.ts';
import { endWriting } from '../board-items/edit-text.ts';
import type { CardView } from '../cards/card.ts';
import { midX, midY } from '../geometry/rects.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { confirm } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';
import { typeAhead, typesAhead, type Ahead } from '../ui/type-ahead.ts';
import { engineThere } from '../workspaces/engine-state.ts';
import type { Outcome } from '../workspaces/store.ts';
import type { Board } from './board.ts';
import type { Canvas } from './canvas.ts';
import { deleteQuestion } from './delete-question.ts';

/** They take the keyboard as soon as they are there; what is typed until then is meant for them, not for the card before. */
const CREATING: ReadonlySet<Intent['kind']> = new Set([
  ...(['createTerminal', 'createNote', 'createPortal', 'createDrawCard', 'newTab'] as const),
]);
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

interface Opening {
  /** What has waited for the card. */
  readonly ahead?: Ahead | undefined;
  readonly drawn?: boolean;
}

/** The card that the person was using when they closed it. */
interface LeftCard {
  readonly board: Board;
  readonly id: string;
  /** The one that has had the keyboard since; null in the tabs, which know that themselves. */
  readonly next: string | null;
  /** The one from which they came to this in the same way. */
  readonly before: LeftCard | null;
  /** They write elsewhere. */
  hasGoneOn(): boolean;
}

/** The one road of every change that the window makes to a workspace. */
export class Intents {
  /** They were drawn with a tool, or are not the last of several: the view stays, and terminals get no keyboard. */
  readonly drawn = new WeakSet<Intent>();
  /** What has waited for a terminal since before it could be asked for. */
  readonly ahead = new WeakMap<Intent, Ahead>();
  /** The engine has made the change. */
  readonly made = new Signal<{ readonly board: Board; readonly intent: Intent; readonly created: readonly string[] }>();
  private readonly host: IntentsHost;
  private left: LeftCard | null = null;

  constructor(host: IntentsHost) {
    this.host = host;
  }

  get ready(): boolean {
    return this.host.ready();
  }

  /** `direct` deletes without a question: it was asked, or must not be. */
  send(board: Board, intent: Intent, direct = false): void {
    if (!engineThere(this.host)) {
      this.ahead.get(intent)?.();
      board.render(); // a gesture may have moved cards on screen
      return;
    }
    if (intent.kind === 'deleteNodes' && !direct) {
      this.confirmDelete(board, intent.nodes).catch(report);
      return;
    }
    const opens = CREATING.has(intent.kind) && !(this.drawn.has(intent) && intent.kind === 'createTerminal');
    const ahead = opens ? (this.ahead.get(intent) ?? typeAhead(this.host.canvas.viewport)) : undefined;
    const inUse = board.cards.get(board.chosen.activeId ?? '');
    board.store
      .intent(intent)
      .then((outcome) => this.arrived(board, intent, outcome, ahead))
      .catch(report);
    if (inUse && CLOSING.has(intent.kind) && !board.cards.has(inUse.id)) this.goOnBeside(board, inUse);
  }

  /**
   * Texts and shapes go without a question, and closed terminals rest in the history. Nothing goes before the last question
   * is answered: the sessions of closed terminals end soon.
   */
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
    const rest = nodes.filter((node) => !terminals.includes(node.id));
    const asked = rest.filter((node) => !isTerminal(node) && !edited.has(node)); // one question is enough
    if (asked.some(isCard)) {
      const question = { ...deleteQuestion(asked), confirm: t('Excluir'), danger: true, name: 'delete-cards' };
      if (!(await confirm(question))) return;
    }
    if (terminals.length > 0 && !(await history!.closeTerminals(board, terminals))) return;
    if (rest.length > 0) this.send(board, { kind: 'deleteNodes', nodes: rest.map((node) => node.id) }, true);
  }

  /**
   * The person has closed the card that they were using: the nearest quiet one of its kind takes the keyboard. An Enter meant
   * for a question about the closed card would else stop an agent, or allow what it asks.
   */
  private goOnBeside(board: Board, inUse: CardView): void {
    const { id, frame, node } = inUse;
    const { left } = this;
    const { canvas } = this.host;
    if (canvas.current !== board) return;
    if (canvas.tabsMode) {
      const at = performance.now();
      const hasGoneOn = () => performance.now() - msSinceKey() > at;
      this.left = { board, id, next: null, before: null, hasGoneOn };
      return; // the tabs know which one is next
    }
    const away = (card: CardView) => Math.hypot(midX(card.frame) - midX(frame), midY(card.frame) - midY(frame));
    const isQuiet = ({ id }: CardView) => board.attention?.isQuiet(id) !== false;
    const alike = [...board.cards.values()].filter((card) => card.node.kind === node.kind && isQuiet(card));
    const [next] = alike.toSorted((a, b) => away(a) - away(b));
    if (!next) return canvas.viewport.focus({ preventScroll: true });
    canvas.moves.reveal(next);
    canvas.focusCard(next);
    canvas.markKeyboardByTab(next); // until the person writes there, Ctrl+Z brings the closed one back
    const hasGoneOn = () => canvas.keyboardByTab?.id !== next.id;
    this.left = { board, id, next: next.id, before: left?.next === id ? left : null, hasGoneOn };
  }

  /** A closed card that has come back has the keyboard again, unless the person has gone on writing elsewhere. */
  goBack(board: Board): void {
    const { left } = this;
    const card = left?.board === board ? board.cards.get(left.id) : undefined;
    if (!left || !card) return;
    this.left = left.before;
    const { canvas } = this.host;
    if (canvas.current !== board || left.hasGoneOn()) return;
    if (canvas.tabsMode) return canvas.focusCard(card);
    canvas.moves.reveal(card);
    canvas.focusCard(card);
    canvas.markKeyboardByTab(card);
  }

  private arrived(board: Board, intent: Intent, outcome: Outcome, ahead?: Ahead): void {
    const created = outcome.status === 'ok' ? outcome.created : null;
    if (created) this.made.emit({ board, intent, created });
    const card = board.cards.get(created?.[0] ?? '');
    if (card && CREATING.has(intent.kind)) this.open(board, card, { ahead, drawn: this.drawn.has(intent) });
    else ahead?.();
  }

  /** The new card is on the board, and gets what was typed for it. */
  open(board: Board, card: CardView, opening: Opening): void {
    const { ahead } = opening;
    whenWhole(() => {
      const typed = ahead?.() ?? '';
      if (this.host.canvas.current === board) this.show(card, opening);
      if (typed) card.goOnTyping(typed, ahead?.pasted);
    });
  }

  /**
   * It comes into view and takes the keyboard; a drawn terminal is only selected. Whoever is busy elsewhere by now, or with
   * something newer, stays there.
   */
  private show(card: CardView, { ahead, drawn }: Opening): void {
    const { canvas } = this.host;
    const isBusy = typesAhead() || msSinceKey() < AT_CARD_MS || canvas.focus.liftedId !== null;
    if (ahead?.left && isBusy) return;
    if (ahead || !drawn) {
      if (!drawn) canvas.moves.revealNew(card);
      canvas.focusCard(card);
    } else if (document.activeElement === canvas.viewport) canvas.select([card.id]);
  }
}
