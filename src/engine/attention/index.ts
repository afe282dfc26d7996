export { attentionArea } from './area.ts';
export { Attention } from './attention.ts';
export { AgentSigns } from './signs.ts';
