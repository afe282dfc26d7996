// The sheet that asks what a new terminal runs, where, and how it starts. The model decides; this gives it what it waits
// for: time, and the engine's answers.

import { offeredAgents } from '../../shared/coding-agents.ts';
import { parseConversations, parseLocation } from '../../shared/conversations.ts';
import { Disposers } from '../../shared/disposers.ts';
import { parseFilesList } from '../../shared/files.ts';
import { report } from '../../shared/report.ts';
import { LOCAL, machineKey, type Target } from '../../shared/target.ts';
import type { AgentAccounts } from '../agents/accounts.ts';
import type { Choice } from '../agents/choices.ts';
import { newAccountSheet } from '../agents/new-account-sheet.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { remember, remembered } from '../base/remember.ts';
import { serverAddress, type ServerBook, serverName } from '../machines/book.ts';
import { machineChoices, machineTarget, machineValue } from '../machines/choices.ts';
import { claim, h, listen } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { ICONS } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';
import { typeAhead } from '../ui/type-ahead.ts';
import { AppearanceChoice } from './appearance.ts';
import type { Create, NewTerminalRequest } from './create.ts';
import { TerminalForm } from './form.ts';
import { DELAYS, next, open, openAgain, type SheetEvent } from './model.ts';
import {
  accountParams,
  accountsOffered,
  blocked,
  createLabel,
  folder,
  type Offer,
  offersChat,
  type SheetState,
  type Timer,
} from './state.ts';
import { shellRequest, submit } from './submission.ts';

/** The sessions that run on the chosen machine already. */
export interface RunningSessions {
  readonly el: HTMLElement;
  /**
   * Called while the panel is being built and again each time `moveTo` changes the machine.
   */
  setTarget(target: Target): void;
  dispose(): void;
}

export interface NewTerminalHost {
  readonly api: EngineApi;
  readonly servers: ServerBook;
  readonly accounts: AgentAccounts;
  machineName(target: Target): string;
  goToCard(workspace: string, card: string): void;
  /** `close` closes the sheet. */
  sessions?(close: () => void): RunningSessions;
}

export interface NewTerminalOptions {
  readonly target?: Target | undefined;
  readonly agent?: string | undefined;
  /** As the person left it before. */
  readonly filled?: SheetState;
  /** Called once, after the sheet has closed. */
  readonly create: Create;
}

/**
 * Milliseconds that `lacksFolder` waits for an answer. After that the folder counts as present and
 * the terminal is created.
 */
const FOLDER_PATIENCE = 1500;

const CHAT_KEY = 'newSession.chat';
/**
 * One remembered folder for each machine, so that a move to another machine can bring back the
 * folder last used there.
 */
const folderKey = (target: Target) => `dir.${machineKey(target)}`;

/** Whether a new agent last started as a chat. */
export const rememberedChat = (): boolean => remembered(CHAT_KEY) !== 'false';

/**
 * Holds the sheet's current state and carries out what it asks for. Every event goes through
 * `change`: `next` works out the new state, `become` stores it, `start` compares it with the one
 * before to set timers and send requests, and `show` redraws. Answers and elapsed timers come back
 * as events in the same way. `submit` and Shift+Enter both end in `finish`, which checks the
 * folder, closes the sheet and only then hands the request to `options.create`.
 */
export class NewTerminalPanel {
  readonly sheet: Sheet;
  private readonly host: NewTerminalHost;
  private readonly options: NewTerminalOptions;
  private readonly form: TerminalForm;
  private readonly appearance = new AppearanceChoice((kind, name) => this.change({ kind, name }));
  private readonly createButton = button('', 'primary primary-action', () => this.submit(), 'create');
  private readonly sessions: RunningSessions | undefined;
  /**
   * The browser's handle for the last timeout of each kind. A handle stays here after its timeout
   * has fired; clearing it then does nothing.
   */
  private readonly timers = new Map<Timer, number>();
  /**
   * What has to end with the sheet. The sheet's `onClose` disposes of it, however the sheet was
   * closed.
   */
  private readonly owned = new Disposers();
  /**
   * Replaced as a whole by `become`, never changed in place: `start` needs the old and the new
   * state side by side. The constructor assigns it late, so the callbacks passed to the form read
   * `this.state` only when they are called.
   */
  private state: SheetState;
  /**
   * True while `finish` waits for the folder check, so that a second Enter in that time does not
   * create the terminal twice.
   */
  private finishing = false;

  constructor(host: NewTerminalHost, options: NewTerminalOptions) {
    const { target = LOCAL, agent, filled } = options;
    this.host = host;
    this.options = options;
    const offer = offerOf(host.accounts);
    this.sheet = new Sheet({
      icon: ICONS.computer,
      title: t('Novo terminal'),
      width: offer.options ? 640 : 560,
      name: 'new-terminal',
      onSubmit: () => this.submit(),
      onClose: () => this.owned.dispose(),
    });
    this.form = new TerminalForm({
      offer,
      machines: has('servers') ? machineChoices(host.servers) : [],
      folders: has('files') ? { request: host.api.request, machineName: host.machineName } : null,
      change: (event) => this.change(event),
      moveTo: (machine) => this.moveTo(machineTarget(machine)),
      newAccount: () => this.newAccount(),
      machineName: () => host.machineName(this.state.target),
      choose: (id) => this.change({ kind: 'conversation', id }),
      useFolder: () => this.change({ kind: 'useFolder' }),
      reload: () => this.change({ kind: 'reload' }),
    });
    // Needs `this.sheet` for its closing callback and has to exist before the body is filled and
    // before `arrived` gives it the machine.
    this.sessions = host.sessions?.(() => this.sheet.close());
    this.sheet.body.append(...this.form.elements, ...(this.sessions ? [this.sessions.el] : []));
    if (offer.options) {
      this.sheet.footerLeft.append(h('span', 'appearance-label', t('Aparência do cartão:')), this.appearance.el);
    }
    this.sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel'),
      this.createButton,
    );
    this.follow();
    const { accounts } = host.accounts;
    this.state = filled
      ? openAgain(filled, accounts)
      : open({
          offer,
          accounts,
          target,
          agent: agent as Choice | undefined,
          remembered: remembered(folderKey(target)),
          chat: rememberedChat(),
        });
    // There is no state before this one, so each timer that is due gets set and a search that is
    // under way is sent. A list is not requested here. `start` and `show` are called directly
    // because `become` skips both until the sheet is open.
    this.start(this.state);
    this.arrived();
    this.show();
  }

  open(): this {
    this.sheet.open(this.form.title);
    this.form.title.select();
    return this;
  }

  /** What the sheet needs for as long as it is open. */
  private follow(): void {
    const { owned, host, sheet } = this;
    owned.add(host.servers.onChange(() => this.header()));
    owned.add(host.accounts.onChange(() => this.change({ kind: 'accounts', accounts: host.accounts.accounts })));
    owned.add(() => this.sessions?.dispose());
    owned.add(() => this.appearance.dispose());
    owned.add(() => this.timers.forEach((timer) => clearTimeout(timer)));
    owned.add(listen(sheet.el, 'keydown', (event) => this.key(event), true));
  }

  private change(event: SheetEvent): void {
    this.become(next(this.state, event));
  }

  /**
   * The state is stored even when the sheet is closed, but then no timer is set, nothing is sent
   * and nothing is drawn. An answer that arrives after closing therefore has no further effect.
   */
  private become(state: SheetState): void {
    const before = this.state;
    this.state = state;
    if (!this.sheet.isOpen) return;
    this.start(state, before);
    this.show();
  }

  /** Sets the clocks and sends the requests that the state has come to wait for. */
  private start(state: SheetState, before?: SheetState): void {
    for (const timer of Object.keys(DELAYS) as Timer[]) {
      // Equal numbers mean the same start of the timer, which goes on running. If `due.command`
      // goes from 4 to 5, the old timeout is cleared and the whole delay begins again; if it goes
      // from 4 to undefined, the timeout is only cleared.
      if (state.due[timer] === before?.due[timer]) continue;
      clearTimeout(this.timers.get(timer));
      if (state.due[timer] === undefined) continue;
      const elapsed = () => this.change({ kind: 'elapsed', timer });
      this.timers.set(timer, window.setTimeout(elapsed, DELAYS[timer]));
    }
    // A new number is the model's way of asking for a list. Requiring `before` keeps the number of
    // the opening state from counting as such a request.
    if (before && state.savedRequest !== before.savedRequest) void this.list(state).catch(report);
    // The number is compared as well as the kind, otherwise every change made during a search
    // would send the search again.
    const looks = state.located.kind === 'searching' && state.locateRequest !== before?.locateRequest;
    if (looks) void this.locate(state).catch(report);
  }

  /**
   * The request number comes from the state that asked, not from `this.state`, which may have
   * moved on during the wait; by it the model can tell an overtaken answer. An error reply gives
   * an empty list.
   */
  private async list(state: SheetState): Promise<void> {
    const untitled = state.offer.locate && { untitled: true };
    const reply = await this.host.api.request('conversations.list', { ...where(state), ...untitled });
    const rows = 'ok' in reply ? parseConversations(reply.ok) : [];
    this.change({ kind: 'listed', request: state.savedRequest, rows });
  }

  /**
   * Sends the number and the id back with the answer, both taken before the wait. An error reply
   * is parsed as an empty object, so the model still gets a `located` event and the search does
   * not stay open.
   */
  private async locate(state: SheetState): Promise<void> {
    const { locateRequest: request, session: id } = state;
    const reply = await this.host.api.request('conversations.locate', { ...where(state), id });
    this.change({ kind: 'located', request, id, location: parseLocation('ok' in reply ? reply.ok : {}) });
  }

  /**
   * The remembered folder is read here and passed in the event, since the state is plain data. The
   * change comes first because `arrived` takes the machine from `this.state`.
   */
  private moveTo(target: Target): void {
    this.change({ kind: 'machine', target, remembered: remembered(folderKey(target)) });
    this.arrived();
  }

  /** The sheet now stands on its machine. */
  private arrived(): void {
    const { target } = this.state;
    const { servers } = this.host;
    const server = target.kind === 'host' ? servers.byAlias(target.alias) : null;
    // Connecting is only begun here; nobody waits for it. The heading follows its progress through
    // the `servers.onChange` listener set in `follow`.
    if (server && servers.stateOf(server) !== 'connected') void servers.connect(server).catch(report);
    this.sessions?.setTarget(target);
    this.header();
  }

  /**
   * Runs on arrival at a machine and on each change in the server book. A target that the book
   * does not know gets its name from the host and an empty subtitle.
   */
  private header(): void {
    const { target } = this.state;
    const { servers } = this.host;
    const server = target.kind === 'host' ? servers.byAlias(target.alias) : null;
    const name = server ? serverName(server) : this.host.machineName(target);
    this.sheet.setTitle(t('Novo terminal em %@', name));
    const status = server && servers.statusText(server).replace(/\.$/, ''); // a failure is a whole sentence
    this.sheet.setSubtitle(server ? `${status} · ${serverAddress(server)}` : '');
  }

  private show(): void {
    const { state } = this;
    this.form.update(state);
    this.appearance.update(state);
    this.createButton.textContent = createLabel(state);
    // Disabled while a typed id is still searched for, missing or invalid, provided that the
    // command would take up a conversation at all.
    this.createButton.disabled = blocked(state);
  }

  private newAccount(): void {
    const { accounts, servers } = this.host;
    newAccountSheet(
      { accounts, machines: () => machineChoices(servers) },
      {
        machine: machineValue(this.state.target),
        agent: this.state.agent,
        stacked: true,
        created: ({ id }) => {
          // The new account may belong to another agent or machine than the sheet now shows. It is
          // chosen only if the state already holds it, through the listener in `follow`, and it
          // fits both.
          const offered = accountsOffered(this.state).some((account) => account.id === id);
          if (offered) this.change({ kind: 'account', account: id });
          this.form.title.focus(); // Enter goes on from here
        },
      },
    );
  }

  /** Shift+Enter opens a plain shell, whatever is chosen. */
  private key(event: KeyboardEvent): void {
    // An Enter that confirms text in an input method is part of the typing and must not create
    // anything.
    if (event.key !== 'Enter' || !event.shiftKey || event.isComposing) return;
    claim(event);
    // Goes past `submit`, so an unsettled conversation id does not block it and an open
    // conversation does not divert it. The shell request is worked out from a derived state;
    // `this.state` keeps the chosen agent.
    void this.finish(shellRequest(this.state)).catch(report);
  }

  private submit(): void {
    const { state, submission } = submit(this.state);
    // Stored before anything else: `finish` reads `this.state`, and a command or id that was read
    // only now must be shown and may need a lookup. When the submission is blocked, this is all
    // that happens.
    this.become(state);
    if (submission.kind === 'create') void this.finish(submission.request).catch(report);
    if (submission.kind !== 'goTo') return;
    this.sheet.close();
    this.host.goToCard(submission.owner.workspace, submission.owner.node);
  }

  private async finish(request: NewTerminalRequest): Promise<void> {
    if (this.finishing) return;
    this.finishing = true;
    // Taken before the wait, so that what is remembered and what `back` restores match the
    // request, even if the form changes meanwhile.
    const { state } = this;
    const { account, ...rest } = request;
    const chosen = account && this.host.accounts.known && { account }; // else there was nothing to choose from
    const ahead = typeAhead(this.sheet.el); // who goes on typing means the new card, not a field of the form
    // The flag is cleared on failure too, so the person can try again. If the check rejects, the
    // rest is skipped and the sheet stays open.
    const missing = await this.lacksFolder(request).finally(() => (this.finishing = false));
    const typed = ahead();
    // Closed during the check, for example with Cancel: nothing is remembered or created.
    if (!this.sheet.isOpen) return;
    // The first try with a folder such as /srv/old stops here and marks it as missing. On a second
    // try `lacksFolder` returns false because of that mark, and the terminal opens in `~`.
    if (missing) {
      this.change({ kind: 'missingFolder' });
      return this.form.focusFolder();
    }
    const instead = state.missingFolder && { directory: '~' }; // as the sheet has said
    remember(folderKey(state.target), instead ? instead.directory : state.directory.trim());
    // Stored only where a chat was on offer, so starting a shell leaves the earlier preference
    // alone.
    if (offersChat(state)) remember(CHAT_KEY, String(state.chat));
    this.sheet.close();
    // Opens a new panel with the same host and options, filled with the state that was submitted.
    const back = () => new NewTerminalPanel(this.host, { ...this.options, filled: state }).open();
    // `instead` is spread last so that its `~` replaces the directory in `rest`.
    this.options.create({ ...rest, ...chosen, ...instead }, back, typed);
  }

  /** Only what a machine answers at once counts: nobody waits for a folder's name. */
  private async lacksFolder({ target, directory }: NewTerminalRequest): Promise<boolean> {
    const { api, servers } = this.host;
    // No question is sent for an empty folder or the home, for a folder already reported as
    // missing, or without the files feature.
    if (!directory || directory === '~' || this.state.missingFolder || !has('files')) return false;
    const server = target.kind === 'host' ? servers.byAlias(target.alias) : null;
    if (server && servers.stateOf(server) !== 'connected') return false;
    const late = new Promise<null>((resolve) => setTimeout(resolve, FOLDER_PATIENCE, null));
    // Whichever settles first counts. The timeout is not cancelled when the reply wins; resolving
    // later changes nothing.
    const reply = await Promise.race([api.request('files.list', { target, paths: [directory] }), late]);
    // True only if the engine reports an error for exactly this path. A late answer or an error
    // reply counts as a folder that exists.
    return reply !== null && 'ok' in reply && parseFilesList(reply.ok).errors?.[directory] !== undefined;
  }
}

/**
 * The part that both conversation requests share. An empty folder is sent as `~`, and the main
 * account is left out.
 */
const where = (state: SheetState) => ({
  agent: state.agent,
  target: state.target,
  directory: folder(state),
  ...accountParams(state),
});

/**
 * Read once for each panel. Without the agents feature the shell is the only choice, and chat,
 * naming and maestro are off whatever their own features say.
 */
function offerOf(accounts: AgentAccounts): Offer {
  const agents = has('agents');
  return {
    choices: agents ? [...offeredAgents(has('moreAgents')), 'shell'] : ['shell'],
    options: has('terminalOptions'),
    locate: has('resumeSessions'),
    accounts: accounts.enabled,
    chat: agents && has('chat'),
    naming: agents && has('chatNaming'),
    maestro: agents && has('maestro'),
  };
}
