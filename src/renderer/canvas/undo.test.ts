import { expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../test/cards.ts';
import { setFeatures } from '../base/features.ts';
import { UnsavedWork } from '../base/unsaved-work.ts';
import { WorkspaceStore } from '../workspaces/store.ts';
import type { Board } from './board.ts';
import { UndoController } from './undo.ts';

test('two steps pressed at once: the second one too asks before it ends a program', async () => {
  setFeatures(['undo']);
  const shown = workspaceOf([terminal('t')]);
  const answers: ((reply: { ok: unknown }) => void)[] = [];
  const store = new WorkspaceStore({ request: () => new Promise((answer) => answers.push(answer)) }, shown, 1);
  const next = (undo: string, undoTakes: string[]) =>
    store.setUndo({ workspace: shown.id, rev: 1, undo, redo: null, undoTakes, redoTakes: [] });
  const mayTake = vi.fn(() => Promise.resolve(false));
  const cardsToast = { canUndoMove: () => false, undo: vi.fn(), canvasChanged: vi.fn(), stepTaken: vi.fn() };
  const controller = new UndoController({
    ...{ board: () => ({ id: shown.id, store, cards: new Map() }) as unknown as Board, unsaved: new UnsavedWork() },
    ...{ cardsToast, closing: { mayTake, taken: vi.fn() }, hideArchiveToast: vi.fn(), follow: vi.fn() },
  });

  next('move', []);
  controller.undo();
  controller.undo();
  next('create', ['t']);
  answers[0]!({ ok: { rev: 1, action: 'move' } });
  await vi.waitFor(() => expect(mayTake).toHaveBeenCalledWith(shown.nodes));
  expect(answers).toHaveLength(1);
});
