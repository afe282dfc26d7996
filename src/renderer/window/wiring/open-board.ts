import { report } from '../../../shared/report.ts';
import { showsTabs } from '../../../shared/tabs-reading.ts';
import { api } from '../../base/api.ts';
import { changeFailure, fullText, reasonText } from '../../base/engine-text.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { Board } from '../../canvas/board.ts';
import { fromEngineCamera } from '../../geometry/camera.ts';
import { WorkspaceStore } from '../../workspaces/store.ts';
import { lastCard } from '../go-on.ts';
import type { WindowParts } from '../parts.ts';

/** Reads a workspace and builds its board, hidden on the canvas. */
export async function openBoard(id: string, app: WindowParts): Promise<Board | null> {
  const { canvas, engine, intents, lastView, toasts, unsent } = app;
  let store: WorkspaceStore;
  try {
    store = await WorkspaceStore.open(api, id);
  } catch (error) {
    toasts.show(t('Não deu para abrir o workspace: %@', reasonText(error)), 'error');
    return null;
  }
  const other = canvas.boards.get(id);
  if (other) return other;

  // What shows tabs loads after the start; a workspace that was left as tabs must not show its canvas meanwhile.
  const tabs = has('tabs') && showsTabs(store.view) ? app.extras.load().catch(report) : null;
  const board = new Board(store, lastView.camera(id) ?? fromEngineCamera(store.base.camera, canvas.areas.leftInset));
  store.onChange = () => {
    board.render();
    intents.goBack(board);
    unsent.changed();
  };
  store.prepare = (intent, base) => app.extras.now?.tabs.place(intent, base) ?? intent;
  store.onError = (error) => {
    if (error.code === 'missing') return; // the whole workspace was deleted: a page or a terminal in it changed once more
    toasts.show(changeFailure(error), 'error');
    if (error.code !== 'lost') app.history.notice.hide(); // it may tell of a card that has just come back
  };
  store.onFull = () => toasts.show(fullText(), 'error');
  board.onWriting = () => unsent.changed();
  board.onIntent = (intent) => intents.send(board, intent);
  board.attention = app.attention.state;
  board.onTouch = (card) => {
    board.usedAt.set(card, performance.now());
    app.attention.clear(card);
  };
  board.onRender = () => {
    app.sidebar.render();
    app.attention.bell.render(); // it names the cards
    if (canvas.current !== board) return;
    app.canvasChanged();
    canvas.focus.reconcile(board);
  };
  canvas.addBoard(board);
  const card = showsTabs(store.view) ? undefined : lastCard(board, app);
  if (card) {
    board.chosen.select([card.id]);
    board.chosen.activate(card.id); // they have not used it yet: what it has to say stays unread
  }
  board.applySignals();
  void unsent.send(store).catch(report);
  await tabs;
  board.setEngineReady(engine.ready); // not before: the sessions would get the sizes that the canvas shows
  return board;
}
