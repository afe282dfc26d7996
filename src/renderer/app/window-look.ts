/*
 * Applies changed preferences and theme colours to the canvas, the page and the terminals of all
 * open boards. A preference change also calls `theme.apply`.
 */
import type { App } from '../app.ts';
import { motionPrefs } from '../canvas/motion.ts';
import { setTerminalFont, terminalTheme } from '../canvas/terminal.ts';

/**
 * Collected anew at each call, so terminals opened since the last change are included.
 */
const terminals = ({ canvas }: App) => [...canvas.boards.values()].flatMap((board) => board.terminals);

/** Keeps what the window shows in step with the person's settings and the theme. */
export function followSettings(app: App): void {
  const { canvas, preferences, theme } = app;
  preferences.changed.on(({ now }) => {
    canvas.wheelZooms = now.general.mouseWheel === 'zoom';
    setTerminalFont(now.general.fontSize, terminals(app));
    motionPrefs.lite = now.lite;
    document.body.classList.toggle('lite', now.lite);
    theme.apply();
  });
  theme.changed.on((colors) => {
    // The shared terminal theme is set before each terminal applies it.
    terminalTheme(colors === 'dark');
    for (const terminal of terminals(app)) terminal.applyTheme();
    canvas.themeChanged();
  });
}
