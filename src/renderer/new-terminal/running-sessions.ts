// The sessions that run on a machine already, below the form of the New terminal sheet: which of them are cards, which hold
// agents that were started outside, and the ways to bring, show or end each.

import type { Disposer } from '../../shared/disposers.ts';
import { FilePath } from '../../shared/file-paths.ts';
import { report } from '../../shared/report.ts';
import { parseSessionList, type SessionList, type TmuxSession } from '../../shared/running-sessions.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import type { EngineApi } from '../base/api.ts';
import { parsed } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { remember, remembered } from '../base/remember.ts';
import { withKeys } from '../base/shortcuts.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { icon, ICONS, setupIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { pathText } from '../ui/path-text.ts';
import { drawUnpressed } from '../ui/press.ts';
import { confirm } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';

/**
 * The section draws the rows and asks its own questions, but leaves the canvas, the surrounding
 * sheet and the installing of tmux to this host.
 */
export interface SessionsHost {
  readonly api: EngineApi;
  placeName(target: Target): string;
  /**
   * Null leaves the workspace out of the hint on the button that leads to the card.
   */
  workspaceName(workspace: string): string | null;
  /** Goes to a card. */
  show(workspace: string, node: string): void;
  /** Brings a session onto the canvas, its agent converted if asked. */
  bring(target: Target, session: TmuxSession, convert: boolean): Promise<void>;
  /** Leads the person to installing tmux on this computer. */
  installTmux?(): void;
  /** Closes the sheet that this stands in. */
  close(): void;
  /** Opens such a sheet again on that machine. */
  reopen(target: Target): void;
  /** The home folders that are known of a machine. */
  homes(target: Target): readonly string[];
  /**
   * The returned disposer is kept by the section and run in `dispose`.
   */
  onSessionsChanged(listener: () => void): Disposer;
}

/**
 * Keys under which the two switches of the section are remembered, as '1' for on and '0' for off.
 */
const COLLAPSED = 'sessionsCollapsed';
const CONVERT = 'convertOnBring';

/**
 * The fallback counts just while nothing is stored; a stored value other than '1' means off. So
 * `flag(CONVERT, true)` is true until the box is first cleared, which stores '0' and makes it
 * false from then on.
 */
const flag = (key: string, fallback: boolean) => {
  const stored = remembered(key);
  return stored === null ? fallback : stored === '1';
};

/**
 * `setTarget` starts the first load, since the constructor merely listens. A load writes its
 * answer into the fields and the whole section is then redrawn from them, so a change of state
 * shows once `render` has run.
 */
export class SessionsSection {
  readonly el = h('section', 'sessions-section');
  private readonly host: SessionsHost;
  private readonly stop: Disposer;
  private target: Target = LOCAL;
  /**
   * Null until a machine has answered, and again after a failed answer. `content` reads null
   * without a failure as still connecting, which differs from a list with no sessions.
   */
  private list: SessionList | null = null;
  private failure: string | null = null;
  private loading = false;
  /** Something changed while the list was on its way. */
  private outdated = false;
  /**
   * Once the engine has answered 'unsupported', `reload` asks nothing more and the section stays
   * hidden, also after `setTarget`.
   */
  private unsupported = false;
  private collapsed = flag(COLLAPSED, false);
  private convertOnBring = flag(CONVERT, true);
  /**
   * Number of the newest request. An answer that comes back under an older number is dropped.
   */
  private request = 0;

  constructor(host: SessionsHost) {
    this.host = host;
    // A change during a load is merely noted, and `load` asks once more when its answer is in.
    // Three changes during one request thus cost one further request, not three.
    this.stop = host.onSessionsChanged(() => {
      if (this.loading) this.outdated = true;
      else this.reload();
    });
  }

  /**
   * The old list goes at once, because the buttons in its rows would otherwise act on the new
   * machine with sessions of the old one. A load still under way needs no cancelling: the new
   * request number makes its answer stale.
   */
  setTarget(target: Target): void {
    this.target = target;
    this.list = null;
    this.failure = null;
    this.reload();
  }

  dispose(): void {
    this.stop();
    this.request++; // an answer under way has nobody to show it to
  }

  private reload(): void {
    if (!this.unsupported) void this.load().catch(report);
  }

  private async load(): Promise<void> {
    // Taken before the wait and compared after it, so that of two overlapping loads the later one
    // wins, whichever answer arrives first.
    const request = ++this.request;
    this.loading = true;
    // Cleared before the request goes out, so that a change from here on counts as not yet seen by
    // the answer.
    this.outdated = false;
    this.render();
    const reply = parsed(await this.host.api.request('sessions.list', { target: this.target }), parseSessionList);
    // This has to come before any field is written: `loading` and `outdated` now belong to the
    // newer request, and clearing them here would stop its spinner too early.
    if (request !== this.request) return;
    this.loading = false;
    if ('err' in reply) {
      this.unsupported = reply.err.code === 'unsupported';
      this.failure = reply.err.msg;
      this.list = null;
    } else {
      this.list = reply.ok;
      this.failure = null;
    }
    this.render();
    if (this.outdated) this.reload();
  }

  private render(): void {
    drawUnpressed(this.el, () => this.draw());
  }

  /**
   * Replacing the children takes the focus away from whatever held it, so the name of the focused
   * control is noted first and the new control of that name in the head gets the focus back.
   */
  private draw(): void {
    this.el.hidden = this.unsupported;
    if (this.unsupported) return this.el.replaceChildren();
    const focused = (this.el.ownerDocument.activeElement as HTMLButtonElement | null)?.name;
    // A focused field in the form above has a name too; without the check for containment a redraw
    // could pull the focus out of it.
    const held = focused && this.el.contains(this.el.ownerDocument.activeElement) ? focused : undefined;
    this.el.replaceChildren(this.head(), ...(this.collapsed ? [] : [...this.notices(), ...this.content()]));
    // The search stays within the head because the buttons in the rows repeat their names: 'end'
    // is there once per session and would not tell which row was meant.
    if (held) this.el.querySelector<HTMLElement>(`.list-head [name="${held}"]`)?.focus({ preventScroll: true });
  }

  private head(): HTMLElement {
    const { list, target } = this;
    // Without a list the title counts 0, also while the first answer is awaited.
    const sessions = list?.sessions ?? [];
    const title =
      target.kind === 'host'
        ? t('Já rodando neste servidor · %lld', sessions.length)
        : t('Já rodando neste computador · %lld', sessions.length);
    const head = h('div', 'list-head');
    head.append(h('span', 'kest-label', title));
    // The box concerns sessions started outside, so it appears when the list holds at least one of
    // them.
    if (sessions.some(({ external }) => external)) head.append(this.convertBox());
    const reload = iconButton(
      setupIcon('reload', 14),
      { title: t('Atualizar') },
      () => this.reload(),
      'sessions-reload',
    );
    if (this.loading) reload.replaceChildren(h('span', 'spinner'));
    reload.disabled = this.loading;
    const chevron = this.collapsed ? icon('chevronDown', 14) : setupIcon('chevronUp', 14);
    const foldTitle = this.collapsed ? t('Mostrar') : t('Recolher');
    const fold = iconButton(chevron, { title: foldTitle }, () => this.fold(), 'sessions-fold');
    fold.ariaExpanded = String(!this.collapsed);
    head.append(reload, fold);
    return head;
  }

  private convertBox(): HTMLElement {
    const el = h('label', 'convert-on-bring');
    const box = h('input');
    box.type = 'checkbox';
    box.name = 'convert-on-bring';
    box.checked = this.convertOnBring;
    // The redraw is needed because the rows depend on this choice: the button of an outside agent
    // changes between 'Trazer e converter' and 'Trazer'.
    listen(box, 'change', () => {
      this.convertOnBring = box.checked;
      remember(CONVERT, box.checked ? '1' : '0');
      this.render();
    });
    const hint = has('moreAgents')
      ? t(
          'Agentes abertos fora do Kestrun entram com alertas, retomada e, onde houver, chat (⌘J): a mesma conversa, reaberta quando o agente parar',
        )
      : t(
          'Claude Code e Codex abertos fora do Kestrun entram com alertas, chat (⌘J) e retomada: a mesma conversa, reaberta quando o agente parar',
        );
    const name = t('Converter agentes ao trazer');
    tip(el, { title: withKeys(hint) }, name);
    el.append(box, name);
    return el;
  }

  /**
   * Folding leaves out the notices and rows but not the head. Loads go on meanwhile, so the count
   * in the title keeps up with changes.
   */
  private fold(): void {
    this.collapsed = !this.collapsed;
    remember(COLLAPSED, this.collapsed ? '1' : '0');
    this.render();
  }

  private notices(): HTMLElement[] {
    const notices = this.failure === null ? [] : [notice(this.failure, 'failed')];
    // Compared with false on purpose: without a list the value is undefined, and nothing may be
    // said about tmux before the machine has answered.
    if (this.list?.tmux !== false) return notices;
    const text =
      this.target.kind === 'host'
        ? t('tmux não está instalado aqui: as sessões não sobrevivem a quedas.')
        : t('tmux não está instalado neste computador: as sessões não sobrevivem a fechar o app.');
    const el = notice(text, 'waiting');
    // Held in a constant so that the check for its presence still counts inside the closure below.
    // It is then called apart from the host, so an implementation cannot rely on `this`.
    const { installTmux } = this.host;
    if (this.target.kind === 'local' && installTmux) {
      const install = () => {
        this.host.close();
        installTmux();
      };
      el.append(button(t('Instalar tmux'), 'secondary small', install, 'install-tmux'));
    }
    return [...notices, el];
  }

  /**
   * Rows come first, even during a reload, so the list does not flicker away while it is
   * refreshed.
   */
  private content(): HTMLElement[] {
    const { list, failure, loading } = this;
    if (list && list.sessions.length > 0) {
      const box = h('div', 'session-rows');
      box.append(...list.sessions.map((session) => this.row(session, list)));
      return [box];
    }
    // `notices` has already told why there is nothing to show; a line saying that there are no
    // sessions would contradict it.
    if (failure !== null || list?.tmux === false) return [];
    return [h('div', 'kest-note', loading || !list ? t('Conectando…') : t('Nenhuma sessão tmux aqui.'))];
  }

  private row(session: TmuxSession, list: SessionList): HTMLElement {
    const { agent, cards, external, name, path, title } = session;
    const el = h('div', 'session-row');
    el.dataset.session = name;
    el.role = 'group';
    el.ariaLabel = title ?? name;
    const ico = drawn('ico', agent ? ICONS[agent] : ICONS.terminal);
    const head = h('div', 'session-title');
    head.append(h('span', 'cut', title ?? name));
    if (cards.length > 0) head.append(mark(t('no canvas'), 'var(--running-edge)'));
    else if (external) head.append(mark(t('fora do Kestrun'), 'var(--waiting-edge)'));
    const place = h('div', 'session-place');
    // The session's name stands here when the heading shows a title. Without a title the heading
    // is the name itself, which would then appear twice.
    if (title !== null) place.append(h('span', '', `${name} · `));
    place.append(
      pathText(FilePath.fromHome(path, [...(list.home ? [list.home] : []), ...this.host.homes(this.target)])),
    );
    const text = h('div', 'session-text');
    text.append(head, place);
    const actions = h('div', 'session-actions');
    actions.append(...this.actions(session));
    el.append(ico, text, actions);
    return el;
  }

  /**
   * A session that is on the canvas leads to its card, even if it is adoptable too; one that is
   * neither gets just the button that ends it.
   */
  private actions(session: TmuxSession): HTMLElement[] {
    const { adoptable, agent, cards, external } = session;
    // With several cards the first one is where 'Mostrar' leads; with none this is undefined.
    const [card] = cards;
    const actions: HTMLElement[] = [];
    if (card) {
      const workspace = this.host.workspaceName(card.workspace);
      const hint =
        workspace === null
          ? t('Já está no canvas: leva até o card')
          : t('Já está no canvas (workspace %@): leva até o card', workspace);
      const show = () => {
        this.host.close();
        this.host.show(card.workspace, card.node);
      };
      actions.push(action(t('Mostrar'), 'secondary', hint, 'show', show));
    } else if (adoptable) {
      // Label, hint and the argument to the host all follow from this one value. An outside Codex
      // session with the box ticked gives 'Trazer e converter'; an outside session without an
      // agent gives plain 'Trazer', whatever the box says.
      const converts = external && agent !== null && this.convertOnBring;
      const hint = converts
        ? t('Trazer para o canvas e reabrir a mesma conversa com alertas, chat (⌘J) e retomada quando o agente parar')
        : t('Trazer para o canvas');
      const label = converts ? t('Trazer e converter') : t('Trazer');
      const bring = () => void this.bring(session, converts).catch(report);
      actions.push(action(label, converts ? 'primary' : 'secondary', withKeys(hint), 'bring', bring));
    }
    const hint = card
      ? t('Fecha esta sessão no servidor e tira o card do canvas')
      : t('Fecha esta sessão no servidor, junto com o que estiver rodando nela');
    const end = iconButton(setupIcon('power', 14), { title: hint }, () => void this.end(session).catch(report), 'end');
    end.ariaLabel = t('Encerrar');
    return [...actions, end];
  }

  private async bring(session: TmuxSession, convert: boolean): Promise<void> {
    // Closing waits for success: if bringing fails, the sheet stays open and the caller reports
    // the error.
    await this.host.bring(this.target, session, convert);
    this.host.close();
  }

  /** The question takes the sheet's place, so the sheet opens again after either answer. */
  private async end({ cards, name, title }: TmuxSession): Promise<void> {
    // Taken before the question is asked, so that the message, the request and the reopened sheet
    // all mean the same machine, whatever happens to this section meanwhile.
    const { host, target } = this;
    const message = t(
      'A sessão %@ em %@ será fechada, junto com o que estiver rodando nela.',
      name,
      host.placeName(target),
    );
    const agreed = await confirm({
      title: t('Encerrar "%@"?', title ?? name),
      message: cards.length > 0 ? `${message} ${t('O card dela sai do canvas.')}` : message,
      confirm: t('Encerrar'),
      danger: true,
      name: 'end-session',
    });
    if (agreed) void host.api.request('sessions.end', { target, session: name }); // its end comes as a change
    host.reopen(target);
  }
}

function mark(text: string, color: string): HTMLElement {
  const el = h('span', 'badge', text);
  el.style.setProperty('--badge', color);
  return el;
}

function notice(text: string, tone: 'failed' | 'waiting'): HTMLElement {
  const el = h('div', `list-notice ${tone}`);
  // The icon has to come before the text, since setting `innerHTML` discards what the element
  // held.
  el.innerHTML = markup(ICONS.alert);
  el.append(h('span', 'grow', text));
  return el;
}

function action(label: string, kind: string, hint: string, name: string, run: () => void): HTMLElement {
  const el = button(label, `${kind} small`, run, name);
  tip(el, { title: hint }, label);
  return el;
}
