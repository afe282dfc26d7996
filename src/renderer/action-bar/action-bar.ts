// The bar of the selected cards. It draws what it is told and reports clicks; what applies is decided outside.
import { t } from '../base/i18n.ts';
import { button, separator } from '../ui/bar-button.ts';
import { h, leavesKeyboard, listen } from '../ui/element.ts';
import { icon, moreIcon } from '../ui/icons.ts';
import { oneCardButtons } from './one-card.ts';
import { severalCardsButtons } from './several-cards.ts';

export interface ActionBarState {
  /** The selected cards; empty while another bar takes this one's place. */
  ids: readonly string[];
  /** The group that was chosen by its name. */
  group: { id: string; name: string } | null;
  lifted: string | null;
  cables: boolean;
  /** Cables of the one selected card. */
  links: number;
  chat: { shows: boolean } | null;
  fileFace: { editor: boolean } | null;
  terminal: boolean;
  tree: boolean;
  shellBeside: boolean;
  editor: 'terminal' | 'tree' | null;
  reveal: 'file' | 'tree' | null;
  wand: { on: boolean } | null;
  convert: boolean;
  nameByAI: { naming: boolean } | null;
  reconnect: boolean;
  folder: 'fold' | 'spread' | null;
  move: boolean;
  save: boolean;
}

/** A button whose member is missing is not shown, whatever the state says. */
export interface ActionBarHost {
  rename(id: string): void;
  nameByAI?(id: string): void;
  connect(id: string): void;
  connectGesture(id: string, event: PointerEvent): void;
  focus(id: string): void;
  format(ids: readonly string[]): void;
  remove(): void;
  fold?(): void;
  spread?(): void;
  move?(anchor: DOMRect): void;
  chatMode?(id: string, chat: boolean): void;
  fileView?(id: string, editor: boolean): void;
  duplicate?(id: string): void;
  fileTree?(id: string): void;
  shellBeside?(id: string): void;
  editors?(id: string, anchor: DOMRect): void;
  reveal?(id: string): void;
  reconnect(ids: readonly string[]): void;
  maestro?(id: string): void;
  saveGroup?(): void;
  convert?(id: string): void;
}

export class ActionBar {
  readonly el = h('div', 'bar actionbar glass');
  private readonly host: ActionBarHost;
  private key = '';

  constructor(parent: HTMLElement, host: ActionBarHost) {
    this.host = host;
    this.el.id = 'actionbar';
    this.el.hidden = true;
    parent.append(this.el);
    listen(this.el, 'pointerdown', (event) => event.stopPropagation());
    leavesKeyboard(this.el);
    listen(this.el, 'wheel', (event) => event.stopPropagation(), { passive: true });
  }

  update(state: ActionBarState): void {
    const key = JSON.stringify(state);
    if (key === this.key) return;
    this.key = key;
    const [id] = state.ids;
    this.el.hidden = id === undefined;
    if (id === undefined) return this.el.replaceChildren();
    const buttons = state.ids.length === 1 && !state.group ? oneCardButtons : severalCardsButtons;
    this.el.replaceChildren(...buttons(id, state, this.host), ...this.end(state));
  }

  private end({ ids, reconnect }: ActionBarState): HTMLElement[] {
    const remove = button({
      action: 'delete',
      icon: icon('trash', 17, { stroke: 1.6 }),
      title: `${t('Excluir')} (Delete)`,
      tip: 'delete',
      run: () => this.host.remove(),
    });
    if (!reconnect) return [separator(), remove];
    const again = button({
      action: 'reconnect',
      icon: moreIcon('reload', 17, { stroke: 1.7 }),
      title: t('Reconectar'),
      tip: 'reconnect',
      run: () => this.host.reconnect(ids),
    });
    return [separator(), again, separator(), remove];
  }
}
