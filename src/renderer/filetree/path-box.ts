import { FilePath } from '../../shared/file-paths.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { pathText } from '../ui/path-text.ts';

/** The folder above, with the separator behind it, and the folder's own name; a root that stands alone has no first part. */
export function crumbs(root: string): [parent: string, name: string] {
  if (FilePath.isTop(root) || !/[/\\]/.test(root)) return ['', root];
  return [FilePath.join(FilePath.parent(root), ''), FilePath.name(root)];
}

/** Shows the tree's folder, and is a field for another one while it has the keyboard. */
export class PathBox {
  readonly el = h('div', 'ft-path');
  private readonly parent = h('span', 'secondary');
  private readonly name = h('strong');
  private readonly field = h('input');
  private root = '';

  /** `left`: the keyboard has gone, so the field shows the folder again. `done`: it is to go. */
  constructor(go: (root: string) => void, left: () => void, done: () => void) {
    const { el, field } = this;
    field.title = field.ariaLabel = t('A pasta da árvore: cole outro caminho e tecle Return');
    field.spellcheck = false;
    field.autocomplete = 'off';
    const crumb = pathText(this.parent, this.name);
    crumb.classList.add('grow');
    el.append(crumb, field);

    listen(field, 'focus', () => {
      field.value = this.root;
      field.select();
    });
    listen(field, 'blur', left);
    listen(field, 'keydown', (event) => {
      event.stopPropagation();
      if (event.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      const root = field.value.trim();
      done();
      if (event.key === 'Enter' && root !== '' && root !== this.root) go(root);
    });
  }

  focus(): void {
    this.field.focus({ preventScroll: true });
  }

  show(root: string): void {
    if (document.activeElement !== this.field) this.field.value = root;
    if (root === this.root) return;
    this.root = root;
    const [parent, name] = crumbs(root);
    this.parent.textContent = parent;
    this.name.textContent = name;
  }
}
