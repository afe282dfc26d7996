// The person's accounts at cloud providers, as the engine last told of them: their button, their panel and their cards all
// show this one state.

import {
  CLOUD_CARD_SIZE,
  parseCloudAccount,
  parseCloudState,
  parseProjects,
  type CloudAccount,
  type CloudAccountInput,
  type CloudProject,
  type CloudState,
} from '../../shared/cloud.ts';
import { usesAccessKey, worstUrgency } from '../../shared/cloud-rules.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import { fieldsOf, obj } from '../../shared/validate.ts';
import { t } from '../base/i18n.ts';
import { logged } from '../base/logged.ts';
import { h } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { ask } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import { AccountSheet } from './account-sheet.ts';
import type { CloudCard } from './card.ts';
import type { CloudCardHost } from './card-host.ts';
import { cloudHelp, CloudPanel } from './cloud-panel.ts';
import type { CloudHost } from './host.ts';

/**
 * Texts such as the time left change with no news from the engine, so everything is redrawn every
 * 30 seconds.
 */
const CLOCK_MS = 30_000;
const LOOK_MS = 50;
/**
 * 40 looks of 50 ms: put() waits about two seconds at most for a new card.
 */
const LOOKS = 40;

/**
 * Engine states come in through receive(), which replaces the state whole and calls render(); that
 * passes it on to the button, the panel, the cards and the open sheets. What the person does goes
 * out as a request and mostly changes nothing here: the screen follows when the next state
 * arrives. The exception is save(), which adds a new account by itself.
 */
export class CloudController {
  enabled = false;
  /** The engine knows AWS too. */
  aws = false;
  /**
   * null means that nothing is known, before the first state and after switching off. A state with
   * no accounts is something else, and the card host keeps the two apart.
   */
  state: CloudState | null = null;
  readonly button = iconButton(
    cloudIcon('cloud', 17, { stroke: 1.6 }),
    TIPS.cloud(),
    () => this.togglePanel(),
    'cloud',
  );
  readonly cards: CloudCardHost;
  private readonly host: CloudHost;
  private readonly dot = h('i', 'dot');
  /**
   * The change callbacks of account sheets. Each is taken out by the function that watch()
   * returned for it.
   */
  private readonly watchers = new Set<() => void>();
  private panel: CloudPanel | null = null;
  private clock = 0;

  constructor(host: CloudHost) {
    this.host = host;
    this.cards = this.cardHost();
    this.button.classList.add('cloud-button');
    this.button.dataset.cloudToggle = '';
    this.button.hidden = true;
    this.button.append(this.dot);
  }

  setEnabled(on: boolean): void {
    // Without this, a repeated call would restart the clock and notify the host for nothing.
    if (on === this.enabled) return;
    this.enabled = on;
    this.button.hidden = !on;
    clearInterval(this.clock);
    if (on) this.clock = window.setInterval(() => this.render(), CLOCK_MS);
    else {
      this.closePanel();
      // Dropped so that switching on again begins with nothing known instead of with old logins.
      this.state = null;
    }
    this.render();
    this.host.changed();
  }

  /**
   * Asks for the state instead of waiting for an event. An error reply leaves the present state as
   * it is and shows no toast. receive() checks enabled once more, as it may have changed during
   * the wait.
   */
  async load(): Promise<void> {
    if (!this.enabled) return;
    const reply = await this.host.api.request('cloud.list', {});
    if ('ok' in reply) this.receive(reply.ok);
  }

  receive(payload: unknown): void {
    // A payload that gives no state leaves the last one in place, so one bad event does not empty
    // the screen.
    const state = this.enabled && logged('cloud.changed', () => parseCloudState(payload));
    if (!state) return;
    this.state = state;
    this.render();
  }

  account(id: string): CloudAccount | null {
    return this.state?.accounts.find((account) => account.id === id) ?? null;
  }

  /** Time has gone on, the state is another one, or another workspace came on screen. */
  render(): void {
    const accounts = this.state?.accounts ?? [];
    const level = worstUrgency(accounts);
    this.dot.hidden = level === 'fine';
    // Only “ended” is drawn as an error; every other level that shows the dot counts as waiting.
    this.dot.dataset.tone = level === 'ended' ? 'error' : 'waiting';
    this.button.classList.toggle('quiet', accounts.length === 0);
    this.button.classList.toggle('open', this.panel !== null);
    tip(this.button, TIPS.cloud(), cloudHelp(level, accounts.length));
    this.panel?.render();
    for (const card of this.cards.cards) card.refresh();
    for (const changed of this.watchers) changed();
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
    const { host } = this;
    if (!this.enabled || this.panel) return;
    // Comes before the panel is made: should it lead back to closePanel(), that finds no panel and
    // does nothing.
    host.closeOthers();
    this.panel = new CloudPanel({
      state: () => this.state,
      // Looked up at each call, so the answer follows the workspace on screen and not the one from
      // when the panel was opened.
      here: ({ id }) => host.current()?.store.view.nodes.some((node) => node.cloud?.account === id) === true,
      put: ({ id }) => void this.put(id).catch(report),
      login: ({ id }) => void this.login(id).catch(report),
      edit: (account) => this.edit(account),
      close: () => this.closePanel(),
    });
    this.panel.mount(host.parent);
    this.render();
    host.changed();
    this.check();
  }

  closePanel(): void {
    if (!this.panel) return;
    this.panel.dispose();
    // Must be null before render(), which would otherwise draw the disposed panel and leave the
    // button marked as open.
    this.panel = null;
    this.render();
    this.host.changed();
  }

  // accounts

  /** How the logins are, and which tools this computer has by now. What the engine finds comes as an event. */
  private check(): void {
    // Does not go through request(), so a failed check is reported without a toast.
    this.host.api.request('cloud.check', { minimumInterval: 60 }).catch(report);
  }

  /** Puts the account's card on the workspace on screen, or shows the one that is there. */
  async put(id: string): Promise<void> {
    const { host } = this;
    const board = host.current();
    if (!board || !this.account(id)) return;
    // This search keeps the account to one card in a workspace: a second put() shows the first
    // card instead of adding another.
    const there = board.store.view.nodes.find((node) => node.cloud?.account === id);
    if (there) return host.show(board, there.id);
    const frame = host.freeFrame(board, CLOUD_CARD_SIZE);
    const outcome = await board.store.intent({ kind: 'createCloudCard', frame, account: id });
    const card = outcome.status === 'ok' ? outcome.created[0] : undefined;
    if (card === undefined) return;
    // The intent can be answered before the board has made the card, so its map is looked at every
    // 50 ms. When the looks run out, show() is called all the same.
    for (let look = 0; look < LOOKS && !board.cards.has(card); look++) {
      await new Promise((done) => setTimeout(done, LOOK_MS));
    }
    host.show(board, card);
  }

  /** null: a new one. */
  edit(account: CloudAccount | null): void {
    if (!this.enabled) return;
    this.check();
    // The sheet gets functions and not values, so it reads the state as it is at that moment, also
    // after its own save has changed it.
    new AccountSheet(
      {
        state: () => this.state,
        aws: () => this.aws,
        save: (input) => this.save(input),
        // The secret goes straight into the request and is not kept here. The sheet learns only
        // whether the engine took it.
        setSecret: async (id, secret) => 'ok' in (await this.request('cloud.setSecret', { id, secret })),
        login: (id) => this.login(id),
        cancelLogin: () => this.cancelLogin(),
        remove: (one) => this.remove(one),
        put: (id) => void this.put(id).catch(report),
        watch: (changed) => {
          this.watchers.add(changed);
          return () => this.watchers.delete(changed);
        },
      },
      account,
    );
  }

  /** The browser asks the person. Answers who has signed in. */
  private async login(id: string): Promise<string | null> {
    const reply = await this.request('cloud.login', { id });
    // A failed login and one that names no email both give null; the failure has already been
    // shown by request().
    const { email } = fieldsOf('ok' in reply ? reply.ok : null);
    return typeof email === 'string' ? email : null;
  }

  private cancelLogin(): void {
    this.host.api.request('cloud.cancelLogin', {}).catch(report);
  }

  private async save(account: CloudAccountInput): Promise<CloudAccount | null> {
    const reply = await this.request('cloud.save', { account });
    if ('err' in reply) return null;
    const saved = logged('cloud.save', () => parseCloudAccount(obj(reply.ok, 'cloud.save').account));
    // Read after the wait, so that a state which came meanwhile is the one extended: with acme
    // known and nova saved, it becomes acme, nova. An account already listed is left alone, so an
    // edit shows with the engine's next state.
    const { state } = this;
    // the sheet looks for it before the engine's next state arrives
    if (saved && state && !this.account(saved.id)) this.state = { ...state, accounts: [...state.accounts, saved] };
    return saved;
  }

  private async remove(account: CloudAccount): Promise<boolean> {
    const chosen = await ask({
      icon: cloudIcon('warning', 20, { stroke: 1.6 }),
      title: t('Apagar a conta “%@”?', account.name),
      message: usesAccessKey(account)
        ? t(
            'A chave sai do cofre deste computador. Os cartões dela, em todos os workspaces, passam a dizer que ela saiu.',
          )
        : t('O login dela sai deste computador. Os cartões dela, em todos os workspaces, passam a dizer que ela saiu.'),
      name: 'delete-cloud-account',
      danger: true,
      buttons: [{ label: t('Apagar'), kind: 'danger', name: 'confirm' }],
      cancel: t('Cancelar'),
    });
    // ask() answers with the index of the button pressed. 0 is the delete button; with any other
    // answer nothing is sent.
    return chosen === 0 && 'ok' in (await this.request('cloud.delete', { id: account.id }));
  }

  private async projects(id: string): Promise<readonly CloudProject[]> {
    const reply = await this.request('cloud.projects', { id });
    // A refusal and an unreadable reply both end as an empty list, so callers have no error case
    // to handle.
    return ('ok' in reply && logged('cloud.projects', () => parseProjects(reply.ok))) || [];
  }

  /** The person hears what failed. */
  private async request(method: string, params: object): Promise<EngineReply> {
    // An error reply is shown and then still returned, so callers must look for it. A rejected
    // promise is not caught here but goes on to the caller.
    const reply = await this.host.api.request(method, params);
    if ('err' in reply) this.host.toast(reply.err.msg, 'error');
    return reply;
  }

  private cardHost(): CloudCardHost {
    // Nobody waits for the outcome and nothing is changed ahead of it, so a refused change leaves
    // the card as it was.
    const send = (method: string, params: object): void => void this.request(method, params).catch(report);
    return {
      cards: new Set<CloudCard>(),
      // undefined while no state is known, null when the state is known and lacks the account.
      // Only the second lets a card say that its account has gone.
      account: (id) => (this.state ? this.account(id) : undefined),
      login: (id) => void this.login(id).catch(report),
      cancelLogin: () => this.cancelLogin(),
      setAccess: (id, mode, terms) => send('cloud.setAccess', { id, mode, ...terms }),
      setProject: (id, project) => send('cloud.setProject', { id, project }),
      projects: (id) => this.projects(id),
      remove: (card) => {
        const board = this.host.current();
        // Compares the card object and not just its id, so a card that the board on screen does
        // not hold removes nothing there.
        if (board?.cards.get(card.id) === card) this.host.remove(board, card.id);
      },
      edit: (id) => this.edit(this.account(id)),
    };
  }
}
