// A panel in which the person looks for a folder of one machine. It owns the keyboard while it is open: it hears keys before
// everything else in the window, and stops only those that it answers.

import { Disposers } from '../../shared/disposers.ts';
import { nameProblem } from '../../shared/file-names.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { t } from '../i18n.ts';
import { native, uiParent, uiWindow } from '../native.ts';
import { claim, drawn, h, listen } from '../ui/element.ts';
import { button, iconButton, textInput } from '../ui/forms.ts';
import { icon, treeIcon } from '../ui/icons.ts';
import { keepFocusInside } from '../ui/sheet.ts';
import type { FolderBrowserHost } from './folder-field.ts';
import { FolderList } from './folder-list.ts';
import { Folders } from './folders.ts';
import { NewFolderRow } from './new-folder-row.ts';
import { PlacesRow } from './places.ts';

export interface BrowseOptions {
  /** The panel fills this element instead of standing over the window. */
  readonly into?: HTMLElement;
  /** Closes the browser without a choice. */
  readonly signal?: AbortSignal;
}

/** The chosen folder, its home written as "~"; null when the person gave up. */
export function browseFolder(
  host: FolderBrowserHost,
  target: Target,
  start: string,
  options: BrowseOptions = {},
): Promise<string | null> {
  return new Promise((settle) => {
    if (options.signal?.aborted) settle(null);
    else new FolderBrowser(host, target, start.trim() || '~', options, settle);
  });
}

const onPlatform = (...platforms: readonly string[]) => platforms.includes(document.body.dataset.platform ?? '');

class FolderBrowser {
  private readonly host: FolderBrowserHost;
  private readonly target: Target;
  private readonly start: string;
  private readonly settle: (folder: string | null) => void;
  private readonly folders: Folders;
  private readonly isLocal: boolean;
  private readonly isWindows: boolean;
  private readonly ignoresCase: boolean;
  private readonly owned = new Disposers();

  private readonly backdrop = h('div', 'sheet-backdrop fb-backdrop button-panel');
  private readonly el = h('div', 'fb');
  private readonly path = textInput({ mono: true, name: 'path', placeholder: t('Cole um caminho e tecle Return') });
  private readonly filter = h('input', 'filter');
  private readonly spinner = h('i', 'spinner');
  private readonly places = new PlacesRow((path) => this.open(path));
  private readonly list = new FolderList({
    open: (name) => this.open(FilePath.join(this.folders.shown!.path, name)),
    retry: () => this.open(this.folders.shown?.path ?? this.start),
  });
  private readonly showHidden = h('input');
  private readonly up = iconButton(
    treeIcon('chevronUp', 15),
    { title: t('Pasta de cima'), key: 'Alt+↑' },
    () => this.goUp(),
    'up',
  );
  private readonly home = iconButton(
    treeIcon('house', 14),
    { title: t('Pasta pessoal') },
    () => this.open('~'),
    'home',
  );
  private readonly go = iconButton(
    treeIcon('arrowRight', 14),
    { title: t('Ir até esta pasta (Return)') },
    () => this.openTyped(),
    'go',
  );
  private readonly copy = iconButton(
    treeIcon('copy', 13),
    { title: t('Copiar o caminho completo') },
    () => native().writeClipboard(this.folders.shown?.path ?? this.path.value),
    'copy',
  );
  private readonly add = button(t('Nova pasta…'), 'ghost', () => this.startFolder(), 'new-folder');
  private readonly use = button(t('Usar esta pasta'), 'primary', () => this.choose(), 'confirm');
  private newRow: NewFolderRow | null = null;
  private creating = false;

  constructor(
    host: FolderBrowserHost,
    target: Target,
    start: string,
    { into, signal }: BrowseOptions,
    settle: (folder: string | null) => void,
  ) {
    this.host = host;
    this.target = target;
    this.start = start;
    this.settle = settle;
    this.folders = new Folders(host, target);
    this.isLocal = target.kind === 'local';
    this.isWindows = this.isLocal && onPlatform('win32');
    this.ignoresCase = this.isLocal && onPlatform('win32', 'darwin');
    this.path.value = start;
    this.build();
    this.listen();
    this.show(into);
    const abort = () => this.close(null);
    signal?.addEventListener('abort', abort);
    this.owned.add(() => signal?.removeEventListener('abort', abort));
    this.open(start);
    if (this.isLocal) void this.loadPlaces().catch(report);
  }

  // The panel.

  private build(): void {
    const { add, copy, el, filter, go, home, list, path, places, showHidden, spinner, up, use } = this;
    const machine = this.host.machineName(this.target);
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
    where.append(drawn('', icon(this.isLocal ? 'laptop' : 'server', 15)), h('span', 'cut', machine));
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
    const cancel = button(t('Cancelar'), 'secondary', () => this.close(null), 'cancel');
    foot.append(add, hidden, h('span', 'fb-gap'), cancel, use);

    el.classList.toggle('with-places', this.isLocal);
    el.append(top, second, ...(this.isLocal ? [places.el] : []), list.el, foot);
  }

  private show(into: HTMLElement | undefined): void {
    const { backdrop, el } = this;
    if (into) {
      el.classList.add('embedded');
      into.append(el);
    } else {
      el.classList.add('panel');
      el.ariaModal = 'true';
      backdrop.append(el);
      uiParent().append(backdrop);
      for (const type of ['pointerdown', 'wheel'] as const) {
        listen(backdrop, type, (event) => event.stopPropagation(), { passive: true });
      }
    }
    uiWindow().requestAnimationFrame(() => this.el.isConnected && this.path.focus());
  }

  private listen(): void {
    this.owned.add(listen(uiWindow(), 'keydown', (event) => this.key(event), true));
    listen(this.path, 'input', () => this.draw());
    listen(this.filter, 'input', () => this.draw());
    listen(this.showHidden, 'change', () => this.draw());
    listen(this.list.el, 'mousedown', (event) => {
      if (this.newRow && !this.newRow.el.contains(event.target as Element)) event.preventDefault();
    });
  }

  private async loadPlaces(): Promise<void> {
    const reply = await this.host.request('files.places', { target: this.target });
    let there = false;
    try {
      there = 'ok' in reply && this.places.fill(reply.ok);
    } finally {
      this.places.el.hidden = !there;
      this.el.classList.toggle('with-places', there);
    }
    this.draw();
  }

  private draw(): void {
    const { filter, folders, go, path, spinner } = this;
    const { error, loading, shown } = folders;
    this.up.disabled = loading || shown?.parent == null;
    this.home.disabled = loading;
    this.use.disabled = loading || shown === null;
    const typed = path.value.trim();
    const elsewhere = typed !== '' && typed !== shown?.display;
    spinner.hidden = !loading;
    go.hidden = loading || !elsewhere;
    this.copy.hidden = loading || elsewhere;
    this.copy.disabled = shown === null;
    this.add.disabled = shown === null || loading || this.newRow !== null || error !== null;
    this.places.update(shown?.path ?? null, loading, this.isWindows);

    const text = filter.value.trim().toLocaleLowerCase();
    const fits = ({ name, hidden }: { name: string; hidden: boolean }) =>
      (this.showHidden.checked || !hidden) && name.toLocaleLowerCase().includes(text);
    const names = (shown?.folders ?? []).filter(fits).map(({ name }) => name);
    this.list.show(names, this.newRow?.el ?? null);
    this.list.tell(this.notice(names.length), error !== null);
  }

  /** What stands in place of the rows. */
  private notice(rows: number): string {
    const { error, loading, shown } = this.folders;
    if (error !== null) return error;
    if (shown && !loading && rows === 0 && !this.newRow) {
      const text = this.filter.value.trim();
      return text ? t('Nenhuma pasta com “%@”', text) : t('Nenhuma pasta aqui');
    }
    if (shown || !loading) return '';
    return this.isLocal ? t('Abrindo…') : t('Conectando em %@…', this.host.machineName(this.target));
  }

  // Going somewhere.

  private open(folder: string): void {
    if (this.creating) return;
    this.newRow = null;
    void this.load(folder).catch(report);
    this.draw();
  }

  private async load(folder: string): Promise<void> {
    const { folders } = this;
    if (!(await folders.open(folder)) || !this.el.isConnected) return;
    if (folders.error === null) {
      this.path.value = folders.shown!.display;
      this.filter.value = '';
      this.list.toTop();
    }
    this.draw();
  }

  private openTyped(): void {
    const typed = this.path.value.trim();
    if (typed) this.open(typed);
  }

  private goUp(): void {
    const { loading, shown } = this.folders;
    if (!loading && shown?.parent != null) this.open(shown.parent);
  }

  private choose(): void {
    const { loading, shown } = this.folders;
    if (shown && !loading) this.close(shown.display);
  }

  private close(folder: string | null): void {
    this.owned.dispose();
    this.el.remove();
    this.backdrop.remove();
    this.settle(folder);
  }

  private key(event: KeyboardEvent): void {
    const run = this.answer(event);
    if (!run) return;
    claim(event);
    event.stopImmediatePropagation();
    run();
  }

  private answer(event: KeyboardEvent): (() => void) | undefined {
    const { key, altKey, ctrlKey, metaKey, shiftKey, isComposing } = event;
    const { newRow } = this;
    if (isComposing) return undefined;
    if (key === 'Tab' && this.backdrop.isConnected) {
      keepFocusInside(this.el, event);
      return undefined;
    }
    if (this.creating) return key === 'Escape' || key === 'Enter' ? () => {} : undefined;
    if (newRow && event.target === newRow.input) {
      if (key === 'Enter') return () => void this.create(newRow).catch(report);
      return key === 'Escape' ? () => this.leaveFolder() : undefined;
    }
    if (key === 'Escape') return () => this.close(null);
    if (key === 'ArrowUp' && altKey && !ctrlKey && !metaKey) return () => this.goUp();
    if (key !== 'Enter' || shiftKey) return undefined;
    const { target } = event;
    if ((target as Element).matches('button:focus-visible')) return undefined; // the keyboard has come to it, not the mouse
    const elsewhere = this.path.value.trim() !== this.folders.shown?.display;
    return () => (target === this.path && elsewhere ? this.openTyped() : this.choose());
  }

  // A new folder.

  private startFolder(): void {
    const { error, loading, shown } = this.folders;
    if (!shown || loading || error !== null || this.newRow) return;
    const name = FilePath.freeFolderName(t('nova pasta'), shown.names, this.ignoresCase);
    this.newRow = new NewFolderRow(name, () => this.leaveFolder());
    this.list.toTop();
    this.draw();
    this.newRow.start();
  }

  private leaveFolder(): void {
    this.newRow = null;
    this.draw();
    this.path.focus();
  }

  private async create(row: NewFolderRow): Promise<void> {
    const name = row.input.value.trim();
    const folder = this.folders.shown!.path;
    const problem = nameProblem(name, this.isWindows, t);
    if (problem) return row.explain(problem);
    this.creating = true;
    row.creating(true);
    const reply = await this.host.request('files.op', { op: 'mkdir', target: this.target, folder, name });
    this.creating = false;
    row.creating(false);
    if (!this.el.isConnected) return;
    if ('err' in reply) {
      row.explain(reply.err.msg);
      row.input.focus();
    } else {
      this.open(FilePath.join(folder, name));
      this.path.focus();
    }
  }
}
