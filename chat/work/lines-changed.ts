import { Signal } from '../../src/shared/signal.ts';

/** A press on a line of background work has changed what the lines show. Their box draws them anew. */
export const linesChanged = new Signal<void>();
