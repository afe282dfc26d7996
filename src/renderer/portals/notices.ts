// What a page asks of the person, and what became of it, over the page itself.
import type { PortalAsked, PortalDialog, PortalPermission } from '../../shared/portal-bridge.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, textInput, Toggle } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';

const WANTS: Readonly<Record<PortalPermission, () => string>> = {
  notifications: () => t('quer mostrar notificações'),
  geolocation: () => t('quer saber onde você está'),
  microphone: () => t('quer usar o microfone'),
  camera: () => t('quer usar a câmera'),
  clipboard: () => t('quer ler a área de transferência'),
};

export class PortalNotices {
  readonly el = h('div', 'pt-notices');
  /** What it reads now, for inspection. */
  question: PortalAsked | null = null;
  private readonly leave: () => void;

  /** `leave`: the keyboard goes back to the page. */
  constructor(leave: () => void) {
    this.leave = leave;
    for (const type of ['pointerdown', 'wheel'] as const) {
      listen(this.el, type, (event) => event.stopPropagation(), { passive: true });
    }
    listen(this.el, 'keydown', (event) => event.stopPropagation());
  }

  get text(): string {
    return this.el.querySelector('.pt-notice-text')?.textContent ?? '';
  }

  permission(asked: PortalAsked): void {
    const { id, guest, origin, kind } = asked;
    this.question = asked;
    const always = new Toggle(t('Lembrar para este site'), '', true, 'remember');
    const answer = (allowed: boolean) => {
      this.question = null;
      if (always.on) native().portalRemember(guest, origin, kind, allowed);
      native().portalPermissionAnswer(id, allowed);
    };
    const site = new URL(origin).host;
    this.add(
      `${site} ${WANTS[kind]()}`,
      [always.el],
      [
        { label: t('Bloquear'), kind: 'secondary', run: () => answer(false) },
        { label: t('Permitir'), kind: 'primary', run: () => answer(true) },
      ],
    );
  }

  dialog({ id, type, message, value }: PortalDialog): void {
    const answer = (text: string | null) => native().portalDialogAnswer(id, text);
    const leaving = type === 'beforeunload';
    const field = type === 'prompt' ? textInput({ value, name: 'answer' }) : null;
    if (field) field.ariaLabel = message || t('Resposta');
    const yes = {
      label: leaving ? t('Sair da página') : 'OK',
      kind: 'primary',
      run: () => answer(field?.value ?? ''),
    };
    const no = { label: leaving ? t('Ficar') : t('Cancelar'), kind: 'secondary', run: () => answer(null) };
    const text = leaving ? t('O que você escreveu na página pode se perder.') : message;
    const el = this.add(text, field ? [field] : [], type === 'alert' ? [yes] : [no, yes]);
    // The page stands still until it is answered. A question of permission, though, must not take what is being typed.
    const typing = document.activeElement?.classList.contains('pt-keys');
    if (typing) (field ?? el.querySelector<HTMLElement>('button:last-of-type'))?.focus();
  }

  /** The page has gone, and its questions with it. */
  clear(): void {
    this.question = null;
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
    const run = (answer: () => void) => () => {
      el.remove();
      answer();
      this.leave();
    };
    const buttons = answers.map((answer) => button(answer.label, `${answer.kind} small`, run(answer.run)));
    const foot = h('div', 'pt-notice-foot');
    foot.append(...buttons);
    const words = h('div', 'pt-notice-text', text);
    el.append(drawn('ico', icon('globe', 16)), words, ...controls, foot);
    listen(el, 'keydown', (event) => {
      if (event.isComposing) return;
      if (event.key === 'Escape') run(answers[0]!.run)();
      else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) run(answers.at(-1)!.run)();
    });
    this.el.append(el);
    return el;
  }
}
