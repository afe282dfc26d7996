// What ended in the background, newest first.
import type { ChatTask } from '../../src/shared/chat.ts';
import { elements } from '../conversation/places.ts';
import { button, el, icon, wrap } from '../element.ts';
import { faultMark } from '../fault-mark.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { firstLine, seconds } from '../words.ts';
import { linesChanged } from './lines-changed.ts';
import { opener } from './running-lines.ts';
import { taskOutputPanel, toggleOpen, toggleOutput } from './task-output.ts';
import { isAgentWork, taskKind } from './work-words.ts';

/**
 * Only the lines are capped, not the count in the head: with 60 tasks finished, the head says 60
 * and the last 50 are drawn.
 */
const MOST = 50;
const FLASH_MS = 1200;

/** `forced`: nothing runs, so there is nothing else to show. */
export function finishedSection(forced: boolean): HTMLElement {
  const finished = state.status.finished ?? [];
  const open = forced || state.finishedOpen;
  const head = button('', 'finished-head', () => {
    // Stores the opposite of what was drawn, then lets the box draw anew. Nothing in this element
    // changes by itself.
    state.finishedOpen = !open;
    linesChanged.emit();
  });
  head.dataset.key = 'finished';
  head.ariaExpanded = String(open);
  head.append(
    t('Terminadas'),
    el('span', 'work-count', String(finished.length)),
    icon('chevDown', open ? '' : 'folded'),
  );
  // The list holds its newest task at the end, so the slice keeps the latest ones and the reversal
  // puts the newest on top. Both make new arrays, and the list in the state keeps its order.
  return wrap('div', 'finished', head, ...(open ? finished.slice(-MOST).toReversed().map(finishedLine) : []));
}

function mark({ ending }: ChatTask): HTMLElement {
  // Failure and a stop have marks of their own. Whatever else the ending is, even undefined, gets
  // the check.
  if (ending === 'failed') return faultMark();
  return ending === 'stopped' ? el('i', 'square') : icon('check', 'done');
}

function finishedLine(task: ChatTask): HTMLElement {
  const { id, name, description, command, ending, durationMs } = task;
  const open = state.openOutputs.has(id);
  const toggle = (): void => {
    // A command's output must first be asked for, and toggleOutput does that and emits by itself.
    // Agent work has its ending in the record already, so flipping the open state and emitting is
    // enough.
    if (!isAgentWork(task)) {
      toggleOutput(id);
      return;
    }
    toggleOpen(id);
    linesChanged.emit();
  };
  const word = ending === 'failed' ? t('falhou') : ending === 'stopped' ? t('parou') : '';
  const line = opener(
    task,
    open,
    toggle,
    mark(task),
    el('span', 'work-kind', taskKind(task)),
    el('span', 'work-name', name || description || firstLine(command, 80) || t('Tarefa')),
    el('span', ending === 'failed' ? 'work-now fault' : 'work-now', word),
    el('span', 'work-time', durationMs === undefined ? '' : seconds(durationMs)),
  );
  // The row shows at most the first line of a command, so the whole of it goes into the tooltip.
  line.title = command || description || '';
  // The empty stop-space stands where a running row has its stop button.
  const made = wrap('div', 'work', wrap('div', 'work-row', line, el('i', 'stop-space')), open && detail(task));
  made.dataset.work = id;
  return made;
}

function detail(task: ChatTask): HTMLElement {
  if (isAgentWork(task)) return agentEnding(task);
  // False, because an ended task prints nothing more: the panel then offers no button to read
  // again.
  const output = taskOutputPanel(task.id, false);
  if (task.command) output.prepend(el('div', 'whole-command code', task.command));
  return output;
}

/** What a subagent or workflow said last, and the way to its card. */
function agentEnding({ summary, toolUseID }: ChatTask): HTMLElement {
  // Three cases follow: a card in the page gets a link, a card known but out of the page gets
  // none, and the hint about the report appears only with neither card nor summary.
  const card = elements.get(toolUseID ?? '');
  const show = (): void => {
    // The assertion holds because only the link calls this, and the link is made only for a card
    // that exists.
    card!.scrollIntoView({ block: 'center' });
    card!.classList.add('flash');
    setTimeout(() => card!.classList.remove('flash'), FLASH_MS);
  };
  return wrap(
    'div',
    'work-output',
    summary && el('div', 'summary', summary),
    card?.isConnected && wrap('p', 'hint', button(t('Ver na conversa'), 'link-button', show)),
    !card && !summary && el('p', 'hint', t('O relatório está na conversa.')),
  );
}
