// What the engine must know of the person's settings: who does the small tasks, when cards alert, how often agents may
// send messages. The window tells all of it after each connection, and then whatever changes.

import type { AlertSettings, Settings, WhatsAppLimits } from '../../shared/settings.ts';
import { Signal } from '../../shared/signal.ts';
import { parseTasksAgent, type TasksAgentState, type TasksChoice } from '../../shared/tasks-agent.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import { remembered } from '../base/remember.ts';
import type { Preferences, SettingsStep } from './preferences.ts';

const ALERTS = ['enabled', 'asking', 'done', 'judge', 'background'] as const satisfies (keyof AlertSettings)[];
const LIMITS = ['interval', 'perHour', 'perDay'] as const satisfies (keyof WhatsAppLimits)[];

/** Who last wrote the messages of commits: that choice came before there was one for all tasks. */
const GIT_WRITER_KEY = 'gitWriter';

const differ = <T>(before: T, now: T, fields: readonly (keyof T)[]) =>
  fields.some((name) => before[name] !== now[name]);

/** An engine that knows no tasks agent takes the judging agent's own name. */
function judgeFor({ alerts: { judge }, tasksAgent }: Settings): string | null {
  if (judge !== 'agent' || has('tasksAgent')) return judge;
  return tasksAgent === 'codex' ? 'codex' : 'claude';
}

export class EngineSettings {
  /** Who does the small tasks, as the engine last told. */
  tasks: TasksAgentState | undefined;
  /** Who decides alerts in doubt, also while the person has chosen nobody. */
  judge: 'agent' | 'rules' = 'agent';
  readonly answered = new Signal<void>();
  private readonly api: EngineApi;
  private readonly preferences: Preferences;
  private readonly ready: () => boolean;

  constructor(api: EngineApi, preferences: Preferences, ready: () => boolean) {
    this.api = api;
    this.preferences = preferences;
    this.ready = ready;
    preferences.changed.on((step) => this.changed(step));
  }

  async push(): Promise<void> {
    await this.pushTasksAgent();
    await this.pushAlerts();
    await this.pushLimits();
  }

  /** The engine looks for the agents again. */
  async lookAgain(): Promise<void> {
    if (this.ready()) await this.pushTasksAgent({ refresh: true });
  }

  /** Every change made here comes twice: the second time nothing differs. */
  private changed({ before, now }: SettingsStep): void {
    if (!this.ready()) return;
    const agent = before.tasksAgent !== now.tasksAgent;
    const judge = agent && !has('tasksAgent') && now.alerts.judge === 'agent';
    if (agent) void this.pushTasksAgent();
    if (judge || differ(before.alerts, now.alerts, ALERTS)) void this.pushAlerts();
    if (differ(before.whatsapp, now.whatsapp, LIMITS)) void this.pushLimits();
  }

  private async pushTasksAgent(more: { refresh?: true } = {}): Promise<void> {
    if (!has('tasksAgent')) return;
    const choice = this.preferences.current.tasksAgent;
    if (choice === null) return this.preferences.update({ tasksAgent: firstChoice() }); // comes back as a change
    const state = await this.tell('tasks.agent', { choice, ...more });
    if (!state || this.preferences.current.tasksAgent !== choice) return; // another choice was faster
    this.tasks = parseTasksAgent(state);
    this.answered.emit();
  }

  private async pushAlerts(): Promise<void> {
    if (!has('alertSettings')) return;
    const { current } = this.preferences;
    const { enabled, asking, done, background } = current.alerts;
    const judge = judgeFor(current);
    const more = { ...(judge && { judge }), ...(has('backgroundWatch') && { background }) };
    const answer = await this.tell('attention.settings', { enabled, asking, done, ...more });
    if (!answer) return;
    this.judge = fieldsOf(answer).judge === 'agent' ? 'agent' : 'rules';
    this.answered.emit();
  }

  private async pushLimits(): Promise<void> {
    if (!has('whatsapp')) return;
    const { interval, perHour, perDay } = this.preferences.current.whatsapp;
    await this.tell('whatsapp.settings', { interval, perHour, perDay });
  }

  private async tell(method: string, params: object): Promise<unknown> {
    const reply = await this.api.request(method, params);
    if ('ok' in reply) return reply.ok;
    console.warn(`${method}:`, reply.err.msg);
    return undefined;
  }
}

const firstChoice = (): TasksChoice => (remembered(GIT_WRITER_KEY)?.startsWith('codex:') ? 'codex' : 'auto');
