// Subagents, workflows, and what agents say to each other.
import type { ChatTask, ToolItem } from '../../src/shared/chat.ts';
import { el } from '../element.ts';
import { state } from '../state.ts';
import { pieces, t } from '../texts.ts';
import { asText, firstLine } from '../words.ts';
import { outputPanel, panel } from './panels.ts';
import { bold, code, inputOf, isRunning, mdIfAny, plain, text, textIfAny } from './parts.ts';
import type { ToolView, ToolViews } from './tool-view.ts';

/**
 * Gives undefined both when the status has no background list and when no task matches, so callers
 * read the result with optional chaining and keep a fallback.
 */
const backgroundTask = (is: (task: ChatTask) => boolean): ChatTask | undefined => state.status.background?.find(is);

/**
 * The same empty div goes first into body and out again as steps, so whatever is added to steps
 * shows above the report. The report part is null until the tool has outputHTML. A type of
 * 'general-purpose' gets no mention in meta.
 */
function subagent(item: ToolItem): ToolView {
  const { description, subagent_type: type } = inputOf(item);
  const steps = el('div', 'children');
  return {
    icon: 'agents',
    label: pieces(t('Subagente {0}'), bold(description)),
    meta: type && type !== 'general-purpose' ? [asText(type)] : [],
    body: [steps, mdIfAny(t('Relatório'), item.tool.outputHTML)],
    open: isRunning(item),
    steps,
  };
}

/** A text that a workflow's script gives itself: `name: 'deploy'`. */
const written = (script: unknown, field: string): string =>
  new RegExp(`${field}:\\s*(['"\`])([^'"\`\\n\\r]*)\\1`).exec(asText(script))?.[2]!.trim() ?? '';

/**
 * What the script says about itself wins over the background task: written() gives '' when the
 * field is not found, and || then falls through to the task. With neither name the label is the
 * bare word.
 */
function workflow(item: ToolItem): ToolView {
  const { script, scriptPath } = inputOf(item);
  // Matched by the call that started the task; message() and stopTask() match by the task's own id
  // instead.
  const task = backgroundTask(({ toolUseID }) => toolUseID === item.id);
  const name = written(script, 'name') || task?.name;
  const description = written(script, 'description') || task?.description;
  return {
    icon: 'agents',
    label: name ? pieces(t('Workflow {0}'), bold(name)) : [bold('Workflow')],
    body: [
      description ? () => panel('', el('div', 'md', description)) : null,
      typeof script === 'string' && script ? text(t('Script'), script) : textIfAny(t('Script'), scriptPath),
      outputPanel(item.tool),
    ],
  };
}

/**
 * The input carries only an id in `to`, so the label looks for a background task with that id and
 * shows its name, then its description, then the raw value. The body prefers the rendered message
 * and falls back to the plain words of the input.
 */
function message(item: ToolItem): ToolView {
  const { to, summary, message: words } = inputOf(item);
  const task = backgroundTask(({ id }) => id === to);
  return {
    icon: 'agents',
    label: pieces(t('Mensagem para {0}'), bold(firstLine(task?.name || task?.description || to, 60))),
    meta: summary ? [firstLine(summary, 80)] : [],
    body: [mdIfAny('', item.tool.messageHTML) ?? textIfAny('', words), outputPanel(item.tool)],
  };
}

function stopTask(item: ToolItem): ToolView {
  const { task_id: task, shell_id: shell } = inputOf(item);
  // The id can come under either key; task_id wins when both are filled. An id that fits no
  // background task is shown itself, as code.
  const id = task || shell;
  const known = backgroundTask((other) => other.id === id);
  const name = known?.name || known?.description;
  return {
    icon: 'tool',
    label: pieces(t('Parou {0}'), name ? bold(name) : code(id)),
    body: [outputPanel(item.tool)],
  };
}

export const AGENT_TOOLS: ToolViews = {
  Task: subagent,
  Agent: subagent,
  Workflow: workflow,
  SendMessage: message,
  TaskStop: stopTask,
  // The tool's output is shown only when there is no rendered message.
  SubagentHandback: (item) => ({
    icon: 'agents',
    label: [bold(t('Entregou o relatório'))],
    body: [mdIfAny('', item.tool.messageHTML) ?? outputPanel(item.tool)],
  }),
  ListAgents: plain('agents', () => [bold(t('Listou os agentes'))]),
};
