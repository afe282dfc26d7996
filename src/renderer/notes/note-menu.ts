/*
 * Builds the formatting entries of a note's menu from a snapshot of its state. Choosing an entry
 * calls the host with the note's id, and nothing is changed here. Without a style, colour and size
 * are disabled; a note that is not editable loses the entries that change its text. Copying and
 * switching the raw view stay available in both cases.
 */
import { t } from '../base/i18n.ts';
import { CardIcon, cardIcon } from '../ui/icons/card-icons.ts';
import type { MenuEntry, MenuItem } from '../ui/menu.ts';
import type { InlineMarker, LineStyle } from './markdown-edits.ts';
import { colorEntries, NOTE_SIZE_RANGE, type NoteBarHost, type NoteBarState } from './note-bar.ts';

/** The submenu “Formatar” of a note. */
export function noteFormatEntries(host: NoteBarHost, state: NoteBarState & { id: string }): MenuEntry[] {
  const { id, color, raw, editable, style } = state;
  // Steps start from the rounded size: at 14.6 it is 15, so the entries ask for 14 and 16. The
  // limits are compared with the rounded size too.
  const size = Math.round(state.fontSize);
  const { min, max } = NOTE_SIZE_RANGE;
  // Entries that give no disabled value can be chosen whatever the state.
  const item = (symbol: keyof typeof CardIcon, label: string, run: () => void, disabled = false): MenuItem => ({
    label,
    icon: cardIcon(CardIcon[symbol]),
    run,
    disabled,
  });
  const inline = (symbol: keyof typeof CardIcon, label: string, marker: InlineMarker) =>
    item(symbol, label, () => host.inline(id, marker), !editable);
  const lines = (symbol: keyof typeof CardIcon, label: string, like: LineStyle) =>
    item(symbol, label, () => host.lines(id, like), !editable);
  return [
    {
      label: t('Cor da nota'),
      icon: cardIcon(CardIcon.noteColor),
      name: 'note-color',
      disabled: !style,
      // The colours are built only when the submenu is asked for, but with the colour the note had
      // when this list was made.
      submenu: () => colorEntries(color, (chosen) => host.setColor(id, chosen)),
    },
    item('smaller', t('Diminuir a letra'), () => host.setSize(id, size - 1), !style || size <= min),
    item('bigger', t('Aumentar a letra'), () => host.setSize(id, size + 1), !style || size >= max),
    'separator',
    inline('bold', t('Negrito'), '**'),
    inline('italic', t('Itálico'), '*'),
    inline('strikethrough', t('Riscado'), '~~'),
    inline('code', t('Código'), '`'),
    lines('heading', t('Título (#, ##, ###)'), 'heading'),
    'separator',
    lines('checklist', t('Lista de tarefas'), 'checklist'),
    lines('list', t('Lista'), 'bullet'),
    item('codeBlock', t('Bloco de código'), () => host.codeBlock(id), !editable),
    'separator',
    item('copyText', t('Copiar o texto da nota'), () => host.copy(id)),
    item('markdown', raw ? t('Mostrar formatado') : t('Mostrar o markdown cru'), () => host.toggleRaw(id)),
  ];
}
