/*
 * What polishing borrows from its surroundings: the voice, the cards, the chip and a toast.
 */
import type { VoiceCards } from '../cards.ts';
import type { VoiceController } from '../controller.ts';
import type { PolishChip } from './chip.ts';

export interface PolishHost {
  readonly voice: VoiceController;
  readonly cards: VoiceCards;
  readonly chip: PolishChip;
  /**
   * Also called detached from its host, so it cannot rely on `this`.
   */
  toast(text: string): void;
}
