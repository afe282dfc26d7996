// The drawings of the window: the tool, what agents do in them, and what concerns all of their pages at once.

import { parseDrawCall, parseDrawingChanged, type DrawCall } from '../../shared/drawings.ts';
import { report } from '../../shared/report.ts';
import type { EngineApi } from '../base/engine-api.ts';
import { reasonText } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { keepLast } from '../base/keep-last.ts';
import type { Board } from '../canvas/board.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { byId, h } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { DRAW_TOOL_ICON } from '../ui/icons/draw-icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import type { Toast } from '../ui/toasts.ts';
import { DrawCard } from './card.ts';
import type { DrawHost } from './host.ts';
import { fileToDataURL } from './pictures.ts';
import { DrawWorker } from './worker.ts';

export interface DrawHubDeps extends EngineApi {
  readonly canvas: Canvas;
  readonly toast: Toast;
  chooseTool(): void;
  ready(): boolean;
  theme(): 'dark' | 'light';
  intent: (board: Board, intent: Parameters<DrawHost['intent']>[0]) => void;
}

const KEEP = 200;

/**
 * Links the drawings to the canvas and the engine. An agent's call enters at call(), runs in the
 * open card or in the worker, and is answered through draw.reply. Changes of theme, wheel or
 * engine are passed on to the cards of all open boards.
 */
export class DrawHub {
  readonly stats = { calls: [] as string[], live: 0, worker: 0, replies: 0, errors: [] as string[] };
  private readonly deps: DrawHubDeps;
  private readonly worker: DrawWorker;

  constructor(deps: DrawHubDeps) {
    this.deps = deps;
    this.worker = new DrawWorker(deps);
    const tool = h('button', 'tool');
    tool.id = 'tool-draw';
    tool.type = 'button';
    tool.innerHTML = markup(DRAW_TOOL_ICON);
    tip(tool, TIPS.draw(), t('Draw: arraste no canvas ou clique (X)'));
    onClick(tool, () => deps.chooseTool());
    // The tool goes after the portal's when that one exists, otherwise after the tree's.
    (document.getElementById('tool-portal') ?? byId('tool-tree')).after(tool);
  }

  /** Of every workspace that the window has opened. */
  get cards(): DrawCard[] {
    // Gathered anew on each read, so callers see the cards as they are now, including those on
    // boards not on screen.
    const all = [...this.deps.canvas.boards.values()].flatMap((board) => [...board.cards.values()]);
    return all.filter((card) => card instanceof DrawCard);
  }

  find(id: string): DrawCard | undefined {
    return this.cards.find((card) => card.id === id);
  }

  /** What the drawings of one workspace ask of the window. */
  host(board: Board): DrawHost {
    const { canvas, intent, request, theme, toast } = this.deps;
    // Looked up at each call, because the window may have moved to another board since the host
    // was made.
    const onScreen = (id: string) => (canvas.current === board ? board.cards.get(id) : undefined);
    return {
      request,
      toast,
      theme,
      intent: (wish) => intent(board, wish),
      wheelZooms: () => canvas.wheel.mouseWheelZooms,
      touched: (id) => canvas.use(board, id),
      released(id) {
        // The page's Escape arrives as a message, later than the key press. By then another board
        // may be shown or another card active, and letting go would take the keyboard from that
        // one.
        if (!onScreen(id) || canvas.tabsMode || board.chosen.activeId !== id) return;
        board.chosen.activate(null);
        // Takes the focus out of the drawing's frame, so that further keys reach the canvas.
        canvas.viewport.focus({ preventScroll: true });
      },
      zoom(id, ...wheel) {
        const card = onScreen(id);
        if (card) canvas.view.wheelZoom(card, ...wheel);
      },
    };
  }

  async dropOnDraw(card: DrawCard, files: readonly File[]): Promise<void> {
    try {
      // One file that cannot be read fails the whole drop: no picture is added, and the person is
      // told why.
      card.add(await Promise.all(files.map((file) => fileToDataURL(file, t('imagem')))));
    } catch (error) {
      this.deps.toast(t('Não deu para ler o arquivo: %@', reasonText(error)), 'error');
    }
  }

  // Agents.

  /** The window takes their calls, once the engine has them. */
  featuresChanged(): void {
    // engineChanged() comes here too, so the window offers itself again each time the link
    // returns.
    if (this.deps.ready() && has('draw')) void this.deps.request('draw.host', {}).catch(report);
  }

  async call(payload: unknown): Promise<void> {
    // Parsed outside the try: without a parsed call there is no id to answer, so a parsing error
    // goes to the caller.
    const call = parseDrawCall(payload, 'draw.call');
    keepLast(this.stats.calls, call.op, KEEP);
    try {
      await this.reply(call, { ok: await this.run(call) });
    } catch (error) {
      // A failed run is answered with its message, so the agent's call does not stay open.
      const msg = error instanceof Error ? error.message : String(error);
      keepLast(this.stats.errors, msg, KEEP);
      await this.reply(call, { err: { msg } });
    }
  }

  private run(call: DrawCall): Promise<unknown> {
    const card = this.find(call.node);
    // A card whose page has not loaded yet, for instance one far from the view, is treated like no
    // card at all: the worker runs the call. A loaded card runs it in the page that the person
    // sees.
    if (card?.loaded) {
      this.stats.live++;
      return card.drawing.run(call.op, call.args);
    }
    this.stats.worker++;
    return this.worker.run(call);
  }

  private async reply({ id }: DrawCall, answer: { ok: unknown } | { err: { msg: string } }): Promise<void> {
    this.stats.replies++;
    await this.deps.request('draw.reply', { id, ...answer });
  }

  // All pages.

  changed(payload: unknown): void {
    const { node, rev } = parseDrawingChanged(payload, 'draw.changed');
    // A drawing without a card in this window is passed over.
    void this.find(node)?.drawing.heard(rev).catch(report);
  }

  /** The link to the engine came back. */
  engineChanged(): void {
    this.featuresChanged();
    for (const card of this.cards) card.engineChanged();
  }

  wheelChanged(): void {
    for (const card of this.cards) card.wheelChanged();
  }

  themeChanged(): void {
    for (const card of this.cards) card.showTheme();
  }

  /** Resolves when every drawing is stored. */
  async flushAll(): Promise<void> {
    // Cards still on a board are flushed here; those already disposed of are waited for through
    // DrawCard.leaving. One failure rejects the whole.
    await Promise.all([...this.cards.map(({ drawing }) => drawing.flush()), ...DrawCard.leaving]);
  }
}
