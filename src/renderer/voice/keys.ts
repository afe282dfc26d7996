import { SILENT_KEYS } from '../../shared/voice/silent-keys.ts';
import type { TargetKind } from './target.ts';

export type Stop = 'pause' | 'send' | 'cancel';

/** What an event in the target means for the dictation that writes there; null when it goes on. */
export function stopBy(event: Event, kind: TargetKind): Stop | null {
  if (!(event instanceof KeyboardEvent)) return 'pause';
  const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
  if (event.isComposing || SILENT_KEYS.has(key)) return null;
  if (key === 'Escape') return 'cancel';
  const isTerminal = kind === 'agentTerminal' || kind === 'shell';
  return isTerminal && key === 'Enter' && !shiftKey && !ctrlKey && !altKey && !metaKey ? 'send' : 'pause';
}
