import type { EngineArea } from '../method.ts';

export { NoteFiles } from './note-files.ts';

/** Notes are changed by intents; where their files lie is told with all other cards' files. */
export const noteArea: EngineArea = { features: ['notes.edit', 'notes.style'], methods: {} };
