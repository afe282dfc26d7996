// The groups of cards that the engine keeps to be opened again: their list, their panel, and what a person does with them.

import { report } from '../../shared/report.ts';
import { linkedSaved, parseSavedGroupsList, type SavedGroup, type SavedGroupsList } from '../../shared/saved-groups.ts';
import { obj, str } from '../../shared/validate.ts';
import { t } from '../base/i18n.ts';
import { logged } from '../base/logged.ts';
import type { Board } from '../canvas/board.ts';
import { h } from '../ui/element.ts';
import { ICONS } from '../ui/icons.ts';
import { ask } from '../ui/sheet.ts';
import { askEditSaved } from './edit-sheet.ts';
import type { SavedGroupsHost } from './host.ts';
import { SavedOpening } from './opening.ts';
import { SavedGroupsPanel } from './panel.ts';
import { askSaveGroup } from './save-sheet.ts';
import { workspacePicker } from './workspace-picker.ts';

/** Where the saved groups of a workspace go that is deleted. */
export interface SavedGroupsDestination {
  readonly el: HTMLElement;
  /**
   * Read when the question is answered, not when it is put: it gives the choice as it stands at
   * the call.
   */
  value(): string;
}

/**
 * The engine owns the groups. This class keeps the last list it was given, sends changes as
 * requests, and draws again only after load() has brought a new list. While it is disabled it
 * holds no list, and neither the panel nor the save sheet opens.
 */
export class SavedController {
  enabled = false;
  /** As the engine last told it. */
  list: SavedGroupsList | null = null;
  readonly opening: SavedOpening;
  private readonly host: SavedGroupsHost;
  private panel: SavedGroupsPanel | null = null;

  constructor(host: SavedGroupsHost) {
    this.host = host;
    this.opening = new SavedOpening(host, () => this.closePanel());
  }

  /**
   * Turning it off also drops the list, so that counts fall to 0 and no old group is offered
   * later. Turning it on does not load anything by itself.
   */
  setEnabled(on: boolean): void {
    if (on === this.enabled) return;
    this.enabled = on;
    if (!on) {
      this.closePanel();
      this.list = null;
    }
    this.host.changed();
  }

  /** How many the workspace lists. */
  count(workspace: string | null): number {
    // Gives 0 while no list has been loaded.
    return this.list?.groups.filter((group) => group.workspace === workspace).length ?? 0;
  }

  /** The saved group that a group on a canvas was saved as, or opened from. */
  linked(workspace: string, group: string): SavedGroup | null {
    return linkedSaved(this.list, workspace, group);
  }

  /**
   * An answer with an error, or one that does not parse, leaves the earlier list in place.
   */
  async load(): Promise<void> {
    if (!this.enabled) return;
    const reply = await this.host.api.request('savedGroups.list', {});
    const list = 'err' in reply ? null : logged('savedGroups.list', () => parseSavedGroupsList(reply.ok));
    // Enabled is tested again because it may have been turned off while the request was out; the
    // answer would otherwise bring back the list that setEnabled() had dropped.
    if (!list || !this.enabled) return;
    this.list = list;
    this.panel?.render();
    this.host.changed();
  }

  // the panel

  get panelOpen(): boolean {
    return this.panel !== null;
  }

  togglePanel(): void {
    if (this.panel) this.closePanel();
    else this.openPanel();
  }

  openPanel(): void {
    const { host, opening } = this;
    if (!this.enabled || this.panel) return;
    // Called while this.panel is still null, so a host that closes this panel among the others
    // does no harm.
    host.closeOthers();
    // The panel gets functions for the list and the workspaces, not copies, so each render() reads
    // what holds at that moment.
    this.panel = new SavedGroupsPanel({
      workspace: () => host.workspaces().find(({ id }) => id === host.current()) ?? null,
      list: () => this.list,
      workspaces: () => host.workspaces(),
      placeName: host.placeName,
      open: (group, into) => void opening.open(group, into).catch(report),
      edit: (group) => void this.edit(group).catch(report),
      move: ({ id }, workspace) => void this.ask('savedGroups.move', { id, workspace }).catch(report),
      remove: (group) => void this.remove(group).catch(report),
      close: () => this.closePanel(),
    });
    this.panel.mount(host.parent);
    // The panel opens at once with the list already held, and load() renders it again when the new
    // one comes.
    this.load().catch(report);
    host.changed();
  }

  closePanel(): void {
    if (!this.panel) return;
    this.panel.dispose();
    // With the panel null a second call returns early, so the host is told of the closing once.
    this.panel = null;
    this.host.changed();
  }

  /** Another workspace came on screen. */
  shown(): void {
    this.panel?.render();
  }

  toggleRow(id: string): void {
    this.panel?.toggleRow(id);
  }

  // changes

  async save(board: Board, group: string): Promise<void> {
    const { host } = this;
    const { nodes, connections, groups } = board.store.view;
    const members = nodes.filter((node) => node.group === group);
    const workspaces = host.workspaces();
    const workspace = workspaces.find(({ id }) => id === board.id);
    // Nothing is asked when the group has no cards on this board or the workspace is not among
    // those the host lists.
    if (!this.enabled || members.length === 0 || !workspace) return;
    // The sheet also gets the saved group that this one is linked to, if there is one. A group
    // without a name goes in as an empty text.
    const choice = await askSaveGroup({
      ...{ workspace, workspaces, group, members, connections, placeName: host.placeName },
      groupName: groups[group] ?? '',
      linked: this.linked(board.id, group),
    });
    if (!choice || !(await host.settle(members.map(({ id }) => id)))) return; // what is on the disk is saved
    const { replacing, ...rest } = choice;
    // The field replacing is sent only when it has a value; for null it is left out of the
    // request.
    const params = { workspace: board.id, group, ...rest, ...(replacing !== null && { replacing }) };
    const reply = await host.api.request('savedGroups.save', params);
    if ('err' in reply) {
      const { code, msg } = reply.err;
      // With the code "failed" the engine's message stands alone; with other codes it is put into
      // a sentence that says the saving did not work.
      return host.toast(code === 'failed' ? msg : t('Não deu para salvar o grupo: %@', msg), 'error');
    }
    // The list is loaded before the lookup below, because the new id is not in the old one. If
    // loading fails and the group is not found, the success message is left out.
    await this.load();
    const id = logged('savedGroups.save', () => str(obj(reply.ok, 'savedGroups.save').id, 'savedGroups.save.id'));
    const saved = this.list?.groups.find((one) => one.id === id);
    if (saved) host.toast(t('“%@” está em Grupos salvos.', saved.name));
  }

  private async edit(group: SavedGroup): Promise<void> {
    const texts = await askEditSaved(group);
    // A null from the sheet means that it was closed without saving, and no request is made.
    if (texts) await this.ask('savedGroups.edit', { id: group.id, ...texts });
  }

  private async remove({ id, name }: SavedGroup): Promise<void> {
    const chosen = await ask({
      icon: ICONS.warning,
      title: t('Excluir “%@” dos grupos salvos?', name),
      message: t(
        'A pasta dele vai para a Lixeira, com as cópias das notas, dos arquivos e das conversas. Grupos abertos a partir dele continuam no canvas.',
      ),
      name: 'delete-saved',
      danger: true,
      buttons: [{ label: t('Excluir'), kind: 'danger', name: 'confirm' }],
      cancel: t('Cancelar'),
    });
    // 0 is the place of the only button in the list above, so cancelling deletes nothing.
    if (chosen === 0) await this.ask('savedGroups.delete', { id });
  }

  /** The new list comes with the engine's event. */
  private async ask(method: string, params: object): Promise<void> {
    // An error is shown as a toast and not thrown, so a caller cannot tell from the result whether
    // the change was made.
    const reply = await this.host.api.request(method, params);
    if ('err' in reply) this.host.toast(reply.err.msg, 'error');
  }

  /** For the question before a workspace is deleted; null when there is nothing to choose. */
  deletePicker(workspace: string): SavedGroupsDestination | null {
    const { host } = this;
    const count = this.count(workspace);
    const others = host.workspaces().filter(({ id }) => id !== workspace);
    // The workspace on screen is proposed first. When that is the one being deleted, it is not
    // among the others, and the first of them is taken.
    const first = others.find(({ id }) => id === host.current()) ?? others[0];
    // Without saved groups, or without another workspace to take them, there is no choice to
    // offer.
    if (!this.enabled || count === 0 || !first) return null;
    const picker = workspacePicker(others, first.id, 'saved-groups-to');
    const el = h('div', 'saved-destination');
    const told = count === 1 ? t('O grupo salvo dele vai para:') : t('Os %lld grupos salvos dele vão para:', count);
    picker.el.ariaLabel = told;
    el.append(h('div', 'kest-label', told), picker.el);
    return { el, value: () => picker.value };
  }
}
