// What the person does with the terminal that is already there: another one like it, a shell beside it, its find bar, a
// clean screen, and the font of all of them.

import { accountAgent, PRINCIPAL } from '../../shared/agent-accounts.ts';
import { groupMembers, islandRect, spotBeside } from '../../shared/beside.ts';
import { codingAgent } from '../../shared/coding-agents.ts';
import type { Intent } from '../../shared/intents.ts';
import { FONT_RANGE } from '../../shared/settings.ts';
import type { Frame, Size } from '../../shared/workspace.ts';
import type { AgentAccounts } from '../agents/accounts.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { Intents } from '../canvas/intents.ts';
import { centred, visibleRect } from '../geometry/camera.ts';
import { readingArea } from '../geometry/card-reading.ts';
import { encloses, inset, intersects, maxX, midX, midY, union } from '../geometry/rects.ts';
import { aloneSize } from '../geometry/screen-tiles.ts';
import { TILE_GAP } from '../geometry/tile-snap.ts';
import type { Preferences } from '../settings/preferences.ts';
import { TerminalCard } from '../terminals/card.ts';
import { folderForCopy } from '../terminals/folder.ts';
import { whenWhole } from '../ui/half-typed.ts';
import type { Toast } from '../ui/toasts.ts';
import { typeAhead } from '../ui/type-ahead.ts';
import { engineThere } from '../workspaces/engine-state.ts';

/**
 * Ends the search in a long row of cards. After that many steps the copy stands where it has got
 * to, free or not.
 */
const MOST_STEPS = 50;

/** A copy's frame: right of the card, and further right while other cards stand there. */
export function duplicateFrame(card: Frame, { w, h }: Size, others: readonly Frame[]): Frame {
  let x = maxX(card) + TILE_GAP;
  // The frame is grown by 10 on every side, so a neighbour nearer than that counts as in the way.
  // The source card may be among `others`, as `duplicate` passes it: the gap has to stay wider
  // than 10, or the first spot would never be free.
  const taken = () => others.some((other) => intersects(inset({ x, y: card.y, w, h }, -10, -10), other));
  for (let step = 0; step < MOST_STEPS && taken(); step++) x += w + TILE_GAP;
  return { x: Math.round(x), y: Math.round(card.y), w: Math.round(w), h: Math.round(h) };
}

export interface TerminalCommandsHost {
  readonly api: EngineApi;
  readonly canvas: Canvas;
  readonly intents: Pick<Intents, 'open'>;
  readonly preferences: Preferences;
  readonly accounts: Pick<AgentAccounts, 'enabled' | 'byId'>;
  ready(): boolean;
  readonly toast: Toast;
}

/**
 * Runs the commands on one terminal of the current board. `duplicate` and `shellBeside` go the
 * same way: choose the card, start catching keys, find the folder, create through `make`, then
 * hand the keys to the new card. The board can change at each wait, so what depends on it is
 * looked up again afterwards. The font is the one state kept between calls.
 */
export class TerminalCommands {
  private readonly host: TerminalCommandsHost;
  /** Asked of the settings and not confirmed yet, so that two quick presses count as two. */
  private fontRequested: number | undefined;

  constructor(host: TerminalCommandsHost) {
    this.host = host;
  }

  /** The only selected card, else the active one, when it is a terminal. */
  private chosen(id?: string): { board: Board; card: TerminalCard } | undefined {
    const board = this.host.canvas.current;
    // An id from the caller wins over both. With none or several selected the active card is
    // taken, and '' stands for no card at all.
    const [only] = board?.chosen.selection.size === 1 ? board.chosen.selection : [board?.chosen.activeId];
    const card = board?.cards.get(id ?? only ?? '');
    return board && card instanceof TerminalCard ? { board, card } : undefined;
  }

  /** The terminal whose emulator or find bar has the keyboard. */
  private get withKeyboard(): TerminalCard | undefined {
    return this.host.canvas.current?.terminals.find((card) => !card.showsChat && card.keyboardInside);
  }

  /** Another terminal on the same machine and in the same folder, with the same program. */
  async duplicate(id?: string): Promise<void> {
    const chosen = this.chosen(id);
    if (!chosen || !engineThere(this.host)) return;
    const { board, card } = chosen;
    const { accounts, canvas, intents } = this.host;
    // Starts before the first wait, so that keys pressed while the folder and the new card are on
    // their way are not lost.
    const ahead = typeAhead(canvas.viewport);
    const directory = await folderForCopy(this.host.api, card);
    const { node, target } = card;
    const agent = has('agents') ? codingAgent(node.terminal?.agent) : null;
    // Stays falsy, and so is left out of the intent, when accounts are off or the program has
    // none. An account that is no longer known becomes `PRINCIPAL`.
    const account = accounts.enabled && accountAgent(agent) && (accounts.byId(node.terminal?.account)?.id ?? PRINCIPAL);
    const size = aloneSize('terminal', readingArea(canvas.areas.canvasArea));
    const others = [...board.cards.values()].map(({ frame }) => frame);
    // A falsy value spreads to no field at all, so an unknown folder, program or account is absent
    // from the intent rather than sent empty.
    const created = await this.make(board, {
      kind: 'createTerminal',
      frame: duplicateFrame(card.frame, size, others),
      target,
      title: node.title,
      ...(directory && { directory }),
      ...(agent && { agent }),
      ...(account && { account }),
    });
    if (created === undefined) return void ahead();
    if (agent && card.showsChat) void board.store.intent({ kind: 'setChatMode', node: created, chat: true });
    // In tabs mode the copy is left out of the group. Elsewhere the intent carries the group's
    // present name along, so that grouping does not rename it.
    if (node.group !== null && has('groups') && !canvas.tabsMode) {
      const name = board.store.view.groups[node.group] ?? '';
      void board.store.intent({ kind: 'groupNodes', nodes: [node.id, created], name });
    }
    const copy = board.cards.get(created);
    if (copy) intents.open(board, copy, { ahead });
  }

  /** A plain shell in the same folder, linked to the terminal. */
  async shellBeside(id?: string): Promise<void> {
    const chosen = this.chosen(id);
    if (!chosen || !engineThere(this.host)) return;
    const { board, card } = chosen;
    const { canvas } = this.host;
    const ahead = typeAhead(canvas.viewport);
    const directory = await folderForCopy(this.host.api, card);
    // Reckoned after the folder is known, so that cards which came or moved during the wait are
    // taken into account.
    const frame = this.placeBeside(board, card);
    const created = await this.make(board, {
      kind: 'createTerminal',
      frame,
      target: card.target,
      title: 'Shell',
      ...(directory && { directory }),
    });
    await new Promise<void>(whenWhole);
    // Comes before the check below, so that the catching of keys is brought to its end whether or
    // not a terminal was made.
    const typed = ahead();
    if (created === undefined) return;
    if (has('cables')) {
      void board.store.intent({ kind: 'connectNodes', from: card.id, to: created, connectionKind: 'agentLink' });
    }
    const shell = board.cards.get(created);
    // The text goes to the shell even if the person has left: only the view and the focus depend
    // on where they are now.
    if (typed) shell?.goOnTyping(typed, ahead.pasted);
    if (!shell || canvas.current !== board || ahead.left) return; // who has gone on elsewhere keeps the view
    // Each layout makes room in its own way: a split tab, a tiling of the two cards, or on the
    // free canvas a move of the view.
    if (canvas.tabsMode) canvas.hooks.splitTab?.(created, card.id);
    else if (canvas.standard.isInStandardMode(card.id)) canvas.standard.formatSelection([card.id, created], card.id);
    else {
      this.showBoth(card.frame, frame);
      canvas.moves.clearOfBars(shell);
    }
    canvas.focusCard(shell);
  }

  private placeBeside(board: Board, card: TerminalCard): Frame {
    const { view } = board.store;
    // The card itself and the one lifted off the board are no obstacles.
    const others = [...board.cards.values()].filter((other) => other !== card && other.id !== board.away.liftedId);
    // The islands of other groups are kept free, so that the shell does not seem to belong to
    // them. The card's own group is skipped, as the shell may stand there; for a card without a
    // group all islands count. Members without a card on the board add no frame, and a group
    // without a rectangle adds no zone.
    const zones = [...groupMembers(view)].flatMap(([group, members]) => {
      const frames = members.flatMap((id) => board.cards.get(id)?.frame ?? []);
      return (group !== card.node.group && islandRect(frames)) || [];
    });
    const size = this.host.canvas.standard.companionSize;
    return spotBeside(
      card.frame,
      size,
      others.map(({ frame }) => frame),
      zones,
    );
  }

  /** Moves the view, at the same zoom, unless the new card is wholly in it. */
  private showBoth(card: Frame, made: Frame): void {
    const { canvas } = this.host;
    if (encloses(visibleRect(canvas.view.cam, canvas.areas.area), made)) return;
    const both = union(card, made);
    const { left, top, w, h } = canvas.areas.area;
    // A point without size, midway between the outer edges of both cards: one from 0 to 600 and
    // one from 620 to 1220 give x = 610. As the zoom stays, cards too large for the area run over
    // its edges evenly.
    const middle = { x: midX(both), y: midY(both), w: 0, h: 0 };
    canvas.view.animate(centred(middle, { x: left, y: top, w, h }, canvas.view.cam.zoom));
  }

  /**
   * Undefined covers both an intent that failed and one that went well but created nothing, so
   * callers have a single case to check.
   */
  private async make(board: Board, intent: Intent): Promise<string | undefined> {
    const outcome = await board.store.intent(intent);
    return outcome.status === 'ok' ? outcome.created[0] : undefined;
  }

  find(): void {
    const focused = document.activeElement;
    const { canvas } = this.host;
    const cards = canvas.current?.cards.values() ?? [];
    // `withKeyboard` leaves out terminals that show their chat. The second search takes any card
    // that holds the focus, so a chat can be searched too.
    const card = this.withKeyboard ?? [...cards].find(({ el }) => el.contains(focused));
    if (!card) return;
    card.showFind();
    canvas.moves.clearOfBars(card);
  }

  clear(): void {
    // Unlike `find` there is no second search: with the focus in a chat or elsewhere, nothing is
    // cleared.
    const card = this.withKeyboard;
    if (!card) return;
    // The screen is cleared at once, without waiting for the engine, which is told only if it
    // knows the command.
    card.clearBuffer();
    if (!has('clearTerminal')) return;
    void this.host.api.request('terminal.clear', { workspace: card.workspaceId, node: card.id });
  }

  async changeFont(step: number): Promise<void> {
    const { preferences } = this.host;
    // From 13, the first press asks for 14; a second one before the answer starts from that 14 and
    // asks for 15, while the settings may still say 13.
    const current = this.fontRequested ?? preferences.current.general.fontSize;
    const fontSize = Math.min(FONT_RANGE.max, Math.max(FONT_RANGE.min, current + step));
    // At either end of the range the limited value equals the current one, and no update is sent.
    if (fontSize === current) return;
    this.fontRequested = fontSize;
    await preferences.update({ general: { fontSize } });
    // Only the latest request clears the field. When the answer for 14 comes while 15 is on its
    // way, 15 has to stay, or the next press would start from an older size.
    if (this.fontRequested === fontSize) this.fontRequested = undefined;
  }
}
