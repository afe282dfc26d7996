export { sessionArea } from './area.ts';
export { Sessions } from './sessions.ts';
export { setFolder, TerminalCards, type TerminalCard } from './terminal-cards.ts';
