// The first setup of this computer: which tools and accounts are there, and the one terminal in which the person installs or
// signs in to another.
import { isDeepStrictEqual } from 'node:util';
import { CODING_AGENTS, type CodingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import {
  TOOLS,
  type AccountState,
  type RunWish,
  type SetupAccount,
  type SetupRun,
  type SetupStatus,
  type SetupTool,
  type SetupToolName,
} from '../../shared/setup.ts';
import { told, type Events } from '../method.ts';
import type { Machine } from '../terminals/machine.ts';
import type { Size, View, Viewer } from '../terminals/session.ts';
import { startCommand } from '../terminals/start-command.ts';
import { programOf, type Computer, type Found } from './computer.ts';
import { canSeeLogin, loginOf, type Login } from './logins.ts';
import type { SetupMarks } from './marks.ts';
import { packageManager } from './recipes.ts';
import { RunTerminal } from './setup-run.ts';

export interface SetupOptions {
  readonly computer: Computer;
  readonly machine: Machine;
  readonly marks: SetupMarks;
  readonly events: Events;
  /** The person has worked with this program before there was a setup. */
  isKnown(): boolean;
  /** Gives the client a terminal that belongs to no card. */
  show(view: (viewer: Viewer) => Promise<View>): Promise<{ channel: number }>;
  /** tmux is there, perhaps only since now. */
  tmuxInstalled(): Promise<void>;
}

interface Look {
  readonly found: Found;
  readonly versions: ReadonlyMap<SetupToolName, string | null>;
  readonly logins: ReadonlyMap<CodingAgent, Login | null>;
}

interface Run extends SetupRun {
  readonly terminal: RunTerminal;
}

const COMPLETED = 'completed';
const signedInMark = (agent: CodingAgent): string => `signed in ${agent}`;

/** How often it looks whether the person has signed in, and how long the agent may take to end by itself then. */
const WATCH_MS = 1000;
const FAREWELL_MS = 2000;

const sameWish = (run: SetupRun, wish: RunWish): boolean =>
  wish.purpose === 'install'
    ? run.purpose === 'install' && run.tool === wish.tool
    : run.purpose === 'signIn' && run.agent === wish.agent;

export class Setup {
  private readonly options: SetupOptions;
  private readonly names: ReturnType<Computer['names']>;
  private seen: Look | null = null;
  private looks = 0;
  private refreshing: Promise<void> | null = null;
  private run: Run | null = null;
  /** How installations failed; null: well, but without their command. */
  private readonly failures = new Map<SetupToolName, number | null>();
  private isStopped = false;

  constructor(options: SetupOptions) {
    this.options = options;
    this.names = options.computer.names();
    this.names.catch(report);
  }

  /** As it was last seen; nothing is looked for before somebody wants to know. */
  status(): Promise<SetupStatus> {
    return this.view();
  }

  /** Everybody who asks meanwhile shares one look. */
  async refresh(): Promise<SetupStatus> {
    this.refreshing ??= this.look().finally(() => {
      this.refreshing = null;
      this.tell();
    });
    await this.refreshing;
    return this.view();
  }

  finish(): Promise<SetupStatus> {
    this.options.marks.set(COMPLETED);
    this.tell();
    return this.view();
  }

  /** A second wish for what runs already shows the same terminal again. */
  async start(wish: RunWish, size: Size): Promise<{ channel: number }> {
    if (!this.run?.running) await this.begin(wish);
    const run = this.run!;
    if (!sameWish(run, wish)) throw told('refused', 'Já há uma instalação ou entrada em andamento.');
    const shown = await this.options.show((viewer) => run.terminal.view(size, viewer));
    if (this.run?.terminal === run.terminal) this.run = { ...this.run, channel: shown.channel };
    return shown;
  }

  stop(): void {
    if (!this.run?.running) return;
    this.isStopped = true;
    this.run.terminal.stop();
  }

  private get completed(): boolean {
    return this.options.marks.has(COMPLETED) || this.options.isKnown();
  }

  private tell(): void {
    this.view().then((status) => this.options.events.send('setup.changed', status), report);
  }

  private async look(): Promise<void> {
    const { computer, tmuxInstalled } = this.options;
    const turn = ++this.looks;
    const found = await computer.find();
    const [versions, logins] = await Promise.all([
      Promise.all(TOOLS.map(async (tool) => [tool, await computer.version(found, tool)] as const)),
      Promise.all(CODING_AGENTS.map(async (agent) => [agent, await loginOf(agent, computer, found)] as const)),
    ]);
    if (found.has('tmux')) await tmuxInstalled();
    if (turn === this.looks) this.seen = { found, versions: new Map(versions), logins: new Map(logins) };
  }

  private async begin(wish: RunWish): Promise<void> {
    const { computer, machine } = this.options;
    if (!this.seen) await this.look();
    const { found } = this.seen!;
    const command = wish.purpose === 'install' ? computer.installer(wish.tool, found) : computer.signIn(wish.agent);
    if (!command) throw told('refused', 'Não dá para instalar isto por aqui.');
    if (this.run?.running) return; // a double click
    const terminal = new RunTerminal(machine, startCommand(computer.shell, command));
    const tool = wish.purpose === 'install' ? wish.tool : null;
    const agent = wish.purpose === 'signIn' ? wish.agent : null;
    this.run = { purpose: wish.purpose, tool, agent, channel: null, running: true, exitCode: null, terminal };
    this.isStopped = false;
    if (tool) this.failures.delete(tool);
    this.tell();
    const watch = agent && this.watchLogin(agent, terminal);
    void terminal.ended.then((code) => {
      if (watch) clearInterval(watch);
      return this.end(code);
    });
  }

  /** Some agents wait for a key after the login; nobody has to press it. Another account may take the place of the one before. */
  private watchLogin(agent: CodingAgent, terminal: RunTerminal): NodeJS.Timeout | undefined {
    if (!canSeeLogin(agent)) return undefined;
    const { computer } = this.options;
    const before = this.seen!.logins.get(agent);
    const look = async (): Promise<void> => {
      const login = await loginOf(agent, computer, this.seen!.found);
      if (!login || isDeepStrictEqual(login, before)) return;
      clearInterval(timer);
      setTimeout(() => terminal.finish(), FAREWELL_MS).unref();
    };
    const timer = setInterval(() => void look().catch(report), WATCH_MS);
    return timer.unref();
  }

  private async end(exitCode: number): Promise<void> {
    const { tool, agent } = this.run!;
    if (agent && !canSeeLogin(agent) && !this.isStopped && exitCode === 0) {
      this.options.marks.set(signedInMark(agent));
    }
    await this.look().catch(report);
    const isThere = tool !== null && this.seen?.found.has(programOf(tool));
    if (tool && !isThere && !this.isStopped) this.failures.set(tool, exitCode || null);
    this.run = { ...this.run!, running: false, exitCode };
    this.tell();
  }

  private async view(): Promise<SetupStatus> {
    const { computer } = this.options;
    const names = await this.names;
    const { run, seen, completed } = this;
    const { platform } = computer;
    const tools = TOOLS.filter((tool) => tool !== 'tmux' || platform !== 'win32');
    return {
      completed,
      platform,
      ...names,
      packageManager: seen && packageManager(seen.found.has),
      tools: tools.map((tool) => this.tool(tool)),
      accounts: CODING_AGENTS.map((agent) => this.account(agent)),
      run: run && {
        purpose: run.purpose,
        tool: run.tool,
        agent: run.agent,
        channel: run.channel,
        running: run.running,
        exitCode: run.exitCode,
      },
    };
  }

  private tool(tool: SetupToolName): SetupTool {
    const { computer } = this.options;
    const { failures, run, seen } = this;
    const is = (state: SetupTool['state'], more: Partial<SetupTool> = {}): SetupTool => {
      return { tool, state, version: null, code: null, installable: true, ...more };
    };
    if (run?.running && run.tool === tool) return is('installing');
    if (!seen) return is('checking');
    if (seen.found.has(programOf(tool))) return is('installed', { version: seen.versions.get(tool) ?? null });
    const installable = computer.installer(tool, seen.found) !== null;
    const failure = failures.get(tool);
    return failure === undefined ? is('missing', { installable }) : is('failed', { code: failure, installable });
  }

  private account(agent: CodingAgent): SetupAccount {
    const { run, seen } = this;
    const is = (state: AccountState, login?: Login): SetupAccount => {
      return { agent, state, email: null, plan: null, ...login };
    };
    if (run?.running && run.agent === agent) return is('signingIn');
    if (!seen) return is('checking');
    if (!seen.found.has(programOf(agent))) return is('notInstalled');
    const login = seen.logins.get(agent);
    if (login) return is('signedIn', login);
    return is(this.options.marks.has(signedInMark(agent)) ? 'signedIn' : 'signedOut');
  }
}
