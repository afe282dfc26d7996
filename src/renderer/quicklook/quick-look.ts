// Files shown over the window while the work behind stays in sight. There is one, whoever calls it.

import type { Disposer } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { claim, h, listen } from '../ui/element.ts';
import { button, iconButton } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import { borrowKeyboard } from '../ui/keyboard.ts';
import { bodyOf, otherBody, textAt, textBody, type LookBody } from './look-body.ts';
import { lookKind, type LookItem } from './look-item.ts';

/**
 * A key that is not listed gives undefined, which key() takes as not its own.
 */
const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

const OTHERS = '.sheet-backdrop, .panel, input, textarea, [contenteditable=true]';

/**
 * The overlay exists only while something is shown, and it is the sign of being open. draw()
 * builds a new panel for the current item each time; show() and go() only set the items and the
 * index before calling it.
 */
class QuickLook {
  private overlay: HTMLElement | null = null;
  private items: readonly LookItem[] = [];
  private index = 0;
  private body: LookBody | null = null;
  private unlisten: Disposer | null = null;
  private giveKeyboardBack = (): void => {};

  get shown(): boolean {
    return this.overlay !== null;
  }

  get current(): LookItem | null {
    return this.overlay ? (this.items[this.index] ?? null) : null;
  }

  /**
   * An empty list changes nothing, even when files are on show. Otherwise the earlier items are
   * told that they are closed, and an overlay that is already open is used again, so the keyboard
   * is borrowed and the listener added once.
   */
  show(items: readonly LookItem[]): void {
    if (items.length === 0) return;
    this.leave();
    this.items = items;
    this.index = 0;
    if (!this.overlay) {
      this.overlay = h('div', 'quick-look');
      this.giveKeyboardBack = borrowKeyboard(this.overlay);
      document.body.append(this.overlay);
      // True asks for the capture phase: the window gets the key before the elements under it do.
      this.unlisten = listen(window, 'keydown', (event) => this.key(event), true);
    }
    this.draw();
  }

  /** To the item before or after, around the ends. */
  go(step: 1 | -1): void {
    const { length } = this.items;
    if (!this.overlay || length < 2) return;
    // The length is added because % keeps the sign in JavaScript. From the first of three, a step
    // back gives (0 - 1 + 3) % 3 = 2, the last one.
    this.index = (this.index + step + length) % length;
    this.draw();
  }

  close(): void {
    // The body lets go of its file first, since an item's closed() may remove that file in
    // leave().
    this.clear();
    this.leave();
    this.overlay?.remove();
    this.overlay = null;
    this.unlisten?.();
    this.giveKeyboardBack();
  }

  private leave(): void {
    // The list is emptied right after, so each item hears of its closing once.
    for (const item of this.items) item.closed?.();
    this.items = [];
  }

  private clear(): void {
    this.body?.dispose?.();
    this.body = null;
  }

  /**
   * Media go through bodyOf(), and everything else is tried as a text. When that holds no text or
   * the browser cannot show the media, the panel stays and only its body changes to the file's
   * name.
   */
  private draw(): void {
    const { overlay } = this;
    const item = this.current;
    if (!overlay || !item) return;
    this.clear();
    const kind = item.kind ?? lookKind(item.name);
    const panel = h('section', 'ql-panel');
    panel.role = 'dialog';
    panel.ariaLabel = item.name;
    panel.tabIndex = -1;
    panel.dataset.kind = kind ?? 'text';
    const place = h('div', 'ql-body');
    panel.append(this.bar(item), place);
    overlay.replaceChildren(panel);
    panel.focus({ preventScroll: true });
    // A text or an error may arrive after the person has moved on. Comparing the item is not
    // enough: going away and back gives the same item in a new panel, so the old panel must also
    // still be in the document.
    const shows = () => this.current === item && panel.isConnected;
    const failed = () => {
      if (!shows()) return;
      this.clear();
      panel.dataset.kind = 'other';
      place.replaceChildren(otherBody(item.name));
    };
    if (kind) {
      this.body = bodyOf(item, kind, failed);
      place.append(this.body.el);
    } else void textAt(item.url).then((text) => (text ? shows() && place.append(textBody(text)) : failed()), report);
  }

  private bar({ name, open }: LookItem): HTMLElement {
    const { index, items } = this;
    const bar = h('div', 'ql-bar');
    const title = h('div', 'ql-title', name);
    title.title = name;
    const step = (symbol: string, text: string, by: 1 | -1) =>
      iconButton(treeIcon(symbol, 15), { title: text }, () => this.go(by));
    bar.append(
      iconButton(treeIcon('xmark', 14), { title: t('Fechar') }, () => this.close()),
      title,
    );
    if (items.length > 1) {
      bar.append(
        step('chevronLeft', t('Anterior'), -1),
        h('span', 'ql-count', t('%lld de %lld', index + 1, items.length)),
        step('chevronRight', t('Próximo'), 1),
      );
    }
    if (open) bar.append(button(t('Abrir'), 'secondary small', open));
    // Presses on the bar end here, so that listeners on the elements around it do not act on them
    // too.
    for (const type of ['pointerdown', 'click'] as const) listen(bar, type, (event) => event.stopPropagation());
    return bar;
  }

  /** Before anything else in the window hears of them. */
  private key(event: KeyboardEvent): void {
    const { altKey, ctrlKey, key, metaKey, target } = event;
    // Shortcuts with a modifier belong to others, and keys pressed during composition belong to
    // the input method. Shift is let through.
    if (ctrlKey || altKey || metaKey || event.isComposing) return;
    const step = STEPS[key];
    const closes = key === 'Escape' || key === ' ';
    if (!closes && !step) return;
    // what has opened in front since, or a text that has the keyboard, has its own keys
    const other = (target as Element).closest?.(OTHERS);
    // A match inside the overlay itself does not count as something in front, so its keys are
    // still taken here.
    if (other && !this.overlay?.contains(other)) return;
    claim(event);
    // Stops the other listeners on the window as well, not only those on the elements below.
    event.stopImmediatePropagation();
    if (closes) this.close();
    else this.go(step!);
  }
}

export const quickLook = new QuickLook();
