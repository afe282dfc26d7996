// What goes into a terminal's session: the person's keys and pastes, and what the app types for them.

import type { Terminal } from '@xterm/xterm';
import type { TerminalCard } from './card.ts';
import { asOneLine, pasteSafe } from './clipboard.ts';

/** The emulator's answers to a program's questions are input too: only a key pressed shortly before means a person. */
const TYPED_MS = 1000;

const encoder = new TextEncoder();

export class TerminalInput {
  private readonly card: TerminalCard;
  private readonly term: Terminal;
  private keyAt = -Infinity;

  constructor(card: TerminalCard) {
    this.card = card;
    this.term = card.term;
    this.term.onData((text) => this.send(encoder.encode(text)));
    this.term.onBinary((text) => this.send(Uint8Array.from(text, (character) => character.charCodeAt(0))));
  }

  keyPressed(): void {
    this.keyAt = performance.now();
  }

  /** As if it were typed: programs treat a paste in another way. */
  type(text: string): void {
    if (text === '') return;
    this.card.history.close();
    this.send(encoder.encode(text), true);
  }

  paste(text: string): void {
    if (text === '') return;
    this.card.voiceKeyFilter?.(new Event('paste'));
    this.card.history.close();
    if (this.card.state !== 'live') return this.type(asOneLine(text));
    this.term.paste(pasteSafe(text));
    this.card.onTyped?.();
  }

  private send(bytes: Uint8Array, forPerson = false): void {
    const byKey = performance.now() - this.keyAt < TYPED_MS;
    const byPerson = byKey || forPerson;
    const { channel, silence, state, target } = this.card;
    const isSent = channel.input(bytes, byPerson);
    if (isSent && byKey) this.card.onTyped?.();
    if (!byPerson || state !== 'live') return;
    if (isSent) silence.typed(target);
    else silence.goesOn();
  }
}
