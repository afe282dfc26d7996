// How far a workflow of Claude Code is: its phases, and what each of its agents does.
import type { ChatTask, ChatWorkflowAgent } from '../../../shared/chat.ts';
import type { Fields } from '../../../shared/validate.ts';
import { given, records, someNumber, someText, text } from '../loose.ts';

/** What a message about a task tells of it; nothing for other tasks. */
export function workflowIn({ workflow_progress: progress, written_at: written }: Fields): Partial<ChatTask> {
  const all = records(progress);
  if (all.length === 0) return {};
  const now = Date.parse(text(written)) || Date.now(); // by the clock of the agent's machine
  return {
    phases: all.filter(({ type }) => type === 'workflow_phase').map(({ title }) => text(title)),
    agents: all.filter(({ type }) => type === 'workflow_agent').map((agent) => agentIn(agent, now)),
    pictureAt: Date.now(),
  };
}

function agentIn(agent: Fields, now: number): ChatWorkflowAgent {
  const since = (time: unknown): number | undefined => (typeof time === 'number' ? Math.max(0, now - time) : undefined);
  const goesOn = agent.state === 'start' || agent.state === 'progress';
  const waits = goesOn && agent.startedAt === undefined;
  return given<ChatWorkflowAgent>({
    state: waits ? 'queued' : goesOn ? 'running' : 'done',
    phase: someNumber(agent.phaseIndex) ?? 1,
    label: text(agent.label),
    model: someText(agent.model),
    tokens: someNumber(agent.tokens),
    idleMs: goesOn ? since(agent.lastProgressAt) : undefined,
    elapsedMs: someNumber(agent.durationMs) ?? since(agent.startedAt),
    lastTool: someText(agent.lastToolSummary) ?? someText(agent.lastToolName),
  });
}
