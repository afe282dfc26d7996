import type { Intent, IntentOf } from '../../shared/intents.ts';

type MergedIntent = IntentOf<'setNoteText' | 'setFileTree' | 'setPortal'>;

/** Whether a newer intent of this kind takes the place of a waiting one for the same card. */
export function isMerged(intent: Intent): intent is MergedIntent {
  return intent.kind === 'setNoteText' || intent.kind === 'setFileTree' || intent.kind === 'setPortal';
}

/** One intent with the outcome of both, which are of the same kind and card. */
export function merged(older: Intent, newer: Intent): Intent {
  if (older.kind === 'setPortal' && newer.kind === 'setPortal') {
    // a name given by the person holds against the page's title
    const name = older.named && { named: older.named, ...(older.title !== undefined && { title: older.title }) };
    return { ...older, ...newer, ...name };
  }
  if (older.kind === 'setFileTree' && newer.kind === 'setFileTree') {
    return { ...newer, ...(older.frame && !newer.frame && { frame: older.frame }) };
  }
  return newer;
}
