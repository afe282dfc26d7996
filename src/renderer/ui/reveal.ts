// Texts about files in the system's file manager, shared by many screens.

import { t } from '../base/i18n.ts';
import { onWindows } from '../base/on-windows.ts';

export function revealLabel(): string {
  return onWindows() ? t('Mostrar no Explorador') : t('Mostrar na pasta');
}

export function revealTitle(kind: string): string {
  if (kind === 'file') {
    return onWindows()
      ? t('Mostrar no Explorador: o arquivo do cartão (Ctrl+C copia o arquivo)')
      : t('Mostrar na pasta: o arquivo do cartão (Ctrl+C copia o arquivo)');
  }
  return onWindows() ? t('Mostrar no Explorador: a pasta da árvore') : t('Mostrar na pasta: a pasta da árvore');
}

export interface CopiedNotice {
  text: string;
  error?: true;
}

/** What to tell after file cards were copied: the files on the clipboard, and those that are gone. */
export function copiedFilesNotice(paths: readonly string[], missing: readonly string[]): CopiedNotice | undefined {
  if (missing.length > 0) {
    const gone =
      missing.length === 1
        ? t('“%@” não está mais neste computador', missing[0])
        : t('%lld arquivos não estão mais neste computador', missing.length);
    const text = paths.length > 0 ? t('%@; os outros foram copiados', gone) : t('%@: só o cartão foi copiado', gone);
    return { text, error: true };
  }
  if (paths.length === 0) return undefined;
  const copied =
    paths.length === 1 ? t('“%@” copiado', paths[0]!.split(/[\\/]/).at(-1)) : t('%lld arquivos copiados', paths.length);
  return { text: t('%@ · Ctrl+V cola numa pasta, num chat ou num e-mail', copied) };
}
