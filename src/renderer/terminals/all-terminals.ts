// Every terminal card of the window, whatever its workspace, and what reaches all of them at once.

import { sameTarget } from '../../shared/target.ts';
import { fontsLoaded } from '../cards/text-width.ts';
import type { TerminalCard } from './card.ts';
import { forgetBaseCell } from './lens.ts';
import { termSettings } from './look.ts';
import { forgetWidths } from './private.ts';

export const allTerminals = new Set<TerminalCard>();

// The browser reads a font when its first sign shows, which is drawn in another one until then.
fontsLoaded.on(() => {
  forgetWidths();
  for (const card of allTerminals) card.fontCame();
});

/** Every terminal that waits to reconnect tries at once. */
export function terminalsNetworkChanged(): void {
  for (const { channel } of allTerminals) channel.networkChanged();
}

/** A terminal whose session had ended goes on: an agent uses it, or its own agent has another account now. */
export function terminalWoken(node: string): void {
  for (const { channel, id } of allTerminals) if (id === node) channel.woken();
}

export function terminalsServerChanged(alias: string): void {
  for (const card of allTerminals) {
    if (card.showsChat && sameTarget(card.target, { kind: 'host', alias })) card.reconnect();
    else card.channel.serverChanged(alias);
  }
}

/** Every terminal that failed looks for the host key that waits for the person. */
export function terminalsServerKeys(): void {
  for (const { channel } of allTerminals) channel.serverKeyChanged();
}

export function setTerminalFont(size: number): void {
  if (size === termSettings.fontSize) return;
  termSettings.fontSize = size;
  measureAnew();
}

/** Cells are whole device pixels, so on a screen of another scale they are of another size. */
export function terminalsScaleChanged(): void {
  requestAnimationFrame(measureAnew); // each emulator hears of it too, and measures first
}

function measureAnew(): void {
  forgetBaseCell();
  for (const card of allTerminals) card.fontChanged();
}
