export { AgentTools } from './agent-tools.ts';
export { drawSubject } from './draw.ts';
export { kestTool, type KestCall, type KestSubject, type Outcome } from './kest.ts';
