/*
 * Draws a corner with two capsules: one button for the palette, and a pair that switches between
 * canvas and tabs. A click only asks the host for the other view; the pressed state changes when
 * `update` next reads `showsTabs` from the host. So the buttons follow the host's answer and not
 * the click, and whoever changes the view by other means needs `update` to run as well.
 */
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { h, leavesKeyboard } from '../ui/element.ts';
import { onClick } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { drawing } from '../ui/icons/drawing.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import type { TabsHost, View } from './host.ts';

/**
 * Used for both axes, these give nine dots, 4.5 apart and centred on 8, the middle of the 16-unit
 * grid.
 */
const PLACES = [3.5, 8, 12.5];
const dots = PLACES.flatMap((y) => PLACES.map((x) => `<circle cx="${x}" cy="${y}" r="1.35"/>`)).join('');
const CANVAS_GLYPH = drawing(`<g fill="currentColor" stroke="none">${dots}</g>`, 15, { grid: 16 });
const TABS_GLYPH = drawing(
  '<rect x="1.6" y="2.6" width="12.8" height="10.8" rx="2.2"/><path d="M1.6 5.6h12.8"/>' +
    '<g fill="currentColor" stroke="none"><circle cx="3.6" cy="4.1" r=".45"/><circle cx="5.1" cy="4.1" r=".45"/></g>',
  15,
  { grid: 16, stroke: 1.25 },
);

type CornerHost = Pick<TabsHost, 'togglePalette' | 'setView' | 'showsTabs'>;

/** The way to the machines, and the switch between canvas and tabs. One stands over the canvas, one beside the tabs. */
export class WorkspaceCorner {
  readonly el = h('div', 'workspace-corner');
  private readonly host: CornerHost;
  private readonly segments: Readonly<Record<View, HTMLElement>>;
  /**
   * Null matches neither view, so the first `update` lights a segment whichever view it finds.
   */
  private shown: View | null = null;

  constructor(host: CornerHost, name: string) {
    this.host = host;
    this.el.dataset.test = name;
    leavesKeyboard(this.el);

    const palette = cornerButton(icon('search', 15), 'Ctrl⇧K', 'palette-button', () => host.togglePalette());
    const title = t(
      'Abrir em um servidor (⌘K): um shell, o Claude Code ou o Codex num servidor, ou ir a um cartão rodando',
    );
    tip(palette, { title: withKeys(title) });

    const segment = (view: View, glyph: string, label: string, help: string) => {
      // `shown` is read at the click, not when the button is made, so a click on the view already
      // showing asks nothing of the host.
      const el = cornerButton(glyph, label, `view-switch:${view}`, () => this.shown !== view && host.setView(view));
      tip(el, { title: help }, label);
      return el;
    };
    // The field is set and taken apart in one step, and must be filled before `update` runs below,
    // which goes through the segments.
    const { canvas, tabs } = (this.segments = {
      canvas: segment('canvas', CANVAS_GLYPH, t('Canvas'), t('Ver o workspace no canvas (os cartões onde estavam)')),
      tabs: segment(
        'tabs',
        TABS_GLYPH,
        t('Abas'),
        t('Ver o workspace em abas, como um app: cada cartão uma aba, um grupo por vez'),
      ),
    });
    this.el.append(capsule(palette), capsule(canvas, h('i', 'capsule-divider'), tabs));
    this.update();
  }

  /** Lights the view that the workspace shows in. Runs on every camera frame. */
  update(): void {
    const shown: View = this.host.showsTabs() ? 'tabs' : 'canvas';
    // Ends here on frames where the view is the same, so the buttons' attributes are written only
    // on a change.
    if (shown === this.shown) return;
    this.shown = shown;
    // Both segments are written, so the one that was lit goes out in the same pass.
    for (const [view, segment] of Object.entries(this.segments)) segment.ariaPressed = String(view === shown);
  }
}

function capsule(...parts: readonly HTMLElement[]): HTMLElement {
  const el = h('div', 'corner-capsule glass');
  el.append(...parts);
  return el;
}

function cornerButton(drawn: string, label: string, name: string, run: () => void): HTMLButtonElement {
  const el = h('button', 'corner-button');
  el.type = 'button';
  el.dataset.test = name;
  el.innerHTML = markup(drawn);
  // Comes after `innerHTML`, which would wipe a label appended earlier.
  el.append(h('span', '', label));
  onClick(el, run);
  return el;
}
