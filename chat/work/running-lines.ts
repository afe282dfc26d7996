// The lines of work that runs in the background: subagents, commands and monitors, workflows.
import type { ChatTask } from '../../src/shared/chat.ts';
import { button, el, icon, wrap } from '../element.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { activityWords } from '../steps.ts';
import { t, type Piece } from '../texts.ts';
import { firstLine } from '../words.ts';
import { linesChanged } from './lines-changed.ts';
import { taskOutputPanel, toggleOutput } from './task-output.ts';
import { taskKind, workFacts } from './work-words.ts';
import { workflowDetail, workflowProgress } from './workflow.ts';

/** Tasks that the person asked to stop; a newer record of a task starts anew. */
const stopping = new WeakSet<ChatTask>();

/**
 * Goes by the record object, not by its id: another object for the same task answers false, and
 * its stop button can be pressed again.
 */
export const isStopping = (task: ChatTask): boolean => stopping.has(task);

export function runningLine(task: ChatTask): HTMLElement {
  // Whatever is neither a workflow nor a subagent is drawn as a command, monitors included.
  if (task.kind === 'local_workflow') return workflowLine(task);
  return task.kind === 'local_agent' ? subagentLine(task) : commandLine(task);
}

/**
 * Carries the task's id in data-time, so that this text can be found and rewritten without drawing
 * the whole line.
 */
const time = (task: ChatTask): HTMLElement => {
  const made = el('span', 'work-time', workFacts(task));
  made.dataset.time = task.id;
  return made;
};

const pulse = (): HTMLElement => el('i', 'pulse');

/** The line, its stop button, and what it opened. */
function runningRow(task: ChatTask, line: HTMLElement, detail?: HTMLElement | false): HTMLElement {
  const isEnding = isStopping(task);
  const stop = button('', 'work-stop', () => {
    // Marked before the signal goes out, because the new drawing reads this set to disable the
    // button and to say that the task is stopping.
    stopping.add(task);
    post({ type: 'stopTask', id: task.id });
    linesChanged.emit();
  });
  // Keeps a second press from posting another stopTask for the same record.
  stop.disabled = isEnding;
  stop.title = stop.ariaLabel = isEnding ? t('Parando…') : t('Parar');
  stop.dataset.key = `stop ${task.id}`;
  const made = wrap('div', 'work', wrap('div', 'work-row', line, stop), detail);
  made.dataset.work = task.id;
  return made;
}

/** A line that opens on more. */
export function opener(task: ChatTask, open: boolean, toggle: () => void, ...parts: readonly Piece[]): HTMLElement {
  const line = button('', 'work-line', toggle);
  line.dataset.key = `line ${task.id}`;
  line.ariaExpanded = String(open);
  // Callers pass optional parts as `condition && element`. What is left of a failed condition must
  // go, since append would write false or null as words. Empty strings pass.
  line.append(...parts.filter((part) => part !== false && part != null), icon('chevDown', open ? '' : 'folded'));
  return line;
}

function subagentLine(task: ChatTask): HTMLElement {
  const { agentType, description } = task;
  const activity = task.activity && activityWords(task.activity);
  // A plain div and not an opener, because a subagent's line has nothing to unfold. The chev-space
  // at its end takes the place of the chevron that other lines have. The activity is left out when
  // it only repeats the description.
  const line = wrap(
    'div',
    'work-line',
    pulse(),
    agentType && agentType !== 'general-purpose' && el('span', 'work-kind', agentType),
    el('span', 'work-name', description || t('Subagente')),
    el('span', 'work-now', isStopping(task) ? t('parando…') : activity !== description ? activity : ''),
    time(task),
    el('i', 'chev-space'),
  );
  line.title = [description, activity].filter((part) => part).join(' · ');
  return runningRow(task, line);
}

function commandLine(task: ChatTask): HTMLElement {
  const { id, description, command, lastEvent } = task;
  const open = state.openOutputs.has(id);
  // The command stands beside the name only until a first event arrives, and only if the
  // description is not the same text.
  const shownCommand = !lastEvent && command !== description;
  // Stopping wins over the last event, and that wins over the command.
  const now = isStopping(task) ? t('parando…') : lastEvent || (shownCommand ? firstLine(command, 200) : '');
  // The code look is for the command itself, so events and the word for stopping go without it.
  const line = opener(
    task,
    open,
    () => toggleOutput(id),
    pulse(),
    el('span', 'work-kind', taskKind(task)),
    el('span', 'work-name', description || firstLine(command, 80) || t('Comando')),
    el('span', shownCommand && !isStopping(task) ? 'work-now code' : 'work-now', now),
    time(task),
  );
  line.title = command || description || '';
  // True tells the panel that the task still runs, which lets it offer to read the output again.
  return runningRow(task, line, open && taskOutputPanel(id, true));
}

function workflowLine(task: ChatTask): HTMLElement {
  const { id, name, description } = task;
  // Open workflows have a set of their own, apart from openOutputs, where commands and finished
  // tasks are kept.
  const { openWorkflows } = state;
  const open = openWorkflows.has(id);
  const toggle = (): void => {
    // `open` is the state at the time of drawing. The signal brings a new line with a new closure,
    // so each press flips what the person sees.
    if (open) openWorkflows.delete(id);
    else openWorkflows.add(id);
    linesChanged.emit();
  };
  const line = opener(
    task,
    open,
    toggle,
    pulse(),
    el('span', 'work-name', name || description || 'Workflow'),
    el('span', 'work-now', isStopping(task) ? t('parando…') : ''),
    ...workflowProgress(task),
    time(task),
  );
  line.title = description ?? '';
  // The detail is built only while the line is open; a closed one passes false.
  return runningRow(task, line, open && workflowDetail(task));
}
