/*
 * Shows a small dialog beside a card and hands the chosen terms to its caller, which does the
 * freeing. open() borrows the keyboard, starts following the anchor and watches for presses
 * outside; each of these is registered for disposal, and close() undoes them together. A balloon
 * is built for one opening. Both confirming and cancelling end in close().
 */
import type { CloudAccount } from '../../shared/cloud.ts';
import { Disposers } from '../../shared/disposers.ts';
import { t } from '../base/i18n.ts';
import { claim, h, listen } from '../ui/element.ts';
import { button, Segmented } from '../ui/forms.ts';
import { borrowKeyboard } from '../ui/keyboard.ts';
import type { AccessTerms } from './card-host.ts';
import { drawLock } from './locks.ts';

const EDGE = 8;
const HOUR = 3600;

/**
 * What each segment sends: an hour as 3600 seconds, “quit” as a flag without a duration, and
 * “always” as a duration of null. The keys must match the values of the segments, as confirm looks
 * them up without a check.
 */
const TERMS: Readonly<Record<string, Omit<AccessTerms, 'askDestructive'>>> = {
  hour: { duration: HOUR },
  quit: { untilQuit: true },
  always: { duration: null },
};

/** Asks for how long agents may use the account freely. It follows the card that it belongs to. */
export class FreeBalloon {
  private readonly el = h('div', 'panel cloud-free');
  private readonly owned = new Disposers();
  private readonly anchor: () => DOMRect;
  private readonly closed: () => void;

  constructor(
    account: CloudAccount,
    anchor: () => DOMRect,
    { free, closed }: { free(terms: AccessTerms): void; closed(): void },
  ) {
    const { el } = this;
    this.anchor = anchor;
    this.closed = closed;
    const times = [
      { value: 'hour', label: t('1 hora') },
      { value: 'quit', label: t('Até fechar') },
      { value: 'always', label: t('Sempre') },
    ];
    const time = new Segmented(times, 'hour', 'duration');
    time.el.ariaLabel = t('Por quanto tempo');
    const check = h('input');
    check.type = 'checkbox';
    check.name = 'ask-destructive';
    check.checked = account.access.askDestructive;
    const label = h('label', 'cloud-check');
    label.append(check, t('Apagar recursos e mudar permissões (IAM) ainda perguntam'));
    const confirm = (): void => {
      // Closes first, so the keyboard is given back and closed() has run before the caller acts on
      // the terms.
      this.close();
      free({ ...TERMS[time.value]!, askDestructive: check.checked });
    };
    const foot = h('div', 'cloud-free-foot');
    foot.append(
      button(t('Cancelar'), 'secondary small', () => this.close(), 'cancel'),
      button(t('Liberar'), 'primary small', confirm, 'free'),
    );
    const title = t('🔓 Liberar “%@” para os agentes ligados', account.name);
    el.role = 'dialog';
    el.ariaLabel = title;
    el.dataset.panel = 'cloud-free';
    el.tabIndex = -1;
    const head = h('div', 'cloud-free-title', title);
    drawLock(head);
    el.append(
      head,
      h('div', 'cloud-free-text', t('Eles leem e escrevem sem perguntar. Por quanto tempo?')),
      ...[time.el, label, foot],
    );
    // Keeps presses inside the balloon from reaching what lies around it. The outside watch still
    // sees them, as it listens in the capture phase.
    listen(el, 'pointerdown', (event) => event.stopPropagation());
    listen(el, 'keydown', (event) => {
      // Enter on Cancel or on a segment not yet chosen keeps its usual meaning and presses that
      // button. On the chosen segment, the checkbox or the dialog itself it confirms.
      const isOther = (event.target as Element).matches('button:not(.primary, .chosen)');
      if (event.key !== 'Escape' && (event.key !== 'Enter' || isOther)) return;
      claim(event);
      if (event.key === 'Enter') confirm();
      else this.close();
    });
  }

  open(parent: HTMLElement): this {
    const { el, owned } = this;
    owned.add(borrowKeyboard(el));
    parent.append(el);
    el.focus({ preventScroll: true });
    let frame = 0;
    // The anchor can move at any time, so the place is worked out anew in every frame until
    // close() cancels the latest one.
    const follow = (): void => {
      this.place();
      frame = requestAnimationFrame(follow);
    };
    follow();
    owned.add(() => cancelAnimationFrame(frame));
    // the press that opened it is still under way
    const watch = setTimeout(() => {
      const pressed = ({ target }: PointerEvent): void => void (el.contains(target as Node) || this.close());
      owned.add(listen(window, 'pointerdown', pressed, true));
    });
    owned.add(() => clearTimeout(watch));
    return this;
  }

  close(): void {
    // A second call does nothing, so closed() is called once even when several ways of closing
    // meet.
    if (!this.el.isConnected) return;
    this.owned.dispose();
    this.el.remove();
    this.closed();
  }

  private place(): void {
    const { el } = this;
    const { left, top, bottom, width } = this.anchor();
    const { offsetWidth: wide, offsetHeight: high } = el;
    // Centred under the anchor, then kept 8 px from the sides. An anchor at 100, 300 wide, puts a
    // balloon of 260 at 120; one centred on 0 would give -130 and is moved to 8.
    const x = Math.min(Math.max(EDGE, left + width / 2 - wide / 2), innerWidth - wide - EDGE);
    // Goes above when there is no room below: in a window 800 high, a bottom of 700 and a height
    // of 200 reach 908, past the limit of 792.
    const y = bottom + EDGE + high > innerHeight - EDGE ? top - high - EDGE : bottom + EDGE;
    el.style.left = `${x}px`;
    el.style.top = `${y}px`;
  }
}
