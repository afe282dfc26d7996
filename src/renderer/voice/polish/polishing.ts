// Who has texts polished in the app window: the chip over a note's selection or behind what the voice typed, the chat pages,
// and the person's wish to have every dictation polished.
import type { Frame } from '../../../shared/frame.ts';
import { has } from '../../base/features.ts';
import type { ChatView } from '../../chat/view.ts';
import { listen } from '../../ui/element.ts';
import type { VoiceCards } from '../cards.ts';
import type { VoiceController } from '../controller.ts';
import { NotePolish } from './note.ts';
import { PolishChip } from './chip.ts';
import type { VoiceTarget } from '../target.ts';
import { TerminalOffer } from './terminal-offer.ts';

export class Polishing {
  readonly offer: TerminalOffer;
  private readonly voice: VoiceController;
  private readonly cards: VoiceCards;
  private readonly chip: PolishChip;
  private readonly notes: NotePolish;

  constructor(voice: VoiceController, cards: VoiceCards, app: HTMLElement, toast: (text: string) => void) {
    this.voice = voice;
    this.cards = cards;
    this.chip = new PolishChip(app, () => (this.offer.isUp ? this.offer.polish() : this.notes.polish()));
    const host = { voice, cards, chip: this.chip, toast };
    this.notes = new NotePolish(host);
    this.offer = new TerminalOffer(host);
    voice.onAutoPolish = (target, spoken) => this.spoken(target, spoken);
    const update = () => this.update();
    listen(document, 'selectionchange', update);
    listen(document, 'keyup', update);
    listen(document, 'mouseup', () => setTimeout(update)); // the press may still take the selection away
  }

  /** The voice, a selection or the view has changed. */
  update(): void {
    if (!has('voice')) return this.chip.hide();
    if (this.voice.isListening) this.offer.drop();
    if (this.chip.isWorking) return;
    if (this.offer.isUp) this.offer.place();
    else this.notes.update();
  }

  moved(): void {
    if (!this.chip.el.hidden) this.update();
  }

  /** The page asked, and gets the answer. */
  chat(view: ChatView, old: string, rect: Frame): void {
    const target = this.cards.resolve(view.node);
    if (target) this.voice.polishSelection(target, old, rect, (outcome) => view.call('polished', { old, ...outcome }));
  }

  private spoken(target: VoiceTarget, spoken: string): void {
    const chat = target.kind === 'chat' ? this.cards.chat(target) : null;
    const note = this.cards.note(target);
    if (chat?.voiceCaret) this.chat(chat, spoken, chat.voiceCaret);
    else if (note) this.notes.polishSpoken(note, spoken);
    else if (target.kind !== 'chat' && this.cards.terminal(target)) this.offer.polishSoon();
  }
}
