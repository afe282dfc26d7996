// Cards that go to another workspace. The person stays where they are; a notice tells where the cards went, and takes them
// back on demand.

import { parseMoveResult, type MoveResult } from '../../shared/answers.ts';
import { withFolderMates } from '../../shared/folders.ts';
import { report } from '../../shared/report.ts';
import { obj, str } from '../../shared/validate.ts';
import type { EngineApi } from '../base/api.ts';
import { changeFailure, parsed } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { UnsavedWork } from '../base/unsaved-work.ts';
import type { Board } from '../canvas/board.ts';
import { leftPages } from '../portals/left-pages.ts';
import type { CardsToast } from '../ui/cards-toast.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import type { Toast } from '../ui/toasts.ts';
import { engineThere } from '../workspaces/engine-state.ts';
import type { WorkspaceList } from '../workspaces/list.ts';
import { askNewWorkspace, moveMenuEntries, moveText } from './move-texts.ts';

/**
 * `ready`, `toast` and `show` are taken off the host and called bare, so they have to be functions
 * that work without `this`.
 */
export interface CardMovesHost {
  readonly api: EngineApi;
  readonly toast: Toast;
  readonly cardsToast: CardsToast;
  readonly workspaces: WorkspaceList;
  readonly unsaved: UnsavedWork;
  ready(): boolean;
  /** Opens the workspace, with the cards chosen and in view. */
  show(workspace: string, cards: readonly string[]): void;
}

/** These say by themselves what went wrong. Any other refusal means that the cards have changed. */
const TOLD_AS_THEY_ARE = new Set(['failed', 'full', 'lost', 'timeout']);

/**
 * Every move runs the same course: see that the engine is there, settle unsaved edits, ask the
 * engine, then tell. `move` and `moveToNew` meet in `send`, which hands a good result to `tell`;
 * the notice made there holds all that `undo` needs, so the class keeps no state of its own about
 * a move.
 */
export class CardMoves {
  private readonly host: CardMovesHost;

  constructor(host: CardMovesHost) {
    this.host = host;
  }

  /** For the selection, below the action bar's button. A group goes with its docked cards. */
  menu(board: Board | null, anchor: DOMRect): void {
    if (!board || !has('move')) return;
    const { selection, selectedGroup } = board.chosen;
    const cards = [...selection, ...(selectedGroup === null ? [] : board.allMembers(selectedGroup))];
    showMenu(this.entries(board, cards), { at: anchor, name: 'move' });
  }

  /** A folder moves whole. */
  entries(board: Board, ids: readonly string[]): MenuEntry[] {
    const cards = withFolderMates(board.store.view, ids);
    // The board and the cards are fixed when the menu is built. A click moves those cards, even if
    // the selection has changed since.
    return moveMenuEntries(
      this.host.workspaces.items.filter((workspace) => workspace.id !== board.id),
      (workspace) => void this.move(board, cards, workspace).catch(report),
      () => void this.moveToNew(board, cards).catch(report),
    );
  }

  async move(board: Board, cards: readonly string[], to: string): Promise<void> {
    // The engine is checked first, so that nobody is asked about unsaved edits for a move that
    // could not start.
    if (this.connected() && (await this.host.unsaved.settle(cards))) await this.send(board, cards, to);
  }

  /** The workspace is made last: a person who cancels on the way leaves no empty one behind. */
  async moveToNew(board: Board, cards: readonly string[]): Promise<void> {
    const name = await askNewWorkspace();
    // The order counts, as the first refusal ends it: a cancelled name, then a missing engine,
    // then edits that were not settled. Until all three have passed, nothing has been asked of the
    // engine.
    if (name === null || !this.connected() || !(await this.host.unsaved.settle(cards))) return;
    const { api, toast, workspaces } = this.host;
    const reply = await api.request('workspace.create', { name });
    if ('err' in reply) return toast(t('Não deu para criar o workspace: %@', reply.err.msg), 'error');
    // Loaded before the move, so that the list can know the new workspace by the time the notice
    // offers to go there.
    await workspaces.load();
    await this.send(board, cards, str(obj(reply.ok, 'result').id, 'result.id'));
  }

  private connected(): boolean {
    const { ready, toast } = this.host;
    // The feature is part of being ready here: an engine that runs but cannot move cards is
    // treated like one that is not there.
    return engineThere({ ready: () => ready() && has('move'), toast });
  }

  private async send(board: Board, nodes: readonly string[], to: string): Promise<void> {
    const { api, toast } = this.host;
    // Handed over as a function and not yet sent, so that `whileMoving` can do its part around the
    // request.
    const move = () => api.request('workspace.move', { from: board.id, to, nodes });
    const reply = parsed(await leftPages.whileMoving(nodes, to, move), parseMoveResult);
    if ('err' in reply) return toast(changeFailure(reply.err), 'error');
    this.tell(board, reply.ok, to, nodes);
  }

  /**
   * The notice decides the end of the move: `undo` sends the cards back to the board they came
   * from, `finished` tells the engine that the move stands. Both name it by the id from the
   * engine's reply.
   */
  private tell(board: Board, result: MoveResult, to: string, nodes: readonly string[]): void {
    const { api, cardsToast, show } = this.host;
    cardsToast.show({
      text: moveText(result),
      goTo: { workspace: to, name: result.workspace, run: () => show(to, nodes) },
      undo: () => void this.undo(result.move, nodes, board.id).catch(report),
      finished: () => void api.request('workspace.move.finish', { move: result.move }),
      moveFrom: board.id,
    });
  }

  private async undo(move: string, cards: readonly string[], to: string): Promise<void> {
    const { api, toast, unsaved } = this.host;
    // The cards may have been edited in their new workspace since, so their edits are settled here
    // as well. If they are not, the move stands and no request goes out.
    if (!(await unsaved.settle(cards))) return;
    const reply = await leftPages.whileMoving(cards, to, () => api.request('workspace.move.undo', { move }));
    if (!('err' in reply)) return;
    const { code, msg } = reply.err;
    const changed = t('Não dá mais para desfazer: os cartões mudaram desde então.');
    // A "timeout" shows the message that came with it; "refused" is not in the set and gets the
    // text about changed cards.
    toast(TOLD_AS_THEY_ARE.has(code) ? msg : changed, 'error');
  }
}
