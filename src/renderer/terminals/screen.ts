// What a terminal card shows inside: the emulator, and what reads, draws and types in it.

import { onWindows } from '../base/on-windows.ts';
import type { Terminal } from '@xterm/xterm';
import { TerminalActivity } from './activity.ts';
import type { TerminalCard } from './card.ts';
import type { TerminalSize } from './channel.ts';
import { makeEmulator } from './emulator.ts';
import { TerminalHistory } from './history.ts';
import { TerminalInput } from './input.ts';
import { terminalKey } from './keys.ts';
import { cellsIn, TerminalLens } from './lens.ts';
import { termSettings } from './look.ts';
import { TerminalMouse } from './mouse.ts';
import { TerminalOutput } from './output.ts';
import { useWideEmoji } from './private.ts';

const SCROLLBACK = 5000;

/**
 * The order in the constructor matters. The emulator comes first because the other parts are built
 * on it, and the lens and the mouse come before the history. Where an earlier part needs a later
 * one, it gets a closure that reads the field only when it is called, so none of these may run
 * before the constructor has ended.
 */
export class TerminalScreen {
  readonly term: Terminal;
  readonly activity: TerminalActivity;
  readonly lens: TerminalLens;
  readonly output: TerminalOutput;
  readonly mouse: TerminalMouse;
  readonly history: TerminalHistory;
  readonly input: TerminalInput;
  /**
   * Counts the pause orders only. Any other order goes to the channel without lowering it, so it
   * says how often output was held up, not whether it is now.
   */
  pauses = 0;

  constructor(card: TerminalCard, host: HTMLElement) {
    this.term = makeEmulator({
      ...cellsIn(card),
      fontSize: termSettings.fontSize,
      scrollback: SCROLLBACK,
      fileLinks: true,
      openLink: (text, event) => card.openLink(text, event),
    });
    this.activity = new TerminalActivity(this.term);
    this.lens = new TerminalLens(this.term, host, card, () => this.history.close());
    this.output = this.makeOutput(card);
    // Runs the card's voice filter first, if there is one, and then lets the history forget.
    const pressed = (event: MouseEvent) => {
      card.voiceKeyFilter?.(event);
      this.history.forget();
    };
    this.mouse = new TerminalMouse(this.term, host, { cell: () => this.lens.cell, pressed });
    this.history = this.makeHistory(card, host);
    this.input = new TerminalInput(card, this.term);
    this.connect(card);
  }

  private makeOutput(card: TerminalCard): TerminalOutput {
    return new TerminalOutput({
      write: (bytes, done) => this.term.write(bytes, done),
      flow: (order) => {
        if (order === 'pause') this.pauses++;
        card.channel.flow(order);
      },
      processed: () => {
        this.activity.processed();
        card.channel.drawn();
      },
    });
  }

  private makeHistory(card: TerminalCard, el: HTMLElement): TerminalHistory {
    return new TerminalHistory({
      workspace: card.workspaceId,
      node: card.id,
      term: this.term,
      el,
      cell: () => this.lens.cell,
      // Focus in the card's find field does not count, although that field may lie inside the
      // card. Without a find field the second check passes.
      hasKeyboard: () => card.el.contains(document.activeElement) && !card.find?.el.contains(document.activeElement),
      isRelayed: (event) => this.mouse.isRelayed(event),
      relay: (event) => this.mouse.relay(event),
      openLink: (text, event) => card.openLink(text, event),
    });
  }

  private connect(card: TerminalCard): void {
    const { history, term } = this;
    useWideEmoji(term);
    const keys = {
      card,
      history,
      windows: onWindows(),
      // Goes in as if typed, so it reaches the emulator's data listeners like a real key.
      press: (text: string) => term.input(text),
      copyAndClear: () => card.copyAndClear(),
    };
    term.attachCustomKeyEventHandler((event) => terminalKey(event, keys));
    term.attachCustomWheelEventHandler((event) => history.wheel(event));
    // Fires after the emulator has taken its new size, so whoever reads `size` from here on gets
    // the new columns and rows.
    term.onResize(() => {
      this.activity.redraws();
      card.channel.resized();
    });
  }

  get size(): TerminalSize {
    const { cols, rows } = this.term;
    return { cols, rows };
  }

  /**
   * The emulator goes last, since the parts before it were built on it.
   */
  dispose(): void {
    this.activity.dispose();
    this.lens.dispose();
    this.mouse.dispose();
    this.history.dispose();
    this.term.dispose();
  }
}
