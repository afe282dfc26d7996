/*
 * Creates the window's transfers, shown in the canvas foot, and feeds them the engine's progress
 * events.
 */
import { api } from '../api.ts';
import type { App } from '../app.ts';
import { cardHooks } from '../canvas/card-hooks.ts';
import { parseProgress, Transfers } from '../transfers.ts';
import { byId } from '../ui/element.ts';

/** The copies between machines that this window has begun. */
export function copyTransfers({ events }: App): Transfers {
  // `placeName` is copied here, not looked up later, so `wireCards` has to assign it first.
  const host = { request: api.request, machineName: cardHooks.placeName };
  const transfers = new Transfers(byId('canvas-foot'), host);
  events.on('files.progress', parseProgress, (progress) => transfers.progress(progress));
  return transfers;
}
