// What a terminal card tells of its node around the terminal: the place on its foot, the badges on its tab, its colour.

import { namesByAI } from '../../shared/coding-agents.ts';
import { has } from '../base/features.ts';
import { micButton } from '../cards/card-buttons.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { PlaceFoot } from '../cards/place-foot.ts';
import { WORKSPACE_COLORS } from '../ui/colors.ts';
import { badgesKey, renderBadges, terminalBadges } from './badges.ts';
import type { TerminalCard } from './card.ts';

export class TerminalLabels {
  private readonly card: TerminalCard;
  private readonly place = new PlaceFoot();

  constructor(card: TerminalCard) {
    this.card = card;
    this.foot.append(micButton(card, 'foot-mic'));
  }

  get foot(): HTMLElement {
    return this.place.el;
  }

  show(): void {
    this.showPlace();
    this.showBadges();
    this.showTint();
    const { card } = this;
    const { terminal } = card.node;
    card.setNaming(has('chatNaming') && terminal !== undefined && namesByAI(terminal), card.naming);
  }

  showPlace(): void {
    const { node, target } = this.card;
    this.place.show(target, node.terminal?.directory, cardHooks.placeName(target));
  }

  /** An agent that runs outside the app came, went or is being converted. */
  externalChanged(): void {
    this.showBadges();
    this.card.refreshIcon();
  }

  private showBadges(): void {
    const badges = terminalBadges(this.card.node);
    this.card.setBadges(badgesKey(badges), (container) => renderBadges(container, badges));
  }

  private showTint(): void {
    const { el, node } = this.card;
    const name = node.terminal?.color ?? 'gray';
    const color = name === 'gray' ? undefined : WORKSPACE_COLORS.get(name);
    if (color) {
      el.dataset.tint = name;
      el.style.setProperty('--tint', color);
    } else {
      delete el.dataset.tint;
      el.style.removeProperty('--tint');
    }
  }
}
