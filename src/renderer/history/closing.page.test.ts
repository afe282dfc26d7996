/*
 * Drives the real window against a test engine to check what happens around closing terminals. One
 * test lets the engine fail while it closes a card and then connect again: the undo notice must
 * stay if the card is gone and vanish if it is still there. The other cancels a deletion and
 * expects no card lost and no intent sent. Both share one app and engine, so each sets its own
 * workspace and reloads first.
 */
import { page, userEvent } from '@vitest/browser/context';
import { beforeAll, expect, test, vi } from 'vitest';
import { card, terminal, workspaceOf } from '../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../test/pages/window-stage.ts';
import type { App } from '../app.ts';

const engine = new PageEngine();
const holds = (...ids: string[]) => {
  const cards = ids.map((id) => terminal(id));
  engine.set(workspaceOf(cards, { id: 'a' }));
};
let app: App;

beforeAll(async () => {
  holds('one');
  app = await openWindow(engine);
  engine.ready(['history']);
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
});

test.each([
  ['had closed it', [], true],
  ['had not', ['one'], false],
])('the notice of a closed terminal outlives an engine that ends at once only if it %s', async (_, left, stays) => {
  holds('one');
  await app.canvas.current!.store.reload(true);
  // The engine changes its cards, or not, and answers with an error either way, so the answer
  // alone does not tell whether the closing took effect.
  engine.answers['workspace.intent'] = () => {
    holds(...left);
    return { err: { code: 'lost', msg: 'o motor parou' } };
  };
  await app.history.closeTerminals(app.canvas.current!, ['one']);
  await vi.waitFor(() => expect(app.canvas.current!.store.busy).toBe(false));
  expect(app.history.notice.shown).toBe(true);
  // Emptied so that the request awaited below can only come from the new connection.
  engine.asked.length = 0;
  engine.tell('onStatus', { state: 'connecting', socket: '/s' });
  engine.ready(['history']);
  await vi.waitFor(() => expect(engine.of('workspace.archived')).not.toEqual([]));
  expect(app.history.notice.shown).toBe(stays);
});

test('who gives up deleting keeps the terminals too', async () => {
  engine.set(workspaceOf([terminal('one'), card('note')], { id: 'a' }));
  const board = app.canvas.current!;
  await board.store.reload(true);
  engine.asked.length = 0;
  const deleting = app.intents.confirmDelete(board, ['one', 'note']);
  await userEvent.click(page.getByRole('button', { name: 'Cancelar' }));
  await deleting;
  expect(board.store.view.nodes).toHaveLength(2);
  expect(engine.of('workspace.intent')).toEqual([]);
});
