import type { Appearance } from '../../shared/settings.ts';

/** What the main process writes into the page's address. It holds for the page's life. */
export interface StartParameters {
  platform: string;
  language: string;
  terminalRenderer: 'dom' | 'auto';
  appearance: Appearance;
  /** The window has no frame of the desktop's: the page draws its buttons and moves it. */
  frameless: boolean;
}

export function readParameters(query: string): StartParameters {
  const given = new URLSearchParams(query);
  const theme = given.get('theme');
  const platform = given.get('platform') ?? 'linux';
  return {
    platform,
    language: given.get('lang') ?? 'pt-BR',
    terminalRenderer: given.get('renderer') === 'dom' ? 'dom' : 'auto',
    appearance: theme === 'light' || theme === 'system' ? theme : 'dark',
    frameless: platform !== 'darwin' && given.get('frame') !== 'system',
  };
}
