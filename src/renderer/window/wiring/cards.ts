/*
 * Fills the hooks that cards and terminals call, so that they can reach the window's parts without
 * importing them. The hooks belong to their modules and not to one card, so calling wireCards
 * again replaces what the earlier call set.
 */
import { report } from '../../../shared/report.ts';
import { fieldsOf } from '../../../shared/validate.ts';
import { api } from '../../base/api.ts';
import { t } from '../../base/i18n.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { trustHostKey } from '../../machines/host-key.ts';
import { TerminalCard } from '../../terminals/card.ts';
import { terminalHooks } from '../../terminals/channel.ts';
import type { Parts } from '../parts.ts';
import { showThere } from './new-portal.ts';

/** What cards may ask of the window around them. */
export function wireCards(app: Parts<'canvas' | 'cardActions' | 'extras' | 'intents' | 'servers' | 'toasts'>): void {
  const { canvas, cardActions, intents, servers, toasts } = app;
  // An empty name falls back to the alias, just like a machine that is not known.
  cardHooks.placeName = (target) =>
    target.kind === 'host' ? servers.byAlias(target.alias)?.name || target.alias : t('Este computador');
  terminalHooks.pendingKey = (alias) => servers.status.get(alias)?.hostKey;
  terminalHooks.answers = async (alias) => {
    const reply = await api.request('server.answers', { alias });
    // Only a reply that says answers: false counts as no. An error reply, or one without the
    // field, counts as yes.
    return !('ok' in reply) || fieldsOf(reply.ok).answers !== false;
  };
  terminalHooks.trustKey = (key) => trustHostKey(api, key, toasts.show);
  cardHooks.nameByAI = (card) => {
    if (card instanceof TerminalCard && canvas.holds(card)) void cardActions.nameByAI(card).catch(report);
  };
  cardHooks.openedAtTop = (card) => canvas.holds(card) && canvas.moves.clearOfBars(card);
  cardHooks.showThere = (card, address) => showThere(app, card, address);
  cardHooks.unblur = (card) => {
    const board = canvas.current;
    // Compares the card itself and not just its id, so a card that has been replaced or is on
    // another board changes nothing.
    if (board?.cards.get(card.id) === card) {
      intents.send(board, { kind: 'setBlurred', nodes: [card.id], blurred: false });
    }
  };
}
