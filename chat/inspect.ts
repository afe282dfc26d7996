// `window.kest.inspect`: what the page shows, as plain records, and what a person would do in it. No part of the system calls
// it, and the window cannot; a debugger that is attached to the page does.
import { renderStatus, silence } from './around/status.ts';
import { boxChanged, input, typeOver } from './composer/box.ts';
import { send } from './composer/send.ts';
import { elements, log } from './conversation/places.ts';
import { byId } from './element.ts';
import { effortPanel, recommendedEffort } from './menus/effort.ts';
import { effortLevels } from './menus/levels.ts';
import { usagePanel } from './menus/usage.ts';
import { effortName } from './names.ts';
import { state } from './state.ts';
import { isStopping } from './work/running-lines.ts';
import { backgroundWork } from './work/work-words.ts';

/**
 * One text for each match, in page order, and an empty list when nothing matches.
 */
const texts = (selector: string): string[] =>
  [...document.querySelectorAll<HTMLElement>(selector)].map((one) => one.innerText);

/** Of what the person sees. */
const shownText = (id: string): string => {
  // `innerText` of an element that isn't rendered falls back to all its text, so visibility has to
  // be asked first. A hidden part gives an empty string.
  const part = byId(id);
  return part.checkVisibility() ? part.innerText : '';
};

/**
 * Each entry reads the page or the state when it is called, and nothing is cached. Most only look,
 * but the last ones act on the page, and `effortPanel` may open its panel.
 */
export const inspect = {
  connection: () => state.connection.state,
  text: () => log.innerText,
  // Three separate counts: entries in the state, elements kept by id, and direct children of the
  // log.
  counts: () => ({ items: state.items.size, drawn: elements.size, topLevel: log.childElementCount }),
  groups: () => texts('.group-line'),
  earlier: () => ({ before: state.earlier, loading: state.loadingEarlier !== 0 }),
  // Null when no element is kept under that id. A row without a body never has the class `open`,
  // so it reads as closed.
  tool: (id: string) => {
    const row = elements.get(id);
    return row ? { open: row.classList.contains('open'), text: row.innerText } : null;
  },
  find: () => ({
    shown: !byId('find').hidden,
    text: byId<HTMLInputElement>('find-field').value,
    count: byId('find-count').textContent,
  }),
  // `stop` goes by the look of the send button. `beats` is 0 when nothing is being summarized.
  status: () => ({
    shown: !byId('status').hidden,
    text: shownText('status-text'),
    time: shownText('status-time'),
    action: shownText('status-action'),
    banner: shownText('banner'),
    stop: byId('send').dataset.look === 'stop',
    tasks: backgroundWork().running.length,
    agents: backgroundWork().agents,
    beats: state.status.compacting?.beats ?? 0,
    quiet: Math.round(silence()),
  }),

  // `context` is read from a data attribute: a share of 42 gives "42% do contexto", and a missing
  // one gives an empty string. `count` takes only chips directly in the controls that aren't
  // hidden.
  chips: () => {
    const { share } = byId('context').dataset;
    return {
      model: shownText('model-chip'),
      effort: shownText('effort-chip'),
      mode: shownText('mode-chip'),
      ultra: byId('effort-chip').classList.contains('ultra'),
      context: share === undefined ? '' : `${share}% do contexto`,
      count: document.querySelectorAll('#controls > .chip:not([hidden])').length,
    };
  },
  menu: () => texts('#menu:not([hidden]) .menu-entry'),
  efforts: () => effortLevels(),
  // Clicks the chip first if the panel is closed, and leaves it open. The text is read right
  // after, so the click has to open it at once.
  effortPanel: () => {
    if (!effortPanel.isOpen) byId('effort-chip').click();
    const recommended = recommendedEffort();
    return {
      text: effortPanel.el.innerText,
      marks: effortLevels().map(effortName),
      recommended: recommended === undefined ? null : effortName(recommended),
      ultra: effortPanel.el.classList.contains('ultra'),
    };
  },
  // Unlike `effortPanel`, this opens nothing, and is null while the panel is closed.
  usage: () => (usagePanel.isOpen ? usagePanel.el.innerText : null),

  tasks: () => shownText('tasks'),
  background: () => ({
    shown: !byId('agents').hidden,
    head: texts('#agents .box-head').join(''),
    running: backgroundWork().running.map((task) => {
      // `isStopping` needs the whole task, while the record takes only these fields.
      const { id, description, command, tool } = task;
      return { id, description, command, tool, stopping: isStopping(task) };
    }),
    finished: (state.status.finished ?? []).map(({ id, description, ending }) => ({ id, description, ending })),
    lines: texts('#agents .work-line'),
    button: shownText('background-button'),
    outputs: Object.fromEntries([...state.openOutputs].map((id) => [id, state.status.outputs?.[id] ?? null])),
  }),

  box: () => ({ text: input.value, from: input.selectionStart, to: input.selectionEnd }),
  // Gives the length of the data in place of the data itself.
  attachments: () => state.attachments.map(({ mediaType, data }) => ({ mediaType, length: data.length })),
  aside: () => state.aside,

  /** Into the message box, in place of what is selected there. */
  type: (text: string) => {
    typeOver(input.selectionStart, input.selectionEnd, text);
    boxChanged();
  },
  click: (selector: string) => document.querySelector<HTMLElement>(selector)?.click(),
  // The event bubbles, so listeners further up hear it too. A scripted key types no text by
  // itself, which is what `type` is for. The result is false when a listener prevented the
  // default. `more` comes last and can add modifiers or override the rest.
  press: (key: string, more: KeyboardEventInit = {}) =>
    (document.activeElement ?? document.body).dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }),
    ),
  send: (now = false) => send(now),
  /** As if the agent had said nothing for so many seconds. */
  silence: (seconds: number) => {
    // This clock is `performance.now()` in milliseconds: 30 seconds moves it back by 30000.
    state.lastHeard = performance.now() - seconds * 1000;
    renderStatus();
  },
  /** As if it had been summarizing for so many seconds. */
  summaryAge: (seconds: number) => {
    const { compacting } = state.status;
    if (!compacting) return;
    // `since` is in `Date.now()` time, unlike `lastHeard`, so the two can't be compared. The
    // status is replaced by a copy, and the old object stays as it was.
    state.status = { ...state.status, compacting: { ...compacting, since: Date.now() - seconds * 1000 } };
    renderStatus();
  },
};
