// What a text file's pane says of it.

import type { ViewerContent } from '../../shared/files.ts';
import { t } from '../base/i18n.ts';

export const editable = ({ kind, version, writable }: ViewerContent): boolean =>
  kind === 'text' && writable === true && version !== undefined;

/** Null for what can be edited, and for everything but texts. */
export function readOnlyReason(content: ViewerContent): string | null {
  if (content.kind !== 'text' || editable(content)) return null;
  return content.writable ? t('não deu para ler a versão do arquivo') : t('sem permissão de escrita');
}

export function encodingName({ bom, encoding }: ViewerContent): string {
  if (encoding === 'latin1') return 'ISO-8859-1';
  return bom ? t('UTF-8 com BOM') : 'UTF-8';
}
