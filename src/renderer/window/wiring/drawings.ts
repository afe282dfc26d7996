/*
 * Connects one drawing hub to the window: engine events, theme and preference changes and dropped
 * pictures all go in through its methods, and its edits leave as intents for a board. The hub
 * comes first because the listeners and the card factory close over it. The kind is registered
 * before the open boards are drawn again, so that their drawings find it.
 */
import { isPicture } from '../../../shared/drawings.ts';
import { report } from '../../../shared/report.ts';
import { api } from '../../base/api.ts';
import { has } from '../../base/features.ts';
import { cardKinds } from '../../canvas/card-kinds.ts';
import { DrawCard } from '../../drawings/card.ts';
import { DrawHub } from '../../drawings/hub.ts';
import { claim, listen } from '../../ui/element.ts';
import type { Parts, WindowParts } from '../parts.ts';

const asItIs = (payload: unknown) => payload;

/** The drawings of the window. From now on their cards show. */
export function drawings(app: WindowParts): DrawHub {
  const { canvas, engine, events, intents, preferences, theme, toasts, tools, unsaved } = app;
  const hub = new DrawHub({
    canvas,
    request: api.request,
    toast: toasts.show,
    intent: (board, intent) => intents.send(board, intent),
    chooseTool: () => tools.toggle('draw'),
    ready: () => engine.ready,
    // Any theme value but `light`, a missing one included, counts as dark.
    theme: () => (document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'),
  });
  events.on('draw.call', asItIs, (call) => void hub.call(call).catch(report));
  events.on('draw.changed', asItIs, (change) => hub.changed(change));
  theme.changed.on(() => hub.themeChanged());
  preferences.changed.on(({ before, now }) => {
    // Other preferences change through the same event; the hub hears only of a new mouse wheel
    // setting.
    if (before.general.mouseWheel !== now.general.mouseWheel) hub.wheelChanged();
  });
  unsaved.add({ flush: () => hub.flushAll() });
  takePictures(app, hub);
  cardKinds.set('draw', {
    shows: () => has('draw'),
    create: (node, board) => new DrawCard(node, board.id, hub.host(board)),
  });
  for (const board of canvas.boards.values()) board.render();
  tools.offer();
  return hub;
}

/** Pictures from other programs that fall on a drawing go into it, and only they. Without any, files become cards as elsewhere. */
function takePictures({ canvas }: Parts<'canvas'>, hub: DrawHub): void {
  const dropped = (event: DragEvent): void => {
    const card = canvas.cardOf(event.target);
    const pictures = [...(event.dataTransfer?.files ?? [])].filter(isPicture);
    // The event is claimed only after all three checks. A drop outside a drawing, on one not yet
    // loaded, or without a picture goes on untouched to the other handlers.
    if (!(card instanceof DrawCard) || !card.loaded || pictures.length === 0) return;
    claim(event);
    void hub.dropOnDraw(card, pictures).catch(report);
  };
  // Listening in the capture phase puts this ahead of drop handlers on elements inside the
  // viewport.
  listen(canvas.viewport, 'drop', dropped, true);
}
