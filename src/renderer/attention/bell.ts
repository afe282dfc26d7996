// The sidebar's button that counts who needs the person, in all workspaces, and the panel "Agora" that leads to them.
import type { Summary } from '../../shared/answers.ts';
import { Disposers, type Disposer } from '../../shared/disposers.ts';
import { t } from '../base/i18n.ts';
import { leader } from '../base/shortcuts.ts';
import { onKeyboardGone, onPressOutside } from '../ui/dismiss.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { pulse } from '../ui/icons.ts';
import { borrowKeyboard } from '../ui/keyboard.ts';
import { closeButton, emptyNote, sectionTitle } from '../ui/panel.ts';
import { drawUnpressed } from '../ui/press.ts';
import { replaceRows } from '../ui/row-keys.ts';
import { currentSheet } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import type { CardDirectory } from './directory.ts';
import { ageOf, bellRow, bellRows, type BellRow } from './rows.ts';
import type { AttentionState } from './state.ts';

/**
 * What the bell needs from the window around it. `workspace` and `current` are called detached
 * from this object, so they must not rely on `this`.
 */
export interface BellHost {
  readonly parent: HTMLElement;
  readonly state: AttentionState;
  readonly directory: CardDirectory;
  workspace(id: string): Summary | null;
  /** The workspace on screen. */
  current(): string | null;
  /**
   * Called once the panel has closed, so the keyboard is free to go to the card.
   */
  open(row: BellRow): void;
  clearAll(): void;
  /** Goes to the card that waits longest. */
  next(): void;
  /** One side panel shows at a time. */
  closeOthers(): void;
}

const SHORTCUT = '⇧⌘O';
/**
 * Applied after translation, since the texts carry the Mac form as part of their key. A
 * translation has to keep `SHORTCUT` as written for the replacement to find it.
 */
const withShortcut = (text: string): string => text.replace(SHORTCUT, 'Ctrl⇧O');
/**
 * Must agree with the digits that `key` accepts; rows after the ninth have no digit.
 */
const DIGITS = 9;

/**
 * Lives as long as the panel is in the page. `giveKeyboardBack` stays apart from `owned` because
 * not every close returns the keyboard.
 */
interface OpenPanel {
  readonly el: HTMLElement;
  readonly owned: Disposers;
  readonly giveKeyboardBack: Disposer;
  /** As they are drawn. */
  rows: readonly BellRow[];
  /**
   * An index into `rows`, or -1 while no row is selected.
   */
  selected: number;
}

/**
 * `render` turns the attention state into rows, updates the button and has an open panel redrawn.
 * It has to be called when that state changes, as the bell does not watch it. The panel acts on
 * the rows it last drew, so a digit opens the row that carries it on screen.
 */
export class Bell {
  readonly button = iconButton(pulse(), TIPS.overview(), () => this.toggle(), 'bell');
  private readonly host: BellHost;
  private readonly count = h('span', 'count');
  private readonly spinner = h('span', 'spinner');
  /**
   * The newest rows, which can be ahead of `open.rows` until the panel is drawn again.
   */
  private rows: readonly BellRow[] = [];
  private open: OpenPanel | null = null;
  private enabled = false;

  constructor(host: BellHost) {
    this.host = host;
    this.button.classList.add('bell');
    this.button.ariaHasPopup = 'dialog';
    this.button.append(this.spinner, this.count);
    this.setEnabled(false);
  }

  get isOpen(): boolean {
    return this.open !== null;
  }

  setEnabled(enabled: boolean): void {
    this.enabled = enabled;
    this.button.hidden = !enabled;
    // Closed before the render below, which then has no panel to redraw.
    if (!enabled) this.close(false);
    this.render();
  }

  render(): void {
    const { state, directory, current } = this.host;
    // `find` is bound because it is handed over as a bare function.
    this.rows = this.enabled ? bellRows(state, directory.find.bind(directory), current()) : [];
    const alerts = this.rows.filter(({ kind }) => kind !== 'working').length;
    const working = this.rows.length - alerts;
    // Alerts come first: 2 alerts and 3 working show 2, and only without alerts does the button
    // show 3.
    const shown = alerts || working;
    this.count.hidden = shown === 0;
    this.count.textContent = String(shown);
    this.count.classList.toggle('asking', alerts > 0);
    this.button.classList.toggle('quiet', shown === 0);
    // Turns only beside a count of alerts, which by itself would not tell that work is going on.
    this.spinner.hidden = alerts === 0 || state.workingCards.length === 0;
    const parts = [
      ...(alerts > 0 ? [alerts === 1 ? t('1 precisa de você') : t('%lld precisam de você', alerts)] : []),
      ...(working > 0 ? [working === 1 ? t('1 rodando') : t('%lld rodando', working)] : []),
    ];
    const label = parts.length > 0 ? t('Agora (⇧⌘O): %@', parts.join(' · ')) : t('Agora (⇧⌘O): nada rodando');
    this.button.ariaLabel = withShortcut(label);
    // The redraw is passed on as a function, so it may come later; `draw` therefore checks again
    // that the panel is open.
    if (this.open) drawUnpressed(this.open.el, () => this.draw());
  }

  toggle(): void {
    if (this.open) this.close(true);
    else this.show();
  }

  /** `refocus`: what had the keyboard before gets it back. */
  close(refocus: boolean): void {
    const { open } = this;
    if (!open) return;
    // Cleared first, so a further `close` that the teardown sets off returns at once.
    this.open = null;
    open.owned.dispose();
    open.el.remove();
    this.button.classList.remove('open');
    if (refocus) open.giveKeyboardBack();
  }

  private show(): void {
    if (!this.enabled) return;
    this.host.closeOthers();
    const owned = new Disposers();
    const el = h('div', 'panel side-panel attn-panel');
    el.role = 'dialog';
    el.ariaLabel = t('Precisam de você');
    el.tabIndex = -1;
    // The keyboard is borrowed before the panel takes the focus below. `open` must also be set by
    // now, since `draw` does nothing without it.
    this.open = { el, owned, giveKeyboardBack: borrowKeyboard(el), rows: [], selected: -1 };
    // Listens in the capture phase on the window, ahead of the handlers of whatever has the focus.
    owned.add(listen(window, 'keydown', (event) => this.key(event), true));
    this.host.parent.append(el);
    this.draw();
    el.focus({ preventScroll: true });
    this.button.classList.add('open');
    // The button counts as inside. Otherwise a press on it would close the panel and its click
    // would open it again.
    owned.add(onPressOutside(() => this.close(false), el, this.button));
    owned.add(onKeyboardGone(() => this.close(false), el, this.button));
    const ages = setInterval(() => this.drawAges(), 1000);
    owned.add(() => clearInterval(ages));
  }

  private draw(): void {
    const { open, rows } = this;
    if (!open) return;
    // From here on clicks, digits and ages refer to the rows of this drawing.
    open.rows = rows;
    const list = h('div', 'hp-list');
    const alerts = rows.filter(({ kind }) => kind !== 'working');
    const drawnRows = rows.map((row, index) => this.row(row, index));
    if (alerts.length > 0) list.append(sectionTitle(t('Precisam de você · %lld', alerts.length)));
    // Relies on `bellRows` putting all alerts before the working rows. The digits run on across
    // both sections: after 2 alerts, the first working row is 3.
    list.append(...drawnRows.slice(0, alerts.length));
    const working = drawnRows.slice(alerts.length);
    if (working.length > 0) list.append(sectionTitle(t('Rodando · %lld', working.length)), ...working);
    if (rows.length === 0) {
      const nobody = t(
        'Nada rodando, e ninguém esperando você. Quando um agente trabalhar ou pedir algo, em qualquer workspace, ele aparece aqui.',
      );
      list.append(emptyNote(pulse(20), nobody));
    }
    // The list is a new element, so its position is read from the old one before the exchange and
    // set once the new one is in the page.
    const scrolled = open.el.querySelector('.hp-list')?.scrollTop ?? 0;
    replaceRows(open.el, [this.head(), list, this.foot(alerts.length > 0)], open.el);
    list.scrollTop = scrolled;
  }

  private head(): HTMLElement {
    const el = h('div', 'hp-head');
    const titles = h('div', 'hp-titles');
    const about = `${t('em todos os workspaces')} · ${t('1–9 abre · ↑↓ e ↩')}`;
    titles.append(h('div', 'hp-title', t('Agora')), h('div', 'hp-subtitle', about));
    const close = closeButton(withShortcut(t('Fechar (⇧⌘O)')), () => this.close(true));
    close.dataset.key = 'close';
    el.append(drawn('hp-head-ico', pulse(20)), titles, close);
    return el;
  }

  private foot(hasAlerts: boolean): HTMLElement {
    const el = h('div', 'hp-foot');
    const next = button(t('Próximo'), 'secondary small', () => {
      // Without giving the keyboard back, because the host is about to go to another card.
      this.close(false);
      this.host.next();
    });
    next.append(h('span', 'hint', leader('J')));
    // Working rows do not count here: there is a next card only where one waits for the person.
    next.disabled = !hasAlerts;
    next.dataset.key = 'next';
    tip(next, { title: t('Vai ao cartão que espera há mais tempo') });
    const clear = button(t('Marcar tudo como visto'), 'ghost small', () => this.host.clearAll());
    clear.dataset.key = 'clear';
    el.append(...(hasAlerts ? [clear] : []), next);
    return el;
  }

  private row(row: BellRow, index: number): HTMLElement {
    const { directory, workspace, current } = this.host;
    const el = bellRow(row, {
      workspace: workspace(row.workspace),
      card: directory.find(row.node, row.workspace),
      isHere: row.workspace === current(),
      digit: index < DIGITS ? index + 1 : null,
    });
    el.classList.toggle('selected', index === this.open?.selected);
    listen(el, 'click', () => this.choose(row));
    return el;
  }

  /**
   * Runs each second and changes only the texts, so selection and scrolling stay as they are. Ages
   * are matched to rows by position, which needs one such number in each row, in drawn order.
   */
  private drawAges(): void {
    const { open } = this;
    open?.el.querySelectorAll('.now-row > .number').forEach((el, index) => {
      const shown = ageOf(open.rows[index]!);
      if (el.textContent !== shown) el.textContent = shown;
    });
  }

  /**
   * Undefined comes from a digit past the end, such as 7 with three rows; the panel then stays
   * open.
   */
  private choose(row: BellRow | undefined): void {
    if (!row) return;
    this.close(false);
    this.host.open(row);
  }

  private key(event: KeyboardEvent): void {
    const { open } = this;
    // A sheet on top gets its own keys, and combinations with Ctrl, Meta or Alt go on to the
    // shortcuts.
    if (!open || currentSheet() || event.ctrlKey || event.metaKey || event.altKey) return;
    const { key } = event;
    const digit = /^[1-9]$/.test(key) ? Number(key) : null;
    if (key === 'Enter' && (event.target as Element).closest('.attn-panel button')) return; // it is pressed itself
    if (digit === null && !['Escape', 'ArrowDown', 'ArrowUp', 'Enter'].includes(key)) return;
    // Also keeps the arrows from scrolling the list by themselves.
    event.preventDefault();
    event.stopPropagation();
    // Enter with nothing selected opens the first row, as -1 is raised to 0.
    if (digit !== null) this.choose(open.rows[digit - 1]);
    else if (key === 'Escape') this.close(true);
    else if (key === 'Enter') this.choose(open.rows[Math.max(open.selected, 0)]);
    else this.select(key === 'ArrowDown' ? 1 : -1);
  }

  private select(step: 1 | -1): void {
    const { open } = this;
    if (!open || open.rows.length === 0) return;
    // Up with nothing selected starts past the end: with 5 rows, 5 - 1 gives 4, the last. Down
    // goes from -1 to 0. The ends do not wrap round.
    const from = open.selected < 0 && step < 0 ? open.rows.length : open.selected;
    open.selected = Math.min(Math.max(from + step, 0), open.rows.length - 1);
    this.draw();
    // Looked up after `draw`, which has replaced the row elements.
    open.el.querySelector('.now-row.selected')?.scrollIntoView({ block: 'nearest' });
  }
}
