// The folder of the person's data, without which nothing can start. After a start as another account it may be closed to
// them; a window cannot say so, since it needs the folder too.
import { accessSync, constants, mkdirSync } from 'node:fs';
import type { SystemNotice } from '../shell/index.ts';
import type { Translate } from './translate.ts';

export interface Teller {
  readonly t: Translate;
  show(notice: SystemNotice): Promise<unknown>;
}

/** False when it cannot be written; then the person has heard of it, in the terminal and on the desktop. */
export async function ownFolder(folder: string, { t, show }: Teller): Promise<boolean> {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    accessSync(folder, constants.R_OK | constants.W_OK | constants.X_OK);
    return true;
  } catch (error) {
    const isFull = (error as NodeJS.ErrnoException).code === 'ENOSPC';
    const title = isFull ? t('O disco está cheio') : t('O Kestrun não pode guardar seus dados');
    const body = isFull
      ? t('O Kestrun precisa de espaço em %@ para começar.', folder)
      : t('%@ é de outra conta deste computador, ou só pode ser lido. Mude isso e abra o Kestrun de novo.', folder);
    console.error(`${title}. ${body}`);
    await show({ title, body, silent: false, onClick: () => {}, onClose: () => {} }).catch(() => {});
    return false;
  }
}
