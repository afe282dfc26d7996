// The buttons that stand in the page itself: their drawings, tooltips and clicks.
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import type { Later } from '../base/later.ts';
import { withKeys } from '../base/shortcuts.ts';
import type { Canvas } from '../canvas/canvas.ts';
import type { BoardTool } from '../canvas/gestures/card-tools.ts';
import type { ReadingModes } from '../canvas/reading/modes.ts';
import type { Tools } from '../canvas/tools.ts';
import type { Grouping } from '../groups/grouping.ts';
import { byId, leavesKeyboard, listen } from '../ui/element.ts';
import { boardIcon, icon, kestrunMark, moreIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import type { LateParts } from './parts.ts';

/**
 * What the buttons act on. `terminals` asks for no more than an `open` method, so the full
 * terminals part fits as it is.
 */
export interface FixedButtonsHost {
  canvas: Canvas;
  extras: Later<LateParts>;
  terminals: { open(): void };
  tools: Tools;
  grouping: Grouping;
  modes: ReadingModes;
}

/**
 * One entry of the table below. A button without `icon` keeps the content that the page gives it,
 * and one without `tip` gets no tooltip here.
 */
interface FixedButton {
  icon?: string;
  /**
   * A key of `TIPS`, so a name without an entry there does not compile.
   */
  tip?: keyof typeof TIPS;
  /** The whole description, where the page does not hold it. */
  title?: string;
  click(): void;
}

/**
 * Meant to run once: each call makes new click functions and would listen with them again, so one
 * click would toggle a tool twice.
 */
export function wireFixedButtons(host: FixedButtonsHost): void {
  const { canvas, extras, terminals, tools, grouping, modes } = host;
  // Makes the entry for a drawing tool. The tool and its drawing have separate names: `rectangle`
  // is drawn with `square` at the default size 16, while `text` is drawn with `textformat` at 19.
  const boardTool = (tool: BoardTool, drawn: string, size = 16): FixedButton => ({
    icon: boardIcon(drawn, size, { stroke: 1.6 }),
    tip: tool,
    click: () => tools.toggle(tool),
  });
  // Each key is the id of an element in the page, so renaming one means changing both places.
  const buttons: Readonly<Record<string, FixedButton>> = {
    'tool-select': {
      icon: icon('pointer', 18, { rotate: -28 }),
      tip: 'select',
      // Select and hand are set, not toggled, so a second click asks for the same tool again.
      click: () => tools.set('select'),
    },
    'tool-hand': {
      icon: moreIcon('hand', 17, { stroke: 1.6 }),
      tip: 'hand',
      click: () => tools.set('hand'),
    },
    'tool-terminal': {
      icon: icon('terminal', 18, { stroke: 1.6 }),
      tip: 'terminal',
      title: withKeys(t('Terminal: clique onde ele fica ou desenhe o tamanho (T; ⌘T abre direto)')),
      click: () => tools.toggle('terminal'),
    },
    'tool-note': {
      icon: icon('scroll', 18, { stroke: 1.6 }),
      tip: 'note',
      title: t('Nota: arraste no canvas ou clique (N)'),
      click: () => tools.toggle('note'),
    },
    'tool-attach': {
      icon: boardIcon('paperclip', 17, { stroke: 1.6 }),
      tip: 'attach',
      // Attachments load after the start, so the click goes through `extras.use`. A failed pick is
      // reported, as nobody waits for the promise.
      click: () => extras.use(({ attachments }) => void attachments.pick().catch(report)),
    },
    'tool-text': boardTool('text', 'textformat', 19),
    'tool-rectangle': boardTool('rectangle', 'square'),
    'tool-diamond': boardTool('diamond', 'diamond'),
    'tool-ellipse': boardTool('ellipse', 'circle'),
    'tool-arrow': boardTool('arrow', 'arrowRight'),
    'tool-line': boardTool('line', 'lineDiagonal'),
    'tool-tree': {
      icon: icon('folder', 18, { stroke: 1.6 }),
      tip: 'fileTree',
      click: () => tools.toggle('fileTree'),
    },
    'zoom-group': { click: () => grouping.toggle() },
    'zoom-format': {
      icon: icon('grid', 18, { stroke: 1.55 }),
      tip: 'standard',
      click: () => modes.format(),
    },
    'zoom-fit': { icon: icon('expand', 16), tip: 'fitAll', click: () => canvas.moves.zoomToFit() },
    'zoom-out': { icon: icon('minus', 14, { stroke: 2 }), tip: 'zoomOut', click: () => canvas.view.zoomStep(-0.1) },
    'zoom-level': { click: () => canvas.view.zoomTo(1) },
    'empty-new': { click: () => terminals.open() },
    'lost-back': { click: () => canvas.moves.zoomToFit() },
    'zoom-in': { icon: icon('plus', 14, { stroke: 2 }), tip: 'zoomIn', click: () => canvas.view.zoomStep(0.1) },
  };
  for (const [id, button] of Object.entries(buttons)) {
    const el = byId(id);
    if (button.icon) el.innerHTML = markup(button.icon);
    // The description is the entry's `title`, else the label that the page gives the element. For
    // `tool-terminal` the title wins; `tool-hand` has none and takes the page's label. The last
    // `??` turns a missing label from null into undefined.
    if (button.tip) tip(el, TIPS[button.tip](), button.title ?? el.ariaLabel ?? undefined);
    listen(el, 'click', button.click);
  }
  // The tool bar is not in this list: its own listener below gives the keyboard to the canvas.
  for (const id of ['zoombar', 'lost-hint']) leavesKeyboard(byId(id));
  // A tool is for the canvas, which also answers Escape, Delete and undo.
  listen(byId('toolbar'), 'mousedown', (event) => {
    // Keeps the browser from moving the focus to the pressed button. The click still follows.
    event.preventDefault();
    canvas.viewport.focus({ preventScroll: true });
  });
}

/** The product mark and the way on, for a workspace without cards. */
export function fillEmptyHint(): void {
  // Translated with ⌘T still in it, since that is the text `t` is asked for; `withKeys` then works
  // on the translation.
  const text = t('Abra sessões com ⌘T ou traga as que já existem num servidor pela barra lateral.');
  byId('empty-mark').innerHTML = markup(kestrunMark(44));
  byId('empty-text').textContent = withKeys(text);
}

/**
 * Tells the styles how wide each bar is: a bar that is centred by its own width stays clear of the sidebar. All bars follow
 * the tool bar, which needs a row of its own in a narrow window.
 */
export function followBarWidths(...ids: readonly string[]): void {
  // The observer also reports once when it begins to watch a visible bar, so the widths are set
  // without a first resize.
  const sizes = new ResizeObserver((entries) => {
    for (const { target } of entries) {
      const bar = target as HTMLElement;
      // `offsetWidth` counts padding and border, which the observer's content size leaves out.
      bar.style.setProperty('--w', `${bar.offsetWidth}px`);
      // Custom properties are inherited downwards only, so the width goes on the parent, where the
      // other bars in it can read it. A tool bar of 640 pixels sets `--w` on itself and
      // `--tools-w` on its parent, both to `640px`.
      if (bar.id === 'toolbar') bar.parentElement!.style.setProperty('--tools-w', `${bar.offsetWidth}px`);
    }
  });
  for (const id of ids) {
    // Looked up directly so that an id which the page lacks is passed over.
    const bar = document.getElementById(id);
    if (bar) sizes.observe(bar);
  }
}
