/*
 * Builds the line that closes a turn from its stats: how it ended, what it cost, and a button to
 * the terminal for an account fault. The subtype decides the words first, and the fault counts
 * only when no subtype has words of its own. The cost also needs `state.info` as it is at that
 * moment.
 */
import type { ResultItem, ResultStats } from '../../src/shared/chat.ts';
import type { ServiceFault } from '../../src/shared/chat-status.ts';
import { button, icon, wrap } from '../element.ts';
import { post } from '../link.ts';
import { state } from '../state.ts';
import { LOCALE, t } from '../texts.ts';
import { seconds } from '../words.ts';

const STOPPED = 'error_during_execution';

/** The end of a turn. */
export function renderResult({ stats }: ResultItem): HTMLElement {
  const { fault, isError, subtype } = stats;
  // An empty cost is dropped before joining, so no separator is left hanging.
  const line = [ending(stats), cost(stats)].filter((part) => part).join(' · ');
  // agents let nobody sign in from here
  const terminal =
    fault === 'account' && button(t('Abrir o terminal'), 'link-button', () => post({ type: 'terminal' }));
  const made = wrap('div', 'result', !isError && icon('check'), line, terminal);
  // A stopped turn may come with `isError` set, but it isn't styled as an error.
  made.classList.toggle('error', isError && subtype !== STOPPED);
  // An ending such as `agent_ended` without `isError` gets neither class.
  made.classList.toggle('quiet', !isError && (subtype === undefined || subtype === 'success'));
  return made;
}

const FAULTS: Readonly<Record<ServiceFault, () => string>> = {
  limit: () => t('Parou: limite de uso'),
  account: () => t('Parou: conta ou login'),
  overloaded: () => t('Parou: o serviço está sobrecarregado'),
  network: () => t('Parou: sem conexão com o serviço'),
  silent: () => t('Terminou com erro'),
};

function ending({ subtype = 'success', durationMs, fault = 'silent' }: ResultStats): string {
  if (subtype === 'success') {
    return durationMs === undefined ? t('Concluído') : t('Concluído em {0}', seconds(durationMs));
  }
  if (subtype === STOPPED) return t('Parou');
  if (subtype === 'agent_ended') return t('Parou no meio: o agente foi encerrado');
  // The fallback covers a fault that the table doesn't know at run time.
  return subtype === 'error_max_turns' ? t('Parou: limite de passos') : (FAULTS[fault] ?? FAULTS.silent)();
}

function cost({ costUSD }: ResultStats): string {
  const { apiKeySource } = state.info;
  // `== null` catches null and undefined, while a cost of 0 passes and is shown.
  if (costUSD == null || !apiKeySource || apiKeySource === 'none') return '';
  // `toFixed` rounds the stored number exactly; the format then only writes it.
  const cents = Number(costUSD.toFixed(2));
  const digits = { minimumFractionDigits: 2, maximumFractionDigits: 2, useGrouping: false };
  return t('US$ {0}', cents.toLocaleString(LOCALE, digits));
}
