/*
 * Draws one cloud account as a card on the canvas and sends what the person does there to the
 * host. The constructor builds the elements once, joins `host.cards` and paints; after that,
 * painting goes through `refresh`, which looks the account up by id and hands it to the `show…`
 * methods with a single reading of the clock. The card keeps no copy of the account. Clicks call
 * the host, and their effect shows at the next `refresh`, once the host gives back a changed
 * account.
 */
import { type CloudAccount, type CloudMode, MODES } from '../../shared/cloud.ts';
import {
  effectiveMode,
  isAws,
  needsLogin,
  providerLine,
  remaining,
  roleText,
  urgency,
  usesAccessKey,
} from '../../shared/cloud-rules.ts';
import { graphemes } from '../../shared/graphemes.ts';
import { report } from '../../shared/report.ts';
import type { Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { CardView } from '../cards/card.ts';
import { byId, drawn, h } from '../ui/element.ts';
import { button, onClick, Segmented } from '../ui/forms.ts';
import { cloudIcon, treeIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import type { CloudCardHost } from './card-host.ts';
import { avatarColor, modeTitle } from './clock.ts';
import { CommandLog } from './command-log.ts';
import { FreeBalloon } from './free-balloon.ts';
import { drawLock } from './locks.ts';
import { loadingMenu, projectMenu } from './project-menu.ts';
import { accessFace, sessionFace } from './session-face.ts';

/**
 * In seconds: `sessionHours` is brought to the unit of `remaining` before one is divided by the
 * other.
 */
const HOUR = 3600;
/** Less could not be seen. */
const LEAST_SHARE = 0.02;

/** One cloud account on a canvas: who is signed in, until when, and what the agents joined to the card may do. */
export class CloudCard extends CardView {
  private readonly host: CloudCardHost;
  private readonly main = h('div', 'cloud-main');
  private readonly gone = h('div', 'cloud-gone');
  private readonly avatar = h('span', 'cloud-avatar');
  private readonly person = h('div', 'cloud-person cut');
  private readonly provider = h('div', 'cloud-provider cut');
  /**
   * A click handler cannot wait for the promise, so a failure while projects are loading has to be
   * passed to `report` here.
   */
  private readonly project = chip('project', () => void this.chooseProject().catch(report));
  private readonly region = chip('region');
  private readonly session = h('span', 'grow cut');
  private readonly sessionButton = button('', 'secondary small', () => this.sessionAction(), 'session');
  private readonly bar = h('div', 'cloud-bar');
  private readonly barFill = h('i');
  private readonly mode: Segmented;
  private readonly access = h('span', 'grow cut');
  private readonly lock = button(t('Trancar'), 'secondary small', () => this.setMode('ask'), 'lock');
  private readonly log = new CommandLog();
  private readonly footText = h('span', 'cut');
  /**
   * Null while none is open. `setMode` fills it, and the balloon's own `closed` callback empties
   * it.
   */
  private balloon: FreeBalloon | null = null;

  /**
   * The field initialisers run straight after `super`, before `host` is set. That works because
   * their callbacks read `this.host` only when clicked. The mode begins as "ask" merely until the
   * `refresh` at the end puts in the account's real one.
   */
  constructor(node: Node, host: CloudCardHost) {
    super(node);
    this.host = host;
    this.mode = new Segmented(
      MODES.map((mode) => ({ value: mode, label: modeTitle(mode) })),
      'ask',
      'mode',
    );
    this.mode.el.ariaLabel = t('Agentes ligados');
    for (const segment of this.mode.buttons.values()) drawLock(segment);
    this.mode.onChange = (mode) => this.setMode(mode as CloudMode);
    this.build();
    // Membership lasts as long as the card: `dispose` takes it out again, or the set would go on
    // holding a card that is no longer used.
    host.cards.add(this);
    this.refresh();
  }

  get accountId(): string {
    return this.node.cloud?.account ?? '';
  }

  /**
   * Static chips are buttons too, but they do nothing when pressed, so they are left out here and
   * do not keep the pointer from the card.
   */
  override ownsPointer(target: Element): boolean {
    return target.closest('.content button:not(.static)') !== null;
  }

  override updated(): void {
    this.refresh();
  }

  /**
   * The balloon is opened in the app's root element, not inside the card, so removing the card
   * would leave it on screen; it has to be closed by hand.
   */
  override dispose(): void {
    this.host.cards.delete(this);
    this.balloon?.close();
    super.dispose();
  }

  /** The account has changed, or time has gone on. */
  refresh(): void {
    // Three cases follow. With an account, `main` shows. With null, `gone` shows, with its button
    // to take the card away. With undefined both stay hidden and the foot is blank, so a card does
    // not claim its account was removed before the engine has answered.
    const account = this.host.account(this.accountId);
    this.main.hidden = !account;
    this.gone.hidden = account !== null;
    if (!account) {
      this.footText.textContent = account === null ? t('conta removida') : '';
      this.ico.dataset.tone = '';
      return;
    }
    const now = Date.now();
    const level = urgency(account, now);
    const calm = account.session.state === 'valid' ? 'running' : '';
    // Urgency goes first. An account with no urgency is "running" only if its session is valid;
    // one that is merely unreachable, for example, gets no tone.
    this.ico.dataset.tone = level === 'ended' ? 'error' : level === 'soon' ? 'waiting' : calm;
    // The account's name wins over the node's title. An input in the tab means that a name is
    // being typed there, and setting the title then would disturb it.
    if (this.node.title !== account.name && !this.tab.querySelector('input')) this.setTitle(account.name);
    const { workspaces, providerTitle } = account;
    const placed = workspaces === 1 ? t('em 1 workspace') : t('em %lld workspaces', workspaces);
    this.footText.textContent = `${providerTitle} · ${placed}`;
    this.showPerson(account);
    this.showPlace(account);
    this.showSession(account, now);
    this.showAccess(account, now);
    this.log.show(account.log);
  }

  private build(): void {
    const { content, main, gone } = this;
    this.ico.innerHTML = markup(cloudIcon('cloud', 17, { stroke: 1.6 }));
    content.classList.add('cloud');
    const names = h('div', 'grow');
    names.append(this.person, this.provider);
    this.bar.append(this.barFill);
    main.append(
      line('cloud-who', this.avatar, names),
      line('cloud-chips', this.project, this.region),
      line('cloud-session', this.session, this.sessionButton),
      this.bar,
      h('div', 'cloud-heading', t('Agentes ligados')),
      this.mode.el,
      line('cloud-access', this.access, this.lock),
      this.log.el,
    );
    // `main` and `gone` are both put in the content for good; `refresh` switches between them with
    // `hidden` and builds nothing anew.
    gone.append(
      h('div', '', t('Esta conta saiu das Contas na nuvem.')),
      button(t('Tirar do canvas'), 'secondary small', () => this.host.remove(this), 'gone'),
    );
    const foot = h('div', 'card-foot');
    foot.append(drawn('ico', cloudIcon('cloud', 15, { stroke: 1.6 })), this.footText);
    content.append(main, gone, foot);
  }

  private showPerson(account: CloudAccount): void {
    const { email, name } = account;
    // An AWS identity is cut to what follows its last slash: "arn:…:assumed-role/Admin/ana" gives
    // "ana". Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole
    // text. The short form feeds only the avatar; the line beside it shows the full value.
    const person = email?.startsWith('arn:') ? email.slice(email.lastIndexOf('/') + 1) : (email ?? name);
    // Split by graphemes, since indexing the string could cut an emoji or a letter with combining
    // accents in half.
    this.avatar.textContent = (graphemes(person)[0] ?? '').toUpperCase();
    this.avatar.style.backgroundColor = avatarColor(person);
    this.person.textContent = email ?? t('Sem login ainda');
    this.provider.textContent = providerLine(account);
  }

  private showPlace(account: CloudAccount): void {
    const { aws, project, region } = account;
    this.project.hidden = isAws(account) && aws?.auth === 'login';
    if (usesAccessKey(account)) {
      setChip(this.project, 'key', t('chave …%@', aws?.accessKeyId?.slice(-4) ?? ''), t('A chave de acesso da conta'));
    } else if (isAws(account)) {
      const role = roleText(account);
      const use = t('Conta e papel que o aws usa quando o comando não diz');
      setChip(this.project, 'layers', role ?? t('Escolher conta e papel'), role ? `${role} · ${use}` : use);
    } else {
      const use = t('Projeto que o gcloud usa quando o comando não diz qual');
      setChip(this.project, 'layers', project || t('Escolher projeto'), use);
    }
    // Set at every refresh, because the same chip serves all kinds of account: a key can only be
    // read, while a project or role can be chosen.
    setStatic(this.project, usesAccessKey(account));
    this.region.hidden = !region;
    setChip(this.region, 'pin', region ?? '', t('Região padrão'));
  }

  private showSession(account: CloudAccount, now: number): void {
    const { line: text, tone, action } = sessionFace(account, now);
    this.session.textContent = text;
    this.session.dataset.tone = tone;
    this.sessionButton.hidden = !action;
    if (action) this.sessionButton.textContent = action.label;
    this.sessionButton.className = `kest-button small ${action?.primary ? 'primary' : 'secondary'}`;
    // No known end counts as 0 seconds left, which hides the bar below.
    const left = remaining(account, now) ?? 0;
    const whole = (account.sessionHours ?? 0) * HOUR;
    this.bar.hidden = left <= 0 || whole <= 0 || needsLogin(account.session);
    // With 2 of 8 hours left, 7200 / 28800 fills 25%. With 5 minutes left the share is about 1%
    // and is raised to 2%; more time than `whole` stops at 100%. If `whole` is 0 the division
    // gives no usable width, but the bar is hidden then.
    this.barFill.style.width = `${Math.min(1, Math.max(LEAST_SHARE, left / whole)) * 100}%`;
    this.bar.dataset.tone = urgency(account, now) === 'soon' ? 'waiting' : 'running';
  }

  private showAccess(account: CloudAccount, now: number): void {
    // Worked out for `now`, not read from `access.mode`, so that segments, text and lock button
    // all follow the mode in force at this moment.
    const mode = effectiveMode(account.access, now);
    const { line: text, title } = accessFace(account, now);
    this.mode.set(mode);
    this.mode.el.dataset.mode = mode;
    this.access.textContent = text;
    // Must come after the text is set: assigning `textContent` replaces all children, and would
    // wipe out a lock drawn earlier.
    drawLock(this.access);
    this.access.dataset.tone = mode === 'free' ? 'free' : '';
    tip(this.access, { title: title || text });
    this.lock.hidden = mode !== 'free';
  }

  private sessionAction(): void {
    const { host, accountId } = this;
    // Looked up again at the click, as the account may have changed or gone since the button was
    // drawn.
    const account = host.account(accountId);
    if (!account) return;
    // The order matters: a login under way can only be cancelled. An expired access key leads to
    // the editor, because logging in again with the same key would not renew it; all else starts a
    // login.
    if (account.session.state === 'loggingIn') host.cancelLogin();
    else if (usesAccessKey(account) && account.session.state === 'expired') host.edit(accountId);
    else host.login(accountId);
  }

  private async chooseProject(): Promise<void> {
    const { host, accountId } = this;
    const account = host.account(accountId);
    // Among AWS accounts only those with "sso" have a list to choose from. Google accounts pass.
    if (!account || (isAws(account) && account.aws?.auth !== 'sso')) return;
    // Measured before the wait, so that the loading menu and the one replacing it open at the same
    // place.
    const at = this.project.getBoundingClientRect();
    const choose = (project: string): void => host.setProject(accountId, project);
    if (account.projects?.length) return projectMenu(account, account.projects, at, choose);
    const loading = loadingMenu(account, at);
    const projects = await host.projects(accountId);
    // A loading menu no longer in the document was closed by the person meanwhile; opening the
    // list then would bring back what they dismissed.
    if (projects.length > 0 && loading.isConnected) projectMenu(account, projects, at, choose);
  }

  /** The mode shown stays until the account has another one. A free time is asked about first. */
  private setMode(mode: CloudMode): void {
    const { host, accountId } = this;
    const account = host.account(accountId);
    if (!account) return;
    // Closing comes before a new balloon is stored. The other way round, the old one's `closed`
    // callback would set the field to null and lose track of the new one.
    this.balloon?.close();
    // Puts the segments back to the account's mode. If the person then closes the balloon without
    // agreeing, nothing needs undoing.
    this.mode.set(effectiveMode(account.access));
    // Leaving free mode carries the present `askDestructive` along, so that changing the mode does
    // not alter that choice.
    if (mode !== 'free') return host.setAccess(accountId, mode, { askDestructive: account.access.askDestructive });
    const anchor = this.mode.buttons.get('free')!;
    this.balloon = new FreeBalloon(account, () => anchor.getBoundingClientRect(), {
      free: (terms) => host.setAccess(accountId, 'free', terms),
      closed: () => (this.balloon = null),
    }).open(byId('app') ?? document.body);
  }
}

function line(className: string, ...parts: readonly HTMLElement[]): HTMLElement {
  const el = h('div', className);
  el.append(...parts);
  return el;
}

function chip(name: string, run?: () => void): HTMLButtonElement {
  const el = h('button', 'cloud-chip');
  el.type = 'button';
  el.name = name;
  if (run) onClick(el, run);
  else setStatic(el, true);
  return el;
}

/** It only tells something. */
function setStatic(el: HTMLButtonElement, on: boolean): void {
  // `ownsPointer` looks for this class, so it decides about the pointer as well as the looks. The
  // tab index takes the chip out of the keyboard's path in the same step.
  el.classList.toggle('static', on);
  el.tabIndex = on ? -1 : 0;
}

function setChip(el: HTMLButtonElement, symbol: string, label: string, title: string): void {
  const arrows = drawn('cloud-chip-more', treeIcon('updown', 12));
  el.replaceChildren(drawn('', cloudIcon(symbol, 14)), h('span', 'cut', label), arrows);
  tip(el, { title }, `${label}: ${title}`);
}
