// Plans, to-dos, schedules, questions, and what else an agent does about its own work.
import type { ToolItem } from '../../src/shared/chat.ts';
import { pieces, t } from '../texts.ts';
import { asText, firstLine } from '../words.ts';
import { outputPanel, panel, pre } from './panels.ts';
import { bold, code, inputOf, isRunning, mdIfAny, plain, textIfAny } from './parts.ts';
import type { ToolView, ToolViews } from './tool-view.ts';

/**
 * One tool both schedules and ends: when stop is set, the other fields are ignored and only the
 * output is shown.
 */
function wakeUp(item: ToolItem): ToolView {
  const { stop, delaySeconds, reason, prompt } = inputOf(item);
  if (stop) return { icon: 'tool', label: [bold(t('Encerrou o loop'))], body: [outputPanel(item.tool)] };
  // A missing or unreadable delay becomes 0, shown as "0 s". From 60 up it is rounded to whole
  // minutes, so 59 stays in seconds and 90 reads as 2 min.
  const delay = Number(delaySeconds) || 0;
  return {
    icon: 'tool',
    label: pieces(
      t('Agendou a retomada em {0}'),
      bold(delay >= 60 ? t('{0} min', Math.round(delay / 60)) : t('{0} s', delay)),
    ),
    meta: reason ? [firstLine(reason, 80)] : [],
    body: [textIfAny(t('O que vai fazer'), prompt), outputPanel(item.tool)],
  };
}

/**
 * The plan comes as markup on the tool itself, not from the input, and its panel is left out until
 * it is there. The row starts open in every status, so the plan can be read without a click.
 */
function plan(item: ToolItem): ToolView {
  // The output is held back while the tool is running and shown once it has settled, in the error
  // look if the call failed.
  const { planHTML, output, status } = item.tool;
  const answer = () => panel('', pre(output, status === 'error' ? 'error' : ''));
  return {
    icon: 'plan',
    label: [bold(t('Plano'))],
    body: [mdIfAny(t('Plano'), planHTML), output && !isRunning(item) ? answer : null],
    open: true,
  };
}

export const TASK_TOOLS: ToolViews = {
  ScheduleWakeup: wakeUp,
  ExitPlanMode: plan,
  // Only an explicit false marks the schedule as running once; a missing recurring adds nothing to
  // the row.
  CronCreate: (item) => {
    const { cron, recurring, prompt } = inputOf(item);
    return {
      icon: 'tool',
      label: pieces(t('Agendou {0}'), code(cron)),
      meta: recurring === false ? [t('uma vez')] : [],
      body: [textIfAny(t('O que vai fazer'), prompt), outputPanel(item.tool)],
    };
  },
  CronList: plain('list', () => [bold(t('Listou os agendamentos'))]),
  CronDelete: plain('tool', ({ id }) => pieces(t('Apagou o agendamento {0}'), code(id))),
  EnterPlanMode: plain('plan', () => [bold(t('Entrou no modo plano'))]),
  EnterWorktree: plain('tool', ({ name, path }) => pieces(t('Entrou na worktree {0}'), code(name || path))),
  ExitWorktree: plain('tool', ({ action }) => [
    bold(action === 'remove' ? t('Saiu da worktree e a apagou') : t('Saiu da worktree')),
  ]),
  PushNotification: plain('info', ({ message }) => pieces(t('Notificou: {0}'), bold(firstLine(message, 90)))),
  // The description panel has no title, and is left out when the description is empty.
  TaskCreate: (item) => {
    const { subject, description } = inputOf(item);
    return {
      icon: 'list',
      label: pieces(t('Criou a tarefa {0}'), bold(subject)),
      body: [textIfAny('', description), outputPanel(item.tool)],
    };
  },
  // An update need not carry the subject, so the label falls back to the task's id. A status is
  // shown only when the call sets one.
  TaskUpdate: (item) => {
    const { subject, taskId, status } = inputOf(item);
    return {
      icon: 'list',
      label: pieces(t('Atualizou a tarefa {0}'), code(subject || taskId)),
      meta: status ? [asText(status)] : [],
      body: [outputPanel(item.tool)],
    };
  },
  TaskList: plain('list', () => [bold(t('Listou as tarefas'))]),
  TaskGet: plain('list', ({ taskId }) => pieces(t('Leu a tarefa {0}'), code(taskId))),
  // The label holds only the first question, even when the call asks several. The answers are the
  // tool's output, so their panel is missing until there is some.
  AskUserQuestion: (item) => {
    const { questions } = inputOf(item);
    // Input that is not an array, or an empty one, leaves this undefined, which the label reads
    // with ?. instead of failing.
    const first = Array.isArray(questions) ? questions[0] : undefined;
    return {
      icon: 'question',
      label: pieces(t('Perguntou: {0}'), bold(first?.question)),
      body: [textIfAny(t('Respostas'), item.tool.output)],
    };
  },
  Skill: plain('tool', ({ skill, command, name }) => pieces(t('Usou a skill {0}'), bold(skill || command || name))),
};
