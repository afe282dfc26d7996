import type { EngineArea } from '../method.ts';
import { NoteFiles } from './note-files.ts';

export { NoteFiles };

/** Notes are changed by intents; where their files lie is told with all other cards' files. */
export const noteArea = (notes: NoteFiles): EngineArea => ({
  features: ['notes.edit', 'notes.style'],
  methods: {},
  dispose: () => notes.settle(),
});
