import type { CardPile } from './away-cards.ts';

/** What the choice needs of its board. */
interface ChoosableCards extends CardPile {
  /** Draws what follows the cards: islands and cables show the selection too. */
  drawOverlays(): void;
}

/** What the person has chosen on a board: cards, one group whole, or one cable; and the card whose content they use. */
export class ChosenCards {
  private readonly board: ChoosableCards;
  /** In the order in which the cards were chosen. */
  readonly selection = new Set<string>();
  /** Of several selected cards, the one chosen last. */
  primary: string | null = null;
  /** The card whose content takes the mouse. */
  activeId: string | null = null;
  /** A group chosen whole by its name. */
  selectedGroup: string | null = null;
  /** A selected cable; cards and a cable are never selected together. */
  selectedCable: string | null = null;

  constructor(board: ChoosableCards) {
    this.board = board;
  }

  select(ids: Iterable<string>, group: string | null = null, primary: string | null = null): void {
    const chosen = [...new Set(ids)].filter((id) => this.board.cards.has(id));
    this.selection.clear();
    for (const id of chosen) this.selection.add(id);
    const principal = primary ?? (chosen.length === 1 ? chosen[0]! : null);
    this.primary = principal !== null && this.selection.has(principal) ? principal : null;
    this.selectedGroup = group;
    this.selectedCable = null;
    for (const [id, card] of this.board.cards) {
      const selected = this.selection.has(id);
      card.setInSelectedGroup(selected && group !== null && card.node.group === group);
      card.setSelected(selected);
    }
    const active = this.board.cards.get(this.activeId ?? '');
    const drawsAmongOthers = active?.node.kind === 'draw' && chosen.length > 1; // a key would draw, not move the cards
    if (active && (drawsAmongOthers || !this.selection.has(active.id))) this.activate(null);
    this.board.restack();
    this.board.drawOverlays();
  }

  selectCable(id: string): void {
    this.select([]);
    this.selectedCable = id;
    this.board.drawOverlays();
  }

  /** Makes this the card whose content takes the mouse; null: no card. */
  activate(id: string | null): void {
    if (id === this.activeId) return;
    const old = this.board.cards.get(this.activeId ?? '');
    this.activeId = id;
    old?.setActive(false);
    this.board.cards.get(id ?? '')?.setActive(true);
  }

  /** The card is gone. */
  forget(id: string): void {
    this.selection.delete(id);
    if (this.primary === id) this.primary = null;
    if (this.activeId === id) this.activeId = null;
  }
}
