// What the folder browser shows: the way to the folder, what the folder holds, and the buttons. It draws what `Folders`
// knows, and tells what the person wants.

import { FilePath } from '../../shared/file-paths.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { searchText } from '../../shared/search-text.ts';
import { t } from '../base/i18n.ts';
import { native, uiParent, uiWindow } from '../base/native.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, iconButton, textInput } from '../ui/forms.ts';
import { icon, treeIcon } from '../ui/icons.ts';
import { FolderList } from './folder-list.ts';
import type { Folders } from './folders.ts';
import type { NewFolderRow } from './new-folder-row.ts';
import { PlacesRow } from './places.ts';

/**
 * What the person can ask for. The panel does none of it itself; the owner acts and then calls
 * `draw`.
 */
export interface PanelActions {
  open(folder: string): void;
  openTyped(): void;
  retry(): void;
  goUp(): void;
  startFolder(): void;
  choose(): void;
  cancel(): void;
}

/**
 * Its elements are made once, in the constructor, and `draw` brings them in line with `Folders`
 * from then on. `show` puts the panel on the page and `remove` takes it off.
 */
export class FolderPanel {
  readonly el = h('div', 'fb');
  readonly path = textInput({ mono: true, name: 'path', placeholder: t('Cole um caminho e tecle Return') });
  /** Stands above the folders while a new one gets its name. */
  newRow: NewFolderRow | null = null;
  private readonly folders: Folders;
  private readonly backdrop = h('div', 'sheet-backdrop fb-backdrop button-panel');
  private readonly filter = h('input', 'filter');
  private readonly spinner = h('i', 'spinner');
  private readonly places: PlacesRow;
  private readonly list: FolderList;
  private readonly showHidden = h('input');
  private readonly up: HTMLButtonElement;
  private readonly home: HTMLButtonElement;
  private readonly go: HTMLButtonElement;
  private readonly copy: HTMLButtonElement;
  private readonly add: HTMLButtonElement;
  private readonly use: HTMLButtonElement;

  constructor(folders: Folders, actions: PanelActions) {
    this.folders = folders;
    this.places = new PlacesRow((path) => actions.open(path));
    this.list = new FolderList({
      // A row exists only while a folder shows, so `shown` is there; the name is joined to its
      // full path, not to its display form.
      open: (name) => actions.open(FilePath.join(folders.shown!.path, name)),
      retry: () => actions.retry(),
    });
    this.up = iconButton(
      treeIcon('chevronUp', 15),
      { title: t('Pasta de cima'), key: 'Alt+↑' },
      () => actions.goUp(),
      'up',
    );
    this.home = iconButton(treeIcon('house', 14), { title: t('Pasta pessoal') }, () => actions.open('~'), 'home');
    this.go = iconButton(
      treeIcon('arrowRight', 14),
      { title: t('Ir até esta pasta (Return)') },
      () => actions.openTyped(),
      'go',
    );
    // Copies the full path, as "/home/ana/src" where the field reads "~/src".
    this.copy = iconButton(
      treeIcon('copy', 13),
      { title: t('Copiar o caminho completo') },
      () => native().writeClipboard(folders.shown?.path ?? this.path.value),
      'copy',
    );
    this.add = button(t('Nova pasta…'), 'ghost', () => actions.startFolder(), 'new-folder');
    this.use = button(t('Usar esta pasta'), 'primary', () => actions.choose(), 'confirm');
    // Cancel is not kept in a field, as no state ever disables or hides it.
    this.build(button(t('Cancelar'), 'secondary', () => actions.cancel(), 'cancel'));
    this.listen();
  }

  /** It stands over the window, which it covers. */
  get isOver(): boolean {
    return this.backdrop.isConnected;
  }

  private build(cancel: HTMLButtonElement): void {
    const { add, copy, el, filter, folders, go, home, list, path, places, showHidden, spinner, up, use } = this;
    const { isLocal, machine } = folders;
    el.role = 'dialog';
    el.ariaLabel = t('Escolher a pasta em %@', machine);
    path.title = t(
      'Cole ou digite um caminho completo (ou ~/…) e tecle Return para ir até ele; Return de novo usa a pasta',
    );
    path.ariaLabel = path.placeholder;

    const field = h('div', 'fb-path');
    field.append(path, spinner, go, copy);
    const top = h('div', 'fb-top');
    top.append(up, home, field);

    const where = h('span', 'fb-machine');
    where.append(drawn('', icon(isLocal ? 'laptop' : 'server', 15)), h('span', 'cut', machine));
    const box = h('label', 'filter-box fb-filter');
    filter.placeholder = t('Filtrar');
    filter.ariaLabel = filter.placeholder;
    filter.name = 'filter';
    filter.spellcheck = false;
    box.append(drawn('', icon('search', 14)), filter);
    const second = h('div', 'fb-second');
    second.append(where, box);

    showHidden.type = 'checkbox';
    showHidden.name = 'hidden';
    const hidden = h('label', 'fb-hidden');
    hidden.append(showHidden, t('Ocultas'));
    add.title = t('Criar uma pasta aqui e entrar nela');
    const foot = h('div', 'fb-foot');
    foot.append(add, hidden, h('span', 'fb-gap'), cancel, use);

    // Only a tree of this computer has the row of places; the owner asks for them in that case
    // alone.
    el.classList.toggle('with-places', isLocal);
    el.append(top, second, ...(isLocal ? [places.el] : []), list.el, foot);
  }

  private listen(): void {
    listen(this.path, 'input', () => this.draw());
    listen(this.filter, 'input', () => this.draw());
    listen(this.showHidden, 'change', () => this.draw());
    listen(this.list.el, 'mousedown', (event) => {
      // A press elsewhere in the list would take the focus from the name being typed. Inside the
      // new row it must keep its usual effect, such as placing the cursor.
      if (this.newRow && !this.newRow.el.contains(event.target as Element)) event.preventDefault();
    });
  }

  /** Fills `into`, or stands over the window. */
  show(into: HTMLElement | undefined): void {
    const { backdrop, el } = this;
    if (into) {
      el.classList.add('embedded');
      into.append(el);
    } else {
      el.classList.add('panel');
      el.ariaModal = 'true';
      backdrop.append(el);
      uiParent().append(backdrop);
      // Presses and scrolling over the backdrop do not bubble to handlers further up. These
      // listeners never prevent the default, hence `passive`.
      for (const type of ['pointerdown', 'wheel'] as const) {
        listen(backdrop, type, (event) => event.stopPropagation(), { passive: true });
      }
    }
    // Waits for a frame, and the browser may be closed by then; a panel that is off the page takes
    // no focus.
    uiWindow().requestAnimationFrame(() => this.el.isConnected && this.path.focus());
  }

  remove(): void {
    // When embedded, the panel stands outside the backdrop, so both are removed; for an element
    // that is not on the page this does nothing.
    this.el.remove();
    this.backdrop.remove();
  }

  /** The engine's answer to the question for the well-known folders. */
  showPlaces(reply: EngineReply): void {
    // Stays false for an error reply and also when `fill` throws. The row is hidden either way,
    // and what was thrown goes on to the caller.
    let there = false;
    try {
      there = 'ok' in reply && this.places.fill(reply.ok);
    } finally {
      this.places.el.hidden = !there;
      this.el.classList.toggle('with-places', there);
    }
    this.draw();
  }

  /** Another folder shows. */
  arrived(): void {
    // Needs a folder that has opened, so it is called only after a load without an error. The
    // filter is emptied because it was meant for the folder before.
    this.path.value = this.folders.shown!.display;
    this.filter.value = '';
    this.toTop();
  }

  toTop(): void {
    this.list.toTop();
  }

  /**
   * Sets the state of all controls anew from `Folders`, the fields and `newRow`, so it must be
   * called after a change to any of them. It never writes to the path field, and can therefore run
   * at each keystroke.
   */
  draw(): void {
    const { filter, folders, go, path, spinner } = this;
    const { error, loading, shown } = folders;
    // The loose comparison covers both cases: no folder shows (undefined), or the folder has no
    // parent (null).
    this.up.disabled = loading || shown?.parent == null;
    this.home.disabled = loading;
    this.use.disabled = loading || shown === null;
    const typed = path.value.trim();
    // Decides between two buttons: with "~" showing, typing "~/src" brings up the one that goes
    // there and hides the copy button. An empty field does not count as elsewhere. While loading,
    // the spinner replaces both.
    const elsewhere = typed !== '' && typed !== shown?.display;
    spinner.hidden = !loading;
    go.hidden = loading || !elsewhere;
    this.copy.hidden = loading || elsewhere;
    this.copy.disabled = shown === null;
    // An error blocks a new folder even while an earlier one still shows; a second row is not
    // started beside the first.
    this.add.disabled = shown === null || loading || this.newRow !== null || error !== null;
    this.places.update(shown?.path ?? null, loading, folders.isWindows);

    const text = searchText(filter.value.trim());
    // A hidden folder shows only with the box ticked, even when its name fits the filter. Name and
    // filter pass through the same `searchText` before they are compared.
    const fits = ({ name, hidden }: { name: string; hidden: boolean }) =>
      (this.showHidden.checked || !hidden) && searchText(name).includes(text);
    const names = (shown?.folders ?? []).filter(fits).map(({ name }) => name);
    this.list.show(names, this.newRow?.el ?? null);
    // Counts the rows after filtering, so a full folder whose names all fail the filter gets a
    // notice too.
    this.list.tell(this.notice(names.length), error !== null);
  }

  /** What stands in place of the rows. */
  private notice(rows: number): string {
    const { error, isLocal, loading, machine, shown } = this.folders;
    // An error comes before everything else, whether or not a folder shows.
    if (error !== null) return error;
    // While the new folder's row is there the list is not empty to the eye, so no notice claims
    // that it is.
    if (shown && !loading && rows === 0 && !this.newRow) {
      const text = this.filter.value.trim();
      return text ? t('Nenhuma pasta com “%@”', text) : t('Nenhuma pasta aqui');
    }
    // With a folder showing, its rows stay during a load and no text is needed; the waiting texts
    // are for the time before the first one.
    if (shown || !loading) return '';
    return isLocal ? t('Abrindo…') : t('Conectando em %@…', machine);
  }
}
