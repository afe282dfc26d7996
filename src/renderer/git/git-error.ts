/*
 * Keeps one notice panel in the parent element, hidden until a failed action is shown in it. A new
 * notice replaces the contents of the last one, so failures do not pile up. The notice field
 * follows the panel: it holds what is on show, and is null once the panel is hidden.
 */
import type { Target } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { drawn, h, leavesKeyboard, listen } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';

/** A git action that failed. */
export interface GitNotice {
  readonly title: string;
  /** git's own words. */
  readonly output: string;
  readonly explanation: string;
  readonly target: Target;
  /** The repository's top folder. */
  readonly folder: string;
}

/** The window's notice of the last git action that failed. It stays until the person closes it. */
export class GitErrorToast {
  notice: GitNotice | null = null;
  private readonly el = h('div', 'git-error panel');
  private readonly openTerminal: (notice: GitNotice) => void;

  constructor(parent: HTMLElement, openTerminal: (notice: GitNotice) => void) {
    this.openTerminal = openTerminal;
    this.el.hidden = true;
    this.el.role = 'alert';
    // Keeps presses and scrolling in the panel from reaching the parent's listeners. Being
    // passive, the listener leaves the browser's own scrolling of the output alone.
    for (const type of ['pointerdown', 'wheel'] as const) {
      listen(this.el, type, (event) => event.stopPropagation(), { passive: true });
    }
    parent.append(this.el);
  }

  show(notice: GitNotice): void {
    this.notice = notice;
    const close = iconButton(treeIcon('xmark', 13), { title: t('Fechar o aviso') }, () => this.hide(), 'close');
    const head = h('div', 'git-error-head');
    head.append(drawn('git-error-icon', treeIcon('warning', 16)), h('span', 'git-error-title', notice.title), close);
    const buttons = h('div', 'git-error-buttons');
    buttons.append(
      button(t('Copiar erro'), 'small secondary', () => native().writeClipboard(notice.output), 'copy'),
      button(t('Abrir terminal aqui'), 'small secondary', () => this.leave(notice), 'terminal'),
    );
    for (const el of [close, buttons]) leavesKeyboard(el);
    const output = h('pre', 'git-output', notice.output || t('(o git não disse nada)'));
    // Makes the output focusable, so that it can be scrolled from the keyboard.
    output.tabIndex = 0;
    this.el.replaceChildren(head, output, h('p', 'git-error-text', notice.explanation), buttons);
    this.el.hidden = false;
    // Measured only after the panel is shown, because a hidden element has a height of 0.
    this.el.parentElement!.style.setProperty('--git-error', `${this.el.offsetHeight}px`); // other notices show above it
  }

  hide(): void {
    this.notice = null;
    this.el.hidden = true;
  }

  private leave(notice: GitNotice): void {
    this.hide();
    this.openTerminal(notice);
  }
}
