// What a page asks of the person, and what became of it, over the page itself.
import type { PortalAsked, PortalDialog, PortalPermission } from '../../shared/portal-bridge.ts';
import { Signal } from '../../shared/signal.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, textInput, Toggle } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';

/**
 * Functions, so that each text is translated when its question is shown and not when the module
 * loads.
 */
const WANTS: Readonly<Record<PortalPermission, () => string>> = {
  notifications: () => t('quer mostrar notificações'),
  geolocation: () => t('quer saber onde você está'),
  microphone: () => t('quer usar o microfone'),
  camera: () => t('quer usar a câmera'),
  clipboard: () => t('quer ler a área de transferência'),
  downloads: () => t('quer baixar mais arquivos'),
};

/**
 * Only 'prompt' and 'login' have fields; the other types get an empty list, and `dialog` then
 * answers with the dialog's own value. The order matters for a login, because the values are
 * joined in it.
 */
function fieldsFor({ type, message, value }: PortalDialog): HTMLInputElement[] {
  const field = (name: string, label: string, text = '') => {
    const input = textInput({ name, value: text, secret: name === 'password' });
    input.ariaLabel = label;
    return input;
  };
  if (type === 'prompt') return [field('answer', message || t('Resposta'), value)];
  if (type !== 'login') return [];
  const fields = [field('user', t('Usuário')), field('password', t('Senha'))];
  for (const input of fields) input.placeholder = input.ariaLabel!;
  return fields;
}

function wordsFor({ type, message }: PortalDialog): { text: string; yes: string; no: string } {
  const cancel = t('Cancelar');
  if (type === 'login') return { text: t('%@ pede usuário e senha.', message), yes: t('Entrar'), no: cancel };
  // A page that is about to be left gets fixed words, and its own message is not shown. The types
  // that remain show the message as it came.
  if (type !== 'beforeunload') return { text: message, yes: 'OK', no: cancel };
  return { text: t('O que você escreveu na página pode se perder.'), yes: t('Sair da página'), no: t('Ficar') };
}

/** What stops a page until it is answered. */
export interface OpenDialog {
  readonly dialog: PortalDialog;
  answer(text: string | null): void;
}

export interface NoticesHost {
  /** The person's keys go to this page. */
  hasKeyboard(): boolean;
  /** The keyboard goes back to the page. */
  leave(): void;
}

/**
 * Questions of permission and dialogs both become notices through `add` and are kept in `shown` by
 * their number, which keeps a repeated one from appearing twice. Answers go to the native side
 * with that number. `open` and `question` hold just the latest of each kind, while several notices
 * may stand at once.
 */
export class PortalNotices {
  readonly el = h('div', 'pt-notices');
  /** What it reads now, for inspection. */
  question: PortalAsked | null = null;
  /** The latest that stands open. */
  open: OpenDialog | null = null;
  readonly opened = new Signal<OpenDialog>();
  /** By the numbers of their questions. */
  private readonly shown = new Map<number, HTMLElement>();
  private readonly host: NoticesHost;

  constructor(host: NoticesHost) {
    this.host = host;
    for (const type of ['pointerdown', 'wheel'] as const) {
      listen(this.el, type, (event) => event.stopPropagation(), { passive: true });
    }
    // A notice's own listener sits further in and has seen the key by now; handlers further out,
    // around the notices, do not get it.
    listen(this.el, 'keydown', (event) => event.stopPropagation());
  }

  get text(): string {
    return this.el.querySelector('.pt-notice-text')?.textContent ?? '';
  }

  permission(asked: PortalAsked): void {
    const { id, guest, origin, kind } = asked;
    if (this.shown.has(id)) return; // told again, just after the page came here
    this.question = asked;
    const always = new Toggle(t('Lembrar para este site'), '', true, 'remember');
    // The number stays in `shown` after the answer, until `withdraw` or `clear`, so the same
    // question told again is still ignored.
    const answer = (allowed: boolean) => {
      this.question = null;
      // A refusal is remembered just as a permission is.
      if (always.on) native().portalRemember(guest, origin, kind, allowed);
      native().portalPermissionAnswer(id, allowed);
    };
    const site = new URL(origin).host;
    const el = this.add(
      `${site} ${WANTS[kind]()}`,
      [always.el],
      [
        { label: t('Bloquear'), kind: 'secondary', run: () => answer(false) },
        { label: t('Permitir'), kind: 'primary', run: () => answer(true) },
      ],
    );
    this.shown.set(id, el);
  }

  dialog(dialog: PortalDialog): void {
    const { id, type, value } = dialog;
    if (this.shown.has(id)) return;
    const answer = (text: string | null) => {
      this.withdraw(id);
      native().portalDialogAnswer(id, text);
    };
    const fields = fieldsFor(dialog);
    const { text, yes, no } = wordsFor(dialog);
    const give = {
      label: yes,
      kind: 'primary',
      // A login with the fields "ana" and "blue" answers "ana:blue"; a prompt has one field, so
      // its text goes as it is.
      run: () => answer(fields.length > 0 ? fields.map((field) => field.value).join(':') : value),
    };
    // Null means refused, which differs from the empty string that a prompt left blank gives.
    const refuse = { label: no, kind: 'secondary', run: () => answer(null) };
    // An alert has one answer, which is then both first and last, so Escape and the button do the
    // same.
    const el = this.add(text, fields, type === 'alert' ? [give] : [refuse, give]);
    this.shown.set(id, el);
    this.open = { dialog, answer };
    // Comes after `shown` and `open` are set, so a listener may answer at once: `withdraw` then
    // finds the notice, and `takeKeyboard` below finds nothing open and does nothing.
    this.opened.emit(this.open);
    // Whoever is in another card, or writes an address, goes on there.
    const { activeElement } = document;
    // Focus on a button of this same card does not count as being busy elsewhere; focus in one of
    // its text fields does.
    const pressed = activeElement?.matches('button') && this.el.closest('.card')?.contains(activeElement);
    if (pressed || this.host.hasKeyboard()) this.takeKeyboard();
  }

  /** A page stands still until it is answered, so its keys are for its question. One of permission leaves them to the page. */
  takeKeyboard(): void {
    const el = this.open && this.shown.get(this.open.dialog.id);
    const field = el?.querySelector('input');
    (field ?? el?.querySelector<HTMLElement>('button:last-of-type'))?.focus();
    field?.select();
  }

  /** The page no longer waits for the answer, or has it. */
  withdraw(id: number): void {
    // An unknown number changes nothing. The checks by number below keep the end of an older
    // question from clearing a newer one.
    this.shown.get(id)?.remove();
    this.shown.delete(id);
    if (this.question?.id === id) this.question = null;
    if (this.open?.dialog.id === id) this.open = null;
  }

  /** The page has gone, and its questions with it. */
  clear(): void {
    // No answers are sent for the questions dropped here.
    this.question = this.open = null;
    this.shown.clear();
    this.el.replaceChildren();
  }

  private add(
    text: string,
    controls: readonly HTMLElement[],
    answers: readonly { label: string; kind: string; run(): void }[],
  ): HTMLElement {
    const el = h('div', 'pt-notice');
    el.role = 'alertdialog';
    el.ariaLabel = text;
    // Each button and key answer passes here: the notice goes first, then the answer is sent, and
    // last the keyboard returns to the page. `OpenDialog.answer` does not pass here, so `withdraw`
    // removes the element as well.
    const run = (answer: () => void) => () => {
      el.remove();
      answer();
      this.host.leave();
    };
    const buttons = answers.map((answer) => button(answer.label, `${answer.kind} small`, run(answer.run)));
    const foot = h('div', 'pt-notice-foot');
    foot.append(...buttons);
    const words = h('div', 'pt-notice-text', text);
    el.append(drawn('ico', icon('globe', 16)), words, ...controls, foot);
    listen(el, 'keydown', (event) => {
      // Enter or Escape may belong to an input method that is still composing a character, and
      // must not answer then.
      if (event.isComposing) return;
      // The order of `answers` carries meaning: Escape takes the first, Enter in a field the last.
      // On a focused button Enter is left to the browser, which clicks it.
      if (event.key === 'Escape') run(answers[0]!.run)();
      else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) run(answers.at(-1)!.run)();
    });
    this.el.append(el);
    return el;
  }
}
