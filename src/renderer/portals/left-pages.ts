// Web pages whose cards go to another workspace. A page stays open, with what the person has written in it, until its card
// shows it there.
import type { PortalState } from '../../shared/portal-bridge.ts';
import { native } from '../base/native.ts';
import type { GuestPlace } from './guest-view.ts';

/** The change that takes the cards from their board may come a little after the answer. */
const LATE_MS = 5000;

export interface OpenPage {
  readonly guest: number;
  readonly laid: boolean;
  /** Where its pictures come from. */
  readonly pictures: string;
}

interface LeftPage extends OpenPage {
  readonly state: PortalState;
}

interface Left {
  readonly workspace: string;
  readonly place: string;
  readonly page: LeftPage;
}

/** With other cookies, or on another machine, it is another page. */
const placeOf = ({ profile, target }: GuestPlace): string => JSON.stringify([profile, target]);

class LeftPages {
  /** The workspaces to which cards go now. */
  private readonly moving = new Map<string, string>();
  private readonly left = new Map<string, Left>();
  private watches = false;

  async whileMoving<T>(cards: readonly string[], workspace: string, move: () => Promise<T>): Promise<T> {
    for (const card of cards) this.moving.set(card, workspace);
    try {
      return await move();
    } finally {
      setTimeout(() => {
        for (const card of cards) if (this.moving.get(card) === workspace) this.moving.delete(card);
      }, LATE_MS);
    }
  }

  isMoving(card: string, from: string): boolean {
    return (this.moving.get(card) ?? from) !== from;
  }

  leave(place: GuestPlace, page: LeftPage): void {
    const { node } = place;
    this.left.set(node, { workspace: this.moving.get(node)!, place: placeOf(place), page });
    this.moving.delete(node);
    if (!this.watches) this.watch();
    this.watches = true;
  }

  take(place: GuestPlace): LeftPage | null {
    const left = this.left.get(place.node);
    if (left?.place !== placeOf(place)) {
      this.close((one) => one === left);
      return null;
    }
    this.left.delete(place.node);
    return left.page;
  }

  /** The other workspaces are gone, and their cards with them. */
  keepIn(isThere: (workspace: string) => boolean): void {
    this.close(({ workspace }) => !isThere(workspace));
  }

  /** They went from a workspace where nobody had looked at them yet. */
  removed(from: string, cards: readonly string[]): void {
    this.close(({ workspace }, card) => workspace === from && cards.includes(card) && !this.isMoving(card, from));
  }

  /** Pages go on meanwhile. */
  private watch(): void {
    const bridge = native();
    const of = (guest: number) => [...this.left].find(([, { page }]) => page.guest === guest);
    bridge.onPortalState((state) => {
      const [card, left] = of(state.guest) ?? [];
      if (card !== undefined && left) this.left.set(card, { ...left, page: { ...left.page, state } });
    });
    bridge.onPortalGone(({ guest }) => this.close(({ page }) => page.guest === guest));
  }

  private close(which: (left: Left, card: string) => boolean): void {
    for (const [card, left] of this.left) {
      if (!which(left, card)) continue;
      this.left.delete(card);
      native().portalClose(left.page.guest);
    }
  }
}

export const leftPages = new LeftPages();
