export { historyArea } from './area.ts';
export { History } from './history.ts';
export { LeftBehinds } from './left-behind.ts';
