import { offeredAgents, type CodingAgent } from '../../shared/coding-agents.ts';
import type { SetupToolName } from '../../shared/setup.ts';
import { has } from '../base/features.ts';

/** The engine tells of all agents; the person sees those that it can run. */
export const shownAgents = (): CodingAgent[] => offeredAgents(has('moreAgents'));

export const shownTool = (tool: SetupToolName): boolean => tool === 'tmux' || shownAgents().includes(tool);
