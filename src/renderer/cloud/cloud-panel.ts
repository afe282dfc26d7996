/*
 * Lists the cloud accounts in a side panel, with those that need the person on top, and lets each
 * be placed, edited or logged in. Nothing is cached: each render takes the accounts from the host,
 * sorts them and rebuilds the rows, on mounting, at a fixed interval and whenever `render` is
 * called. Rows, sections and number keys all depend on that one sorted order. Placing and editing
 * close the panel before they run, while logging in leaves it open so that its progress can be
 * seen.
 */
import type { CloudAccount, CloudState } from '../../shared/cloud.ts';
import {
  isAws,
  needsLogin,
  panelOrder,
  remaining,
  splitRole,
  urgency,
  usesAccessKey,
  type CloudUrgency,
} from '../../shared/cloud-rules.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { joined } from '../cards/texts.ts';
import { claim, drawn, h, listen } from '../ui/element.ts';
import { button, onClick } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { showMenu, type MenuEntry } from '../ui/menu.ts';
import { emptyNote, panelHeader, sectionTitle } from '../ui/panel.ts';
import { drawUnpressed } from '../ui/press.ts';
import { walkRows } from '../ui/row-keys.ts';
import { SidePanel } from '../ui/side-panel.ts';
import { onMenu } from '../ui/side-row.ts';
import { span, statusLine } from './clock.ts';
import { drawLock } from './locks.ts';

export interface CloudPanelHost {
  /**
   * While this is null the panel behaves as if there were no accounts.
   */
  state(): CloudState | null;
  /** The workspace on screen has a card of the account. */
  here(account: CloudAccount): boolean;
  /** Puts its card on the canvas, or shows the one that is there. */
  put(account: CloudAccount): void;
  /**
   * Unlike `put` and `edit`, this is called with the panel still open.
   */
  login(account: CloudAccount): void;
  /** null: a new one. */
  edit(account: CloudAccount | null): void;
  close(): void;
}

const ICON = cloudIcon('cloud', 17, { stroke: 1.6 });
/**
 * Texts such as "23 min" grow old without any change of state, so the panel redraws by the clock.
 * They count in minutes, so half a minute keeps them close enough.
 */
const AGES_MS = 30_000;
/**
 * Must match the digits that `key` accepts: rows after the ninth show no number, since no key
 * leads to them.
 */
const DIGITS = 9;

/** All cloud accounts, those that need the person first. */
export class CloudPanel {
  private readonly host: CloudPanelHost;
  private readonly panel: SidePanel;
  private readonly head = h('div');
  private readonly list = h('div', 'cloud-list');

  constructor(host: CloudPanelHost) {
    this.host = host;
    const label = t('Contas na nuvem');
    this.panel = new SidePanel({ name: 'cloud', label, toggle: '[data-cloud-toggle]', close: () => host.close() });
    const { el } = this.panel;
    el.classList.add('cloud-panel');
    const add = button(t('Nova conta'), 'secondary small', () => this.leave(() => host.edit(null)), 'new-account');
    add.prepend(drawn('', cloudIcon('plus', 13, { stroke: 2 })));
    const foot = h('div', 'hp-foot');
    foot.append(add, h('span', 'grow'), h('span', 'hint', t('1–9 põe no canvas')));
    el.append(this.head, this.list, foot);
    walkRows(el, 'button');
    listen(el, 'keydown', (event) => this.key(event));
  }

  mount(parent: HTMLElement): void {
    this.panel.mount(parent);
    this.render();
    this.panel.every(AGES_MS, () => this.render());
  }

  dispose(): void {
    this.panel.dispose();
  }

  /**
   * Sorted anew at each call. `key` and `renderList` both use it, so pressing 3 reaches the row
   * that shows 3 as long as the order has not changed since the last drawing.
   */
  get accounts(): CloudAccount[] {
    return panelOrder(this.host.state()?.accounts ?? []);
  }

  /**
   * Redrawing replaces the buttons, and one replaced between press and release would get no click.
   * The list therefore goes through `drawUnpressed`.
   */
  render(): void {
    this.renderHead(this.accounts.length);
    drawUnpressed(this.list, () => this.renderList());
  }

  private renderList(): void {
    const { accounts, host, list } = this;
    const now = Date.now();
    const rows = accounts.map((account, index) => this.row(account, index + 1, now));
    // The slices below rely on `panelOrder` putting every account that is not "fine" in front.
    // With 5 accounts and 2 waiting, rows 0 and 1 form the first section and rows 2 to 4 the
    // second; the numbers run on from one to the other.
    const waiting = accounts.filter((account) => urgency(account, now) !== 'fine').length;
    const others = accounts.length - waiting;
    // Scroll position and focus have to be read before `replaceChildren`, which takes the focused
    // button out of the document.
    const { scrollTop } = list;
    const focused = document.activeElement as HTMLButtonElement | null;
    const held = list.contains(focused) && focused?.closest<HTMLElement>('.cloud-row')?.dataset.account;
    list.replaceChildren(
      ...notes(host.state()).map((text) => h('div', 'cloud-note', text)),
      ...(waiting > 0 ? [sectionTitle(t('Precisam de você · %lld', waiting)), ...rows.slice(0, waiting)] : []),
      ...(others > 0
        ? [
            sectionTitle(waiting > 0 ? t('As outras · %lld', others) : t('Contas · %lld', others)),
            ...rows.slice(waiting),
          ]
        : []),
      ...(accounts.length > 0 ? [] : [emptyNote(ICON, noAccounts())]),
    );
    list.scrollTop = scrollTop;
    // If the focus was not on a row, it is left where it is: a redraw by the clock must not pull
    // it into the panel.
    if (!held) return;
    const buttons = rows.find((row) => row.dataset.account === held)?.querySelectorAll('button') ?? [];
    // Finds the button of the same name in the same account's new row. It may be gone or disabled,
    // as the login button is during a login; then the row's first button takes the focus, or the
    // panel itself if the account has vanished.
    const again = [...buttons].find(({ name, disabled }) => name === focused?.name && !disabled);
    (again ?? buttons[0] ?? this.panel.el).focus({ preventScroll: true });
  }

  private renderHead(count: number): void {
    const { head, host } = this;
    // The header depends on nothing but the count. Skipping an equal one keeps its close button,
    // and the focus on it, through the regular redraws.
    if (head.dataset.count === String(count)) return;
    head.dataset.count = String(count);
    const header = panelHeader({
      icon: ICON,
      title: t('Contas na nuvem'),
      subtitle:
        count === 1
          ? t('1 conta · vale em todos os workspaces')
          : t('%lld contas · valem em todos os workspaces', count),
      closeTitle: withKeys(t('Fechar (⇧⌘U)')),
      close: () => host.close(),
    });
    head.replaceChildren(header);
  }

  private row(account: CloudAccount, number: number, now: number): HTMLElement {
    const { host } = this;
    const { id, access, name, providerTitle, session, workspaces } = account;
    const level = urgency(account, now);
    const here = host.here(account);
    const el = h('div', 'cloud-row');
    el.dataset.account = id;
    el.dataset.level = level;

    const mark = drawn('cloud-mark', cloudIcon('cloud', 18, { stroke: 1.6 }));
    const dot = h('i', 'dot');
    dot.dataset.tone = toneOf(level) || (session.state === 'valid' ? 'running' : '');
    mark.append(dot);
    const title = h('div', 'cloud-name');
    title.append(h('span', 'cut', name));
    if (here) title.append(h('span', 'cloud-here', t('aqui')));
    title.append(h('span', 'cloud-provider', providerTitle));
    const status = h('div', 'cloud-status cut', statusLine(account, level, now));
    // `access.mode` alone is not enough: the line may be telling of a login instead, or the free
    // time may be over. The text is tested before `drawLock` runs, as that may replace the symbol
    // looked for.
    const isFree = access.mode === 'free' && status.textContent!.startsWith('🔓');
    status.dataset.tone = toneOf(level) || (isFree ? 'free' : '');
    drawLock(status);
    const text = h('span', 'grow');
    text.append(title, h('div', 'cloud-detail cut', detailLine(account)), status);
    const main = h('button', 'cloud-row-main');
    main.type = 'button';
    main.append(mark, text);
    onClick(main, () => this.leave(() => host.put(account)));

    const side = h('div', 'cloud-side');
    side.append(...this.side(account, level, here, number, now));
    if (workspaces > 1) side.append(h('span', 'cloud-count', t('em %lld workspaces', workspaces)));
    el.append(main, side);
    onMenu(el, (at) => showMenu(this.menu(account, here), { at, name: 'cloud-account' }));
    return el;
  }

  /** What the account needs; for one that needs nothing, its number, and a button while the pointer is there. */
  private side(account: CloudAccount, level: CloudUrgency, here: boolean, number: number, now: number): HTMLElement[] {
    const { host } = this;
    const { email, session } = account;
    // An account that needs something gets just the login button, in place of its time and number;
    // its number key works all the same.
    if (needsLogin(session) || level !== 'fine' || !email) {
      // A key with a known email was accepted once, so needing a login now means it was refused,
      // and the button opens the editor. A key not yet checked goes to `login`, which tests it.
      // `loginLabel` makes the same distinction and must change along with this.
      const refused = usesAccessKey(account) && email !== null && needsLogin(session);
      const act = refused ? () => this.leave(() => host.edit(account)) : () => host.login(account);
      const el = button(loginLabel(account, level), 'secondary small', act, 'login');
      el.disabled = session.state === 'loggingIn';
      return [el];
    }
    const label = here ? t('Mostrar') : t('Pôr no canvas');
    const put = button(label, 'secondary small', () => this.leave(() => host.put(account)), 'put');
    const info = h('span', 'cloud-info');
    const left = remaining(account, now) ?? 0;
    // The short form drops minutes beside hours: 5400 seconds show as "1 h". A key has no time to
    // show, and an unknown or spent time leaves the place empty.
    const time = usesAccessKey(account) ? t('chave') : left > 0 ? span(left, true) : '';
    if (time) info.append(h('span', '', time));
    if (number <= DIGITS) info.append(h('kbd', '', String(number)));
    return [put, info];
  }

  private menu(account: CloudAccount, here: boolean): MenuEntry[] {
    const { host } = this;
    const put = here ? t('Mostrar no canvas') : t('Pôr no canvas');
    return [
      { label: t('Editar…'), run: () => this.leave(() => host.edit(account)) },
      { label: put, run: () => this.leave(() => host.put(account)) },
      ...(usesAccessKey(account) ? [] : [{ label: t('Renovar o login'), run: () => host.login(account) }]),
    ];
  }

  /**
   * Closing comes first, so that whatever `run` opens or shows does so after the panel has been
   * told to go.
   */
  private leave(run: () => void): void {
    this.host.close();
    run();
  }

  private key(event: KeyboardEvent): void {
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    // `code` names the physical key, so the number row works even on layouts where digits need
    // Shift. The number pad reports other codes and is not matched.
    const [, digit] = /^Digit([1-9])$/.exec(event.code) ?? [];
    if (!digit) return;
    // Claimed before the account is looked up, so a digit without a row is taken too and simply
    // does nothing.
    claim(event);
    const account = this.accounts[Number(digit) - 1];
    if (account) this.leave(() => this.host.put(account));
  }
}

/**
 * Gives an empty string for "fine", which lets callers add their own fallback with `||`.
 */
const toneOf = (level: CloudUrgency): string => (level === 'ended' ? 'error' : level === 'soon' ? 'waiting' : '');

/**
 * An account without an email has never been signed in, so that is tested before the level. What
 * remains is either over ("ended") or about to be, which reads as renewing.
 */
function loginLabel(account: CloudAccount, level: CloudUrgency): string {
  if (usesAccessKey(account)) {
    return account.email !== null && needsLogin(account.session) ? t('Trocar a chave…') : t('Testar');
  }
  if (!account.email) return t('Entrar');
  return level === 'ended' ? t('Entrar de novo') : t('Renovar');
}

const noAccounts = (): string =>
  t(
    'Nenhuma conta ainda. Cada conta fica logada à parte (o gcloud e o ~/.aws deste computador não mudam), em todos os workspaces: crie uma em “Nova conta”.',
  );

/** Tools that the accounts need and this computer lacks. */
function notes(state: CloudState | null): string[] {
  if (!state) return [];
  if (!state.supported) return [t('As contas na nuvem ainda não funcionam no Windows.')];
  const { accounts, tools } = state;
  // An empty list counts as Google unless the AWS CLI is known to be there. With no accounts and
  // both tools missing, only the gcloud note appears, as the AWS one needs an AWS account.
  const hasGoogle = accounts.some((account) => !isAws(account)) || (accounts.length === 0 && tools.aws !== true);
  // Compared with `false` on purpose: a tool not yet looked for is no reason for a note.
  return [
    ...(hasGoogle && tools.gcloud === false
      ? [t('O gcloud não está instalado neste computador. Instale o Google Cloud SDK e abra esta lista de novo.')]
      : []),
    ...(accounts.some(isAws) && tools.aws === false
      ? [t('O AWS CLI não está instalado neste computador. Instale a versão 2 e abra esta lista de novo.')]
      : []),
  ];
}

/** Who is signed in, and where they work. */
export function detailLine(account: CloudAccount): string {
  const { aws, email, project, region } = account;
  if (usesAccessKey(account)) return joined(t('chave …%@', aws?.accessKeyId?.slice(-4) ?? ''), region ?? '');
  const person = email || t('sem login');
  if (!isAws(account)) return joined(person, project ?? '');
  // With a role, account and role are shown and the region is left out; the region appears only
  // when `project` does not hold a role.
  const role = splitRole(project);
  return joined(person, role ? `${role.account} / ${role.role}` : (region ?? ''));
}

/** The accessible name of the button that opens the panel. */
export function cloudHelp(level: CloudUrgency, count: number): string {
  // The most pressing state wins: the count of accounts is told only when no session has ended or
  // is about to.
  if (level === 'ended') return withKeys(t('Contas na nuvem (⇧⌘U): uma sessão venceu'));
  if (level === 'soon') return withKeys(t('Contas na nuvem (⇧⌘U): uma sessão vence logo'));
  return withKeys(count === 0 ? t('Contas na nuvem (⇧⌘U)') : t('Contas na nuvem (⇧⌘U): %lld logadas', count));
}
