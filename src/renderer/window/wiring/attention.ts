/*
 * Gives the attention part its view of the window. State that changes, such as the current
 * workspace, the alert settings and whether the engine is ready, is handed over as functions, so
 * each call reads the present value. Calls in the other direction move to a card, redraw or close
 * the side panels.
 */
import type { AttentionHost } from '../../attention/control.ts';
import { Effects } from '../../attention/effects.ts';
import { api } from '../../base/api.ts';
import { native } from '../../base/native.ts';
import { onWindows } from '../../base/on-windows.ts';
import { byId } from '../../ui/element.ts';
import type { WindowParts } from '../parts.ts';
import { closeSidePanels } from '../side-panels.ts';

/** Alerts and work in their window. */
export function attentionHost(app: WindowParts): AttentionHost {
  const { canvas, engine, preferences, switching, workspaces } = app;
  return {
    api,
    parent: byId('app'),
    effects: new Effects(onWindows(), (badge) => native().setBadge(badge)),
    boards: canvas.boards,
    ready: () => engine.ready,
    settings: () => preferences.current.alerts,
    beep: () => native().beep(),
    workspaces: () => workspaces.items.map(({ id }) => id),
    workspace: (id) => workspaces.items.find((workspace) => workspace.id === id) ?? null,
    current: () => switching.currentId,
    goTo: (workspace, card) => app.goTo(workspace, card),
    // Both the sidebar and the canvas side are told, since a change in attention can concern
    // either.
    changed() {
      app.sidebar.render();
      app.canvasChanged();
    },
    closeOthers: () => closeSidePanels(app),
  };
}
