import type { Intent } from '../../shared/intents.ts';
import { newTabPlacement, showsTabs } from '../../shared/tabs.ts';
import type { Size, Workspace } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';

/** Of a card whose intent tells none. */
const SIZE: Size = { w: 340, h: 300 };

const MAKING: ReadonlySet<Intent['kind']> = new Set([
  'createTerminal',
  'createNote',
  'createFileTree',
  'createPortal',
  'createDrawCard',
  'createCloudCard',
  'addFiles',
  'adoptSession',
  'installAgent',
]);

/** A card that is made while the workspace shows as tabs gets its tab, and a place for when the canvas is back. */
export function placeNewTab(intent: Intent, base: Workspace): Intent {
  if (!has('tabs') || !showsTabs(base) || !MAKING.has(intent.kind)) return intent;
  if ('group' in intent || 'insertAfter' in intent) return intent;
  const size: Size = 'frame' in intent && intent.frame ? intent.frame : SIZE;
  const { group, insertAfter, origin } = newTabPlacement(base, size);
  return {
    ...intent,
    group,
    ...(insertAfter !== undefined && { insertAfter }),
    ...('frame' in intent && intent.frame && { frame: { ...intent.frame, ...origin } }),
    ...('at' in intent && { at: origin }),
  } as Intent;
}
