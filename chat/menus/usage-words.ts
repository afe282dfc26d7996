/*
 * Turns the keys and times in usage data into words for the person. Plans and context parts are
 * looked up in fixed tables, limits are named by their span, and reset times grow coarser with
 * distance.
 */
import type { ChatLimit } from '../../src/shared/chat.ts';
import { LOCALE, t } from '../texts.ts';

/** Names of plans, which are not translated. */
const PLANS: ReadonlyMap<string, string> = new Map([
  ['max', 'Max'],
  ['pro', 'Pro'],
  ['team', 'Team'],
  ['enterprise', 'Enterprise'],
  ['free', 'Free'],
  ['plus', 'Plus'],
  ['prolite', 'Pro Lite'],
  ['business', 'Business'],
]);

/**
 * A plan that the table does not know is shown by its raw key.
 */
export const planName = (key: string): string => PLANS.get(key) ?? key;

/** The agent's own names of what fills its context. */
const PARTS: ReadonlyMap<string, () => string> = new Map([
  ['System prompt', () => t('Prompt do sistema')],
  ['System tools', () => t('Ferramentas do sistema')],
  ['System tools (deferred)', () => t('Ferramentas do sistema (sob demanda)')],
  ['MCP tools', () => t('Ferramentas MCP')],
  ['MCP tools (deferred)', () => t('Ferramentas MCP (sob demanda)')],
  ['MCP server instructions', () => t('Instruções dos servidores MCP')],
  ['Custom agents', () => t('Agentes')],
  ['Memory files', () => t('Memória')],
  ['Skills', () => 'Skills'],
  ['Messages', () => t('Mensagens')],
  ['Autocompact buffer', () => t('Reserva para resumir')],
]);

/**
 * The table holds functions, so a text is translated when it is asked for and not when the module
 * loads. Unknown parts keep the agent's name.
 */
export const partName = (name: string): string => PARTS.get(name)?.() ?? name;

export function limitName({ span, hours, name }: ChatLimit): string {
  if (span === 'hours') return t('Últimas {0} horas', hours);
  if (span === 'extra') return t('Uso extra');
  if (span === 'other') return name ?? t('Uso');
  return name ? t('Semana ({0})', name) : t('Semana');
}

/** When a limit starts anew. */
export function resetText(at: number): string {
  // Rounds to the nearest minute, so with 20 seconds left it already says that the limit resets
  // now.
  const minutes = Math.round((at - Date.now()) / 60_000);
  if (minutes <= 0) return t('Zera agora');
  if (minutes < 60) return t('Zera em {0} min', minutes);
  if (minutes < 24 * 60) {
    // 150 minutes become 2 h 30 min, while 120 become just 2 h.
    const hours = Math.floor(minutes / 60);
    return minutes % 60 === 0 ? t('Zera em {0} h', hours) : t('Zera em {0} h {1} min', hours, minutes % 60);
  }
  // From a full day on, weekday and clock time are clearer than a count. Some locales end the
  // short weekday with a dot, which would look odd inside the phrase.
  const day = new Date(at).toLocaleDateString(LOCALE, { weekday: 'short' }).replace(/\.$/, '');
  return t('Zera {0} {1}', day, new Date(at).toLocaleTimeString(LOCALE, { hour: 'numeric', minute: '2-digit' }));
}
