import { report } from '../../../shared/report.ts';
import { api } from '../../base/api.ts';
import { t } from '../../base/i18n.ts';
import { cardHooks } from '../../cards/card-hooks.ts';
import { trustHostKey } from '../../machines/host-key.ts';
import { TerminalCard } from '../../terminals/card.ts';
import { terminalHooks } from '../../terminals/channel.ts';
import type { Parts } from '../parts.ts';

/** What cards may ask of the window around them. */
export function wireCards({
  canvas,
  cardActions,
  intents,
  servers,
  toasts,
}: Parts<'canvas' | 'cardActions' | 'intents' | 'servers' | 'toasts'>): void {
  cardHooks.placeName = (target) =>
    target.kind === 'host' ? servers.byAlias(target.alias)?.name || target.alias : t('Este computador');
  terminalHooks.pendingKey = (alias) => servers.status.get(alias)?.hostKey;
  terminalHooks.trustKey = (key) => trustHostKey(api, key, toasts.show);
  cardHooks.nameByAI = (card) => {
    if (card instanceof TerminalCard && canvas.holds(card)) void cardActions.nameByAI(card).catch(report);
  };
  cardHooks.unblur = (card) => {
    const board = canvas.current;
    if (board?.cards.get(card.id) === card) {
      intents.send(board, { kind: 'setBlurred', nodes: [card.id], blurred: false });
    }
  };
}
