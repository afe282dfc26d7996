// What all terminals of the window have in common: font, renderer and colours.

import type { ITheme } from '@xterm/xterm';

export const TERM_FONT = 13;
export const TERM_FAMILY = '"Geist Mono", "Terminal Symbols", monospace';

export const termSettings: { renderer: 'auto' | 'dom'; fontSize: number } = { renderer: 'auto', fontSize: TERM_FONT };

const dark: ITheme = {
  background: '#161827',
  foreground: '#E7E8F0',
  cursor: '#F0644B',
  cursorAccent: '#161827',
  selectionBackground: 'rgba(240, 100, 75, 0.35)',
  black: '#22253A',
  red: '#E5484D',
  green: '#3FB37F',
  yellow: '#E8A93A',
  blue: '#4A9BE0',
  magenta: '#B9A6FF',
  cyan: '#1FAFB0',
  white: '#CDCFDD',
  brightBlack: '#6B7090',
  brightRed: '#FF8A8E',
  brightGreen: '#6FD3A2',
  brightYellow: '#F2C46B',
  brightBlue: '#7DB8EE',
  brightMagenta: '#D3C6FF',
  brightCyan: '#5CD3D4',
  brightWhite: '#F6F6F9',
};

const light: ITheme = {
  background: '#FFFFFF',
  foreground: '#161827',
  cursor: '#D94A32',
  cursorAccent: '#FFFFFF',
  selectionBackground: '#DFE1EA',
  black: '#161827',
  red: '#C9363C',
  green: '#0E7C4F',
  yellow: '#946201',
  blue: '#2F6CB3',
  magenta: '#8E44AD',
  cyan: '#06797B',
  white: '#6D7187',
  brightBlack: '#6B7090',
  brightRed: '#D63941',
  brightGreen: '#048658',
  brightYellow: '#A06A00',
  brightBlue: '#2479BC',
  brightMagenta: '#A155BC',
  brightCyan: '#048283',
  brightWhite: '#737481',
};

/** The scroll bar of all other lists. */
const bar: ITheme = {
  scrollbarSliderBackground: 'rgba(128, 132, 150, 0.38)',
  scrollbarSliderHoverBackground: 'rgba(128, 132, 150, 0.6)',
  scrollbarSliderActiveBackground: 'rgba(128, 132, 150, 0.6)',
};

let current: ITheme = { ...dark, ...bar };

/** Chooses the colours of all terminals from now on; a card that is already there takes them with `applyTheme`. */
export function terminalTheme(isDark: boolean): ITheme {
  current = { ...(isDark ? dark : light), ...bar };
  return current;
}

export const currentTheme = (): ITheme => current;
