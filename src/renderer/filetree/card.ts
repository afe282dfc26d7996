// A folder of this computer or of a server, as a tree of rows. The card puts its parts together and holds its record; each
// part does one thing:
//
//   model      what shows, worked out of listings          listing    asks for folders, and brings them to the rows
//   rows       the elements of the rows in sight           selection  which rows are chosen
//   row-mouse  presses, clicks, drags; row-drops           row-keys   the keys of the rows
//   bar        the folder, the branch, the view            travel     going to other folders and machines
//   folds      opening and closing folders                 foot       where the tree is
//   poll       asking again by itself                      watch      the engine's watch of the folders shown
//   actions    what else a person does with its files

import type { FileTree } from '../../shared/card-specs.ts';
import { Disposers } from '../../shared/disposers.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { isFolderLike, type FileRef } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { LOCAL, sameTarget } from '../../shared/target.ts';
import type { Frame, Node } from '../../shared/workspace.ts';
import { CardView } from '../cards/card.ts';
import type { PanePlacement } from '../cards/card-face.ts';
import { PlaceFoot } from '../cards/place-foot.ts';
import { h, listen } from '../ui/element.ts';
import type { TreeActions } from './actions.ts';
import { Arrivals } from './arrivals.ts';
import { MergeBanner } from './banner.ts';
import { TreeBar } from './bar.ts';
import { treeActions } from './file-actions.ts';
import { FilterField } from './filter-field.ts';
import { TreeFolds } from './folds.ts';
import type { FileTreeHost } from './host.ts';
import { TreeListing } from './listing.ts';
import { TreeModel } from './model.ts';
import type { Renaming } from './operations/rename.ts';
import { FilePane } from './pane/file-pane.ts';
import type { OpenFile } from './pane/open-file.ts';
import { TreePoll } from './poll.ts';
import type { RowState } from './row.ts';
import { wireDrops } from './row-drops.ts';
import { rowKey } from './row-keys.ts';
import { wireMouse } from './row-mouse.ts';
import { TreeRows } from './rows.ts';
import { TreeSelection } from './selection.ts';
import { Travel } from './travel.ts';
import type { TreeItem } from './tree-item.ts';
import { TreeMessage } from './tree-message.ts';
import { TreeWatch } from './watch.ts';

const DEFAULT_TREE: FileTree = {
  target: LOCAL,
  root: '~',
  expanded: [],
  showsHidden: false,
  openFile: null,
  showsDiff: false,
  treeWidth: null,
  widthBeforePane: null,
  viewMode: null,
};

const sameSpec = (one: FileTree, other: FileTree): boolean => JSON.stringify(one) === JSON.stringify(other);

export class FileTreeCard extends CardView {
  readonly workspaceId: string;
  readonly host: FileTreeHost;
  readonly model: TreeModel;
  /** What the window can do with files beside showing them. */
  readonly actions: TreeActions = treeActions(this);
  /** The file beside the tree. */
  openFile: OpenFile | null = null;
  /** The item whose name is being edited. */
  renaming: Renaming | null = null;
  /** What the person did last here was to files, which no undo brings back. */
  filesChanged = false;
  /** What git does in the repository now, in words. */
  gitBusy: string | null = null;
  started = false;
  disposed = false;
  readonly stats = {
    lists: 0,
    applied: 0,
    polls: 0,
    gitRuns: [] as { action: string; ok: boolean; output: string }[],
    watchStarts: 0,
    watchStops: 0,
    watchEvents: 0,
    editChecks: 0,
    outsideLoads: 0,
  };

  readonly listing = new TreeListing(this);
  readonly watch = new TreeWatch(this);
  readonly poll = new TreePoll(this);
  readonly selection = new TreeSelection(this);
  readonly travel = new Travel(this);
  readonly arrivals = new Arrivals(this);
  readonly rows = new TreeRows(this);
  readonly bar = new TreeBar(this);
  readonly banner = new MergeBanner(this);
  readonly filter = new FilterField(this);
  readonly folds = new TreeFolds(this);
  readonly message = new TreeMessage(() => void this.checkKey().catch(report));
  readonly filePane = new FilePane(this);
  /** Everything but the file beside it. */
  readonly column = h('div', 'ft-column');
  private readonly foot = new PlaceFoot();
  private readonly owned = new Disposers();

  constructor(node: Node, workspaceId: string, host: FileTreeHost) {
    super(node);
    this.workspaceId = workspaceId;
    this.host = host;
    this.model = new TreeModel(node.fileTree ?? DEFAULT_TREE);
    this.build();
    this.owned.add(listen(this.column, 'pointerdown', () => host.touched(this.id)));
    this.owned.add(listen(this.rows.el, 'keydown', (event) => rowKey(this, event)));
    for (const { el } of [this.bar, this.banner, this.message])
      this.owned.add(listen(el, 'mousedown', (event) => this.above(event)));
    for (const dispose of [...wireMouse(this), ...wireDrops(this)]) this.owned.add(dispose);
    this.owned.add(this.arrivals.follow());
    for (const dispose of this.filePane.wire()) this.owned.add(dispose);
    this.showAll();
  }

  private build(): void {
    const middle = h('div', 'ft-middle');
    middle.append(this.message.el, this.rows.el);
    this.column.append(this.bar.el, this.banner.el, middle, this.filter.el);
    this.content.classList.add('ft');
    this.content.append(this.column, this.filePane.columns.divider);
    this.foot.el.classList.add('moves-card');
    this.body.append(this.foot.el);
  }

  // The record.

  get spec(): FileTree {
    return this.model.spec;
  }

  /** Stores the record as it is now. */
  save(frame?: Frame): void {
    this.host.save(this.id, this.spec, frame);
  }

  change(fields: Partial<FileTree>): void {
    this.model.spec = { ...this.spec, ...fields };
    this.save();
  }

  /** The node changed: by this card, by another window, or because a cable brought a terminal's folder. */
  override updated(): void {
    this.showPlace();
    this.filePane.showAgents();
    const { spec, model } = this;
    const next = this.node.fileTree;
    if (!next || sameSpec(next, spec)) return;
    const stays = sameTarget(next.target, spec.target);
    if (!stays && this.filePane.isDirty) return this.filePane.insist(spec); // the file would not come along
    if (next.root !== spec.root || !stays) {
      this.travel.navigate(next, false);
      return;
    }
    model.spec = next;
    this.filePane.follow(next, spec);
    void this.listing.load(next.expanded.filter((folder) => !model.children.has(folder)));
    this.bar.update();
    this.rows.render();
  }

  /** The tree shows another folder, of which nothing is known yet. */
  reset(spec: FileTree): void {
    this.renaming?.finish(true);
    this.arrivals.forget(this.spec.root);
    this.model.reset(spec);
    this.listing.reset();
    this.filter.clear();
    this.message.show('');
    this.rows.clear();
    this.selection.select([]);
    this.showAll();
  }

  // What it shows.

  /** The folders whose content is in sight, and that of the open file. */
  get shownFolders(): string[] {
    const { model, openFile, spec } = this;
    const expanded = spec.expanded.filter((folder) => model.children.has(folder));
    return [...new Set([spec.root, ...expanded, ...(openFile ? [FilePath.parent(openFile.path)] : [])])];
  }

  listAll(): Promise<void> {
    this.listing.lastFullList = performance.now();
    return this.listing.load([this.spec.root, ...this.spec.expanded], { git: true });
  }

  private async checkKey(): Promise<void> {
    const { host, spec } = this;
    const key = host.waitingKey(spec.target);
    if (!key || (await host.trustKey(key))) await this.listAll();
  }

  private showAll(): void {
    this.showPlace();
    this.bar.update();
    this.showGit();
  }

  showGit(): void {
    this.bar.updateGit();
    this.banner.update();
  }

  private showPlace(): void {
    const { root, target } = this.spec;
    this.foot.show(target, root, this.host.machineName(target));
  }

  rowState(item: TreeItem): RowState {
    const { model, openFile } = this;
    const unsaved = openFile !== null && openFile.isDirty && openFile.path === item.entry.path;
    return { change: model.change(item), filtering: model.isFiltering, unsaved };
  }

  ref({ entry }: TreeItem): FileRef {
    return { target: this.spec.target, path: entry.path, isFolder: isFolderLike(entry) };
  }

  /** After a click above the rows the next key is for the files: a Delete would be about the whole card. */
  private above(press: MouseEvent): void {
    if (press.target instanceof HTMLInputElement) return;
    press.preventDefault();
    this.focusContent();
  }

  // What the base asks of a card.

  override get keyboardOnTab(): boolean {
    return true;
  }

  override focusContent(): void {
    this.rows.el.focus({ preventScroll: true });
  }

  override goOn(): void {
    if (!this.filePane.goOn()) this.focusContent();
  }

  override goOnTyping(text: string): void {
    this.filePane.type(text);
  }

  override showFind(): void {
    this.filter.focus();
  }

  override copyChosen(items: boolean): boolean {
    if (document.activeElement !== this.rows.el) return false;
    const { refs } = this.selection;
    if (refs.length > 0) (items ? this.actions.copy : this.actions.copyPaths)(refs);
    return true;
  }

  override pasteHere(): boolean {
    if (document.activeElement !== this.rows.el) return false;
    this.actions.paste(this.selection.folder);
    return true;
  }

  override ownsPointer(target: Element): boolean {
    return this.content.contains(target) && !target.closest('.shield');
  }

  override didResize(): void {
    this.filePane.columns.layout();
  }

  /** Boards tell it more than once. */
  override mounted(): void {
    if (this.started || this.disposed) return;
    this.started = true;
    this.filePane.follow(this.spec, this.spec);
    void this.listAll();
    this.poll.start();
    this.watch.sync();
  }

  override setTabPane(pane: PanePlacement | null): void {
    const { tabPane, paneParked } = this;
    super.setTabPane(pane);
    if ((pane === null) !== (tabPane === null) || (pane === null && paneParked)) this.poll.placeChanged();
  }

  override parkPane(): void {
    const shown = this.tabPane !== null;
    super.parkPane();
    if (shown) this.poll.placeChanged();
  }

  override dispose(): void {
    this.renaming?.finish(false);
    this.disposed = true;
    this.poll.dispose();
    this.watch.dispose();
    this.listing.dispose();
    this.rows.dispose();
    this.filePane.dispose();
    this.owned.dispose();
    super.dispose();
  }
}
