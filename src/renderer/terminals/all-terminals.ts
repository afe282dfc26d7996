// Every terminal card of the window, whatever its workspace, and what reaches all of them at once.

import type { TerminalCard } from './card.ts';
import { forgetBaseCell } from './lens.ts';
import { termSettings } from './look.ts';

export const allTerminals = new Set<TerminalCard>();

/** Every terminal that waits to reconnect tries at once. */
export function terminalsNetworkChanged(): void {
  for (const { channel } of allTerminals) channel.networkChanged();
}

/** Every terminal that failed looks for the host key that waits for the person. */
export function terminalsServerKeys(): void {
  for (const { channel } of allTerminals) channel.serverKeyChanged();
}

export function setTerminalFont(size: number): void {
  if (size === termSettings.fontSize) return;
  termSettings.fontSize = size;
  forgetBaseCell();
  for (const { lens } of allTerminals) lens.fontChanged();
}
