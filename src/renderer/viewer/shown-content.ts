// A file's content: read through the engine, and as the file pane's page shows it.

import { byteCount } from '../../shared/byte-count.ts';
import { parseViewerContent, type ViewerContent } from '../../shared/files.ts';
import type { Target } from '../../shared/target.ts';
import type { PaneFile } from '../../shared/viewer.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { parsed } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { editable, encodingName, readOnlyReason } from './content-facts.ts';
import { imageInfo } from './image-info.ts';
import { viewerFont } from './viewer-font.ts';

/** The engine reads no longer texts. */
const LIMIT = 2 * 1024 * 1024;

/**
 * A reply that carries an error becomes content of kind 'error', so callers show it like any other
 * content. Only a request that itself rejects, or a parser that throws, rejects here.
 */
export async function readContent(api: EngineApi, target: Target, path: string): Promise<ViewerContent> {
  const reply = parsed(await api.request('files.read', { target, path }), parseViewerContent);
  return 'err' in reply ? unread(reply.err.msg) : reply.ok;
}

export const unread = (message: string): ViewerContent => ({ kind: 'error', size: 0, message });

/**
 * `shownContent` picks its return type from `PaneFile` by these names, so a field it is to fill
 * must be listed here too.
 */
type ContentFields =
  | 'path'
  | 'kind'
  | 'size'
  | 'limit'
  | 'fontSize'
  | 'editable'
  | 'encoding'
  | 'eol'
  | 'readonly'
  | 'version'
  | 'link'
  | 'text'
  | 'image'
  | 'imageInfo'
  | 'message';

/** `unchanged`: the page has this very text. */
export async function shownContent(
  content: ViewerContent,
  path: string,
  unchanged: boolean,
): Promise<Pick<PaneFile, ContentFields>> {
  const { image, kind, message, size } = content;
  const language = currentLanguage();
  // A folder leaves as kind 'error' with this sentence, and its own message, if it has one, is
  // dropped.
  const said = kind === 'folder' ? t('É uma pasta.') : message;
  // Spreading false, null, undefined or '' adds no key, so a field that does not apply is absent.
  // The font size is read before the wait for the image's facts.
  return {
    path,
    kind: kind === 'folder' ? 'error' : kind,
    size: byteCount(size, language),
    limit: byteCount(LIMIT, language),
    fontSize: viewerFont.size,
    editable: editable(content) && has('files.write'),
    ...(kind === 'text' && textFields(content, unchanged)),
    ...(image && { image, imageInfo: await imageInfo(image, size, path, language) }),
    ...(said && { message: said }),
  };
}

/**
 * With `unchanged` the text is left out, not emptied: `text: ''` means a file with nothing in it.
 */
function textFields(content: ViewerContent, unchanged: boolean): Partial<PaneFile> {
  const { eol, link, text = '', version } = content;
  // Without 'files.write' the file is not editable either, but no reason is given for it.
  const reason = has('files.write') ? readOnlyReason(content) : null;
  // Whatever is not 'crlf', a missing `eol` included, shows as LF.
  return {
    encoding: encodingName(content),
    eol: eol === 'crlf' ? 'CRLF' : 'LF',
    ...(reason && { readonly: reason }),
    ...(version && { version }),
    ...(link && { link }),
    ...(!unchanged && { text }),
  };
}
