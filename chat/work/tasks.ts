// The agent's task list, above the message box: open while it works, folded to its head once it rests, until the person
// decides otherwise.
import { button, byId, el, icon, wrap } from '../element.ts';
import { redraw } from '../redraw.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';

/**
 * Every field is optional because the list comes from a tool's input and is cast without a check
 * of its entries.
 */
interface Todo {
  readonly content?: string;
  /** The same as something under way. */
  readonly activeForm?: string;
  readonly status?: string;
}

const box = byId('tasks');

/**
 * What the box shows now, or null while it is hidden. renderTasks compares with it to skip
 * needless drawing.
 */
let shown: { todos: readonly Todo[]; folded: boolean } | null = null;

function currentTodos(): readonly Todo[] {
  const item = state.items.get(state.todoID ?? '');
  // The item may be absent, or not a tool call, or have an input without a list. All of these end
  // as an empty list, which hides the box.
  const todos = item?.kind === 'tool' ? item.tool.input?.todos : null;
  return Array.isArray(todos) ? (todos as Todo[]) : [];
}

const isDone = ({ status }: Todo): boolean => status === 'completed';
const isCurrent = ({ status }: Todo): boolean => status === 'in_progress';
/**
 * A task under way is told by its active form if it has one, otherwise by its content.
 */
const wordsOf = (todo: Todo): string => (isCurrent(todo) && todo.activeForm) || todo.content || '';

export function renderTasks(): void {
  const { busy } = state.status;
  const todos = currentTodos();
  // A finished list stays while the agent is busy and goes once it rests. A list with open tasks
  // stays even at rest.
  box.hidden = todos.length === 0 || (!busy && todos.every(isDone));
  if (box.hidden) {
    // Makes the next appearance draw the box in full.
    shown = null;
    return;
  }
  // Without a choice of the person's, the box follows the agent. `??` matters here: a stored false
  // means kept open and must not fall through.
  const folded = state.tasksFolded ?? !busy;
  // Lists are compared by identity, so a change shows only if it comes as a new array; one edited
  // in place would be passed over.
  if (shown?.todos === todos && shown.folded === folded) return; // this runs after every word of the agent
  shown = { todos, folded };
  const done = todos.filter(isDone).length;
  const current = todos.find(isCurrent);
  const head = button('', 'box-head', () => {
    // From here on the person's choice decides, not the agent's state. The changed fold gets past
    // the comparison above, so the box is drawn at once.
    state.tasksFolded = !folded;
    renderTasks();
  });
  head.dataset.key = 'head';
  head.ariaExpanded = String(!folded);
  head.append(icon('list'), el('b', '', t('Tarefas · {0} de {1}', done, todos.length)));
  head.append(
    el('span', 'box-words', current ? `· ${wordsOf(current)}` : ''),
    icon('chevDown', folded ? 'folded' : ''),
  );
  const list = el('ol', 'todos');
  list.dataset.key = 'list';
  list.append(...todos.map(todoRow));
  redraw(box, wrap('div', 'box', head, !folded && list));
}

function todoRow(todo: Todo): HTMLElement {
  const look = isDone(todo) ? 'done-todo' : isCurrent(todo) ? 'current' : '';
  return wrap('li', look, wrap('i', 'tick', isDone(todo) && icon('check')), el('span', '', wordsOf(todo)));
}
