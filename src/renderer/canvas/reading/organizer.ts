// Rearranges the chosen cards: in a grid, at the size for reading them, or along an edge. The layouts are pure functions
// of `geometry`; this gathers the cards, finds room for the result and sends it as one change.
import { isCard } from '../../../shared/folders.ts';
import type { Camera, Frame, Node } from '../../../shared/workspace.ts';
import { t } from '../../base/i18n.ts';
import type { CardView } from '../../cards/card.ts';
import { cardTraits } from '../../cards/kinds.ts';
import { clampZoom, screenFrame } from '../../geometry/camera.ts';
import { readingArea, readingRole } from '../../geometry/card-reading.ts';
import { organize, type ArrangeItem, type ArrangePlan, type ArrangeSlot } from '../../geometry/organize.ts';
import {
  inset,
  intersects,
  maxX,
  maxY,
  midX,
  midY,
  offset,
  rounded,
  sameFrame,
  unionAll,
} from '../../geometry/rects.ts';
import { align, ALIGNMENTS, grid, type Alignment } from '../../geometry/tile-arrange.ts';
import type { MenuEntry } from '../../ui/menu.ts';
import type { Board } from '../board.ts';
import { arrive } from '../motion.ts';

/**
 * In canvas units. A placed block starts on a multiple of it, keeps one step of margin when
 * looking for neighbours, and lands about four steps beyond them.
 */
const GRID_STEP = 20;

/**
 * Board and area are asked for at each action, so neither may be cached here. The cards show their
 * new frames to the arrival motion only if moveNodes has updated the board by the time it returns.
 */
export interface OrganizerHost {
  board(): Board | null;
  canvasArea(): Frame;
  moveNodes(board: Board, moves: { node: string; frame: Frame }[]): void;
  animateCamera(camera: Camera): void;
}

export type ArrangeHint = 'none' | 'companion' | 'attachment' | 'note' | 'maestro' | { recruitOf: string };

/**
 * A maestro is never treated as a recruit, since that test comes first. A recruiter that no longer
 * exists gives 'none', so its recruit is laid out as a main card.
 */
export function arrangeHint(node: Node, exists: (id: string) => boolean): ArrangeHint {
  if (node.kind !== 'terminal') return cardTraits(node.kind).arranged ?? 'none';
  if (node.terminal?.maestro) return 'maestro';
  const recruiter = node.terminal?.recruiter;
  return recruiter && exists(recruiter) ? { recruitOf: recruiter } : 'none';
}

/**
 * Functions rather than strings, so t runs when a title is asked for and not when the module
 * loads. The Record type demands a title for a newly added alignment.
 */
const titles: Record<Alignment, () => string> = {
  left: () => t('Alinhar à Esquerda'),
  centerX: () => t('Centralizar Horizontalmente'),
  right: () => t('Alinhar à Direita'),
  top: () => t('Alinhar ao Topo'),
  centerY: () => t('Centralizar Verticalmente'),
  bottom: () => t('Alinhar ao Fundo'),
  distributeX: () => t('Distribuir Horizontalmente'),
  distributeY: () => t('Distribuir Verticalmente'),
};

export const alignmentTitle = (alignment: Alignment): string => titles[alignment]();

/**
 * Nearest multiple of the step: 411 / 20 = 20.55 rounds to 21, which gives 420.
 */
const toStep = (value: number): number => rounded(value / GRID_STEP) * GRID_STEP;

export class Organizer {
  private readonly host: OrganizerHost;
  /** The last organization by key: the same cards again switch between the grid and reading. */
  private last?: { key: string; forReading: boolean };

  constructor(host: OrganizerHost) {
    this.host = host;
  }

  /**
   * Sorting makes the key independent of the order of selection. For a and b the first call makes
   * the grid, the second the reading layout, the third the grid again; another selection starts
   * with the grid. Only this method writes last, so the menu commands do not shift the
   * alternation.
   */
  organizeSelection(): void {
    const board = this.host.board();
    if (!board) return;
    const key = [...board.chosen.selection].sort().join(',');
    const forReading = this.last?.key === key && !this.last.forReading;
    if (forReading) this.forReading();
    else this.arrange();
    this.last = { key, forReading };
  }

  arrange(ids?: readonly string[]): void {
    const board = this.host.board();
    if (!board) return;
    const targets = this.targets(board, ids);
    const slots = this.slots(board, targets);
    // Without terminals to attach to, recruits or other special slots, a plain grid is enough. One
    // card with another slot sends the whole choice through organize instead.
    if ([...slots.values()].every((slot) => slot.slot === 'main')) {
      const items = targets.map((node) => ({
        id: node.id,
        frame: this.frameOf(board, node),
        stretches: isCard(node),
      }));
      return this.applyInView(board, this.clearOfOthers(board, grid(items)));
    }
    const items = targets.map((node) => this.item(board, node, slots.get(node.id)));
    const plan = organize(items, readingArea(this.host.canvasArea()), (item) => item.frame);
    this.applyInView(board, this.placed(board, plan).frames);
  }

  forReading(ids?: readonly string[]): void {
    const board = this.host.board();
    if (!board) return;
    const targets = this.targets(board, ids);
    if (targets.length === 0) return;
    const slots = this.slots(board, targets);
    const chosen = new Set(targets.map((node) => node.id));
    const area = readingArea(this.host.canvasArea());
    // Text cards that were not chosen go to the layout as fixed, unselected items. The overrides
    // must follow the spread, or the role from item would win.
    const headings = [...board.cards.values()]
      .filter((card) => card.node.kind === 'text' && !chosen.has(card.id) && card.id !== board.away.liftedId)
      .map((card) => ({ ...this.item(board, card.node), role: 'fixed' as const, selected: false }));
    const items = [...targets.map((node) => this.item(board, node, slots.get(node.id))), ...headings];
    const { frames, block } = this.placed(board, organize(items, area));
    // An empty result comes with a block of zero size, which cameraOnBlock would divide by.
    if (frames.size === 0) return;
    this.apply(board, frames);
    const only = targets.length === 1 ? frames.get(targets[0]!.id) : undefined;
    this.host.animateCamera(only ? cameraOnCard(only, area) : cameraOnBlock(block, area));
  }

  /**
   * The aligned frames are applied as they come: no search for room and no camera move, unlike the
   * other two layouts.
   */
  align(alignment: Alignment, ids?: readonly string[]): void {
    const board = this.host.board();
    if (!board) return;
    const frames = new Map(this.targets(board, ids).map((node) => [node.id, this.frameOf(board, node)]));
    this.apply(board, align(frames, alignment));
  }

  /**
   * The entries act on the ids the menu was opened for, even if the selection changes before one
   * runs. Arranging and aligning are offered from two cards up.
   */
  menuEntries(targets: readonly string[]): MenuEntry[] {
    const reading: MenuEntry = { label: t('Organizar para leitura'), run: () => this.forReading(targets) };
    if (targets.length < 2) return [reading];
    return [
      reading,
      { label: t('Organizar'), run: () => this.arrange(targets) },
      { label: t('Alinhar'), name: 'align', submenu: () => this.alignEntries(targets) },
    ];
  }

  alignEntries(targets: readonly string[]): MenuEntry[] {
    return ALIGNMENTS.flatMap((alignment): MenuEntry[] => {
      const entry = { label: alignmentTitle(alignment), run: () => this.align(alignment, targets) };
      return alignment === 'distributeX' ? ['separator', entry] : [entry];
    });
  }

  /**
   * Keeps the order of ids and drops the lifted card and ids without a card on the board. The
   * selection stands in only when ids is undefined; an empty list stays empty.
   */
  private targets(board: Board, ids: readonly string[] = [...board.chosen.selection]): Node[] {
    return ids.flatMap((id) => (id === board.away.liftedId ? [] : (board.cards.get(id)?.node ?? [])));
  }

  /**
   * The card's frame on the board goes before the node's stored one. It is copied, so a layout
   * cannot alter the card through it.
   */
  private frameOf(board: Board, node: Node): Frame {
    return { ...(board.cards.get(node.id)?.frame ?? node.frame) };
  }

  private item(board: Board, node: Node, slot?: ArrangeSlot): ArrangeItem {
    const { id, group } = node;
    const frame = this.frameOf(board, node);
    return { id, frame, role: readingRole(node), group, isTitle: node.kind === 'text', ...(slot && { slot }) };
  }

  /**
   * A recruiter only has to exist in the workspace, while a companion is placed beside a terminal
   * only if that terminal is chosen too.
   */
  private slots(board: Board, targets: readonly Node[]): Map<string, ArrangeSlot> {
    const { nodes, connections } = board.store.view;
    const known = new Set(nodes.map((node) => node.id));
    const chosen = new Map(targets.map((node) => [node.id, node]));
    // Picks the connected terminal whose centre is nearest, whichever way the connection runs; on
    // a tie the earlier connection wins. With cards of equal size at (0, 0), (400, 0) and (0,
    // 300), the distances from the first are 400 and 300, so the last is taken. With none it
    // becomes a main card.
    const besideOf = (node: Node): ArrangeSlot => {
      const own = this.frameOf(board, node);
      let nearest: { id: string; distance: number } | undefined;
      for (const { from, to } of connections) {
        const other = chosen.get(from === node.id ? to : to === node.id ? from : '');
        if (other?.kind !== 'terminal') continue;
        const frame = this.frameOf(board, other);
        const distance = Math.hypot(midX(frame) - midX(own), midY(frame) - midY(own));
        if (!nearest || distance < nearest.distance) nearest = { id: other.id, distance };
      }
      return nearest ? { slot: 'beside', of: nearest.id } : { slot: 'main' };
    };
    return new Map(
      targets.map((node): [string, ArrangeSlot] => {
        const hint = arrangeHint(node, (id) => known.has(id));
        if (typeof hint === 'object') return [node.id, { slot: 'recruit', of: hint.recruitOf }];
        if (hint === 'companion') return [node.id, besideOf(node)];
        return [node.id, { slot: hint === 'none' ? 'main' : hint }];
      }),
    );
  }

  /** The grid stays where it came out, unless it would cover a card that was not chosen. */
  private clearOfOthers(board: Board, frames: ReadonlyMap<string, Frame>): ReadonlyMap<string, Frame> {
    const block = unionAll(frames.values());
    // Tests each new frame and not the box around them all, so a card in a gap of the grid does
    // not push it away.
    const covers = ({ id, frame, node }: CardView) =>
      isCard(node) && !frames.has(id) && [...frames.values()].some((one) => intersects(one, frame));
    if (!block || ![...board.cards.values()].some(covers)) return frames;
    // placed adds the block's corner again, so the frames must first be made relative to it: with
    // the corner at (40, 60), a card at (360, 60) becomes (320, 0).
    const inBlock = [...frames].map(([id, frame]) => [id, offset(frame, -block.x, -block.y)] as const);
    return this.placed(board, { frames: new Map(inBlock), size: block }).frames;
  }

  /** Puts a plan where its cards stood, or to the right of everything that is in its way. */
  private placed(board: Board, plan: ArrangePlan): { frames: Map<string, Frame>; block: Frame } {
    const moved = [...plan.frames.keys()].flatMap((id) => board.cards.get(id) ?? []);
    // Without this, Math.min over no cards would give Infinity as the corner.
    if (moved.length === 0) return { frames: new Map(), block: { x: 0, y: 0, w: 0, h: 0 } };
    const block = {
      x: toStep(Math.min(...moved.map((card) => card.frame.x))),
      y: toStep(Math.min(...moved.map((card) => card.frame.y))),
      w: plan.size.w,
      h: plan.size.h,
    };
    const others = [...board.cards.values()]
      .filter((card) => !plan.frames.has(card.id) && card.id !== board.away.liftedId)
      .map((card) => card.frame);
    const room = inset(block, -GRID_STEP, -GRID_STEP);
    if (others.some((frame) => frame.w > 0 && frame.h > 0 && intersects(frame, room))) {
      // The band takes in whatever overlaps the block's height, also cards far to the right. Going
      // past the rightmost of them clears the row in one jump, with no repeated search; y stays as
      // it was.
      const inBand = others.filter((frame) => frame.y < maxY(room) && maxY(frame) > room.y);
      block.x = toStep(Math.max(...inBand.map(maxX)) + 4 * GRID_STEP);
    }
    const frames = new Map([...plan.frames].map(([id, frame]) => [id, offset(frame, block.x, block.y)]));
    return { frames, block };
  }

  /** The view stays, unless the cards would all leave it. */
  private applyInView(board: Board, frames: ReadonlyMap<string, Frame>): void {
    this.apply(board, frames);
    const area = this.host.canvasArea();
    const block = unionAll(frames.values());
    // Any overlap with the canvas area is enough to leave the camera alone, even when most of the
    // block is outside.
    if (block && !intersects(screenFrame(board.cam, block), area)) {
      this.host.animateCamera(cameraOnBlock(block, readingArea(area)));
    }
  }

  /**
   * Cards already in place are left out, so a layout that changes nothing sends nothing. The old
   * frames are copied before the move because arrive needs both the start and the end.
   */
  private apply(board: Board, frames: ReadonlyMap<string, Frame>): void {
    const before = new Map<string, Frame>();
    const moves: { node: string; frame: Frame }[] = [];
    for (const [id, frame] of frames) {
      const card = board.cards.get(id);
      if (!card || sameFrame(card.frame, frame)) continue;
      before.set(id, { ...card.frame });
      moves.push({ node: id, frame });
    }
    if (moves.length === 0) return;
    this.host.moveNodes(board, moves);
    for (const [id, frame] of before) {
      const card = board.cards.get(id);
      if (card) arrive(card.el, frame, card.frame);
    }
  }
}

/** The card at 100 %, in the middle; from its top when it is taller than the area. */
function cameraOnCard(frame: Frame, area: Frame): Camera {
  // In an area from y 50 with height 600, a card 500 high gets its top at 100; one 800 high gets
  // max(0, -100) = 0 and starts at 50.
  return { x: midX(area) - midX(frame), y: area.y + Math.max(0, (area.h - frame.h) / 2) - frame.y, zoom: 1 };
}

/**
 * Shrinks to fit but never enlarges. For an area 1000 by 600 at the origin and a block 2000 by
 * 600, the zoom is 0.5 if clampZoom allows it, and x = 500 - 1000 * 0.5 = 0. The middles still
 * meet when the clamp keeps the zoom larger.
 */
function cameraOnBlock(block: Frame, area: Frame): Camera {
  const zoom = Math.min(1, clampZoom(Math.min(area.w / block.w, area.h / block.h)));
  return { x: midX(area) - midX(block) * zoom, y: midY(area) - midY(block) * zoom, zoom };
}
