// The buttons, for one card and for several, that change where cards stand.

import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { button, isSeparator, separator } from '../ui/bar-button.ts';
import { icon } from '../ui/icons.ts';
import type { ActionBarHost, ActionBarState } from './host.ts';

/** Shows the card over the canvas, or puts it back. */
export function focusButton(id: string, lifted: string | null, host: ActionBarHost): HTMLElement {
  return button({
    action: 'focus',
    icon: icon('focus', 18, { stroke: 1.55 }),
    title: `${t('Modo foco: num painel sobre o canvas (dois cliques no cabeçalho: modo padrão)')} (Ctrl⇧↵)`,
    tip: 'focus',
    pressed: lifted === id,
    run: () => host.focus(id),
  });
}

/** Adds what folds the cards or spreads their folder, if either applies. Answers whether it did. */
export function addFolderButton(all: HTMLElement[], folder: ActionBarState['folder'], host: ActionBarHost): boolean {
  const { fold, spread } = host;
  if (!(folder === 'fold' ? fold : folder === 'spread' && spread)) return false;
  if (!isSeparator(all.at(-1))) all.push(separator());
  const folds = folder === 'fold';
  const title = folds
    ? t('Juntar em pasta: os cartões viram abas de um cartão só (⌥⌘G)')
    : t('Espalhar: os cartões da pasta voltam ao canvas, onde estavam (⌥⌘G)');
  all.push(
    button({
      action: folds ? 'fold' : 'spread',
      icon: folds ? icon('binder', 17, { stroke: 1.4 }) : icon('split', 17, { stroke: 1.6 }),
      title: withKeys(title),
      tip: folds ? 'fold' : 'spread',
      run: () => (folds ? host.fold?.() : host.spread?.()),
    }),
  );
  return true;
}
