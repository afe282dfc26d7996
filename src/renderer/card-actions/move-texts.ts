// What moving cards to another workspace asks and tells.

import type { MoveResult, Summary } from '../../shared/answers.ts';
import { t } from '../base/i18n.ts';
import { button, textInput } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import type { MenuEntry } from '../ui/menu.ts';
import { Sheet } from '../ui/sheet.ts';

export function moveMenuEntries(
  destinations: readonly Summary[],
  move: (workspace: string) => void,
  toNew: () => void,
): MenuEntry[] {
  // Without another workspace the separator goes too, so that "Novo workspace…" stands alone and
  // no line opens the menu.
  return [
    ...destinations.map(({ id, name }) => ({ label: name, run: () => move(id) })),
    ...(destinations.length > 0 ? (['separator'] as const) : []),
    { label: t('Novo workspace…'), run: toNew },
  ];
}

export function moveText({ cards, cut, title, workspace }: MoveResult): string {
  // The title counts for a single card only; for more of them the number takes its place.
  const moved =
    cards === 1
      ? t('“%@” foi para %@', title || t('Sem título'), workspace)
      : t('%lld cartões foram para %@', cards, workspace);
  if (cut === 0) return moved;
  // Three cards with two cables cut give "3 cartões foram para Projeto B · 2 cabos cortados".
  return `${moved} · ${cut === 1 ? t('1 cabo cortado') : t('%lld cabos cortados', cut)}`;
}

/** The name of the workspace that the cards go to, or nothing when the person cancelled. */
export function askNewWorkspace(): Promise<string | null> {
  const input = textInput({ name: 'workspace-name', placeholder: t('Nome') });
  return new Promise((answer) => {
    // A name of nothing but blanks leaves the sheet open and the promise waiting. The function may
    // use `sheet` before its declaration because it runs only after a press.
    const submit = () => {
      const name = input.value.trim();
      if (name === '') return;
      // The answer must come before the closing: a promise keeps its first answer, and `onClose`
      // would otherwise settle it with null.
      answer(name);
      sheet.close();
    };
    const sheet = new Sheet({
      icon: icon('moveTo', 20, { stroke: 1.6 }),
      title: t('Novo workspace'),
      subtitle: t('Os cartões vão para ele, e você continua aqui.'),
      width: 420,
      name: 'move-new-workspace',
      onSubmit: submit,
      onClose: () => answer(null), // without effect once the name was given
    });
    sheet.body.append(input);
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      button(t('Criar e mover'), 'primary primary-action', submit, 'confirm'),
    );
    sheet.open(input);
  });
}
