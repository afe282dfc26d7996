// What the engine must know of the person's settings: who does the small tasks, when cards alert, how often agents may
// send messages. The window tells all of it after each connection, and then whatever changes.

import type { AlertSettings, Settings, TasksChoice, WhatsAppLimits } from '../../shared/settings.ts';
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

  /** Every change made here comes twice: the second time nothing differs. */
  private changed({ before, now }: SettingsStep): void {
    if (!this.ready()) return;
    const agent = before.tasksAgent !== now.tasksAgent;
    const judge = agent && !has('tasksAgent') && now.alerts.judge === 'agent';
    if (agent) void this.pushTasksAgent();
    if (judge || differ(before.alerts, now.alerts, ALERTS)) void this.pushAlerts();
    if (differ(before.whatsapp, now.whatsapp, LIMITS)) void this.pushLimits();
  }

  private async pushTasksAgent(): Promise<void> {
    if (!has('tasksAgent')) return;
    const choice = this.preferences.current.tasksAgent;
    if (choice === null) return this.preferences.update({ tasksAgent: firstChoice() }); // comes back as a change
    await this.tell('tasks.agent', { choice });
  }

  private async pushAlerts(): Promise<void> {
    if (!has('alertSettings')) return;
    const { current } = this.preferences;
    const { enabled, asking, done, background } = current.alerts;
    const judge = judgeFor(current);
    const more = { ...(judge && { judge }), ...(has('backgroundWatch') && { background }) };
    await this.tell('attention.settings', { enabled, asking, done, ...more });
  }

  private async pushLimits(): Promise<void> {
    if (!has('whatsapp')) return;
    const { interval, perHour, perDay } = this.preferences.current.whatsapp;
    await this.tell('whatsapp.settings', { interval, perHour, perDay });
  }

  private async tell(method: string, params: object): Promise<void> {
    const reply = await this.api.request(method, params);
    if ('err' in reply) console.warn(`${method}:`, reply.err.msg);
  }
}

const firstChoice = (): TasksChoice => (remembered(GIT_WRITER_KEY)?.startsWith('codex:') ? 'codex' : 'auto');
