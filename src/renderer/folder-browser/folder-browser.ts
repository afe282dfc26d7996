// Looking for a folder of one machine, in a panel. It owns the keyboard while it is open: it hears keys before everything
// else in the window, and stops only those that it answers.

import { Disposers } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { uiWindow } from '../base/native.ts';
import { claim, listen } from '../ui/element.ts';
import { keepFocusInside } from '../ui/tab-stops.ts';
import { FolderPanel } from './folder-panel.ts';
import { Folders } from './folders.ts';
import type { BrowseFolder, BrowseOptions, FolderBrowserHost } from './host.ts';
import { NewFolder } from './new-folder.ts';

/**
 * Settles with the folder in its display form, or with null when the person gives up or the signal
 * aborts. A signal that has already aborted fires no further event, so it is checked first and no
 * panel is built.
 */
export const browseFolder: BrowseFolder = (host, target, start, options = {}) =>
  new Promise((settle) => {
    if (options.signal?.aborted) settle(null);
    else new FolderBrowser(host, target, start.trim() || '~', options, settle);
  });

/**
 * One browser for one promise. `Folders` holds what is known of the machine, the panel draws it,
 * and this class turns keys and the panel's actions into calls on both. Whatever must end with the
 * panel goes into `owned`.
 */
class FolderBrowser {
  private readonly settle: (folder: string | null) => void;
  private readonly folders: Folders;
  private readonly panel: FolderPanel;
  private readonly newFolder: NewFolder;
  private readonly owned = new Disposers();

  constructor(
    host: FolderBrowserHost,
    target: Target,
    start: string,
    { into, signal }: BrowseOptions,
    settle: (folder: string | null) => void,
  ) {
    this.settle = settle;
    const folders = new Folders(host, target);
    this.folders = folders;
    this.panel = new FolderPanel(folders, {
      open: (folder) => this.open(folder),
      openTyped: () => this.openTyped(),
      // Goes back to the folder that shows, not to the one that failed; `start` serves while none
      // shows.
      retry: () => this.open(folders.shown?.path ?? start),
      goUp: () => this.goUp(),
      startFolder: () => this.newFolder.start(),
      choose: () => this.choose(),
      cancel: () => this.close(null),
    });
    this.newFolder = new NewFolder(folders, this.panel, (folder) => this.open(folder));
    this.panel.path.value = start;
    // Listens in the capture phase on the window, so keys arrive here before they reach the
    // focused element.
    this.owned.add(listen(uiWindow(), 'keydown', (event) => this.key(event), true));
    this.panel.show(into);
    const abort = () => this.close(null);
    signal?.addEventListener('abort', abort);
    this.owned.add(() => signal?.removeEventListener('abort', abort));
    this.open(start);
    if (folders.isLocal) void this.loadPlaces().catch(report);
  }

  private async loadPlaces(): Promise<void> {
    this.panel.showPlaces(await this.folders.places());
  }

  /**
   * Does nothing while a new folder is being created. `load` runs up to its first await at once,
   * so `folders.open` has been called by the time of the draw.
   */
  private open(folder: string): void {
    if (this.newFolder.creating) return;
    this.panel.newRow = null;
    void this.load(folder).catch(report);
    this.panel.draw();
  }

  private async load(folder: string): Promise<void> {
    const { folders, panel } = this;
    // The panel may have been closed during the wait; then nothing is drawn.
    if (!(await folders.open(folder)) || !panel.el.isConnected) return;
    // After an error the typed path and the filter stay, so that the person can correct them.
    if (folders.error === null) panel.arrived();
    panel.draw();
  }

  private openTyped(): void {
    const typed = this.panel.path.value.trim();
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
    this.panel.remove();
    this.settle(folder);
  }

  private key(event: KeyboardEvent): void {
    const run = this.answer(event);
    if (!run) return;
    claim(event);
    event.stopImmediatePropagation();
    run();
  }

  /**
   * Gives what a key shall do, or undefined to let it go on to the page. The order counts: a
   * creation under way comes before the name field, and that before the keys of the whole panel.
   */
  private answer(event: KeyboardEvent): (() => void) | undefined {
    const { key, altKey, ctrlKey, metaKey, shiftKey, isComposing } = event;
    const { newRow } = this.panel;
    if (isComposing) return undefined;
    if (key === 'Tab' && this.panel.isOver) {
      keepFocusInside(this.panel.el, event);
      return undefined;
    }
    // The empty function still claims the key: Escape cannot close the panel in the middle of a
    // creation, nor Enter choose a folder.
    if (this.newFolder.creating) return key === 'Escape' || key === 'Enter' ? () => {} : undefined;
    if (newRow && event.target === newRow.input) {
      if (key === 'Enter') return () => void this.newFolder.create(newRow).catch(report);
      return key === 'Escape' ? () => this.newFolder.leave() : undefined;
    }
    if (key === 'Escape') return () => this.close(null);
    if (key === 'ArrowUp' && altKey && !ctrlKey && !metaKey) return () => this.goUp();
    if (key !== 'Enter' || shiftKey) return undefined;
    const { target } = event;
    if ((target as Element).matches('button:focus-visible')) return undefined; // the keyboard has come to it, not the mouse
    // With "~" showing and "/home/ana/src" typed, Enter opens; arrival rewrites the field as
    // "~/src", equal to `display`, and the next Enter chooses. An emptied field counts as
    // elsewhere, and `openTyped` then does nothing.
    const elsewhere = this.panel.path.value.trim() !== this.folders.shown?.display;
    return () => (target === this.panel.path && elsewhere ? this.openTyped() : this.choose());
  }
}
