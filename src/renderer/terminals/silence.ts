// What the card says of typed text that a server does not get, or may not get: a connection over which nothing comes back any
// more still takes it for a while.

import type { Target } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { h } from '../ui/element.ts';
import { terminalHooks } from './channel.ts';

/** Programs mostly answer a key at once, though not each of them does. */
const WAIT_MS = 2500;
const READING_MS = 5000;

export class TerminalSilence {
  readonly el = h('div', 'term-pill');
  private timer: ReturnType<typeof setTimeout> | undefined;
  private reading: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.el.role = 'status';
    this.el.hidden = true;
  }

  typed(target: Target): void {
    if (target.kind === 'host') this.timer ??= setTimeout(() => void this.look(target), WAIT_MS);
  }

  /** Something came, or the connection is gone for good. */
  over(): void {
    if (this.timer === undefined) return;
    clearTimeout(this.timer);
    this.timer = undefined;
    this.el.hidden = true;
  }

  /** Something was typed without a connection. */
  missed(): void {
    this.tell(t('O que você digitou sem conexão pode ter se perdido'));
  }

  /** The person goes on with it, and the session gets none of that. */
  goesOn(): void {
    this.tell(t('Pare de digitar por um instante: o começo se perdeu'));
  }

  private tell(text: string): void {
    this.over();
    this.el.textContent = text;
    this.el.hidden = false;
    clearTimeout(this.reading);
    this.reading = setTimeout(() => (this.el.hidden = true), READING_MS);
  }

  private async look(target: Target & { readonly kind: 'host' }): Promise<void> {
    const { timer } = this;
    const answers = (await terminalHooks.answers?.(target.alias)) ?? true;
    if (this.timer !== timer) return;
    this.timer = undefined;
    clearTimeout(this.reading);
    this.el.hidden = answers;
    this.el.textContent = t('%@ não responde: o que você digitar pode se perder', cardHooks.placeName(target));
    if (!answers) this.typed(target);
  }
}
