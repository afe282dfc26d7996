export { sessionArea } from './area.ts';
export { Sessions } from './sessions.ts';
export { setFolder, TerminalCards } from './terminal-cards.ts';
