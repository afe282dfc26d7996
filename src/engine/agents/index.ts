// The engine's side of coding agents, put together.
import type { Database } from 'better-sqlite3';
import { codingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import type { TerminalSpec } from '../../shared/workspace.ts';
import { AgentSigns, Attention, attentionArea, judgeWith, KeptAlerts, Reach } from '../attention/index.ts';
import { Chats, KeptChats, LeftAgents } from '../chat/index.ts';
import type { EngineArea, Events } from '../method.ts';
import type { Sessions } from '../sessions/sessions.ts';
import { setFolder, type TerminalCard, type TerminalCards } from '../sessions/terminal-cards.ts';
import type { Terminals } from '../terminals/index.ts';
import type { Place, Places } from '../terminals/places.ts';
import type { Vault } from '../vault/index.ts';
import type { WorkspaceChange, Workspaces } from '../workspaces/index.ts';
import { AccountArea } from './account-area.ts';
import { Accounts } from './accounts.ts';
import { AgentArea } from './agent-area.ts';
import { AgentStarts } from './agent-starts.ts';
import { AgentWatch } from './agent-watch.ts';
import { CardConversations } from './card-conversations.ts';
import { ConversationSearch } from './conversation-search.ts';
import { Conversations } from './conversations.ts';
import { Conversions } from './conversions.ts';
import { Messages } from './messages.ts';
import { titleFor } from './naming.ts';
import { Restarts } from './restarts.ts';
import { RunningAgents } from './running-agents.ts';
import type { TasksAgent } from './tasks-agent.ts';

export { TasksAgent } from './tasks-agent.ts';

export interface AgentsOptions {
  readonly db: Database;
  readonly vault: Vault;
  readonly workspaces: Workspaces;
}

/** What is there only once the terminals are. */
export interface AgentSurroundings {
  readonly places: Places;
  readonly terminals: Terminals;
  readonly cards: TerminalCards;
  readonly sessions: Sessions;
  readonly events: Events;
  readonly tasks: TasksAgent;
}

/**
 * Comes to life in two steps: the constructor makes what starting an agent needs, and `areas`
 * builds the rest once terminals and sessions exist. `chats`, `messages` and `attention` are unset
 * until then.
 */
export class Agents {
  readonly starts: AgentStarts;
  /** Notes in which conversation a card's agent is, also when the card has just left the canvas. */
  remember: RunningAgents['remember'] = () => Promise.resolve();
  /**
   * Finds nothing until `areas` puts the real one in place.
   */
  byHand: RunningAgents['byHand'] = () => Promise.resolve(new Map());
  readonly known: CardConversations;
  readonly search: ConversationSearch;
  /** Once the areas are there. */
  chats!: Chats;
  messages!: Messages;
  attention!: Attention;
  private readonly options: AgentsOptions;
  private readonly accounts: Accounts;
  /**
   * One for all that read conversations, so they share the readers it keeps for each machine.
   */
  private readonly conversations = new Conversations();
  /**
   * Made early because `starts` needs its choices before there are chats; `Chats` later gets the
   * same one.
   */
  private readonly kept: KeptChats;

  constructor(options: AgentsOptions) {
    const { db, vault, workspaces } = options;
    this.options = options;
    this.accounts = new Accounts(db);
    this.known = new CardConversations(db);
    this.kept = new KeptChats(db);
    const { accounts, conversations, known, kept } = this;
    this.search = new ConversationSearch(accounts, conversations);
    // Bound, because it is handed on as a bare function.
    const launch = workspaces.launch.bind(workspaces);
    const moved = (card: string, directory: string): void => setFolder(workspaces, card, directory);
    const choices = kept.choices.bind(kept);
    this.starts = new AgentStarts({ accounts, vault, conversations, cards: known, choices, launch, moved });
  }

  /** The file of a conversation that the terminal's agent keeps; null when nobody else can read it, or it is gone. */
  conversationFile(place: Place, { agent, account }: TerminalSpec, conversation: string): Promise<string | null> {
    // A terminal that runs no coding agent is answered without touching any file.
    const own = codingAgent(agent);
    if (!own) return Promise.resolve(null);
    return this.conversations.fileOf(place, own, this.accounts.find(account), conversation);
  }

  /**
   * Meant to be called once, since it adds listeners to the workspaces each time. Several parts
   * need each other, so some get functions that look up a part only when called, after all of them
   * have been made.
   */
  areas({ places, terminals, cards, sessions, events, tasks }: AgentSurroundings): EngineArea[] {
    const { accounts, known, conversations, starts } = this;
    const { workspaces, vault } = this.options;
    const shared = { workspaces, places, terminals, cards, accounts, known, conversations, starts, events };
    const running = new RunningAgents({ ...shared, sessions });
    // Replaces the stand-by functions above. Callers must go through this object each time; a
    // reference taken earlier would go on doing nothing.
    this.remember = running.remember.bind(running);
    this.byHand = running.byHand.bind(running);
    // `chats` is assigned further down, so it is read at the call and not here.
    const inChat = (card: string): void => this.chats.restart(card);
    const restarts = new Restarts({ ...shared, running, inChat });
    const attention = new Attention({
      ...{
        cards,
        events,
        signs: new AgentSigns({ running, conversations, typedIn: terminals.typedIn.bind(terminals) }),
      },
      kept: new KeptAlerts(this.options.db),
      judge: judgeWith(tasks),
      node: workspaces.node.bind(workspaces),
      reach: new Reach(places, cards),
      // A function, so that the screen is the present one at each judgement.
      screen: () => workspaces.screen,
      wasOpened: terminals.wasOpened.bind(terminals),
      isConnected: places.isConnected.bind(places),
    });
    this.attention = attention;
    workspaces.looked.on(() => attention.looked());
    // `watch` is declared below and in turn needs the phases from here. The arrow runs only when a
    // phase changes, by which time `watch` exists.
    const conversions: Conversions = new Conversions({ ...shared, running, changed: () => watch.announce() });
    // Nobody waits for the naming, so its failure is reported here.
    const inConversation = (card: TerminalCard): void => void agents.nameByItself(card).catch(report);
    // The live map itself, not a copy: the watch sees each phase as it is entered or left.
    const converting = conversions.phases;
    const watch: AgentWatch = new AgentWatch({ ...shared, running, attention, converting, inConversation });
    this.chats = new Chats({
      ...shared,
      kept: this.kept,
      left: new LeftAgents(this.options.db),
      running,
      attention,
      inConversation,
    });
    const title = (prompts: readonly string[]): Promise<string> => titleFor(prompts, tasks);
    this.messages = new Messages({ ...shared, running, chats: this.chats, typedIn: terminals.typedIn.bind(terminals) });
    const agents = new AgentArea({ ...shared, running, watch, conversions, title, messages: this.messages });
    const accountArea = new AccountArea({ ...shared, vault, leave: restarts.leave.bind(restarts) });

    /** How many cards use each of them. */
    const countCards = (): void => void (accounts.all.length > 0 && accountArea.announce());
    // Every change may alter how many cards use an account, but attention is told only when cards
    // have come or gone. With no accounts, nothing is announced for them.
    workspaces.changed.on((change) => {
      countCards();
      if (change.gone.length + change.come.length > 0) attention.tell();
      follow(change, agents, restarts, events);
    });
    // A change of the list names no cards that came or went, so both are brought up to date
    // regardless.
    workspaces.listed.on(() => {
      countCards();
      attention.tell();
    });
    const session = running.conversationIn.bind(running);
    return [agents.area, accountArea.area, attentionArea(attention, session, tasks), this.chats.area];
  }
}

/** What the person asks for on the canvas and the agents must do. The change itself is told first. */
function follow({ id, before, intent }: WorkspaceChange, agents: AgentArea, restarts: Restarts, events: Events): void {
  // The workspace already holds the new account, so the one to move away from is taken from
  // `before`.
  if (intent?.kind === 'setTerminalAccount') {
    const from = before.nodes.find((node) => node.id === intent.node)?.terminal?.account;
    const { node, carry = false } = intent;
    const opened = () => events.send('terminal.woken', { node }); // a card whose session had ended shows that no longer
    // `terminal.woken` is sent only after the move has succeeded; a failure is reported instead.
    setImmediate(() => void restarts.moved(node, from, carry).then(opened).catch(report));
  }
  // Judged by `before`, where the card still tells whether it was naming itself. A card that was
  // not has nothing to settle with its agent.
  if (intent?.kind === 'renameNode' && before.nodes.find((node) => node.id === intent.node)?.terminal?.autoName) {
    setImmediate(() => agents.keepTitle(id, intent.node));
  }
}
