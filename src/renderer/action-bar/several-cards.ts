// What the bar offers for several selected cards, and for a group.

import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { cardsText } from '../groups/bar.ts';
import { button, separator } from '../ui/bar-button.ts';
import { drawn, h } from '../ui/element.ts';
import { icon, cloudIcon } from '../ui/icons.ts';
import type { ActionBarHost, ActionBarState } from './host.ts';
import { addFolderButton, focusButton } from './place-buttons.ts';

export function severalCardsButtons(first: string, state: ActionBarState, host: ActionBarHost): HTMLElement[] {
  const { group, ids } = state;
  const all: HTMLElement[] = [selectionLabel(state), separator()];
  const save = group !== null && state.save && host.saveGroup !== undefined;
  if (save) {
    all.push(
      button({
        action: 'save-group',
        icon: cloudIcon('bookmark', 17, { stroke: 1.6 }),
        title: t('Salvar grupo: guarda o grupo para abrir de novo depois (nos grupos salvos do workspace)'),
        tip: 'saveGroup',
        run: () => host.saveGroup?.(),
      }),
    );
  }
  const move = state.move && host.move !== undefined;
  if (move) {
    all.push(
      button({
        action: 'move',
        icon: icon('moveTo', 17, { stroke: 1.6 }),
        title: group ? t('Mover o grupo para outro workspace') : t('Mover os cartões para outro workspace'),
        tip: group ? 'moveGroup' : 'moveCards',
        run: (el) => host.move?.(el.getBoundingClientRect()),
      }),
    );
  }
  const folder = addFolderButton(all, state.folder, host);
  if (folder || move || save) all.push(separator());
  if (ids.length === 1) all.push(focusButton(first, state.lifted, host));
  else {
    all.push(
      button({
        action: 'format',
        icon: icon('grid', 18, { stroke: 1.55 }),
        title: withKeys(t('Modo padrão da seleção: os cartões encaixados na tela; de novo, voltam (⌃⌘↩)')),
        tip: 'standard',
        run: () => host.format(ids),
      }),
    );
  }
  return all;
}

function selectionLabel({ ids, group }: ActionBarState): HTMLElement {
  const label = h('span', 'ab-label');
  if (!group) {
    label.classList.add('dimmed');
    label.textContent = t('%lld selecionados', ids.length);
    return label;
  }
  const mark = drawn('ab-mark', icon('squareDashed', 15, { stroke: 1.8 }));
  label.append(mark, h('span', 'ab-group cut', group.name), h('span', 'ab-count', cardsText(ids.length)));
  return label;
}
