import { t } from '../i18n.ts';
import { withKeys } from '../shortcuts.ts';
import { trafficLights } from '../traffic-lights.ts';
import { drawn, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { hicon, icon, workspaceIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import { tintIcon } from '../workspace-colors.ts';
import type { SidebarCallbacks } from './callbacks.ts';
import type { WorkspacesShown } from './workspaces-section.ts';

/** What stays at the top left while the sidebar is hidden: the way back, and the workspace that the person is in. */
export class FloatingBar {
  readonly el = h('div', 'side-floating');
  private readonly picker = h('button', 'picker-capsule');
  private readonly history = h('button', 'capsule-history');

  constructor(callbacks: SidebarCallbacks, windowButtons: boolean) {
    const show = h('button', 'round glass');
    show.type = 'button';
    show.innerHTML = markup(icon('sidebar', 17, { stroke: 1.6 }));
    tip(show, TIPS.showSidebar(), t('Mostrar a barra lateral'));
    onClick(show, callbacks.onToggle);

    const { picker } = this;
    picker.type = 'button';
    picker.ariaHasPopup = 'dialog';
    onClick(picker, () => callbacks.onWorkspaceList(picker));
    const { history } = this;
    history.type = 'button';
    history.dataset.historyToggle = '';
    tip(history, TIPS.history(), t('Histórico deste workspace'));
    onClick(history, (event) => {
      event.stopPropagation();
      callbacks.onHistory();
    });
    const capsule = h('div', 'capsule glass');
    capsule.append(picker, history);
    if (windowButtons) this.el.append(trafficLights(document, 'app', t));
    this.el.append(show, capsule);
  }

  render({ workspaces, current, signals, history }: WorkspacesShown): void {
    this.history.hidden = !history;
    this.history.classList.toggle('open', history?.panelOpen === true);
    const closed = history?.closed ? [String(history.closed)] : [];
    this.history.replaceChildren(drawn('ico', hicon('archive', 15)), ...closed);
    const workspace = workspaces.find(({ id }) => id === current);
    const ico = drawn('ico', icon(workspace ? workspaceIcon(workspace.icon) : 'grid', 16));
    tintIcon(ico, workspace?.color);
    const name = workspace?.name ?? 'Workspace';
    this.picker.replaceChildren(ico, h('span', 'cut', name));
    const title = withKeys(t('Trocar de workspace (⌘↑ / ⌘↓)'));
    tip(this.picker, { title }, name);
    if (!workspace || !signals.get(workspace.id)?.alerts) return;
    const dot = h('i', 'dot halo waiting');
    dot.role = 'img';
    dot.ariaLabel = t('cartões precisando de você');
    this.picker.append(dot);
  }
}
