/*
 * Passes on two kinds of change: a change of the settings is copied into the canvas, the terminals
 * and the body's class and ends in theme.apply, while a change of the theme recolours the
 * terminals and the canvas.
 */
import { motionPrefs } from '../canvas/motion.ts';
import { allTerminals, setTerminalFont } from '../terminals/all-terminals.ts';
import { terminalTheme } from '../terminals/look.ts';
import type { Parts } from './parts.ts';

/** Keeps what the window shows in step with the person's settings and the theme. */
export function followSettings(app: Parts<'attention' | 'canvas' | 'preferences' | 'theme'>): void {
  const { attention, canvas, preferences, theme } = app;
  preferences.changed.on(({ before, now }) => {
    canvas.wheel.mouseWheelZooms = now.general.mouseWheel === 'zoom';
    setTerminalFont(now.general.fontSize);
    motionPrefs.lite = now.lite;
    document.body.classList.toggle('lite', now.lite);
    theme.apply();
    // The other values are simply set again on any change; the badge is shown again only when its
    // own setting differs.
    if (before.alerts.badge !== now.alerts.badge) attention.showBadge();
  });
  theme.changed.on((colors) => {
    terminalTheme(colors === 'dark');
    for (const terminal of allTerminals) terminal.applyTheme();
    canvas.themeChanged();
  });
}
