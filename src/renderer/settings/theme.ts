import { Signal } from '../../shared/signal.ts';
import type { Appearance } from '../../shared/settings.ts';

export type ColorTheme = 'dark' | 'light';

const prefersDark = () => matchMedia('(prefers-color-scheme: dark)');

export function resolveTheme(appearance: Appearance): ColorTheme {
  if (appearance !== 'system') return appearance;
  return prefersDark().matches ? 'dark' : 'light';
}

/** The window's colours: on the page at once, in everything that paints itself through `changed`. */
export class ThemeControl {
  /** An appearance forced from outside: it wins over the person's choice. */
  forced: Appearance | null = null;
  readonly changed = new Signal<ColorTheme>();
  private readonly chosen: () => Appearance;
  private applied: ColorTheme | null = null;

  constructor(chosen: () => Appearance) {
    this.chosen = chosen;
  }

  get appearance(): Appearance {
    return this.forced ?? this.chosen();
  }

  apply(): void {
    const theme = resolveTheme(this.appearance);
    document.documentElement.dataset.theme = theme;
    if (theme === this.applied) return;
    this.applied = theme;
    this.changed.emit(theme);
  }

  followSystem(): void {
    prefersDark().addEventListener('change', () => this.apply());
  }
}
