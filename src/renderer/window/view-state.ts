// The engine is told what the person sees, so that it does not alert about a card that is being looked at.
import { PROVISIONAL } from '../../shared/provisional.ts';
import type { Frame } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { visibleRect } from '../geometry/camera.ts';

/** Reports are compared as JSON text, so the order of the members matters. */
export interface ViewState {
  frontmost: boolean;
  workspace: string | null;
  lifted: string[];
  standard: string[];
  selection: string[];
  /** The part of the canvas in view. */
  visible: Frame | null;
  /** Where an agent team may place its cards, and where the cards in standard mode came from. */
  area?: Frame;
  resting?: Readonly<Record<string, Frame>>;
}

/** The canvas as it is; the report leaves out cards that the engine has not made yet. */
export interface SeenCanvas {
  workspace: string | null;
  lifted: string | null;
  standard: Iterable<string>;
  selection: Iterable<string>;
  visible: Frame | null;
  area: Frame;
  resting: Readonly<Record<string, Frame>>;
}

export function seenCanvas({ current: board, areas, focus, standard }: Canvas): SeenCanvas {
  return {
    workspace: board?.id ?? null,
    lifted: focus.liftedId,
    standard: board ? standard.ids() : [],
    selection: board?.chosen.selection ?? [],
    visible: board && visibleRect(board.cam, areas.area),
    area: standard.area,
    resting: board ? standard.resting() : {},
  };
}

/** Without the cards that the engine has not made yet. */
export const realIds = (ids: Iterable<string>): string[] => [...ids].filter((id) => !id.startsWith(PROVISIONAL));

export function canvasViewState(frontmost: boolean, seen: SeenCanvas): ViewState {
  return {
    frontmost,
    workspace: seen.workspace,
    lifted: realIds(seen.lifted === null ? [] : [seen.lifted]),
    standard: realIds(seen.standard).sort(),
    selection: realIds(seen.selection),
    visible: seen.visible,
    ...(has('maestro') ? { area: seen.area, resting: seen.resting } : {}),
  };
}

const DEBOUNCE_MS = 150;
const KEPT = 100;

/** Sends the view state after a moment of quiet, and only when it changed. */
export class ViewReport {
  /** The last reports sent, oldest first. */
  readonly sent: ViewState[] = [];
  private readonly api: EngineApi;
  private readonly ready: () => boolean;
  /** What would be reported now. */
  readonly read: () => ViewState;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private last = '';

  constructor(api: EngineApi, ready: () => boolean, read: () => ViewState) {
    this.api = api;
    this.ready = ready;
    this.read = read;
  }

  schedule(): void {
    if (!this.wanted) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.send(), DEBOUNCE_MS);
  }

  /** The engine is gone: the next one must hear the first report in any case. */
  forget(): void {
    clearTimeout(this.timer);
    this.last = '';
  }

  private get wanted(): boolean {
    return this.ready() && has('attention');
  }

  private async send(): Promise<void> {
    if (!this.wanted) return;
    const state = this.read();
    const text = JSON.stringify(state);
    if (text === this.last) return;
    this.last = text;
    this.sent.push(state);
    if (this.sent.length > KEPT) this.sent.shift();
    const reply = await this.api.request('view.state', state);
    if (!('err' in reply)) return;
    if (this.last === text) this.last = '';
    console.warn('view.state recusado:', reply.err.code, reply.err.msg);
  }
}
