import { byteCount } from '../../shared/byte-count.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { changeLetter, type GitChange } from '../../shared/git.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { changeWords } from '../git/change-words.ts';
import { drawn, h } from '../ui/element.ts';
import { treeIcon } from '../ui/icons.ts';
import { visibleControls } from '../uploads/typed-paths.ts';
import { fileIconHTML, FOLDER_ICON } from './icons.ts';
import { isFolder, isHidden, type TreeRow } from './tree-item.ts';

export const ROW_HEIGHT = 22;
/** Above the first row and below the last. */
export const EDGE = 4;

const CHEVRON = treeIcon('chevronRight', 12, { stroke: 2.2 });

/** What a row shows beside its item. */
export interface RowState {
  readonly change: GitChange | null;
  /** The rows are a flat list of what was found: each tells its folder. */
  readonly filtering: boolean;
  /** The file is open and has unsaved edits. */
  readonly unsaved: boolean;
}

function tooltip({ item }: TreeRow, change: GitChange | null): string {
  const { entry, ghost } = item;
  const parts = entry.kind === 'file' && !ghost ? [byteCount(entry.size, currentLanguage())] : [];
  const letter = change && changeLetter(change);
  if (change) parts.push(changeWords(change) + (letter && ` (${letter})`));
  return parts.join(' · ');
}

const drawings = new Map<string, HTMLElement>();

/** A copy is made much faster than a drawing is read. */
function copied(className: string, drawing: string): Node {
  let first = drawings.get(drawing);
  if (!first) drawings.set(drawing, (first = drawn(className, drawing)));
  return first.cloneNode(true);
}

/** The element of one path, for as long as its row is in sight: a press or a drag on it outlives every new listing. */
export class RowView {
  readonly el = h('div', 'ft-row');
  /** The element that holds the item's name. */
  readonly name = h('span', 'ft-name');
  private shown = '';
  private index = -1;

  constructor(path: string) {
    const { el } = this;
    el.dataset.path = path;
    el.role = 'treeitem';
    el.draggable = true;
  }

  place(index: number): void {
    if (index === this.index) return;
    this.index = index;
    this.el.style.top = `${EDGE + index * ROW_HEIGHT}px`;
  }

  select(on: boolean): void {
    if (this.el.ariaSelected === String(on)) return;
    this.el.ariaSelected = String(on);
  }

  update(row: TreeRow, { change, filtering, unsaved }: RowState): void {
    const { item, level, expanded } = row;
    const { entry, ghost } = item;
    const folder = isFolder(item);
    const place = filtering ? FilePath.parent(entry.path) : '.';
    const where = place === '.' ? '' : `  —  ${place}`;
    const tip = tooltip(row, change);
    const hidden = isHidden(item);
    const key = [level, expanded, entry.name, where, entry.kind, change, ghost, hidden, filtering, unsaved, tip].join(
      '\n',
    );
    if (key === this.shown) return;
    this.shown = key;

    const { el, name } = this;
    el.style.setProperty('--level', String(level));
    el.ariaLevel = String(level + 1);
    el.ariaExpanded = folder ? String(expanded) : null;
    el.dataset.change = change ?? '';
    el.classList.toggle('ghost', ghost);
    el.classList.toggle('faded', hidden);
    el.title = tip;
    name.textContent = visibleControls(entry.name); // a line break in it would take a second line
    if (where) name.append(h('span', 'secondary', where));
    const chevron = folder && !filtering ? copied('ft-chevron', CHEVRON) : h('span', 'ft-chevron');
    const icon = copied('ft-icon', folder ? FOLDER_ICON : fileIconHTML(entry.name));
    el.replaceChildren(chevron, icon, name);
    if (unsaved) {
      const dot = h('i', 'unsaved-dot');
      dot.title = t('Não salvo');
      el.append(dot);
    }
    const letter = folder || !change ? '' : changeLetter(change);
    if (letter) el.append(h('span', 'ft-letter', letter));
  }
}
