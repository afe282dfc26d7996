export { workspaceArea } from './area.ts';
export { joinedCards } from './joined-cards.ts';
export { inList } from './largest.ts';
export type { WorkspaceChange } from './ledger.ts';
export { newCard, type Adoption } from './new-nodes.ts';
export type { AdoptedSession, Launch } from './storage.ts';
export type { ViewState } from './view-state.ts';
export { Workspaces } from './workspaces.ts';
