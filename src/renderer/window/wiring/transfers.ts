/*
 * Puts the display of copies between machines at the foot of the canvas and feeds it the
 * 'files.progress' events, each of which goes through parseProgress before the Transfers object
 * hears of it.
 */
import { api } from '../../base/api.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { byId } from '../../ui/element.ts';
import { parseProgress, Transfers } from '../../uploads/transfers.ts';
import type { Parts } from '../parts.ts';

/** The copies between machines that this window has begun. */
export function copyTransfers({ events }: Parts<'events'>): Transfers {
  const host = { request: api.request, machineName: cardHooks.placeName };
  const transfers = new Transfers(byId('canvas-foot'), host);
  events.on('files.progress', parseProgress, (progress) => transfers.progress(progress));
  return transfers;
}
