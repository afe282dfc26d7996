import { report } from '../../../shared/report.ts';
import type { Frame, Size } from '../../../shared/workspace.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import { loadNoteEditor, NoteCard } from '../../notes/card.ts';
import { typeAhead } from '../../ui/type-ahead.ts';
import { engineThere } from '../../workspaces/engine-state.ts';
import type { Parts } from '../parts.ts';

const noteSize = ({ preferences }: Parts<'preferences'>): Size => {
  const [w, h] = preferences.current.general.noteSize.split('x').map(Number);
  return { w: w!, h: h! };
};

/** A new empty note, ready to be written in. */
async function create(
  { canvas, engine, toasts }: Parts<'canvas' | 'engine' | 'toasts'>,
  frame: Frame,
  drawn: boolean,
): Promise<void> {
  const board = canvas.current;
  if (!board || !engineThere({ ready: () => engine.ready, toast: toasts.show })) return;
  void loadNoteEditor().catch(() => {}); // the card asks again and reports; it comes while the engine makes the note
  const typed = typeAhead(canvas.viewport);
  const outcome = await board.store.intent({ kind: 'createNote', frame, text: '' });
  const card = outcome.status === 'ok' ? board.cards.get(outcome.created[0] ?? '') : undefined;
  if (card instanceof NoteCard && canvas.current === board) {
    if (!drawn) canvas.moves.revealNew(card);
    canvas.focusCard(card);
    card.insert(typed());
  } else typed();
}

/** In the middle of the view. */
export function newNote(app: Parts<'canvas' | 'engine' | 'preferences' | 'toasts'>): void {
  create(app, app.canvas.freeFrame(noteSize(app)), false).catch(report);
}

/** What the note tool makes. */
export const noteMaker = (app: Parts<'canvas' | 'engine' | 'preferences' | 'toasts'>): CardMaker => ({
  size: () => noteSize(app),
  create: (frame) => void create(app, frame, true).catch(report),
});
