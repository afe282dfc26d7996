// Which pane the person is in. Clicks, the keyboard's focus and typing in a pane open it, wherever in the card they fall;
// in turn a card that was opened gets the keyboard, as soon as its pane is on screen.

import { listen } from '../ui/element.ts';
import { typesAhead } from '../ui/type-ahead.ts';
import { modalOpen } from '../ui/undo-owner.ts';
import type { TabsScreen } from './screen.ts';

const CONTROLS = 'button, input, textarea, .notebar-inline';

export class PaneKeyboard {
  private readonly screen: TabsScreen;
  private pendingFocus: string | null = null;
  /** The window lost the keyboard to another application. */
  private windowAway = false;
  private focusTarget: EventTarget | null = null;

  constructor(screen: TabsScreen) {
    this.screen = screen;
    listen(window, 'pointerdown', (event) => this.pressed(event), true);
    listen(window, 'click', () => requestAnimationFrame(() => this.clicked()));
    listen(window, 'keydown', (event) => this.keyed(event), true);
    listen(window, 'focusin', ({ target }) => this.focused(target));
    listen(window, 'blur', ({ target }) => {
      if (target === window) setTimeout(() => this.left());
    });
  }

  /** The card whose pane holds the element. */
  cardAt(target: EventTarget | null): string | null {
    const el = target instanceof Element ? target.closest<HTMLElement>('.card.in-pane') : null;
    const card = el?.dataset.id;
    return card !== undefined && this.screen.panes.frames.has(card) ? card : null;
  }

  /** The card's content gets the keyboard once its pane shows, unless the person goes elsewhere before. */
  focusCard(card: string): void {
    this.pendingFocus = card;
    this.flush();
  }

  forget(): void {
    this.pendingFocus = null;
  }

  flush(): void {
    const { focusTarget } = this;
    const hasGone = focusTarget instanceof Element && !focusTarget.isConnected; // closed or made anew by other hands
    if (hasGone && this.isIdle) this.pendingFocus ??= this.screen.activeTabCard;
    const id = this.pendingFocus;
    if (id === null || !this.screen.board?.cards.get(id)?.tabPane) return;
    this.pendingFocus = null;
    this.focusNow(id); // the next key is for it
    this.focusSoon(id); // a press that opened it may take the keyboard away again
  }

  private focusSoon(id: string): void {
    requestAnimationFrame(() => typesAhead() || this.focusNow(id)); // a new card may have been asked for meanwhile
  }

  private focusNow(id: string): void {
    const card = this.screen.board?.cards.get(id);
    const { activeElement } = document;
    const asked = activeElement?.closest('.sheet, .palette') ?? null; // it opened meanwhile
    const isThere = card?.content.contains(activeElement); // maybe in a part of its own, such as a tree's open file
    if (card?.tabPane && !asked && !isThere) card.goOn();
  }

  private pressed({ button, target }: PointerEvent): void {
    const card = this.cardAt(target);
    if (card === null) return;
    this.enter(card);
    const pressed = target as Element;
    if (button === 0 && !pressed.closest('.content') && !pressed.closest(CONTROLS)) this.focusSoon(card);
  }

  /** An empty place takes the keyboard from the card, and so does a button that goes with its click: there is no canvas to have it. */
  private clicked(): void {
    const { activeTabCard } = this.screen;
    if (activeTabCard !== null && this.isIdle && getSelection()?.isCollapsed !== false) this.focusSoon(activeTabCard);
  }

  /** Nobody has the keyboard. */
  private get isIdle(): boolean {
    return document.activeElement === document.body && !modalOpen();
  }

  private focused(target: EventTarget | null): void {
    const back = this.windowAway && target === this.focusTarget;
    this.windowAway = false;
    this.focusTarget = target;
    const card = back ? null : this.cardAt(target);
    if (card !== null) this.enter(card);
  }

  /** Another application has the keyboard, or a page inside a card: of that one this page hears nothing else. */
  private left(): void {
    if (!document.hasFocus()) this.windowAway = true;
    else this.focused(document.activeElement);
  }

  private keyed({ ctrlKey, metaKey, target }: KeyboardEvent): void {
    if (ctrlKey || metaKey) return;
    const card = this.cardAt(target);
    if (card === null) return;
    this.dropPending(card);
    this.screen.host.typed(card);
  }

  private enter(card: string): void {
    this.dropPending(card);
    this.screen.enterCard(card);
  }

  private dropPending(card: string): void {
    if (this.pendingFocus !== card) this.pendingFocus = null;
  }
}
