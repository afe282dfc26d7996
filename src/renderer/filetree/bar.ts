/*
 * Lets a person move through folders and shows where the tree stands. Presses go to the card's
 * travel, listing and actions, and the bar only reads the outcome back from the card. That takes
 * two separate calls: update() for the folder and the view, updateGit() for the branch chip. The
 * constructor makes neither call, so the bar says nothing of the card until both have run.
 */
import { FilePath } from '../../shared/file-paths.ts';
import { t } from '../base/i18n.ts';
import { h } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import type { FileTreeCard } from './card.ts';
import { Chip } from './chip.ts';
import { gitChipLook } from './git-chip.ts';
import { PathBox } from './path-box.ts';
import { viewMenu } from './view-menu.ts';

/** The two lines over a tree: where it can go and the branch; the folder and what of it shows. */
export class TreeBar {
  readonly el = h('div', 'ft-bar');
  readonly path: PathBox;
  readonly gitChip: Chip;
  private readonly card: FileTreeCard;
  private readonly viewChip: Chip;
  private readonly back: HTMLButtonElement;
  private readonly forward: HTMLButtonElement;
  private readonly up: HTMLButtonElement;
  private readonly home: HTMLButtonElement;

  constructor(card: FileTreeCard) {
    this.card = card;
    const { travel } = card;
    this.back = navButton('chevronLeft', t('Voltar'), () => travel.goBack());
    this.forward = navButton('chevronRight', t('Avançar'), () => travel.goForward());
    this.up = navButton('chevronUp', t('Pasta de cima'), () => void travel.goUp());
    this.home = navButton('house', t('Pasta pessoal'), () => travel.goHome());
    const reload = navButton('reload', t('Atualizar'), () => void card.listing.refresh());
    this.gitChip = new Chip('git', (el) => card.actions.gitMenu(el));
    // Stays hidden until updateGit() finds a git state, so a folder without one shows no chip.
    this.gitChip.el.hidden = true;
    // The second callback puts the card's real folder back into the box, because update() shows
    // `spec.root` there again.
    this.path = new PathBox(
      (root) => travel.go(root),
      () => this.update(),
      () => card.focusContent(),
    );
    this.viewChip = new Chip('view', (el) => viewMenu(card, el));
    this.el.append(
      line(this.back, this.forward, this.up, this.home, reload, this.gitChip.el),
      line(this.path.el, this.viewChip.el),
    );
  }

  update(): void {
    const { spec, travel } = this.card;
    const { root, viewMode } = spec;
    this.path.show(root);
    // Read at the moment of the call, so travel must have moved on before update() runs, or the
    // buttons lag one step behind.
    this.back.disabled = !travel.canGoBack;
    this.forward.disabled = !travel.canGoForward;
    this.up.disabled = FilePath.isTop(root);
    this.home.disabled = root === '~';
    const changed = viewMode === 'changed';
    // Showing all files is the plain case and has the symbol alone; the changed-only view adds
    // words, as it leaves files out of the list.
    this.viewChip.show({
      symbol: changed ? 'decrease' : 'list',
      parts: changed ? [{ text: t('Só alterados'), tone: 'secondary' }] : [],
      help: t('Visualização: todos os arquivos ou só os alterados, ocultos, máquina'),
    });
  }

  updateGit(): void {
    const { model, gitBusy } = this.card;
    // Hidden and not removed, so the chip keeps its place in the line when git state comes and
    // goes.
    this.gitChip.el.hidden = model.git === null;
    if (model.git) this.gitChip.show(gitChipLook(model.git, gitBusy));
  }
}

function line(...children: readonly HTMLElement[]): HTMLElement {
  const el = h('div', 'ft-line');
  el.append(...children);
  return el;
}

function navButton(symbol: string, title: string, run: () => void): HTMLButtonElement {
  return iconButton(treeIcon(symbol, 14), { title }, run);
}
