// The pages of the documentation, whose place is a setting of the build. Without one, whatever would lead there is left out.

declare const KEST_SITE: string;

/** Tests run without a build. */
const base = typeof KEST_SITE === 'undefined' ? '' : KEST_SITE;

export const docsURL = (language: string): string | null => {
  const code = ['en', 'es'].find((one) => language.startsWith(one)) ?? 'pt';
  return base && `${base}/${code}/docs/`;
};

const within = (language: string, page: string): string | null => {
  const docs = docsURL(language);
  return docs && docs + page;
};

export const changelogURL = (language: string, version?: string): string | null =>
  within(language, `changelog/${version ? `#v${version}` : ''}`);

/** How it is installed here. */
export const installURL = (language: string): string | null => within(language, 'windows-linux/');
