// Sheets: the window's modal dialogs, and the questions made of them. One sheet is current at a time; a stacked one
// gives the lead back to the sheet below when it closes.

import { Disposers, type Disposer } from '../../shared/disposers.ts';
import { t } from '../base/i18n.ts';
import { uiParent, uiWindow } from '../base/native.ts';
import { ARM_MS, msRested, typingNow, watchTyping, writtenSince } from '../base/typing-watch.ts';
import { claim, h, listen } from './element.ts';
import { button, iconButton, textInput } from './forms.ts';
import { hicon, icon, ICONS } from './icons.ts';
import { borrowKeyboard } from './keyboard.ts';
import { markup } from './markup.ts';
import { closeMenu, menuOpen } from './menu.ts';

export interface SheetOptions {
  icon: string;
  title: string;
  subtitle?: string | undefined;
  width?: number | undefined;
  name?: string | undefined;
  danger?: boolean | undefined;
  /** Stands on the window's ground colour. */
  ink?: boolean | undefined;
  stacked?: boolean | undefined;
  /**
   * For sheets that open by themselves: a key answers them only when the person had written nothing for this time, and a click
   * only once it can be meant for them.
   */
  armMs?: number | undefined;
  onSubmit?: (() => void) | undefined;
  /** Runs once, whatever closed the sheet. */
  onClose?: (() => void) | undefined;
}

/** What is open, the current sheet last. */
const sheets: Sheet[] = [];

/** The one that the person sees last, in any window or in the given one. */
export function currentSheet(view?: Window): Sheet | undefined {
  return sheets.findLast((sheet) => !view || sheet.window === view);
}

const DOUBLE_CLICK_MS = 500;

/** After so long the person has gone on elsewhere. */
const LATE_MS = 1000;
const CHECK_MS = 150;

let texts = 0;

/**
 * For a question about something that the person wished then. When it comes late, it waits until they write nowhere and no
 * other sheet is open, and needs the answered `armMs`.
 */
export async function whenFree(wishedAt: number): Promise<number | undefined> {
  if (performance.now() - wishedAt < LATE_MS) return undefined;
  while (currentSheet() || typingNow()) await new Promise((done) => setTimeout(done, CHECK_MS));
  return ARM_MS;
}

/** A card that comes into view behind a sheet, as by an alert's click, has the keyboard only when the sheet is closed. */
export function takeKeyboard(take: () => void): void {
  const sheet = currentSheet(window);
  if (sheet) sheet.next = take;
  else take();
}

export class Sheet {
  readonly options: SheetOptions;
  readonly window = uiWindow();
  readonly el = h('div', 'sheet panel');
  readonly backdrop = h('div', 'sheet-backdrop');
  readonly iconEl = h('div', 'sheet-icon');
  readonly titleEl = h('div', 'sheet-title');
  readonly subtitleEl = h('div', 'sheet-subtitle');
  readonly body = h('div', 'sheet-body');
  readonly footer = h('div', 'sheet-foot');
  readonly footerLeft = h('div', 'foot-left');
  readonly footerRight = h('div', 'foot-right');
  /** Closed by something else that opened, or with its window: the person has not answered it. */
  gaveWay = false;
  /** Gives the keyboard to whoever asked for it meanwhile. */
  next: (() => void) | undefined;
  private readonly giveKeyboardBack: Disposer;
  private readonly owned = new Disposers();
  private closed = false;
  private openedAt = performance.now();

  constructor(options: SheetOptions) {
    this.options = options;
    if (!options.stacked) for (const sheet of sheets.toReversed()) if (sheet.window === this.window) sheet.giveWay();
    if (options.armMs || options.danger) watchTyping(this.window);
    this.giveKeyboardBack = borrowKeyboard(this.el, this.window);
    sheets.push(this);
    this.build();
  }

  get isOpen(): boolean {
    return !this.closed;
  }

  get name(): string | undefined {
    return this.options.name;
  }

  /** The key that is handled now may be meant for what the person was writing when the sheet came. */
  get arming(): boolean {
    const { armMs = 0 } = this.options;
    return armMs > 0 && msRested(this.openedAt) < armMs;
  }

  /** Who has pressed a wrong key while writing may go on with a blank, or later with Enter: neither deletes anything. */
  private writingOn({ key, target }: KeyboardEvent): boolean {
    if (!this.options.danger || key === 'Escape' || (target as Element).matches('input, textarea')) return false;
    return (key === ' ' || writtenSince(this.openedAt)) && msRested(this.openedAt) < ARM_MS;
  }

  setTitle(text: string): void {
    this.titleEl.textContent = text;
    this.el.ariaLabel = text;
  }

  setSubtitle(text: string): void {
    this.subtitleEl.textContent = text;
    this.subtitleEl.hidden = !text;
  }

  open(focus?: HTMLElement): this {
    this.openedAt = performance.now();
    this.describe();
    uiParent(this.window).append(this.backdrop);
    if (this.options.armMs) this.letClicksPass();
    this.owned.add(listen(this.window, 'keydown', (event) => this.outsideKey(event), true));
    this.window.requestAnimationFrame(() => {
      const { activeElement } = this.window.document;
      if (this.closed || this.el.contains(activeElement) || activeElement?.closest('.button-panel')) return;
      (focus ?? this.body.querySelector<HTMLElement>('input, textarea, button'))?.focus();
    });
    return this;
  }

  giveWay(): void {
    if (this.closed) return;
    this.gaveWay = true;
    this.close();
  }

  close(): void {
    if (this.closed) return;
    this.closed = true;
    closeMenu();
    this.owned.dispose();
    this.backdrop.remove();
    sheets.splice(sheets.indexOf(this), 1);
    this.options.onClose?.();
    this.giveKeyboardBack();
    if (this.next) takeKeyboard(this.next);
  }

  /** One that is under way, or the second of two, is meant for what stood here before. */
  private letClicksPass(): void {
    const { style } = this.el;
    style.pointerEvents = 'none';
    const timer = setTimeout(() => (style.pointerEvents = ''), DOUBLE_CLICK_MS);
    this.owned.add(() => clearTimeout(timer));
  }

  private build(): void {
    const { options, el, backdrop } = this;
    el.role = 'dialog';
    el.ariaModal = 'true';
    el.tabIndex = -1;
    if (options.name) el.dataset.sheet = options.name;
    if (options.width) el.style.width = `${options.width}px`;
    if (options.ink) el.classList.add('sheet-ink');

    this.iconEl.classList.toggle('danger', options.danger === true);
    this.iconEl.innerHTML = markup(options.icon);
    const titles = h('div', 'sheet-titles');
    titles.append(this.titleEl, this.subtitleEl);
    this.setTitle(options.title);
    this.setSubtitle(options.subtitle ?? '');
    const cross = iconButton(hicon('close', 12, 2.1), { title: t('Fechar') }, () => this.close());
    cross.classList.add('sheet-close');
    const head = h('div', 'sheet-head');
    head.append(this.iconEl, titles, cross);
    this.footer.append(this.footerLeft, this.footerRight);
    el.append(head, this.body, this.footer);
    backdrop.append(el);

    listen(el, 'keydown', (event) => this.key(event));
    // A click beside the sheet leaves the keyboard in it.
    listen(backdrop, 'mousedown', (event) => event.target === backdrop && event.preventDefault());
    for (const type of ['pointerdown', 'wheel'] as const) {
      listen(backdrop, type, (event) => event.stopPropagation(), { passive: true });
    }
  }

  /** What a question says is read aloud with its title; a form's fields are read one by one. */
  private describe(): void {
    const text = this.body.querySelector('input, textarea, button, [tabindex]') ? this.subtitleEl : this.body;
    text.id ||= `sheet-text-${++texts}`;
    this.el.setAttribute('aria-describedby', text.id);
  }

  /** In the frame before the focus enters the sheet, its keys still go to what had the focus, which may take them all. */
  private outsideKey(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.defaultPrevented || currentSheet(this.window) !== this) return;
    const target = event.target as Element;
    if (target.closest?.('.button-panel')) return; // it stands on the sheet, and closes by itself
    if (!this.el.contains(target)) this.key(event);
  }

  private key(event: KeyboardEvent): void {
    const { key } = event;
    if (menuOpen() || event.isComposing) return;
    const pressesButton = key === ' ' && (event.target as Element).matches('button');
    if (key !== 'Enter' && key !== 'Escape' && !pressesButton) return;
    if (this.arming || this.writingOn(event)) {
      claim(event);
    } else if (key === 'Escape') {
      claim(event);
      this.close();
    } else if (key === 'Enter' && this.options.onSubmit && !event.shiftKey && submits(event.target as Element)) {
      event.preventDefault();
      this.options.onSubmit();
    }
  }
}

/** A button that is not the primary one is pressed by Enter, and a text area gets a line break. */
function submits(target: Element): boolean {
  return !target.matches('textarea, button:not(.primary)');
}

export function message(text: string): HTMLElement {
  return h('p', 'sheet-message', text);
}

export interface ConfirmOptions {
  title: string;
  message?: string | HTMLElement | undefined;
  confirm: string;
  danger?: boolean | undefined;
  icon?: string | undefined;
  name?: string | undefined;
  /** Stands on the current sheet instead of closing it. */
  stacked?: boolean | undefined;
  /** The person may still be writing when it opens. */
  armMs?: number | undefined;
}

export function confirm(options: ConfirmOptions): Promise<boolean> {
  return question<boolean>((answer) => {
    const sheet = new Sheet({
      icon: options.icon ?? ICONS.warning,
      title: options.title,
      width: 420,
      name: options.name ?? 'confirm',
      danger: options.danger,
      stacked: options.stacked,
      armMs: options.armMs,
      onSubmit: () => answer(true),
      onClose: () => answer(false),
    });
    sheet.el.classList.add('wrap-title');
    const { message: said } = options;
    if (said) sheet.body.append(typeof said === 'string' ? message(said) : said);
    const kind = options.danger ? 'danger' : 'primary';
    const yes = button(options.confirm, `${kind} primary-action`, () => answer(true), 'confirm');
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => answer(false), 'cancel'),
      yes,
    );
    return sheet.open(options.armMs ? sheet.el : yes); // no button takes a stray key
  });
}

export interface AskTextOptions {
  title: string;
  message?: string | undefined;
  value?: string | undefined;
  placeholder?: string | undefined;
  confirm?: string | undefined;
  icon?: string | undefined;
  name?: string | undefined;
}

/** The trimmed text, which may be empty, or nothing when the person cancelled. */
export function askText(options: AskTextOptions): Promise<string | undefined> {
  const { value = '', placeholder } = options;
  const input = textInput({ name: 'text', value, placeholder });
  input.ariaLabel = options.title;
  return question<string | undefined>((answer) => {
    const save = () => answer(input.value.trim());
    const sheet = new Sheet({
      icon: options.icon ?? icon('rename', 20, { stroke: 1.6 }),
      title: options.title,
      subtitle: options.message,
      width: 420,
      name: options.name,
      onSubmit: save,
      onClose: () => answer(undefined),
    });
    sheet.body.append(input);
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => answer(undefined), 'cancel'),
      button(options.confirm ?? t('Salvar'), 'primary primary-action', save, 'confirm'),
    );
    sheet.open(input);
    input.select();
    return sheet;
  });
}

export interface AskButton {
  label: string;
  kind: 'primary' | 'secondary' | 'danger' | 'danger-secondary';
  name?: string | undefined;
}

export interface AskOptions {
  icon: string;
  title: string;
  message: string;
  name: string;
  danger?: boolean | undefined;
  /** Shown under the message. */
  extra?: HTMLElement | undefined;
  buttons: readonly AskButton[];
  cancel?: string | undefined;
  /** Stands on the current sheet instead of closing it. */
  stacked?: boolean | undefined;
  /** It opens by itself. */
  armMs?: number | undefined;
}

const ASK_WIDTH = 440;
const ASK_WIDEST = 620;

/** The chosen button's index, or −1. */
export function ask(options: AskOptions): Promise<number> {
  return question<number>((answer) => {
    const sheet = new Sheet({
      icon: options.icon,
      title: options.title,
      width: ASK_WIDTH,
      name: options.name,
      danger: options.danger,
      stacked: options.stacked,
      armMs: options.armMs,
      onSubmit: () => answer(0),
      onClose: () => answer(-1),
    });
    sheet.el.classList.add('wrap-title');
    sheet.body.append(message(options.message));
    if (options.extra) sheet.body.append(options.extra);
    const buttons = options.buttons.map(({ label, kind, name }, index) =>
      button(label, kind === 'danger-secondary' ? 'secondary danger-text' : kind, () => answer(index), name),
    );
    if (options.cancel) buttons.push(button(options.cancel, 'secondary', () => answer(-1), 'cancel'));
    buttons[0]?.classList.add('primary-action');
    sheet.footerRight.append(...buttons.toReversed());
    sheet.open(options.armMs ? sheet.el : buttons[0]);
    fitButtons(sheet, buttons);
    return sheet;
  });
}

/** Long labels widen the sheet; when that is not enough, the buttons stand one below the other. */
function fitButtons(sheet: Sheet, buttons: readonly HTMLElement[]): void {
  const widths = buttons.map((el) => el.getBoundingClientRect().width);
  const needed = widths.reduce((sum, width) => sum + width, 0) + 8 * (buttons.length - 1) + 36;
  if (needed > ASK_WIDEST) {
    sheet.footer.classList.add('stacked');
    sheet.footer.replaceChildren(...buttons);
  } else if (needed > ASK_WIDTH) {
    sheet.el.style.width = `${Math.ceil(needed)}px`;
    sheet.el.classList.add('fitted');
  }
}

/** Only the first answer counts, and it closes the sheet. */
function question<T>(show: (answer: (value: T) => void) => Sheet): Promise<T> {
  return new Promise((settle) => {
    let answered = false;
    const sheet = show((value) => {
      if (answered) return;
      answered = true;
      settle(value);
      sheet.close();
    });
  });
}
