export { savedGroupsArea } from './area.ts';
export { SavedGroups } from './saved-groups.ts';
