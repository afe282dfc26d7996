export { attentionArea } from './area.ts';
export { Attention } from './attention.ts';
export { judgeWith } from './judge.ts';
export { KeptAlerts } from './kept-alerts.ts';
export { Reach } from './reach.ts';
export { AgentSigns } from './signs.ts';
