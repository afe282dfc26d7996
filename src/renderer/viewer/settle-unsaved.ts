// The one question about unsaved edits, whatever is about to close them.

import { t } from '../base/i18n.ts';
import { ICONS } from '../ui/icons.ts';
import { ask } from '../ui/sheet.ts';

/** Something that holds an edit of a file. */
export interface UnsavedPane {
  readonly isDirty: boolean;
  readonly fileName: string;
  /** Answers whether the edit is on the disk. */
  saveNow(): Promise<boolean>;
  discardEdits(): Promise<void>;
  /** Shows where the edit is, and why it was not saved. */
  failedToSave(): void;
}

let before: Promise<unknown> = Promise.resolve();

/** Whether the caller may go on. One question stands at a time; later callers are asked about what is unsaved then. */
export function settleUnsaved(panes: readonly UnsavedPane[]): Promise<boolean> {
  const settled = before.then(() => settle(panes.filter(({ isDirty }) => isDirty)));
  before = settled.catch(() => {});
  return settled;
}

async function settle(unsaved: readonly UnsavedPane[]): Promise<boolean> {
  const [first] = unsaved;
  if (!first) return true;
  const one = unsaved.length === 1;
  const answer = await ask({
    icon: ICONS.warning,
    title: one
      ? t('Salvar as alterações em %@?', first.fileName)
      : t('Salvar as alterações em %lld arquivos?', unsaved.length),
    message: one
      ? t('Se você descartar, elas se perdem.')
      : t('%@. Se você descartar, elas se perdem.', unsaved.map(({ fileName }) => fileName).join(', ')),
    name: 'unsaved',
    buttons: [
      { label: t('Salvar'), kind: 'primary', name: 'save' },
      { label: t('Descartar'), kind: 'danger-secondary', name: 'discard' },
    ],
    cancel: t('Cancelar'),
  });
  if (answer < 0) return false;
  for (const pane of unsaved) {
    if (answer === 1) await pane.discardEdits();
    else if (!(await pane.saveNow())) {
      pane.failedToSave();
      return false;
    }
  }
  return true;
}
