/*
 * Fills the hook objects that cards call, so cards reach servers, intents and toasts without
 * knowing the app. `wireCards` assigns each hook once, and the hooks look up servers and boards at
 * the moment of the call.
 */
import { report } from '../../shared/report.ts';
import { api } from '../api.ts';
import type { App } from '../app.ts';
import { cardHooks } from '../canvas/card-hooks.ts';
import { terminalHooks } from '../canvas/terminal-channel.ts';
import { TerminalCard } from '../canvas/terminal.ts';
import { trustHostKey } from '../host-key.ts';
import { t } from '../i18n.ts';

/** What cards may ask of the window around them. */
export function wireCards({ canvas, cardActions, intents, servers, toasts }: App): void {
  // Falls back to the alias when the server is unknown or its name is empty.
  cardHooks.placeName = (target) =>
    target.kind === 'host' ? servers.byAlias(target.alias)?.name || target.alias : t('Este computador');
  terminalHooks.pendingKey = (alias) => servers.status.get(alias)?.hostKey;
  terminalHooks.trustKey = (key) => trustHostKey(api, key, toasts.show);
  cardHooks.nameByAI = (card) => {
    if (card instanceof TerminalCard && canvas.holds(card)) void cardActions.nameByAI(card).catch(report);
  };
  cardHooks.unblur = (card) => {
    const board = canvas.current;
    // Compares the card object and not just its id, so a card that is no longer on the current
    // board sends nothing.
    if (board?.cards.get(card.id) === card) {
      intents.send(board, { kind: 'setBlurred', nodes: [card.id], blurred: false });
    }
  };
}
