/*
 * Describes drawing cards and their hub, joining fields of the card, counters of its frame and
 * measurements of the page on screen.
 */
import type { DrawCard } from '../drawings/card.ts';
import type { WindowParts } from '../window/parts.ts';

function described(card: DrawCard) {
  const { active, count, drawing, footerText, frame, frameView, knownRev, loaded, node, ready, shield, spec } = card;
  // Window pixels after zoom, while cssW and cssH below are layout sizes before it: a page laid
  // out 800 wide and shown at half size has w 400 and cssW 800.
  const { height: h, width: w, x, y } = frameView.el.getBoundingClientRect();
  const { calls, jsErrors, readies } = frameView.stats;
  // In stats the later spreads win, so a counter of the card replaces one of the same name from
  // its drawing.
  return {
    ...{ spec, title: node.title, footer: footerText, ready, loaded, knownRev, count, active },
    shield: getComputedStyle(shield!).display !== 'none',
    frame: { ...frame },
    page: { x, y, w, h, cssW: frameView.el.offsetWidth, cssH: frameView.el.offsetHeight },
    stats: { readies, calls: [...calls], jsErrors: [...jsErrors], ...drawing.stats, ...card.stats },
  };
}

export function drawReaders({ extras }: WindowParts) {
  return {
    draw: (id: string) => {
      const card = extras.now?.drawings.find(id);
      return card ? described(card) : null;
    },
    drawHub: () => {
      const hub = extras.now?.drawings;
      if (!hub) return null;
      // Merges are counted per drawing, so the hub's figure is summed over its present cards; with
      // no cards it is 0.
      const merges = hub.cards.reduce((sum, { drawing }) => sum + drawing.stats.merges, 0);
      return { ...structuredClone(hub.stats), merges };
    },
  };
}
