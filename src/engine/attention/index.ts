export { attentionArea } from './area.ts';
export { Attention } from './attention.ts';
export { Reach } from './reach.ts';
export { AgentSigns } from './signs.ts';
