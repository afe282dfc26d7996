// What changes around the canvas when its selection, tool or camera change. It runs on every camera frame: nothing here
// reads the page's layout, and each bar redraws only when its state differs.
import { namesByAI } from '../../shared/coding-agents.ts';
import type { ActionBar } from '../action-bar/action-bar.ts';
import type { ActionBarState } from '../action-bar/host.ts';
import { FileCard } from '../attachments/card.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { leader, withKeys } from '../base/shortcuts.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { Tools } from '../canvas/tools.ts';
import { folderAction } from '../card-actions/folder-actions.ts';
import { wandOf } from '../card-actions/maestro.ts';
import type { GroupControl } from '../groups/control.ts';
import type { GroupAction, Grouping } from '../groups/grouping.ts';
import { TerminalCard } from '../terminals/card.ts';
import { byId } from '../ui/element.ts';
import { icon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';

/**
 * `update` takes `ready` and `canConvert` off this object and calls them bare, so neither may rely
 * on `this`; arrow functions or closures fit here.
 */
export interface ChromeParts {
  canvas: Canvas;
  actionBar: ActionBar;
  grouping: Grouping;
  groups: GroupControl;
  tools: Tools;
  /**
   * Asked on each `update` where an open board holds no cards: the hint for an empty board stays
   * hidden until this answers true.
   */
  ready(): boolean;
  /** Whether an agent that was started outside runs in that card. */
  canConvert(card: string): boolean;
}

/**
 * Holds no picture of the canvas: each `update` reads the current board afresh and passes the
 * result on to the bars. The one thing it remembers is which group action its button was last
 * drawn for.
 */
export class Chrome {
  private readonly parts: ChromeParts;
  private readonly level = byId('zoom-level');
  private readonly emptyHint = byId('empty-hint');
  private readonly groupButton = byId('zoom-group');
  private readonly standardButton = byId('zoom-format');
  /**
   * The action whose icon and tip the button carries now. It is kept while the button is hidden,
   * so the same action coming back needs no new markup.
   */
  private shownAction: GroupAction | null = null;

  constructor(parts: ChromeParts) {
    this.parts = parts;
  }

  /**
   * May be called as often as the camera moves. `groups.update()` is the one step that also runs
   * in tabs mode, so the early return has to keep calling it.
   */
  update(): void {
    const { canvas, actionBar, groups, tools, ready, canConvert } = this.parts;
    if (canvas.tabsMode) return groups.update(); // no bar shows
    // Null while no board is open. The level then reads 100%, and the hint and the standard button
    // are hidden.
    const board = canvas.current;
    const level = `${Math.round((board?.cam.zoom ?? 1) * 100)}%`;
    // Most camera frames only pan, or change the zoom by less than a whole percent: 0.333 and
    // 0.334 both read 33%. Comparing first keeps those frames from writing to the page.
    if (this.level.textContent !== level) this.level.textContent = level;
    this.emptyHint.hidden = !board || board.cards.size > 0 || !ready();
    actionBar.update(actionBarState(board, canConvert));
    tools.refresh();
    this.showGroupButton();
    this.standardButton.hidden = !board || board.chosen.selection.size === 0;
    groups.update();
  }

  /**
   * Hiding is settled before the comparison, because an action that returns after a null has to
   * show the button again even when its drawing is still right.
   */
  private showGroupButton(): void {
    const { action } = this.parts.grouping;
    this.groupButton.hidden = action === null;
    if (action === null || action === this.shownAction) return;
    this.shownAction = action;
    const long =
      action === 'group'
        ? withKeys(t('Agrupar: a seleção passa a ser selecionada e arrastada junta (⌘G)'))
        : `${t('Desagrupar')} (${leader('G')})`;
    this.groupButton.innerHTML = markup(icon(action, 18, { stroke: 1.6 }));
    tip(this.groupButton, TIPS[action](), long);
  }
}

/** What the action bar offers for the selection. */
export function actionBarState(board: Board | null, canConvert: (card: string) => boolean): ActionBarState {
  // The selection can hold ids that are no cards of this board. They are dropped here, so the
  // counts below are counts of cards.
  const ids = board ? [...board.chosen.selection].filter((id) => board.cards.has(id)) : [];
  const view = board?.store.view;
  const chosen = board?.chosen.selectedGroup ?? null;
  // Set only for exactly one card with no group chosen. The answers that hang on a single card,
  // such as `chat`, `fileFace` or `wand`, turn null or false without it.
  const one = ids.length === 1 && !chosen ? board?.cards.get(ids[0]!) : undefined;
  const terminal = one instanceof TerminalCard;
  const tree = one?.node.fileTree;
  const folderShown = terminal ? 'terminal' : tree ? 'tree' : null;
  const note = one !== undefined && board?.kindOf(one) === 'note'; // it has a bar of its own
  // Empty when a group is chosen, so its members are not judged as loose drawings below.
  const items = chosen ? [] : ids.map((id) => board?.cards.get(id)?.node);
  // A single text, or a selection made of drawings alone. Such cards leave `ids` empty in the
  // result, as a note does. The length is checked because `every` answers true for an empty list.
  // Two drawings count as loose; a drawing next to a terminal does not.
  const loose = has('board') && ((one && items[0]?.text) || (items.length > 0 && items.every((node) => node?.drawing)));
  const named = terminal && has('chatNaming') && one.node.terminal && namesByAI(one.node.terminal);
  return {
    ids: note || loose ? [] : ids,
    group: chosen === null ? null : { id: chosen, name: view?.groups[chosen] || t('Grupo') },
    lifted: board?.away.liftedId ?? null,
    cables: has('cables'),
    links:
      view && ids.length === 1 ? view.connections.filter(({ from, to }) => from === ids[0] || to === ids[0]).length : 0,
    chat: terminal && has('chat') && one.canChat ? { shows: one.showsChat } : null,
    fileFace: one instanceof FileCard && one.canEdit ? { editor: one.file.editor === true } : null,
    terminal,
    tree: terminal && has('files'),
    shellBeside: terminal && !!one.node.terminal?.agent && one.node.terminal.agent !== 'shell',
    editor: has('editors') ? folderShown : null,
    reveal: one instanceof FileCard ? 'file' : tree?.target.kind === 'local' ? 'tree' : null,
    wand: one ? wandOf(one.node) : null,
    convert: terminal && has('convert') && canConvert(one.id),
    nameByAI: named ? { naming: one.naming } : null,
    reconnect: ids.some((id) => board?.cards.get(id) instanceof TerminalCard),
    folder: view && has('folders') ? folderAction(view, ids) : null,
    move: has('move') && ids.length > 1,
    save: has('savedGroups'),
  };
}
