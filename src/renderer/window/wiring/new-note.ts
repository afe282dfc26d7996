import type { Intent } from '../../../shared/intents.ts';
import type { Frame, Size } from '../../../shared/workspace.ts';
import type { CardMaker } from '../../canvas/tools.ts';
import { loadNoteEditor } from '../../notes/card.ts';
import type { Parts } from '../parts.ts';

const noteSize = ({ preferences }: Parts<'preferences'>): Size => {
  const [w, h] = preferences.current.general.noteSize.split('x').map(Number);
  return { w: w!, h: h! };
};

/** A new empty note, ready to be written in. */
function create({ canvas, intents }: Parts<'canvas' | 'intents'>, frame: Frame, drawn: boolean): void {
  if (!canvas.current) return;
  void loadNoteEditor().catch(() => {}); // the card asks again and reports; it comes while the engine makes the note
  const intent: Intent = { kind: 'createNote', frame, text: '' };
  if (drawn) intents.drawn.add(intent);
  intents.send(canvas.current, intent);
}

/** In the middle of the view. */
export function newNote(app: Parts<'canvas' | 'intents' | 'preferences'>): void {
  create(app, app.canvas.freeFrame(noteSize(app)), false);
}

/** What the note tool makes. */
export const noteMaker = (app: Parts<'canvas' | 'intents' | 'preferences'>): CardMaker => ({
  size: () => noteSize(app),
  create: (frame) => create(app, frame, true),
});
