// “Sugerir”: an agent writes the text of a commit or of a merge.

import type { GitWriter } from '../../shared/git.ts';
import { report } from '../../shared/report.ts';
import { tasksAgentName } from '../../shared/tasks-agent.ts';
import { isRecord } from '../../shared/validate.ts';
import { t } from '../base/i18n.ts';
import { drawn, h } from '../ui/element.ts';
import { button } from '../ui/forms.ts';
import { treeIcon } from '../ui/icons.ts';
import { showMenu } from '../ui/menu.ts';
import { tip } from '../ui/tip.ts';
import type { GitSheetContext } from './git-sheet.ts';
import type { TasksAgentHook } from './tasks-agent.ts';
import { chosenWriter, chooseWriter, loadWriters, writerName } from './writers.ts';

/** Who wrote the last suggestion. */
let lastAgent: string | null = null;

/** Asks for one text; fails with what the person should read. */
export async function suggest(
  { report: reportOf, request, target }: GitSheetContext,
  params: object,
  writer: GitWriter | null,
): Promise<string> {
  const repository = reportOf();
  // Suggestion.run catches this and shows the message under the field, as it does for an error
  // reply.
  if (!repository) throw new Error(t('O git recusou.'));
  const { top } = repository;
  // Spreading null adds nothing, so without a writer the request has no such key at all. A key in
  // params would win over target or top.
  const reply = await request('git.suggest', { target, top, ...params, ...(writer && { writer }) });
  if ('err' in reply) throw new Error(reply.err.msg);
  // A reply that is no record leaves both undefined: the agent becomes null and the text an empty
  // string.
  const { agent, text } = isRecord(reply.ok) ? reply.ok : {};
  // Kept for the whole module because suggest returns just the text; Suggestion.run picks the
  // agent up after its write has finished.
  lastAgent = typeof agent === 'string' ? agent : null;
  return typeof text === 'string' ? text : '';
}

/**
 * A button that asks for a text and, beside it, one that changes who writes. With context.tasks
 * the second leads to that hook and a label names the agent; without it, it opens a menu of the
 * loaded writers. write fetches the text and onText receives it, so this class knows nothing of
 * the field it fills. problem is a separate element that the owner must place, as SuggestedText
 * does.
 */
export class Suggestion {
  readonly el = h('div', 'git-suggest');
  readonly problem = h('div', 'kest-note warn');
  private readonly context: GitSheetContext;
  private readonly write: (writer: GitWriter | null) => Promise<string>;
  private readonly onText: (text: string) => void;
  private readonly press = button('', 'small ghost', () => void this.run().catch(report), 'sugerir');
  private readonly choice: HTMLButtonElement;
  private readonly by = h('span', 'git-by');
  private running = false;
  private disabled = false;
  /**
   * Who wrote the last text here; until there is one, the label falls back to what the tasks hook
   * reports.
   */
  private agent: string | null = null;

  constructor(context: GitSheetContext, write: Suggestion['write'], onText: (text: string) => void) {
    this.context = context;
    this.write = write;
    this.onText = onText;
    this.problem.role = 'alert';
    this.problem.hidden = true;
    const { tasks } = context;
    // The mode is settled here once. The button must exist before the first draw, which sets its
    // state and, without tasks, its label.
    this.choice = tasks ? this.tasksChoice(tasks) : this.writerChoice();
    tip(this.choice, { title: t('Quem escreve a sugestão, neste computador') }, '');
    this.choice.removeAttribute('aria-label'); // it reads its own text
    this.el.append(...(tasks ? [this.by] : []), this.choice, this.press);
    this.draw();
    // The first draw may still show the name used for no writer; this one puts in the chosen
    // writer's.
    if (!tasks) void loadWriters(context).then(() => this.draw(), report);
  }

  /**
   * Holds back the suggest button alone; the choice of a writer stays open unless a text is being
   * written.
   */
  setDisabled(disabled: boolean): void {
    this.disabled = disabled;
    this.draw();
  }

  private tasksChoice(tasks: TasksAgentHook): HTMLButtonElement {
    return button(t('Trocar…'), 'small ghost', () => tasks.change(), 'tasks-agent-change');
  }

  private writerChoice(): HTMLButtonElement {
    return button('', 'small ghost git-writer', () => void this.openWriters().catch(report), 'writer');
  }

  private async openWriters(): Promise<void> {
    const writers = await loadWriters(this.context);
    if (writers.length === 0) return;
    const chosen = chosenWriter();
    const entries = writers.map((writer) => ({
      label: writerName(writer),
      checked: writer === chosen,
      // The choice is remembered outside this object, so the label has to be drawn again to show
      // it.
      run: () => {
        chooseWriter(writer);
        this.draw();
      },
    }));
    showMenu(entries, { at: this.choice.getBoundingClientRect(), minWidth: 180, align: 'right', name: 'git-writers' });
  }

  private async run(): Promise<void> {
    // One request at a time: a second call returns before it can touch the message or the running
    // state.
    if (this.running) return;
    const { context, problem } = this;
    problem.hidden = true;
    this.running = true;
    this.draw();
    try {
      // chosenWriter yields null until the writers are loaded, so a quick press must wait for
      // them. Later calls get the kept list without a request.
      if (!context.tasks) await loadWriters(context);
      const writer = context.tasks ? null : chosenWriter();
      if (!context.tasks && !writer) throw new Error(t('Nenhum agente deste computador pode escrever a sugestão.'));
      const text = await this.write(writer);
      // A reply that names no agent leaves the earlier name standing.
      this.agent = lastAgent ?? this.agent;
      // An empty suggestion is not passed on, so it cannot wipe what the person has typed.
      if (text) this.onText(text);
    } catch (error) {
      problem.textContent = (error as Error).message;
      problem.hidden = false;
    } finally {
      // Runs after success and failure alike; otherwise both buttons would stay disabled after an
      // error.
      this.running = false;
      this.draw();
    }
  }

  private draw(): void {
    const { choice, context, disabled, press, running } = this;
    const mark = running ? h('i', 'spinner') : drawn('', treeIcon('sparkles', 13));
    press.replaceChildren(mark, running ? t('Escrevendo…') : t('Sugerir'));
    press.disabled = running || disabled;
    choice.disabled = running;
    if (context.tasks) {
      const agent = this.agent ?? context.tasks.using();
      this.by.textContent = agent === null ? t('sem agente das tarefas') : t('por %@', tasksAgentName(agent));
    } else {
      choice.replaceChildren(writerName(chosenWriter()), drawn('', treeIcon('updown', 10, { stroke: 2.1 })));
    }
  }
}

/** A text of several lines that an agent can write too. */
export class SuggestedText {
  readonly el = h('div', 'kest-field');
  readonly box: HTMLTextAreaElement;
  readonly suggestion: Suggestion;

  constructor(label: string, box: HTMLTextAreaElement, suggestion: Suggestion) {
    this.box = box;
    this.suggestion = suggestion;
    const caption = h('label', 'kest-label', label);
    // Ties the caption to the box: one named "message" gets the id "git-message". The name must
    // therefore be unique among such boxes on the page.
    caption.htmlFor = box.id = `git-${box.name}`;
    const head = h('div', 'git-text-head');
    head.append(caption, suggestion.el);
    this.el.append(head, box, suggestion.problem);
  }
}
