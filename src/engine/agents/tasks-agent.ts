// The agent that does the small tasks, as the person has chosen it: which one that is depends on what this computer has.
import { join } from 'node:path';
import type { Environment } from '../../shared/engine-place.ts';
import type { GitWriter } from '../../shared/git.ts';
import { oneOf, optional } from '../../shared/record.ts';
import {
  resolveTasks,
  TASKS_CHOICES,
  tasksOrder,
  type SeenAgent,
  type TasksAgentState,
  type TasksChoice,
} from '../../shared/tasks-agent.ts';
import { bool } from '../../shared/validate.ts';
import { method, params, type EngineArea } from '../method.ts';
import { programOf, type Computer } from '../setup/computer.ts';
import { loginOf } from '../setup/logins.ts';
import { computerHere } from '../setup/windows.ts';
import { askAgent, WRITERS, type Answer, type Asking, type Surroundings } from './asking.ts';

/** Antigravity is not among them: nothing is known to take its tools away for a question. */
const ABLE = ['claude', 'codex'] as const;

export class TasksAgent {
  readonly area: EngineArea;
  private readonly computer: Computer;
  private readonly surroundings: Surroundings;
  private choice: TasksChoice = 'auto';
  private seen: Promise<readonly SeenAgent[]> | null = null;

  constructor(env: Environment, folder: string) {
    this.computer = computerHere(env);
    this.surroundings = { shell: this.computer.shell, env: this.computer.env, folder: join(folder, 'tasks') };
    const parse = params({ choice: oneOf(...TASKS_CHOICES), refresh: optional(bool) });
    this.area = {
      features: ['tasksAgent'],
      methods: { 'tasks.agent': method(parse, ({ choice, refresh }) => this.choose(choice, refresh)) },
    };
  }

  /** Without a writer the person's choice answers. */
  async ask<T>(asking: Asking<T>, writer?: GitWriter | null): Promise<Answer<T>> {
    if (writer) return askAgent(asking, [writer], this.surroundings);
    const known = tasksOrder(this.choice, await this.look());
    const agents = known.length > 0 ? known : tasksOrder(this.choice, await this.look(true)); // perhaps since now
    const writers = agents.map((provider) => ({ provider, model: provider === 'claude' ? 'haiku' : '' }));
    return askAgent(asking, writers, this.surroundings);
  }

  /** Those whose program is installed. */
  async writers(): Promise<readonly GitWriter[]> {
    const agents = await this.look(true);
    return WRITERS.filter(({ provider }) => agents.some(({ agent, found }) => found && agent === provider));
  }

  async isThere(): Promise<boolean> {
    return resolveTasks(this.choice, await this.look()) !== null;
  }

  private async choose(choice: TasksChoice, refresh = false): Promise<TasksAgentState> {
    this.choice = choice;
    const agents = await this.look(refresh);
    return { choice, using: resolveTasks(choice, agents), agents };
  }

  /** It starts the person's shell, so what was seen serves until somebody wants to know it anew. */
  private look(again = false): Promise<readonly SeenAgent[]> {
    if (this.seen && !again) return this.seen;
    const seen = this.lookNow();
    seen.catch(() => this.seen === seen && (this.seen = null));
    return (this.seen = seen);
  }

  private async lookNow(): Promise<SeenAgent[]> {
    const { computer } = this;
    const tools = await computer.find();
    return Promise.all(
      ABLE.map(async (agent) => {
        const found = tools.has(programOf(agent));
        return { agent, found, signedIn: found && (await loginOf(agent, computer, tools)) !== null };
      }),
    );
  }
}
