import { TerminalCard } from '../terminals/card.ts';
import type { WindowParts } from '../window/parts.ts';

/** One terminal card in detail. */
function described(card: TerminalCard, active: boolean) {
  const { channel, find, history, lens, output, stats, term } = card;
  const shown = card.overlay.info;
  return {
    state: channel.state,
    cols: term.cols,
    rows: term.rows,
    renderer: lens.renderer,
    lens: lens.zoom,
    stats,
    lines: card.lines(),
    chat: card.showsChat,
    selection: card.copySelection(),
    focused: card.hasFocus,
    active,
    quiet: card.quietMs(),
    pending: output.inflight,
    overlay: shown && { text: shown.text, action: shown.action, busy: shown.busy, phase: channel.phase.kind },
    history: history.lines() ?? null,
    mouse: term.modes.mouseTrackingMode,
    historySelection: history.selection,
    find: find ? { shown: find.shown, text: find.field.value, focused: find.field === document.activeElement } : null,
    fontSize: term.options.fontSize,
    selectionAt: term.getSelectionPosition()?.start ?? null,
  };
}

export function terminalReaders({ canvas }: WindowParts) {
  const terminal = (id: string) => {
    const card = canvas.current?.cards.get(id);
    return card instanceof TerminalCard ? card : null;
  };
  return {
    terminal: (id: string) => {
      const card = terminal(id);
      return card && described(card, canvas.current?.chosen.activeId === id);
    },
    historyColor: (id: string, text: string) => terminal(id)?.history.color(text) ?? null,
  };
}
