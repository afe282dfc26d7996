/*
 * Tells how far a merge has come and offers to abort or conclude it. update() reads the git state
 * from the card's model, hides the element when no merge is under way, and otherwise rebuilds text
 * and buttons if what they say has changed. The buttons change nothing here themselves: they call
 * the card's actions, and the banner follows at the next update().
 */
import { conflictsOf, openConflicts } from '../../shared/git.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import type { FileTreeCard } from './card.ts';

/** Stands above the rows while a merge is under way. */
export class MergeBanner {
  readonly el = h('div', 'ft-banner');
  private readonly card: FileTreeCard;
  private shown = '';

  constructor(card: FileTreeCard) {
    this.card = card;
    this.el.hidden = true;
  }

  update(): void {
    const { git } = this.card.model;
    const { merging = null } = git ?? {};
    this.el.hidden = merging === null;
    // `shown` keeps its value while hidden, so the same merge coming back finds its content still
    // in place.
    if (git === null || merging === null) return;
    const open = openConflicts(git).length;
    const all = conflictsOf(git.status).length;
    // With one of three conflicts open while merging `main`, this is ["main",1,3]. Whatever else
    // the text comes to depend on has to go in here too, or the banner keeps its old words.
    const key = JSON.stringify([merging, open, all]);
    if (key === this.shown) return;
    this.shown = key;
    const files = open === 1 ? t('arquivo') : t('arquivos');
    const [state, next] =
      open > 0
        ? [
            t('Merge de %@ com conflito em %lld %@.', merging, open, files),
            t('Resolva os vermelhos (ou peça a um agente) e conclua.'),
          ]
        : [
            t('Merge de %@ pronto para concluir.', merging),
            all > 0 ? t('Os conflitos foram resolvidos.') : t('Falta o commit do merge.'),
          ];
    const text = h('p');
    text.append(h('strong', '', state), ` ${next}`);
    this.el.replaceChildren(text, this.buttons(open));
  }

  private buttons(open: number): HTMLElement {
    const { actions } = this.card;
    const abort = button(t('Abortar merge'), 'small secondary', () => actions.runGit({ kind: 'abortMerge' }));
    const conclude = button(t('Concluir merge'), 'small primary', () => actions.concludeMerge());
    conclude.disabled = open > 0;
    if (open > 0) {
      conclude.title = t('Resolva %@ primeiro', open === 1 ? t('o conflito') : t('os %lld conflitos', open));
    }
    const row = h('div', 'ft-banner-buttons');
    row.append(abort, conclude);
    return row;
  }
}
