/*
 * Asks in a small sheet for the name and the description of a saved group and answers with a
 * promise: the two texts once they are saved, or null when the sheet closes in another way.
 */
import type { SavedGroup } from '../../shared/saved-groups.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button, textInput } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';

export type SavedTexts = Pick<SavedGroup, 'name' | 'details'>;

/** null: they stay as they are. */
export function askEditSaved(group: SavedTexts): Promise<SavedTexts | null> {
  const name = textInput({ value: group.name, placeholder: t('Nome'), name: 'name' });
  const details = textInput({ value: group.details, placeholder: t('Descrição (opcional)'), name: 'details' });
  // The fields have no visible label, so the placeholder also names them for screen readers.
  for (const input of [name, details]) input.ariaLabel = input.placeholder;
  return new Promise((answer) => {
    const save = (): void => {
      // A name of spaces alone keeps the sheet open. The test trims, but the text is handed on as
      // it was typed.
      if (name.value.trim() === '') return;
      // The answer must come before close(), whose onClose answers null: a promise keeps the first
      // value it gets, so the later null has no effect.
      answer({ name: name.value, details: details.value });
      sheet.close();
    };
    const sheet = new Sheet({
      icon: cloudIcon('bookmark', 20, { stroke: 1.6 }),
      title: t('Editar grupo salvo'),
      width: 420,
      name: 'edit-saved-group',
      onSubmit: save,
      onClose: () => answer(null),
    });
    const fields = h('div', 'edit-saved');
    fields.append(name, details);
    sheet.body.append(fields);
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      button(t('Salvar'), 'primary primary-action', save, 'confirm'),
    );
    sheet.open(name);
    name.select();
  });
}
