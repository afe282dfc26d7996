// The one road from a wish for terminals to new cards: one to four of them, laid out as a block, each made by an intent
// of its own.

import { codingAgent, type CodingAgent } from '../../shared/coding-agents.ts';
import type { Intent } from '../../shared/intents.ts';
import { report } from '../../shared/report.ts';
import type { GeneralSettings } from '../../shared/settings.ts';
import { placeWithoutCanvas } from '../../shared/tabs-placement.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import type { Frame, Size, Workspace } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { Intents } from '../canvas/intents.ts';
import { type CardView, TERMINAL_SIZE } from '../cards/card.ts';
import { readingArea } from '../geometry/card-reading.ts';
import { nextSpot } from '../geometry/free-spot.ts';
import { aloneSize } from '../geometry/screen-tiles.ts';
import type { AgentWish } from '../setup/agent-installer.ts';
import { EARLY_MS } from '../terminals/channel.ts';
import { typeAhead, type Ahead } from '../ui/type-ahead.ts';

const GAP = 20;
const MOST = 4;

export interface NewTerminalRequest {
  readonly target: Target;
  /** A coding agent's id; null for a plain shell or a command of the person's own. */
  readonly agent: string | null;
  /** With several cards each gets its number behind it. */
  readonly title: string;
  /** As typed, "~" allowed; without one the machine's home. */
  readonly directory?: string | null;
  /** A rectangle drawn with the terminal tool: the first card's place, and the size of all. */
  readonly frame?: Frame;
  readonly count?: number;
  readonly maestro?: true;
  /** The tasks agent names the card after its first message. */
  readonly autoName?: true;
  /** The card shows as a chat once it is there. */
  readonly chat?: true;
  readonly account?: string;
  readonly command?: string;
  readonly icon?: string;
  readonly color?: string;
  readonly conversation?: string;
  /** Goes on with the agent's last conversation in the folder. */
  readonly continueLast?: true;
}

/**
 * `back` leads to where the person asked for the terminal, should they not want it after all. `typed`: what they have typed for
 * the new card already.
 */
export type Create = (request: NewTerminalRequest, back?: () => void, typed?: string) => void;

type CreateTerminal = Extract<Intent, { kind: 'createTerminal' }>;

/** The size chosen in the settings; by default one terminal fills the reading area. */
export function newTerminalSize({ terminalSize }: Pick<GeneralSettings, 'terminalSize'>, area: Size): Size {
  const [w, h] = terminalSize.split('x').map(Number);
  if (w && h) return { w, h };
  return area.w > 0 && area.h > 0 ? aloneSize('terminal', area) : TERMINAL_SIZE;
}

/** The places of a block's cards, from its corner: rows of `columns` cards. */
export function blockFrames({ x, y, w, h }: Frame, count: number, columns: number): Frame[] {
  return Array.from({ length: count }, (_, card) => ({
    x: x + (card % columns) * (w + GAP),
    y: y + Math.floor(card / columns) * (h + GAP),
    w,
    h,
  }));
}

/** The intent for one card of a request. What the engine does not know is left out. */
export function terminalIntent(
  request: NewTerminalRequest,
  frame: Frame,
  index: number,
  count: number,
): CreateTerminal {
  const { target, agent, title, directory, maestro, account, autoName } = request;
  const { command, icon, color, conversation, continueLast, chat } = request;
  const options = has('terminalOptions');
  const leads = maestro && has('maestro');
  return {
    kind: 'createTerminal',
    frame,
    target,
    title: count > 1 ? `${title} ${index + 1}` : title,
    ...(directory && { directory }),
    ...(has('agents') && { agent }),
    ...(leads && { maestro }),
    ...(options && command !== undefined && { command }),
    ...(options && icon !== undefined && { icon }),
    ...(options && color !== undefined && { color }),
    ...(options && conversation !== undefined && index === 0 && { conversation }),
    ...(options && continueLast && index === 0 && { continueLast }),
    ...(has('agentAccounts') && account !== undefined && { account }),
    ...(has('chatNaming') && autoName && !maestro && { autoName }),
    ...(has('chat') && chat && agent !== null && { chat }),
  };
}

const tabAfter = ({ id, node: { group } }: CardView, intent: CreateTerminal, view: Workspace): CreateTerminal => ({
  ...intent,
  frame: { ...intent.frame, ...placeWithoutCanvas(view, intent.frame, group) },
  group,
  insertAfter: id,
});

export interface TerminalsHost {
  readonly canvas: Canvas;
  readonly intents: Intents;
  general(): GeneralSettings;
  /** Whether a server is still in the server book. */
  knows?(alias: string): boolean;
  /** The account in which new cards of the agent open on the machine. */
  defaultAccount?(agent: CodingAgent, target: Target): string | undefined;
  /** Runs it once that can be told. */
  withAccounts?(work: () => void): void;
  /** Opens an agent where it is installed, and offers to install it where it is not. */
  openAgent?(wish: AgentWish): void;
  /** The sheet that asks what to open; without one a plain shell opens at once. */
  ask?(options: { target: Target; frame?: Frame; agent?: string; create: Create }): void;
}

export class Terminals {
  private readonly host: TerminalsHost;
  private lastTarget: Target = LOCAL;

  constructor(host: TerminalsHost) {
    this.host = host;
  }

  /** The machine of the last new terminal, unless its server has been removed since. */
  get lastTargetShown(): Target {
    const { lastTarget } = this;
    const gone = lastTarget.kind === 'host' && this.host.knows?.(lastTarget.alias) === false;
    return gone ? LOCAL : lastTarget;
  }

  /** The size of a new terminal card. */
  get size(): Size {
    return newTerminalSize(this.host.general(), readingArea(this.host.canvas.areas.canvasArea));
  }

  /** Asks what to open on a machine; `frame` is a rectangle that the person drew for it. */
  open(target: Target = this.lastTargetShown, frame?: Frame, agent?: string): void {
    if (!this.host.canvas.current) return;
    const drawn = frame && { frame };
    if (!this.host.ask) return this.create({ target, agent: null, title: t('Terminal'), ...drawn });
    const create: Create = (request, back, typed) => this.create({ ...request, ...drawn }, back, typed);
    this.host.ask({ target, ...drawn, ...(agent && { agent }), create });
  }

  create(request: NewTerminalRequest, back?: () => void, typed?: string): void {
    const board = this.host.canvas.current;
    if (!board) return;
    const { target, directory = null } = request;
    const agent = codingAgent(request.agent);
    const { canvas, intents } = this.host;
    // Its machine may be asked first. Without the engine none comes, and the keyboard stays where it is.
    const ahead = !request.frame && intents.ready ? typeAhead(canvas.viewport, typed) : undefined;
    const wishedAt = performance.now();
    const open = () => {
      if (performance.now() - wishedAt > EARLY_MS) ahead?.clear(); // the agent had to be installed first
      const account = request.account ?? (agent && this.host.defaultAccount?.(agent, target));
      this.add(board, { ...request, ...(account && { account }) }, ahead);
    };
    const start = () => {
      if (agent && has('setup') && this.host.openAgent) this.host.openAgent({ target, agent, directory, open, back });
      else open();
    };
    if (agent && !request.account && this.host.withAccounts) this.host.withAccounts(start);
    else start();
  }

  private add(board: Board, request: NewTerminalRequest, ahead?: Ahead): void {
    const count = Math.min(MOST, Math.max(1, request.count ?? 1));
    const side = !request.frame && this.host.general().terminalSize === ''; // terminals of the screen's size: one row
    const columns = side ? count : Math.min(2, count);
    const first = request.frame ?? this.place(board, count, columns);
    this.lastTarget = request.target;
    const intents = blockFrames(first, count, columns).map((frame, index) =>
      terminalIntent(request, frame, index, count),
    );
    if (count > 1 && this.host.canvas.tabsMode && this.host.intents.ready) {
      void this.createTabs(board, intents, ahead).catch(report);
      return;
    }
    const last = intents.at(-1)!;
    if (ahead) this.host.intents.ahead.set(last, ahead);
    for (const intent of intents) {
      if (request.frame || intent !== last) this.host.intents.drawn.add(intent);
      this.host.intents.send(board, intent);
    }
  }

  /** Brings a session that runs already onto the canvas; its card, or nothing when the engine refused. */
  async adopt(target: Target, session: string): Promise<CardView | undefined> {
    const board = this.host.canvas.current;
    if (!board) return undefined;
    const frame = this.place(board, 1, 1);
    return this.createShown(board, { kind: 'adoptSession', target, session, frame }, true);
  }

  /** Each new tab comes after the one before it. The first one opens, once all are there. */
  private async createTabs(board: Board, intents: readonly CreateTerminal[], ahead?: Ahead): Promise<void> {
    let first: CardView | undefined;
    let last: CardView | undefined;
    for (const intent of intents) {
      const card = await this.createShown(board, last ? tabAfter(last, intent, board.store.view) : intent, false);
      first ??= card;
      last = card ?? last;
    }
    if (first) this.host.intents.open(board, first, { ahead });
    else ahead?.();
  }

  private async createShown(board: Board, intent: Intent, show: boolean): Promise<CardView | undefined> {
    const outcome = await board.store.intent(intent);
    const card = outcome.status === 'ok' ? board.cards.get(outcome.created[0] ?? '') : undefined;
    const { canvas } = this.host;
    if (card && show && canvas.current === board) {
      canvas.moves.revealNew(card);
      canvas.focusCard(card);
    }
    return card;
  }

  /** The first card's frame in a free place for the whole block. */
  private place(board: Board, count: number, columns: number): Frame {
    const { w, h } = this.size;
    const rows = Math.ceil(count / columns);
    const block = { w: columns * (w + GAP) - GAP, h: rows * (h + GAP) - GAP };
    const taken = [...board.cards.values()].map(({ frame }) => frame);
    const { x, y } = nextSpot(board.cam, this.host.canvas.areas.area, block, taken);
    return { x, y, w, h };
  }
}
