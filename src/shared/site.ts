// The documentation, whose place is a setting of the build. Without one, whatever would lead there is left out.

declare const KEST_SITE: string;

/** Tests run without a build. */
const base = typeof KEST_SITE === 'undefined' ? '' : KEST_SITE;

export const docsURL = (language: string): string | null => {
  const code = ['en', 'es'].find((one) => language.startsWith(one)) ?? 'pt';
  return base ? `${base}/${code}/docs/` : null;
};
