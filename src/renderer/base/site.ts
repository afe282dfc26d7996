// Pages of the documentation that the window leads to.
import { docsURL } from '../../shared/site.ts';

const within = (language: string, page: string): string | null => {
  const docs = docsURL(language);
  return docs && docs + page;
};

export const changelogURL = (language: string, version?: string): string | null =>
  within(language, `changelog/${version ? `#v${version}` : ''}`);

/** How it is installed here. */
export const installURL = (language: string): string | null => within(language, 'windows-linux/');
