import { folderBrowser } from '../../folder-browser/host.ts';
import type { Parts } from '../parts.ts';

/** The button beside a folder's field is there at once; what it opens comes with the rest. */
export function wireFolderBrowser({ extras }: Parts<'extras'>): void {
  folderBrowser.load = async () => (await extras.load()).browseFolder;
}
