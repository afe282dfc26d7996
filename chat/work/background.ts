// The box of work that goes on in the background, and its button under the message box.
import { button, byId, el, icon, setWords, wrap } from '../element.ts';
import { redraw } from '../redraw.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { finishedSection } from './finished-lines.ts';
import { linesChanged } from './lines-changed.ts';
import { runningLine } from './running-lines.ts';
import { backgroundWords, backgroundWork, workFacts } from './work-words.ts';

const box = byId('agents');
const opener = byId('background-button');
const shownCount = el('span');

/** While a press that began in the box is held, what was pressed must stay to be released. */
let held = false;

const finishedCount = (): number => state.status.finished?.length ?? 0;

export function renderAgents(): void {
  // Nothing is lost by skipping: the release of the press draws again from the state as it is
  // then.
  if (held) return;
  const work = backgroundWork();
  const { running } = work;
  const isRunning = running.length > 0;
  // With nothing finished left to show, the open flag falls, so the box hides once nothing runs
  // either.
  if (finishedCount() === 0) state.backgroundOpen = false;
  box.hidden = !isRunning && !state.backgroundOpen;
  // Has to follow the line that sets `box.hidden`, which the button reads for its pressed look,
  // and precede the return for a hidden box.
  renderButton();
  if (box.hidden) {
    box.replaceChildren();
    return;
  }
  // Folding counts only while something runs. With finished work alone, the head closes the box
  // instead.
  const folded = isRunning && state.agentsFolded;
  const head = button('', 'box-head', () => {
    if (isRunning) state.agentsFolded = !state.agentsFolded;
    else state.backgroundOpen = false;
    // After a mouse click this call returns early, since `held` is still true; the timer set on
    // release draws the change.
    renderAgents();
  });
  head.dataset.key = 'head';
  head.ariaExpanded = String(!folded);
  head.append(icon('background'), el('b', '', t('Em segundo plano')));
  head.append(el('span', 'box-words', `· ${backgroundWords(work)}`), icon('chevDown', folded ? 'folded' : ''));
  const lines = el('div', 'work-lines');
  lines.dataset.key = 'lines';
  if (!folded) lines.append(...running.map(runningLine), ...(finishedCount() > 0 ? [finishedSection(!isRunning)] : []));
  redraw(box, wrap('div', 'box', head, !folded && lines));
  reveal();
}

/** What the person just opened comes into view, and again when what it printed arrives. */
function reveal(): void {
  const id = state.revealOutput;
  if (id === null) return;
  box.querySelector(`[data-work="${CSS.escape(id)}"]`)?.scrollIntoView({ block: 'nearest' });
  const output = state.status.outputs?.[id];
  const task = state.status.finished?.find((other) => other.id === id);
  // An output still loading keeps the id, so a later draw scrolls again once the text has made the
  // line taller. Finished work of a kind other than `local_bash` is let go without waiting for
  // output.
  const isRead = output !== undefined && output.state !== 'loading';
  if (isRead || (task && task.kind !== 'local_bash')) state.revealOutput = null;
}

function renderButton(): void {
  const work = backgroundWork();
  const running = work.running.length;
  // Running work takes precedence: 2 running and 5 finished show 2, and 0 running and 5 finished
  // show 5.
  const count = running || finishedCount();
  opener.hidden = count === 0;
  opener.classList.toggle('running', running > 0);
  opener.ariaPressed = String(!box.hidden);
  opener.title = opener.ariaLabel =
    running > 0
      ? t('Em segundo plano: {0}', backgroundWords(work))
      : t('Tarefas em segundo plano terminadas: {0}', count);
  setWords(shownCount, String(count));
}

/** Once a second: the times of what runs. */
export function tickBackground(): void {
  const { running } = backgroundWork();
  if (running.length === 0 || held || box.hidden) return;
  if (running.some(({ id }) => state.openWorkflows.has(id))) {
    renderAgents(); // the times of its agents stand inside
    return;
  }
  // Otherwise only the words of each time change, and the rest of the box stays as drawn.
  for (const task of running) {
    const time = box.querySelector<HTMLElement>(`[data-time="${CSS.escape(task.id)}"]`);
    if (time) setWords(time, workFacts(task));
  }
}

export function installBackground(): void {
  linesChanged.on(renderAgents);
  opener.append(icon('background'), shownCount);
  opener.addEventListener('click', () => {
    // While work runs, the button folds the box just as its head does; otherwise it opens or
    // closes the box and the finished section together.
    if (backgroundWork().running.length > 0) state.agentsFolded = !state.agentsFolded;
    else state.backgroundOpen = state.finishedOpen = !state.backgroundOpen;
    renderAgents();
  });
  box.addEventListener('pointerdown', () => (held = true));
  const release = (): void => {
    if (!held) return;
    // Drawing at once could replace the pressed element before its click is dispatched.
    setTimeout(() => {
      held = false; // the click comes first
      renderAgents();
    });
  };
  // Heard on the window, because a press may be released outside the box, or the window may lose
  // focus first.
  for (const end of ['pointerup', 'pointercancel', 'blur']) addEventListener(end, release);
}
