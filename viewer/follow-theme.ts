import { hear } from './link.ts';

/** The desktop's theme holds until the window tells its own. */
export function followTheme(): void {
  hear(({ kestTheme: theme }) => {
    if (theme === 'dark' || theme === 'light') document.documentElement.dataset.theme = theme;
  });
}
