/*
 * Gives readers of window-wide state: engine, settings, workspaces, switching, toasts, menu and
 * views. Each is a function over the live parts, so a call gives the state of that moment. Lists
 * are mostly copied into new arrays, while others, such as the settings, are handed over as they
 * are.
 */
import { featureList } from '../base/features.ts';
import { machineTarget } from '../machines/choices.ts';
import type { WindowParts } from '../window/parts.ts';
import { menuRows } from '../ui/menu.ts';
import { violations } from './policy.ts';

/** The engine, the workspaces and what the window tells the person. */
export function appReaders(app: WindowParts) {
  const { canvas, engine, preferences, switching, toasts, viewReport, workspaces } = app;
  return {
    engine: () => engine.status,
    features: () => featureList(),
    settings: () => preferences.current,
    theme: () => document.documentElement.dataset.theme,
    workspaces: () => [...workspaces.items],
    switching: () => ({
      requested: switching.requestedId,
      current: switching.currentId,
      made: switching.made,
      pill: canvas.switchingText,
      lastPill: canvas.pill.last,
    }),
    toast: () => toasts.shown,
    toasts: () => [...toasts.texts],
    menu: () => menuRows().map(({ label, button }) => ({ label, enabled: !button.disabled })),
    // Clicks the real button, so the menu's own handler runs. Takes the first enabled row whose
    // label matches exactly; false means there was none and nothing was clicked.
    pickMenu: (label: string) => {
      const row = menuRows().find((one) => one.label === label && !one.button.disabled);
      row?.button.click();
      return row !== undefined;
    },
    serverPalette: () => app.serverPalette.state,
    // With the palette closed this gives false and takeFolder is not called.
    serverPaletteFolder: (alias: string, folder: string) =>
      app.serverPalette.shown && app.serverPalette.takeFolder(machineTarget(alias), folder),
    viewState: () => viewReport.read(),
    viewsSent: () => [...viewReport.sent],
    cspViolations: () => [...violations],
  };
}
