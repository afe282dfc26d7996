/*
 * Puts a naming row into the panel, checks the name, has the machine make the folder and then
 * opens it. Control goes from start to create, or to leave when the field loses focus. The row
 * lives in panel.newRow, and its presence there keeps a second one from starting.
 */
import { nameProblem } from '../../shared/file-names.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import type { FolderPanel } from './folder-panel.ts';
import type { Folders } from './folders.ts';
import { NewFolderRow } from './new-folder-row.ts';

/** Makes a folder in the one that the panel shows, and opens it. */
export class NewFolder {
  /** The machine makes it now. */
  creating = false;
  private readonly folders: Folders;
  private readonly panel: FolderPanel;
  private readonly open: (folder: string) => void;

  constructor(folders: Folders, panel: FolderPanel, open: (folder: string) => void) {
    this.folders = folders;
    this.panel = panel;
    this.open = open;
  }

  start(): void {
    const { folders, panel } = this;
    const { error, loading, shown } = folders;
    // The suggested name is picked against the names in shown, so the listing must be settled and
    // without error.
    if (!shown || loading || error !== null || panel.newRow) return;
    const name = FilePath.freeFolderName(t('nova pasta'), shown.names, folders.ignoresCase);
    panel.newRow = new NewFolderRow(name, () => this.leave());
    panel.toTop();
    panel.draw();
    // An element takes focus only once it is in the document, hence after the draw.
    panel.newRow.start();
  }

  leave(): void {
    const { panel } = this;
    panel.newRow = null;
    panel.draw();
    panel.path.focus();
  }

  async create(row: NewFolderRow): Promise<void> {
    const { folders, panel } = this;
    const name = row.input.value.trim();
    // Read before the wait, so the new folder's path does not depend on where the panel goes
    // meanwhile.
    const folder = folders.shown!.path;
    const problem = nameProblem(name, folders.isWindows);
    if (problem) return row.explain(saidText(problem));
    this.creating = true;
    row.creating(true);
    const reply = await folders.create(folder, name);
    this.creating = false;
    row.creating(false);
    // The panel may have closed during the wait; then there is nothing to open or focus.
    if (!panel.el.isConnected) return;
    if ('err' in reply) {
      row.explain(reply.err.msg);
      row.input.focus();
    } else {
      this.open(FilePath.join(folder, name));
      panel.path.focus();
    }
  }
}
