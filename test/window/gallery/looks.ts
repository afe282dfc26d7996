// In how many ways a screen can look.
export const LANGUAGES = ['pt-BR', 'en', 'es'] as const;
export const THEMES = ['dark', 'light'] as const;
export const SIZES = { large: { width: 1440, height: 900 }, small: { width: 1000, height: 640 } } as const;

export type Language = (typeof LANGUAGES)[number];
export type Theme = (typeof THEMES)[number];
export type Size = keyof typeof SIZES;

export interface Looks {
  readonly languages: readonly Language[];
  readonly themes: readonly Theme[];
  readonly sizes: readonly Size[];
}

/** The looks that the flags name; of a kind that none names, all. */
export function chosenLooks(flags: readonly string[]): Looks {
  const known: readonly string[] = [...LANGUAGES, ...THEMES, ...Object.keys(SIZES)];
  const strange = flags.find((flag) => !known.includes(flag));
  if (strange) throw new Error(`--${strange} is none of --${known.join(' --')}`);
  const of = <T extends string>(all: readonly T[]) => {
    const some = all.filter((one) => flags.includes(one));
    return some.length > 0 ? some : all;
  };
  return { languages: of(LANGUAGES), themes: of(THEMES), sizes: of(Object.keys(SIZES) as Size[]) };
}
