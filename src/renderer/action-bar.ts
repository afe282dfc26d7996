// The bar of the selected cards. It draws what it is told and reports clicks; what applies is decided outside.
import { button, isSeparator, separator } from './action-bar/button.ts';
import { chatFaceToggle, fileFaceToggle } from './action-bar/faces.ts';
import { CardIcon, cardIcon } from './card-icons.ts';
import { cardsText } from './group-bar.ts';
import { t } from './i18n.ts';
import { revealTitle } from './reveal.ts';
import { withKeys } from './shortcuts.ts';
import { drawn, h, leavesKeyboard, listen } from './ui/element.ts';
import { icon, maestroIcon, moreIcon, nuvemIcon, setupIcon, treeIcon } from './ui/icons.ts';
import { markup } from './ui/markup.ts';

/**
 * The caller hands a complete state to `update`, which rebuilds the whole row of buttons whenever
 * that state differs in content from the last one. One loose card gets the row from `forOne`;
 * several cards, or a group chosen by name, get the row from `forSeveral`; `end` closes both. A
 * button whose host method is optional needs that method as well as a fitting state. Clicks go
 * back through the host with the ids that were current when the row was built, and nothing is
 * patched in place.
 */
export interface ActionBarState {
  /** The selected cards; empty while another bar takes this one's place. */
  ids: readonly string[];
  /** The group that was chosen by its name. */
  group: { id: string; name: string } | null;
  /**
   * Compared with the id of the card the focus button acts on: equal shows the button as pressed,
   * null never does.
   */
  lifted: string | null;
  cables: boolean;
  /** Cables of the one selected card. */
  links: number;
  /**
   * Null leaves out the toggle. When set, and the host has `chatMode`, it also keeps the convert
   * button away.
   */
  chat: { shows: boolean } | null;
  fileFace: { editor: boolean } | null;
  /**
   * Gates everything `terminalButtons` builds: while false, `tree`, `shellBeside`, `wand` and the
   * 'terminal' value of `editor` show nothing.
   */
  terminal: boolean;
  tree: boolean;
  shellBeside: boolean;
  /**
   * Also decides the place of the button: 'terminal' puts it among the terminal's buttons, 'tree'
   * gives it a section of its own.
   */
  editor: 'terminal' | 'tree' | null;
  reveal: 'file' | 'tree' | null;
  wand: { on: boolean } | null;
  convert: boolean;
  /**
   * While `naming` is true the button is lit and a click on it does nothing.
   */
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
  /**
   * Gets the original pointerdown of the primary button, with its default action already
   * prevented.
   */
  connectGesture(id: string, event: PointerEvent): void;
  focus(id: string): void;
  format(ids: readonly string[]): void;
  /**
   * Gets no ids, unlike `format` and `reconnect`, so the implementer must know the selection
   * itself.
   */
  remove(): void;
  fold?(): void;
  spread?(): void;
  /**
   * The anchor is the button's rectangle in the viewport, measured at the click.
   */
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
  /**
   * JSON text of the state last given to `update`, kept to recognise a repeat.
   */
  private key = '';

  constructor(parent: HTMLElement, host: ActionBarHost) {
    this.host = host;
    this.el.id = 'actionbar';
    this.el.hidden = true;
    parent.append(this.el);
    // A press on the bar goes no further up to its ancestors. The connect button listens on
    // itself, below this element, so it still gets its press first.
    listen(this.el, 'pointerdown', (event) => event.stopPropagation());
    leavesKeyboard(this.el);
    // Passive is allowed because the listener never prevents the default.
    listen(this.el, 'wheel', (event) => event.stopPropagation(), { passive: true });
  }

  update(state: ActionBarState): void {
    // Comparing by content lets callers pass a fresh object each time: an equal one leaves the
    // buttons, and any focus or hover on them, alone. Only the state counts, so a host method
    // added or removed later shows up at the next changed state.
    const key = JSON.stringify(state);
    if (key === this.key) return;
    this.key = key;
    const [id] = state.ids;
    this.el.hidden = id === undefined;
    if (id === undefined) return this.el.replaceChildren();
    // The group matters as much as the count: one id without a group goes to `forOne`, but one id
    // with a group goes to `forSeveral`, which shows the group's name.
    const content = state.ids.length === 1 && !state.group ? this.forOne(id, state) : this.forSeveral(id, state);
    this.el.replaceChildren(...content, ...this.end(state));
  }

  private forOne(id: string, state: ActionBarState): HTMLElement[] {
    const { host } = this;
    const all: HTMLElement[] = [
      button({
        action: 'rename',
        icon: icon('rename', 17, { stroke: 1.6 }),
        title: t('Renomear'),
        tip: 'rename',
        run: () => host.rename(id),
      }),
    ];
    if (state.nameByAI && host.nameByAI) {
      const { naming } = state.nameByAI;
      all.push(
        button({
          action: 'name-ai',
          icon: icon('sparkles', 17, { stroke: 1.6 }),
          title: t('Renomear com IA: um nome curto pelo que você escreveu'),
          tip: 'nameByAI',
          lit: naming,
          // `naming` is the value from when the row was built; a change to it alters the JSON key
          // and so builds a new button.
          run: () => naming || host.nameByAI?.(id),
        }),
      );
    }
    if (state.cables) all.push(separator(), this.connectButton(id, state.links));
    if (state.fileFace && host.fileView) {
      all.push(
        separator(),
        fileFaceToggle(state.fileFace.editor, (editor) => host.fileView?.(id, editor)),
      );
    }
    // Chat toggle and convert button exclude each other, the toggle first. With `chat` set but no
    // `chatMode` on the host, the convert button can still appear.
    if (state.chat && host.chatMode) {
      all.push(
        separator(),
        chatFaceToggle(state.chat.shows, (chat) => host.chatMode?.(id, chat)),
      );
    } else if (state.convert && host.convert) {
      all.push(separator(), this.convertButton(id));
    }
    if (state.terminal) {
      const buttons = this.terminalButtons(id, state);
      // A terminal may yield no buttons at all, and a separator added regardless would then meet
      // the next one.
      if (buttons.length > 0) all.push(separator(), ...buttons);
    }
    if (state.editor === 'tree' && host.editors) {
      all.push(
        separator(),
        this.editorButton(id, t('Abrir a pasta da árvore no VS Code ou no Cursor (num servidor, pelo Remote-SSH)')),
      );
    }
    if (state.reveal && host.reveal) {
      // With both values 'tree' no separator is added, so opening the folder and revealing it
      // share one section.
      if (state.reveal === 'file' || state.editor !== 'tree') all.push(separator());
      all.push(
        button({
          action: 'reveal',
          icon: cardIcon(CardIcon.reveal, 17, 1.6),
          title: revealTitle(state.reveal),
          tip: state.reveal === 'file' ? 'revealFile' : 'revealTree',
          run: () => host.reveal?.(id),
        }),
      );
    }
    this.addFolderButton(all, state.folder);
    all.push(separator(), this.focusButton(id, state.lifted));
    return all;
  }

  /**
   * `first` serves only the focus button, which appears here when a named group holds a single
   * card.
   */
  private forSeveral(first: string, state: ActionBarState): HTMLElement[] {
    const { host } = this;
    const { group, ids } = state;
    const all: HTMLElement[] = [this.label(state), separator()];
    const save = group !== null && state.save && host.saveGroup !== undefined;
    if (save) {
      all.push(
        button({
          action: 'save-group',
          icon: nuvemIcon('bookmark', 17, { stroke: 1.6 }),
          title: t('Salvar grupo: guarda o grupo para abrir de novo depois (nos grupos salvos do workspace)'),
          tip: 'saveGroup',
          run: () => host.saveGroup?.(),
        }),
      );
    }
    const move = state.move && host.move !== undefined;
    if (move) {
      all.push(
        button({
          action: 'move',
          icon: icon('moveTo', 17, { stroke: 1.6 }),
          title: group ? t('Mover o grupo para outro workspace') : t('Mover os cartões para outro workspace'),
          tip: group ? 'moveGroup' : 'moveCards',
          run: (el) => host.move?.(el.getBoundingClientRect()),
        }),
      );
    }
    // This both appends to `all` and tells whether it did, which the next line needs.
    const folder = this.addFolderButton(all, state.folder);
    // The label is already followed by a separator, so another is due only if a button came after
    // it.
    if (folder || move || save) all.push(separator());
    // A group of one card gets the focus button; with two or more ids the format button takes its
    // place and receives them all.
    if (ids.length === 1) all.push(this.focusButton(first, state.lifted));
    else {
      all.push(
        button({
          action: 'format',
          icon: icon('grid', 18, { stroke: 1.55 }),
          title: withKeys(t('Modo padrão da seleção: os cartões encaixados na tela; de novo, voltam (⌃⌘↩)')),
          tip: 'standard',
          run: () => host.format(ids),
        }),
      );
    }
    return all;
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

  private label({ ids, group }: ActionBarState): HTMLElement {
    const label = h('span', 'ab-label');
    if (!group) {
      label.classList.add('dimmed');
      label.textContent = t('%lld selecionados', ids.length);
      return label;
    }
    const mark = drawn('ab-mark', icon('squareDashed', 15, { stroke: 1.8 }));
    label.append(mark, h('span', 'ab-group cut', group.name), h('span', 'ab-count', cardsText(ids.length)));
    return label;
  }

  /** A press with the pointer pulls a cable at once; the keyboard starts one that follows the pointer. */
  private connectButton(id: string, links: number): HTMLElement {
    const el = button({
      action: 'connect',
      icon: icon('branch', 17, { stroke: 1.6 }),
      title: t('Ligar a outro cartão (Ctrl⇧L)'),
      tip: 'connect',
      // Empty because the two listeners below tell pointer and keyboard apart, which a single
      // click handler would not.
      run: () => {},
    });
    el.classList.add('ab-connect');
    if (links > 0) el.append(h('span', 'links', String(links)));
    listen(el, 'pointerdown', (event) => {
      if (event.button !== 0) return;
      event.preventDefault();
      this.host.connectGesture(id, event);
    });
    // A click from the keyboard has `detail` 0, one from the pointer 1 or more. Without the test,
    // a pointer press would start the gesture and then, on release, `connect` too.
    listen(el, 'click', (event) => event.detail === 0 && this.host.connect(id));
    return el;
  }

  /**
   * Returns the buttons without a leading separator, since only the caller sees whether the list
   * is empty.
   */
  private terminalButtons(id: string, state: ActionBarState): HTMLElement[] {
    const { host } = this;
    const all: HTMLElement[] = [];
    if (host.duplicate) {
      const title = t('Duplicar (⌘D): outro terminal no mesmo servidor e pasta, com o mesmo programa');
      all.push(
        button({
          action: 'duplicate',
          icon: moreIcon('duplicate', 17, { stroke: 1.6 }),
          title: withKeys(title),
          tip: 'duplicate',
          run: () => host.duplicate?.(id),
        }),
      );
    }
    if (state.tree && host.fileTree) {
      const title = t('Árvore de arquivos da pasta do terminal, ao lado e ligada a ele (⇧⌘E)');
      all.push(
        button({
          action: 'tree',
          icon: treeIcon('folderPlus', 17, { stroke: 1.6 }),
          title: withKeys(title),
          tip: 'treeBeside',
          run: () => host.fileTree?.(id),
        }),
      );
    }
    if (state.shellBeside && host.shellBeside) {
      const title = t(
        'Shell ao lado (⌥⌘T): na mesma máquina e pasta, ligado a este cartão; o agente roda comandos nele e você vê',
      );
      all.push(
        button({
          action: 'shell-beside',
          icon: moreIcon('terminalPlus', 17, { stroke: 1.6 }),
          title: withKeys(title),
          tip: 'shellBeside',
          run: () => host.shellBeside?.(id),
        }),
      );
    }
    if (state.editor === 'terminal' && host.editors) {
      const title = t('Abrir a pasta do terminal no VS Code ou no Cursor (num servidor, pelo Remote-SSH)');
      all.push(this.editorButton(id, title));
    }
    if (state.wand && host.maestro) {
      const { on } = state.wand;
      all.push(
        button({
          action: 'maestro',
          icon: maestroIcon('wand', 17, { stroke: 1.6 }),
          title: on
            ? t('Deixar de ser Maestro: o agente para de montar times; os recrutas continuam')
            : t('Tornar Maestro: o agente decide quando dividir o trabalho em outros agentes (e é avisado agora)'),
          tip: on ? 'stopMaestro' : 'makeMaestro',
          pressed: on,
          run: () => host.maestro?.(id),
        }),
      );
    }
    return all;
  }

  private editorButton(id: string, title: string): HTMLElement {
    return button({
      action: 'editor',
      icon: moreIcon('code', 17, { stroke: 1.6 }),
      title,
      tip: 'editor',
      run: (el) => this.host.editors?.(id, el.getBoundingClientRect()),
    });
  }

  private focusButton(id: string, lifted: string | null): HTMLElement {
    return button({
      action: 'focus',
      icon: icon('focus', 18, { stroke: 1.55 }),
      title: `${t('Modo foco: num painel sobre o canvas (dois cliques no cabeçalho: modo padrão)')} (Ctrl⇧↵)`,
      tip: 'focus',
      pressed: lifted === id,
      run: () => this.host.focus(id),
    });
  }

  private addFolderButton(all: HTMLElement[], folder: ActionBarState['folder']): boolean {
    const { fold, spread } = this.host;
    // 'fold' needs `host.fold`, 'spread' needs `host.spread`, and null ends here with `all`
    // untouched.
    if (!(folder === 'fold' ? fold : folder === 'spread' && spread)) return false;
    // In `forSeveral` the list may still end with the separator after the label; a second one
    // beside it would show as a double line. After the move button, one is added.
    if (!isSeparator(all.at(-1))) all.push(separator());
    const folds = folder === 'fold';
    const title = folds
      ? t('Juntar em pasta: os cartões viram abas de um cartão só (⌥⌘G)')
      : t('Espalhar: os cartões da pasta voltam ao canvas, onde estavam (⌥⌘G)');
    all.push(
      button({
        action: folds ? 'fold' : 'spread',
        icon: folds ? icon('binder', 17, { stroke: 1.4 }) : icon('split', 17, { stroke: 1.6 }),
        title: withKeys(title),
        tip: folds ? 'fold' : 'spread',
        // Called through `this.host`, not through the variables taken out above, so that the
        // method keeps its `this`.
        run: () => (folds ? this.host.fold?.() : this.host.spread?.()),
      }),
    );
    return true;
  }

  private convertButton(id: string): HTMLElement {
    const el = h('button', 'ab-convert');
    el.dataset.action = 'convert';
    // Must come before the text is appended, because setting `innerHTML` replaces all content of
    // the button.
    el.innerHTML = markup(setupIcon('wandStars', 15, { stroke: 1.5 }));
    el.append(t('Converter'));
    el.title = withKeys(
      t(
        'Este agente foi aberto fora do Kestrun: converter reabre a mesma conversa com alertas, chat (⌘J), retomada e Maestro',
      ),
    );
    listen(el, 'click', () => this.host.convert?.(id));
    return el;
  }
}
