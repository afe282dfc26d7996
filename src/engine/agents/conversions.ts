// Takes over an agent that was started by hand: closes it and opens the same conversation again as an agent of the app. The
// person's shell, its variables and what else runs in it stay.
import { setTimeout as pause } from 'node:timers/promises';
import { accountAgent } from '../../shared/agent-accounts.ts';
import { pastedConversation } from '../../shared/agent-command.ts';
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { changeNode } from '../../shared/draft.ts';
import { reasonOf } from '../../shared/protocol.ts';
import { report } from '../../shared/report.ts';
import type { ConversionPhase, ExternalLook } from '../../shared/running-sessions.ts';
import { say, type Said } from '../../shared/said.ts';
import { EngineError, told, type Events } from '../method.ts';
import { quoted } from '../quoted.ts';
import { paneIn } from '../sessions/held-pane.ts';
import type { Pane } from '../sessions/pane.ts';
import type { TerminalCards } from '../sessions/terminal-cards.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { FOLDER_VARIABLE } from './account-folders.ts';
import { agentCommand } from './agent-arguments.ts';
import type { AgentStarts } from './agent-starts.ts';
import type { Accounts } from './accounts.ts';
import type { CardConversations } from './card-conversations.ts';
import type { Account, Conversations } from './conversations.ts';
import type { AgentInCard, RunningAgents } from './running-agents.ts';

export interface ConversionsOptions {
  readonly workspaces: Pick<Workspaces, 'change'>;
  readonly events: Events;
  readonly cards: TerminalCards;
  readonly running: RunningAgents;
  readonly conversations: Conversations;
  readonly known: CardConversations;
  readonly starts: AgentStarts;
  readonly accounts: Accounts;
  /** The phases have changed. */
  changed(): void;
}

/**
 * Two quiet looks in a row make an agent idle, so a takeover that waits comes at least this long
 * after the first quiet one.
 */
const IDLE_CHECK_MS = 2000;
/** An agent asks to press again within less than a second, however far its machine is. */
const AGAIN_MS = 300;
/** Then it takes some time to write down where it was. */
const PRESSES = 12;
/**
 * The second key press comes 300 ms into a round and this pause follows it, so twelve rounds give
 * an agent about 12 seconds to leave.
 */
const PRESS_MS = 700;
/**
 * 40 checks, 500 ms apart: a reopened agent has about 20 seconds, plus what the looks themselves
 * take.
 */
const OPENING_CHECKS = 40;
const OPENING_MS = 500;
/** A spinner or a clock moves in this time. */
const GLANCE_MS = 1300;

/**
 * Takes a card through `waiting` (only if asked), `closing` and `reopening`; its entry in `phases`
 * lasts until the end and keeps a second takeover out.
 */
export class Conversions {
  readonly phases = new Map<string, ConversionPhase>();
  private readonly options: ConversionsOptions;

  constructor(options: ConversionsOptions) {
    this.options = options;
  }

  /**
   * Can take more than a second, because an agent that tells nothing of its state is judged by two
   * glances at its screen.
   */
  async look(card: string): Promise<ExternalLook> {
    const agent = await this.find(card);
    return agent
      ? { agent: agent.running.agent, working: await this.isWorking(agent) }
      : { agent: null, working: false };
  }

  /** Answers when the agent has been found; `convert.done` tells the end. */
  async start(card: string, waitForIdle: boolean): Promise<void> {
    // The phase is entered before anything is awaited, so two calls in quick succession cannot
    // both get past this check.
    if (this.phases.has(card)) return;
    this.enter(card, waitForIdle ? 'waiting' : 'closing');
    // Without leaving the phase here, a failed look would block the card for every later start.
    const found = await this.find(card).catch((error: unknown) => {
      this.enter(card, null);
      throw error;
    });
    if (!found) {
      this.enter(card, null);
      throw told('refused', 'Não há mais um agente aberto à mão neste terminal.');
    }
    // Not awaited, so the caller gets its answer now; whatever fails from here on reaches the
    // person through `convert.done`.
    this.run(found, waitForIdle).catch(report);
  }

  private async run(found: AgentInCard, waitForIdle: boolean): Promise<void> {
    const { id: node, workspace, title } = found.card;
    const { agent } = found.running;
    let reason: Said | null = null;
    try {
      const ready = waitForIdle ? await this.whenIdle(found) : found;
      if (ready) await this.takeOver(ready);
      else reason = say('o agente terminou antes');
    } catch (error) {
      reason = reasonOf(error);
      // An `EngineError` is already worded for the person; anything else is unexpected and is
      // reported as well.
      if (!(error instanceof EngineError)) report(error);
    }
    // The phase goes before the end is told, so whoever hears `convert.done` can start again at
    // once.
    this.enter(node, null);
    const end = reason === null ? { ok: true } : { ok: false, reason };
    this.options.events.send('convert.done', { workspace, node, title, agent, ...end });
  }

  /**
   * Account and conversation are asked for while the agent still runs, since both are found
   * through its process. The card in the workspace changes last, after the new agent has been
   * seen.
   */
  private async takeOver(found: AgentInCard): Promise<void> {
    const { card, place, session, running } = found;
    this.enter(card.id, 'closing');
    const account = await this.options.running.accountOf(found);
    const pane = paneIn(place, session.server, running.pane);
    let conversation = (await this.options.running.conversations([found])).get(card.id) ?? null;
    // Only an agent inside a shell is closed with keys; otherwise the agent is what the pane runs,
    // and restarting the pane below replaces it.
    if (running.inShell) {
      await this.close(found, pane);
      // on leaving, agents print how to take the conversation up again
      conversation ??= lastPrinted(await pane.text(20), running.agent);
    }
    this.enter(card.id, 'reopening');
    const folder =
      conversation && (await this.options.conversations.folderOf(place, running.agent, account, conversation));
    if (this.options.conversations.canRead(running.agent) && !folder) conversation = null; // nothing was said in it
    // Only an account that is in the list itself, as the same object, has an id to note on the
    // card. Any other folder reaches the agent through `lineFor` alone.
    const own = this.options.accounts.all.find((one) => one === account);
    const before = this.options.known.get(card.id);
    // Noted before the start because `spec` carries no conversation; `starts` is built over this
    // same store.
    this.options.known.set(card.id, { agent: running.agent, account: own?.id ?? null, conversation });
    // Without an account of its own the key is left out, so the card keeps the one it had.
    const spec = { ...card.terminal, agent: running.agent, ...(own && { account: own.id }) };
    try {
      if (running.inShell) await pane.enter(lineFor(running.agent, conversation, account, place.shell));
      else {
        const start = await this.options.starts.start(card.id, spec, place);
        // The session's present folder wins over the one that the start would choose.
        if (start) await pane.restart({ ...start, directory: session.path || start.directory });
      }
      await this.opened(found);
    } catch (error) {
      // The agent did not come back, so the earlier note holds again.
      if (before) this.options.known.set(card.id, before);
      throw error;
    }
    this.options.workspaces.change(card.workspace, (draft) => {
      changeNode(draft, card.id, (node) =>
        node.terminal ? { ...node, terminal: { ...node.terminal, ...spec } } : node,
      );
    });
  }

  /**
   * Done as soon as the card's agent is gone or has another first process.
   */
  private async close(found: AgentInCard, pane: Pane): Promise<void> {
    for (let press = 0; press < PRESSES; press++) {
      // The wait starts together with the first press, not after it, so a slow connection does not
      // stretch the gap between the two.
      await Promise.all([pane.press('C-c'), pause(AGAIN_MS).then(() => pane.press('C-c'))]);
      await pause(PRESS_MS);
      const now = await this.find(found.card.id);
      if (now?.running.pids[0] !== found.running.pids[0]) return;
    }
    throw told('failed', 'o agente não fechou');
  }

  /**
   * The old process may still be listed for a moment, so only the same agent under another first
   * process counts as opened.
   */
  private async opened({ card, running }: AgentInCard): Promise<void> {
    for (let check = 0; check < OPENING_CHECKS; check++) {
      await pause(OPENING_MS);
      const now = await this.find(card.id);
      if (now && now.running.agent === running.agent && now.running.pids[0] !== running.pids[0]) return;
    }
    throw told('failed', 'o agente não abriu de novo');
  }

  /** null when it has ended by itself. */
  private async whenIdle(found: AgentInCard): Promise<AgentInCard | null> {
    // A busy look sets the count back: quiet, busy, quiet, quiet takes four looks and three
    // pauses, then returns.
    for (let idle = 0; idle < 2;) {
      const now = await this.find(found.card.id);
      if (now?.running.pids[0] !== found.running.pids[0]) return null;
      idle = (await this.isWorking(found)) ? 0 : idle + 1;
      if (idle < 2) await pause(IDLE_CHECK_MS);
    }
    return found;
  }

  /**
   * Asks the most reliable source first: what Claude Code tells of itself, then an open turn of
   * Codex, then whether the screen moves.
   */
  private async isWorking(found: AgentInCard): Promise<boolean> {
    const { conversations, running: agents } = this.options;
    const { place, session, running } = found;
    if (running.agent === 'claude') {
      // `told` hides the imported function of that name in this block. When no process tells
      // anything, the screen decides.
      const [told] = (await conversations.runningClaudes(place, await agents.accountOf(found), running.pids)).values();
      if (told) return told.status !== null && told.status !== 'idle';
    }
    if (running.agent === 'codex') {
      const id = (await agents.conversations([found])).get(found.card.id);
      const turn = id && (await conversations.lastTurn(place, 'codex', await agents.accountOf(found), id));
      // Only an open turn settles it; any other state, or no conversation, still leaves the screen
      // to be compared.
      if (turn && turn.state === 'open') return true;
    }
    const pane = paneIn(place, session.server, running.pane);
    const before = await pane.text();
    await pause(GLANCE_MS);
    return (await pane.text()) !== before;
  }

  /**
   * Looks afresh each time. A card that has gone throws, which also ends a wait or a closing under
   * way; a card without such an agent gives undefined.
   */
  private async find(id: string): Promise<AgentInCard | undefined> {
    const card = this.options.cards.get(id);
    if (!card) throw told('refused', 'Este terminal não existe mais.');
    return (await this.options.running.on(card.terminal.target)).find((one) => one.card.id === id && one.outside);
  }

  private enter(card: string, phase: ConversionPhase | null): void {
    if (phase) this.phases.set(card, phase);
    else this.phases.delete(card);
    this.options.changed();
  }
}

/** For the person's own shell. A folder that was given for one start only must be given again. */
function lineFor(agent: CodingAgent, conversation: string | null, account: Account, shell: string): string {
  // null for agents without account folders; they, and the main account, get the bare command.
  const own = accountAgent(agent);
  const command = agentCommand(agent, conversation).join(' ');
  return account && own ? `env ${FOLDER_VARIABLE[own]}=${quoted(account.folder, shell)} ${command}` : command;
}

/**
 * The last printed command wins, as older ones may still be on the screen.
 */
function lastPrinted(screen: string, agent: CodingAgent): string | null {
  const [program] = agentCommand(agent, null);
  // Cuts off what stands before the command: with the program `codex`, `run codex resume 1`
  // becomes `codex resume 1`. A line without it stays whole and is dropped below.
  const lines = screen.split('\n').map((line) => line.slice(Math.max(line.indexOf(`${program} `), 0)));
  return (
    lines.flatMap((line) => (line.startsWith(`${program} `) ? (pastedConversation(line) ?? []) : [])).at(-1) ?? null
  );
}
