// The controls of the New terminal sheet. Each reports what the person does with it, and shows what the state says.

import { PRINCIPAL } from '../../shared/agent-accounts.ts';
import { choiceInfo } from '../agents/choices.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { folderField } from '../folder-browser/folder-field.ts';
import type { FolderBrowserHost } from '../folder-browser/host.ts';
import { machineTarget, machineValue } from '../machines/choices.ts';
import { drawn, h, listen } from '../ui/element.ts';
import {
  type Choice as PickerChoice,
  field,
  iconButton,
  Picker,
  row,
  Segmented,
  textInput,
  Toggle,
} from '../ui/forms.ts';
import { hicon, icon, maestroIcon } from '../ui/icons.ts';
import { tip } from '../ui/tip.ts';
import { ConversationList, type ConversationListHost, recognisedText, resumeExample } from './conversation-list.ts';
import type { SheetEvent } from './model.ts';
import {
  accountsOffered,
  label,
  namingBlocked,
  type Offer,
  offersAccounts,
  offersChat,
  offersMaestro,
  offersNaming,
  resumable,
  resuming,
  type SheetState,
} from './state.ts';
import { Tiles } from './tiles.ts';

/**
 * What the person does leaves the form as a call on this host: `change` for most controls,
 * `moveTo` for the machine, `newAccount` for the plus button. `choose`, which the button that
 * empties the session calls, comes with the conversation list's host.
 */
export interface FormHost extends ConversationListHost {
  readonly offer: Offer;
  /** Empty when the engine knows no servers. */
  readonly machines: readonly PickerChoice[];
  /** Looks for folders; null when the engine shows none. */
  readonly folders: FolderBrowserHost | null;
  /**
   * The control has changed on screen already; the new state comes back through `update`, which
   * may correct it.
   */
  change(event: SheetEvent): void;
  /**
   * Apart from `change`, since the model's machine event also needs the folder remembered for that
   * machine, and the form has nothing but the picker's value.
   */
  moveTo(machine: string): void;
  newAccount(): void;
}

/**
 * The controls are built once, in the field initialisers and the constructor; `elements` lays out
 * those that the offer calls for, and `update` writes the state into them. The form decides
 * nothing itself: a click or a keystroke becomes a host call, and what then shows follows from the
 * next `update`.
 */
export class TerminalForm {
  readonly title: HTMLInputElement;
  private readonly host: FormHost;
  private readonly tiles: Tiles;
  private readonly command: HTMLInputElement;
  private readonly recognised = h('div', 'kest-note recognised');
  private readonly where: Picker;
  /**
   * Without choices until the first `update`, as the accounts depend on the agent and the machine.
   */
  private readonly account = new Picker([], PRINCIPAL, 'account');
  /**
   * Kept as a whole field, so that `update` hides the label and the plus button together with the
   * picker. `sessionField` is kept for the same reason.
   */
  private readonly accountField: HTMLElement;
  private readonly directory: HTMLInputElement;
  private readonly folder: HTMLElement;
  private readonly missingFolder = h('div', 'kest-note warn');
  private readonly session: HTMLInputElement;
  /**
   * This initialiser runs before the constructor has set `host`. That works because the arrow
   * function reads it at the click and not before.
   */
  private readonly clear = iconButton(
    hicon('close', 12, 2),
    { title: t('Voltar para uma sessão nova') },
    () => this.clearSession(),
    'session-clear',
  );
  private readonly sessionField: HTMLElement;
  /**
   * The values are strings here and numbers in the state, so they are converted both ways:
   * `Number` on a change, `String` in `update`. Four is also the most that `Terminals.add` makes
   * from one request.
   */
  private readonly count = new Segmented(
    ['1', '2', '3', '4'].map((value) => ({ value, label: value })),
    '1',
    'count',
  );
  private readonly conversations: ConversationList;
  private readonly chat: Toggle;
  private readonly autoName: Toggle;
  private readonly maestro: Toggle;

  constructor(host: FormHost) {
    this.host = host;
    this.tiles = new Tiles(t('Agente'), host.offer.choices.map(choiceInfo), (agent) =>
      host.change({ kind: 'agent', agent }),
    );
    this.tiles.tip('shell', { title: 'Shell', key: 'Shift+Enter', line: t('Cria na hora, sem agente') });
    this.title = this.text('title', { placeholder: t('Nome do terminal') });
    this.command = this.text('command', { mono: true, placeholder: t('ex.: claude, codex ou vazio para shell') });
    this.directory = this.text('directory', { mono: true, placeholder: t('~/projetos/api') });
    this.session = this.text('session', { mono: true });
    this.where = new Picker(host.machines, '', 'where');
    // The machine is read from the picker when the callback runs, not now, so the folder browser
    // follows a later change of machine.
    this.folder = host.folders
      ? folderField(this.directory, host.folders, () => machineTarget(this.where.value))
      : this.directory;
    this.where.onChange = (machine) => host.moveTo(machine);
    this.account.onChange = (account) => host.change({ kind: 'account', account });
    this.count.onChange = (count) => host.change({ kind: 'count', count: Number(count) });
    // A status is read out by a screen reader when it has time, an alert at once. Both elements
    // stay in place and only their text changes, which is what gets announced.
    this.recognised.role = 'status';
    this.missingFolder.role = 'alert';

    const addTitle = { title: t('Nova conta do agente') };
    const add = iconButton(icon('plus', 14), addTitle, () => host.newAccount(), 'account-add');
    const accountRow = h('div', 'account-row');
    accountRow.append(this.account.el, add);
    this.accountField = field(t('Conta'), accountRow).el;
    const sessionBox = h('div', 'session-box');
    sessionBox.append(this.session, this.clear);
    this.sessionField = field(t('Sessão'), sessionBox).el;
    this.conversations = new ConversationList(host);

    const chatNote = t('Mensagens, ferramentas e permissões numa conversa. ⌘J abre o terminal da mesma conversa.');
    this.chat = this.toggle('chat', t('Mostrar como chat'), withKeys(chatNote));
    this.autoName = this.toggle(
      'autoName',
      t('Dar nome pela IA'),
      t('O agente das tarefas dá um nome curto ao cartão pela sua primeira mensagem. Digitar um nome desliga.'),
    );
    this.maestro = this.toggle(
      'maestro',
      'Maestro',
      t(
        'Ele decide quando dividir o trabalho: cria terminais ligados a ele, com papéis, notas, portais e ligações, e fecha os recrutas quando terminam.',
      ),
    );
    const wand = drawn('toggle-ico', maestroIcon('wand', 13, { stroke: 1.6 }));
    // Relies on the toggle's markup having a `.toggle-title`; without one this line throws and the
    // form is not built.
    this.maestro.el.querySelector('.toggle-title')!.prepend(wand);
  }

  /** What the sheet's body holds, from top to bottom. */
  get elements(): HTMLElement[] {
    const { offer, machines } = this.host;
    const tiles = offer.choices.length > 1 ? [this.tiles.el] : [];
    const name = field(t('Nome'), this.title).el;
    const where = machines.length > 0 ? [field(t('Onde'), this.where.el).el] : [];
    const account = offer.accounts ? [this.accountField] : [];
    // Without options there is no command, session, number of cards or list of conversations.
    // Those controls exist all the same, outside the page, and `update` goes on writing to them.
    if (!offer.options) {
      const note = t('Vazia: a pasta pessoal da máquina.');
      const folder = field(t('Pasta'), this.folder, note).el;
      return [...tiles, row(name, ...where, ...account), folder, this.missingFolder, ...this.toggles];
    }
    const count = field(t('Quantidade'), this.count.el).el;
    count.classList.add('fits');
    return [
      ...tiles,
      row(name, field(t('Comando'), this.command).el),
      this.recognised,
      ...(where.length + account.length > 0 ? [row(...where, ...account)] : []),
      row(field(t('Pasta'), this.folder).el, this.sessionField, count),
      this.missingFolder,
      this.conversations.el,
      ...this.toggles,
    ];
  }

  /**
   * Writes the whole state every time, whatever has changed, so the order of earlier updates does
   * not matter.
   */
  update(state: SheetState): void {
    const { offer } = this.host;
    this.tiles.set(state.agent);
    write(this.title, state.title);
    if (!offer.options) this.title.placeholder = state.agent === 'shell' ? t('Terminal') : label(state);
    write(this.command, state.command);
    write(this.directory, state.directory);
    write(this.session, state.session);
    this.where.set(machineValue(state.target));
    const accounts = accountsOffered(state).map(({ id, name }) => ({ value: id, label: name }));
    // Choices and selection are set in one call, because a new agent or machine can replace both.
    // The principal account is put in front here; `accountsOffered` gives the others.
    this.account.setChoices([{ value: PRINCIPAL, label: t('Principal') }, ...accounts], state.account);
    this.accountField.hidden = !offersAccounts(state);

    this.missingFolder.textContent = state.missingFolder
      ? t('Não achei a pasta %@. Corrija o caminho, ou confirme de novo para abrir na pasta pessoal.', state.directory)
      : '';

    const recognised = recognisedText(state);
    this.recognised.textContent = recognised;
    this.recognised.hidden = !recognised;
    this.sessionField.hidden = !resumable(state);
    // "The last one" has no id to show in the field. The placeholder says it instead, and the
    // clear button has to appear although the field is empty.
    const last = state.conversation.kind === 'last';
    this.session.placeholder = last ? t('A última') : t('Nova · cole um id');
    const hint = t('Cole o id de uma sessão do %@ (ou a linha %@) para retomá-la', label(state), resumeExample(state));
    // Sets the tip again only if its text has changed, which it does with the agent.
    if (this.session.dataset.tip !== hint) tip(this.session, { title: hint });
    this.clear.hidden = !state.session && !last;
    this.count.set(String(state.count));
    // A conversation goes on in one card, so the number cannot be chosen meanwhile. The class
    // alone would leave the buttons working; `disabled` stops mouse and keyboard.
    const locked = resuming(state);
    this.count.el.classList.toggle('disabled', locked);
    for (const segment of this.count.buttons.values()) segment.disabled = locked;
    this.conversations.update(state);

    this.chat.set(state.chat);
    this.chat.el.hidden = !offersChat(state);
    // While naming is blocked the toggle shows off, but `state.autoName` keeps the person's wish.
    // Once the conversation is left, the toggle shows that wish again.
    const off = namingBlocked(state);
    this.autoName.set(state.autoName && !off);
    this.autoName.el.hidden = !offersNaming(state);
    this.autoName.el.classList.toggle('disabled', off);
    this.autoName.input.disabled = off;
    this.maestro.set(state.maestro);
    this.maestro.el.hidden = !offersMaestro(state);
  }

  /**
   * Selects the whole path too, so that typing replaces it.
   */
  focusFolder(): void {
    this.directory.focus();
    this.directory.select();
  }

  /**
   * Null stands for a new conversation. The focus moves to the field because the next `update` can
   * hide the button that was just pressed, and the keyboard would lose its place.
   */
  private clearSession(): void {
    this.host.choose(null);
    this.session.focus();
  }

  /**
   * All three are in the page whatever the offer; `update` hides those that do not fit the state.
   */
  private get toggles(): HTMLElement[] {
    return [this.chat.el, this.autoName.el, this.maestro.el];
  }

  /**
   * `kind` is both the input's name and the kind of the event. Values set by `write` raise no
   * `input` event, so an `update` does not come back as a change.
   */
  private text(
    kind: 'title' | 'command' | 'directory' | 'session',
    options: { mono?: boolean; placeholder?: string },
  ): HTMLInputElement {
    const input = textInput({ ...options, name: kind });
    listen(input, 'input', () => this.host.change({ kind, text: input.value }));
    return input;
  }

  /**
   * Starts off, whatever the state says, until the first `update` sets it.
   */
  private toggle(kind: 'chat' | 'autoName' | 'maestro', title: string, note: string): Toggle {
    const toggle = new Toggle(title, note, false, kind === 'autoName' ? 'auto-name' : kind);
    toggle.onChange = (on) => this.host.change({ kind, on });
    return toggle;
  }
}

/** The caret stays where it is while the person types. */
function write(input: HTMLInputElement, text: string): void {
  if (input.value !== text) input.value = text;
}
