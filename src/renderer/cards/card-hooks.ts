import type { Target } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import type { CardView } from './card.ts';

/** How cards reach their owners. Each owner fills its members at start-up; an empty one does nothing. */
export interface CardHooks {
  /** The name of a machine, as the person knows it. */
  placeName(target: Target): string;
  /** The coding agent seen running in that terminal, started outside the app. */
  runningAgent?(node: string): string | null;
  close?(card: CardView): void;
  /** Whether this is the card that the workspace on screen shows for its node. */
  isShown?(card: CardView): boolean;
  /** The card looks different now: its signal, its connection or its unsaved edits changed. */
  looked?(card: CardView): void;
  nameByAI?(card: CardView): void;
  unblur?(card: CardView): void;
  voice?(card: CardView): void;
  /** Something has opened at the top of the card: the window's bars must not cover it. */
  openedAtTop?(card: CardView): void;
  /** Answers whether a portal shows the page. A server's own addresses lead elsewhere from this computer. */
  showThere?(card: CardView, address: string): boolean;
}

export const cardHooks: CardHooks = {
  placeName: (target) => (target.kind === 'host' ? target.alias : t('Este computador')),
};
