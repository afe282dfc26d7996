// Undo and redo belong to the engine, one history for each workspace. This sends them for the workspace on screen and
// names what they would take back.
import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import type { Frame, Node } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { UnsavedWork } from '../base/unsaved-work.ts';
import type { MenuEntry } from '../ui/menu.ts';
import type { Board } from './board.ts';

export interface UndoHost {
  board(): Board | null;
  unsaved: UnsavedWork;
  /** The notice of cards just moved to another workspace, which undoes that move itself. */
  cardsToast: {
    canUndoMove(workspace: string): boolean;
    undo(): void;
    canvasChanged(workspace: string): void;
    stepTaken(): void;
  };
  /** A step may take terminals from the canvas, which ends them as closing does. */
  closing: {
    mayTake(terminals: readonly Node[]): Promise<boolean>;
    taken(board: Board, terminals: readonly Node[]): void;
  };
  /** The notice of closed cards offers to take back what has just been taken back. */
  hideArchiveToast(): void;
  /** The step is taken; `before` tells where the cards stood. */
  follow(board: Board, before: ReadonlyMap<string, Frame>): void;
}

const names = new Map<string, () => string>([
  ['move', () => t('Mover')],
  ['resize', () => t('Redimensionar')],
  ['create', () => t('Criar')],
  ['delete', () => t('Apagar')],
  ['close', () => t('Fechar')],
  ['reopen', () => t('Reabrir')],
  ['group', () => t('Agrupar')],
  ['ungroup', () => t('Desagrupar')],
  ['link', () => t('Ligar')],
  ['unlink', () => t('Desligar')],
  ['fold', () => t('Juntar em pasta')],
  ['spread', () => t('Espalhar')],
  ['arrange', () => t('Organizar')],
  ['edit', () => t('Editar')],
  ['moveTo', () => t('Mover para')],
]);

export const actionName = (action: string | null | undefined): string => names.get(action ?? '')?.() ?? '';

export function undoLabel(action: string | null | undefined, redo = false): string {
  const name = actionName(action);
  if (name === '') return redo ? t('Refazer') : t('Desfazer');
  return redo ? t('Refazer %@', name) : t('Desfazer %@', name);
}

const isStep = ({ kind }: Intent): boolean => kind === 'undo' || kind === 'redo';

const undoKeys = 'Ctrl\u2009Z';
const redoKeys = 'Ctrl⇧Z';

export class UndoController {
  private readonly host: UndoHost;

  constructor(host: UndoHost) {
    this.host = host;
  }

  undo(): void {
    const board = this.host.board();
    if (!board || !has('undo')) return;
    if (this.host.cardsToast.canUndoMove(board.id)) return this.host.cardsToast.undo();
    // With an intent under way its action is not known yet: Ctrl+Z right after dropping a card undoes that move.
    if (!board.store.undo?.undo && !board.store.busy) return;
    void this.send(board, 'undo').catch(report);
  }

  redo(): void {
    const board = this.host.board();
    if (!board || !has('undo') || (!board.store.undo?.redo && !board.store.busy)) return;
    void this.send(board, 'redo').catch(report);
  }

  private async send(board: Board, kind: 'undo' | 'redo'): Promise<void> {
    const { cardsToast, closing, hideArchiveToast, unsaved } = this.host;
    const takes = (): readonly string[] => board.store.undo?.[`${kind}Takes`] ?? [];
    // only its answer tells which cards the step behind it would take
    while (board.store.pending.some(({ intent }) => isStep(intent))) await board.store.answered();
    if (unsaved.count() > 0) {
      await board.store.answered(); // only then is it known which cards would go
      if (!(await unsaved.settle(takes()))) return;
    }
    // with an intent under way, the step takes only what that one has just made
    const going = new Set(board.store.busy ? [] : takes());
    const terminals =
      going.size > 0 ? board.store.view.nodes.filter((node) => node.terminal && going.has(node.id)) : [];
    if (terminals.length > 0 && !(await closing.mayTake(terminals))) return;
    const before = new Map([...board.cards.values()].map(({ id, frame }) => [id, frame]));
    const outcome = await board.store.intent({ kind });
    if (outcome.status !== 'ok' || !outcome.action) return;
    hideArchiveToast();
    if (terminals.length > 0 && outcome.action !== 'delete') closing.taken(board, terminals);
    cardsToast.stepTaken();
    this.host.follow(board, before);
  }

  undoAction(board = this.host.board()): string | null {
    if (!board || !has('undo')) return null;
    return this.host.cardsToast.canUndoMove(board.id) ? 'moveTo' : (board.store.undo?.undo ?? null);
  }

  redoAction(board = this.host.board()): string | null {
    return board && has('undo') ? (board.store.undo?.redo ?? null) : null;
  }

  /** Takes `undo.changed`, whatever workspace it is for; the answer tells whether the event was that one. */
  event(name: string, payload: unknown, boards: Iterable<Board>): boolean {
    if (name !== 'undo.changed') return false;
    const id = String((payload as { workspace?: unknown } | null)?.workspace ?? '').toLowerCase();
    const board = [...boards].find((open) => open.id.toLowerCase() === id);
    if (!board) return true;
    const before = board.store.undo;
    if (!board.store.setUndo(payload)) return true;
    const now = board.store.undo;
    const changed = now?.undo !== before?.undo || now?.rev !== before?.rev;
    if (now?.undo && !now.redo && changed) this.host.cardsToast.canvasChanged(board.id);
    return true;
  }

  commands(): { id: string; label: string; keys: string; run: () => void }[] {
    const undo = this.undoAction();
    const redo = this.redoAction();
    return [
      ...(undo ? [{ id: 'undo', label: undoLabel(undo), keys: undoKeys, run: () => this.undo() }] : []),
      ...(redo ? [{ id: 'redo', label: undoLabel(redo, true), keys: redoKeys, run: () => this.redo() }] : []),
    ];
  }

  menu(): MenuEntry[] {
    const undo = this.undoAction();
    const redo = this.redoAction();
    return [
      { label: undoLabel(undo), hint: undoKeys, disabled: !undo, run: () => this.undo() },
      { label: undoLabel(redo, true), hint: redoKeys, disabled: !redo, run: () => this.redo() },
    ];
  }
}
