export { sessionArea } from './area.ts';
export { Sessions } from './sessions.ts';
export { TerminalCards } from './terminal-cards.ts';
