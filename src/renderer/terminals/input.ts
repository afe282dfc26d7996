// What goes into a terminal's session: the person's keys and pastes, and what the app types for them.

import type { Terminal } from '@xterm/xterm';
import type { TerminalCard } from './card.ts';
import { asOneLine, pasteSafe } from './clipboard.ts';

/** The emulator's answers to a program's questions are input too: only a key pressed shortly before means a person. */
const TYPED_MS = 1000;

/** To an agent an Enter that comes with a text is a part of it. */
const SETTLE_MS = 250;

/** That the keyboard came or went, which often follows a key, is nothing that the person typed. */
const FOCUS_REPORTS: ReadonlySet<string> = new Set(['\x1b[I', '\x1b[O']);

const encoder = new TextEncoder();

export class TerminalInput {
  private readonly card: TerminalCard;
  private readonly term: Terminal;
  private keyAt = -Infinity;
  private typedAt = -Infinity;
  /** An Enter that waits. */
  private enter: ReturnType<typeof setTimeout> | undefined;

  constructor(card: TerminalCard, term: Terminal) {
    this.card = card;
    this.term = term;
    this.term.onData((text) => {
      const bytes = encoder.encode(text);
      if (FOCUS_REPORTS.has(text)) this.card.channel.input(bytes, false);
      else this.send(bytes);
    });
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
    this.typedAt = performance.now();
  }

  /** Answers false when the person's Enter can go its own way: nothing was typed for them just now. */
  enterAfterText(): boolean {
    const wait = this.typedAt + SETTLE_MS - performance.now();
    if (wait <= 0) return false;
    this.enter = setTimeout(() => this.sendEnter(), wait);
    return true;
  }

  private sendEnter(): void {
    clearTimeout(this.enter);
    this.enter = undefined;
    this.send(encoder.encode('\r'), true);
  }

  paste(text: string): void {
    if (text === '') return;
    this.card.voiceKeyFilter?.(new Event('paste'));
    this.card.history.close();
    if (this.card.state !== 'live') return this.type(asOneLine(text));
    this.keyPressed(); // by whichever way it came
    this.term.paste(pasteSafe(text));
  }

  private send(bytes: Uint8Array, forPerson = false): void {
    if (this.enter !== undefined) this.sendEnter(); // what comes next is another line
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
