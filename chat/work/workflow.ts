// The agents of a running workflow, by phase.
import type { ChatTask, ChatWorkflowAgent } from '../../src/shared/chat.ts';
import { button, el, wrap } from '../element.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { seconds } from '../words.ts';
import { linesChanged } from './lines-changed.ts';
import { modelName, pictureAge, tokensText } from './work-words.ts';

/** An agent at work that did nothing for this long is said to stand still. */
const IDLE_MS = 30_000;

const isDone = (agent: ChatWorkflowAgent): boolean => agent.state === 'done';

export function workflowProgress({ agents = [] }: ChatTask): HTMLElement[] {
  const done = agents.filter(isDone).length;
  const bar = wrap('span', 'bar', el('i'));
  // The floor of 1 avoids dividing zero by zero before any agent exists, which gives 0%. With 3 of
  // 7 done the bar is 43% wide.
  (bar.firstChild as HTMLElement).style.width = `${Math.round((done / Math.max(1, agents.length)) * 100)}%`;
  // Without agents the bar stands alone, as a count of 0/0 would say nothing.
  return agents.length > 0 ? [bar, el('span', 'work-count', `${done}/${agents.length}`)] : [bar];
}

export function workflowDetail(task: ChatTask): HTMLElement {
  const { id, agents = [], phases = [] } = task;
  // The work stands at the phase of the first agent that is not done. When all are done it is the
  // last agent's phase, and without agents phase 1.
  const atWork = (agents.find((agent) => !isDone(agent)) ?? agents.at(-1))?.phase ?? 1;
  // A phase that the person pressed stays chosen; until then the choice moves along with the work.
  const chosen = state.workflowPhase.get(id) ?? atWork;
  const buttons = phases.map((title, index) => {
    // Agents number their phases from 1, the array from 0.
    const phase = index + 1;
    const own = agents.filter((agent) => agent.phase === phase);
    const made = button('', 'phase', () => {
      state.workflowPhase.set(id, phase);
      linesChanged.emit();
    });
    made.append(el('span', 'number', String(phase)), el('span', 'phase-title', title));
    if (own.length > 0) made.append(el('span', 'work-count', `${own.filter(isDone).length}/${own.length}`));
    made.classList.toggle('chosen', phase === chosen);
    made.classList.toggle('at-work', phase === atWork);
    made.dataset.key = `phase ${id} ${phase}`;
    return made;
  });
  // A workflow without named phases has no buttons to choose by, so all its agents are listed.
  const shown = phases.length > 0 ? agents.filter(({ phase }) => phase === chosen) : agents;
  // Tells an empty phase from a workflow in which no agent has begun.
  const none = agents.length > 0 ? t('Nenhum agente nesta fase ainda') : t('Os agentes ainda não começaram');
  const list = wrap(
    'div',
    'workflow-agents',
    ...(shown.length > 0 ? shown.map((agent) => agentRow(agent, pictureAge(task))) : [el('p', 'hint', none)]),
  );
  const detail = wrap('div', 'workflow', buttons.length > 0 && wrap('div', 'phases', ...buttons), list);
  detail.dataset.key = `workflow ${id}`;
  return detail;
}

function agentRow(agent: ChatWorkflowAgent, age: number): HTMLElement {
  const { label, model, tokens, idleMs, elapsedMs, lastTool } = agent;
  const runs = agent.state === 'running';
  // idleMs was true when the picture was taken, so its age is added: 28000 ms in a picture 2500 ms
  // old makes 30500, which is past IDLE_MS, and the agent is said to stand still.
  const idle = (idleMs ?? 0) + age;
  // Facts that do not apply are false or empty and drop out before the rest are joined.
  const facts = [
    modelName(model),
    tokens !== undefined && t('{0} tokens', tokensText(tokens)),
    agent.state === 'queued' && t('na fila'),
    runs && idleMs !== undefined && idle >= IDLE_MS && t('parado há {0}', seconds(idle)),
  ].filter((fact) => fact);
  // Only a running agent's time grows with the picture's age; for the others it stays as reported.
  const row = wrap(
    'div',
    `workflow-agent ${agent.state}`,
    el('i', runs ? 'pulse' : 'dot'),
    el('span', 'code', label),
    el('span', 'work-now', facts.join(' · ')),
    el('span', 'work-time', elapsedMs === undefined ? '' : seconds(elapsedMs + (runs ? age : 0))),
  );
  row.title = lastTool ?? '';
  return row;
}
