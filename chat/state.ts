// Everything the page knows, in one record that lasts for the page's life. A reset clears only what belongs to the
// conversation; what the person opened, folded or typed stays.
import type {
  ChatAside,
  ChatConnection,
  ChatGroup,
  ChatInfo,
  ChatItem,
  ChatRequest,
  ChatStatus,
} from '../src/shared/chat.ts';
import type { ChatImage } from '../src/shared/chat-messages.ts';

const now = performance.now();

export const state = {
  // the conversation; a reset empties these
  items: new Map<string, ChatItem>(),
  groups: new Map<string, ChatGroup>(),
  /** Which of two items is the newer one: by place, and without one after all others, by arrival. */
  order: new Map<string, number>(),
  /** Messages of the person that are still on their way. */
  sending: new Set<string>(),
  /** The newest task list of the main conversation. */
  todoID: null as string | null,
  /** How many items come before the first that the page holds. */
  earlier: 0,
  /** When the earlier part was last asked for; 0: not waiting for it. */
  loadingEarlier: 0,
  /** The person looks for a text in all of it. */
  searched: false,

  /** Counts arrivals; never starts anew. */
  seq: 0,
  /** Rows and groups that the person opened or closed. */
  opened: new Set<string>(),
  closed: new Set<string>(),

  info: {} as ChatInfo,
  status: { busy: false } as ChatStatus,
  requests: [] as readonly ChatRequest[],
  connection: { state: 'connecting' } as ChatConnection<string>,
  connectingSince: now,
  busySince: null as number | null,
  /** When anything last came from the agent. */
  lastHeard: now,
  /** The card turns to its terminal when the agent rests. */
  switchPending: false,

  /** Pictures for the next message. */
  attachments: [] as ChatImage[],
  aside: null as ChatAside | null,

  // the task list and the box of background work
  /** Null until the person chose. */
  tasksFolded: null as boolean | null,
  agentsFolded: false,
  backgroundOpen: false,
  finishedOpen: false,
  openWorkflows: new Set<string>(),
  workflowPhase: new Map<string, number>(),
  openOutputs: new Set<string>(),
  shownOutputs: new Set<string>(),
  revealOutput: null as string | null,
};

/** The agent works, or has something to begin with. */
export const isAtWork = (): boolean => state.status.busy || state.sending.size > 0;
