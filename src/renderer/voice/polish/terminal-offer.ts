// For a while after a dictation into a terminal: the offer to polish what the voice typed. Any key or press in that terminal
// ends it, since the text before the cursor is then no longer the voice's own.
import { joining, oneLine } from '../../../shared/voice/phrase.ts';
import type { TerminalCard } from '../../terminals/card.ts';
import type { KeyFilter, VoiceTarget } from '../target.ts';
import { retype } from '../terminal-sink.ts';
import { cursorRect } from '../terminal-surface.ts';
import type { PolishHost } from './host.ts';

const OFFERED_MS = 15_000;

interface Offer {
  readonly target: VoiceTarget;
  readonly card: TerminalCard;
  readonly typed: string;
  readonly filter: KeyFilter;
  readonly timer: ReturnType<typeof setTimeout>;
  /** The program may still be echoing what was typed. */
  readonly following: { dispose(): void };
}

export class TerminalOffer {
  private readonly host: PolishHost;
  private offer: Offer | null = null;
  /** The next offer is taken at once. */
  private atOnce = false;

  constructor(host: PolishHost) {
    this.host = host;
  }

  get isUp(): boolean {
    return this.offer !== null;
  }

  make(target: VoiceTarget, typed: string): void {
    const { voice, cards, chip } = this.host;
    const { atOnce } = this;
    this.drop();
    const card = cards.terminal(target);
    const at = card && cursorRect(card);
    if (!card || !at || voice.phase !== 'idle') return;
    const filter = () => {
      this.drop();
      return false; // the key still reaches the program
    };
    const timer = setTimeout(() => chip.isWorking || this.drop(), OFFERED_MS);
    const following = card.term.onCursorMove(() => this.place());
    this.offer = { target, card, typed, filter, timer, following };
    card.voiceKeyFilter = filter;
    this.place();
    if (atOnce) this.polish();
  }

  /** The chip stands at the cursor, while the terminal is on screen. */
  place(): void {
    const { offer, host } = this;
    if (!offer || host.chip.isWorking) return;
    const at = host.cards.shownCard(offer.target) && cursorRect(offer.card);
    if (at) host.chip.offer(at, offer.card.content.getBoundingClientRect().top);
    else host.chip.hide();
  }

  drop(): void {
    const { offer } = this;
    this.atOnce = false;
    if (!offer) return;
    this.offer = null;
    clearTimeout(offer.timer);
    offer.following.dispose();
    if (offer.card.voiceKeyFilter === offer.filter) offer.card.voiceKeyFilter = null;
    this.host.chip.hide();
  }

  /** Without asking: now, or as soon as there is an offer. */
  polishSoon(): void {
    if (this.offer) this.polish();
    else this.atOnce = true;
  }

  polish(): void {
    const { offer, host } = this;
    if (!offer) return;
    const at = cursorRect(offer.card);
    if (!at) {
      this.drop();
      return;
    }
    host.chip.work();
    host.voice.polishSelection(offer.target, offer.typed, at, (outcome) => {
      const isGood = this.offer === offer;
      if (isGood) this.drop();
      if ('error' in outcome) host.toast(outcome.error);
      else if (isGood) this.retype(offer, outcome.text);
    });
  }

  private retype({ target, typed }: Offer, text: string): void {
    const line = joining(oneLine(text), typed.startsWith(' '));
    const keys = line.trim() !== '' && line !== typed && retype(typed, line);
    if (keys) this.host.cards.terminal(target)?.input.type(keys);
  }
}
