/*
 * Draws the small bar that stands in for the hidden sidebar: a button that brings it back, a
 * picker with the current workspace, and buttons for the history and saved panels. The elements
 * are built once and their clicks go to the callbacks; each render then refreshes the picker and
 * the two panel buttons from the state it is given. No state is kept here but what the elements
 * show.
 */
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { tintIcon } from '../ui/colors.ts';
import { drawn, h, leavesKeyboard } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { hicon, icon, cloudIcon, workspaceIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import { trafficLights } from '../ui/traffic-lights.ts';
import type { SidebarCallbacks } from './callbacks.ts';
import type { WorkspacesShown } from './workspaces-section.ts';

/** What stays at the top left while the sidebar is hidden: the way back, and the workspace that the person is in. */
export class FloatingBar {
  readonly el = h('div', 'side-floating');
  private readonly picker = h('button', 'picker-capsule');
  private readonly history: CapsuleButton;
  private readonly saved: CapsuleButton;

  constructor(callbacks: SidebarCallbacks, windowButtons: boolean) {
    const show = h('button', 'round glass');
    show.type = 'button';
    show.innerHTML = markup(icon('sidebar', 17, { stroke: 1.6 }));
    tip(show, TIPS.showSidebar(), t('Mostrar a barra lateral'));
    onClick(show, callbacks.onToggle);

    const { picker } = this;
    picker.type = 'button';
    picker.ariaHasPopup = 'dialog';
    // The picker passes itself along, so that the list can be placed by it.
    onClick(picker, () => callbacks.onWorkspaceList(picker));
    const saved = withKeys(t('Grupos salvos deste workspace (⇧⌘Y)'));
    this.history = new CapsuleButton('history', hicon('archive', 15), callbacks.onHistory);
    this.saved = new CapsuleButton('saved', cloudIcon('bookmark', 15, { stroke: 1.7 }), callbacks.onSaved);
    tip(this.history.el, TIPS.history(), t('Histórico deste workspace'));
    tip(this.saved.el, TIPS.savedGroups(), saved);
    const capsule = h('div', 'capsule glass');
    capsule.append(picker, this.history.el, this.saved.el);
    // Added first, so the window's buttons come before the others in the bar.
    if (windowButtons) this.el.append(trafficLights(document, 'app', t));
    this.el.append(show, capsule);
    leavesKeyboard(this.el);
  }

  render({ workspaces, current, signals, history, saved }: WorkspacesShown): void {
    // Without a history the expression is null or undefined, and show then hides the button; the
    // saved groups below work the same way.
    this.history.show(history && { count: history.closed, open: history.panelOpen });
    this.saved.show(saved && { count: saved.count, open: saved.panelOpen });
    // The current id may match no workspace. The picker then falls back to the grid icon and the
    // name "Workspace", and gets no dot.
    const workspace = workspaces.find(({ id }) => id === current);
    const ico = drawn('ico', icon(workspace ? workspaceIcon(workspace.icon) : 'grid', 16));
    tintIcon(ico, workspace?.color);
    const name = workspace?.name ?? 'Workspace';
    // Replaces everything in the picker, including the dot of the render before, so a workspace
    // with no more alerts needs no clearing.
    this.picker.replaceChildren(ico, h('span', 'cut', name));
    const title = withKeys(t('Trocar de workspace (⌘↑ / ⌘↓)'));
    tip(this.picker, { title }, name);
    if (!workspace || !signals.get(workspace.id)?.alerts) return;
    const dot = h('i', 'dot halo waiting');
    // A bare element has no meaning for a screen reader, so it is given the role of an image and a
    // label.
    dot.role = 'img';
    dot.ariaLabel = t('cartões precisando de você');
    this.picker.append(dot);
  }
}

/** Opens and closes a side panel, which knows it by `data-KEY-toggle`. */
class CapsuleButton {
  readonly el = h('button', 'capsule-panel');
  private readonly icon: string;

  constructor(key: string, icon: string, toggle: () => void) {
    this.icon = icon;
    this.el.type = 'button';
    // The dataset turns the capital into a hyphen: "history" gives historyToggle, which is the
    // attribute data-history-toggle.
    this.el.dataset[`${key}Toggle`] = '';
    onClick(this.el, (event) => {
      // Keeps the click from listeners further up the page, which would otherwise hear of it as
      // well.
      event.stopPropagation();
      toggle();
    });
  }

  /** Nothing to tell: the button is not there. */
  show(state: { readonly count: number; readonly open: boolean } | null | undefined): void {
    this.el.hidden = !state;
    if (!state) return;
    this.el.classList.toggle('open', state.open);
    // A count of 0 leaves the icon alone, while 3 puts "3" after it.
    this.el.replaceChildren(drawn('ico', this.icon), ...(state.count > 0 ? [String(state.count)] : []));
  }
}
