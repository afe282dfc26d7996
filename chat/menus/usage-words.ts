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

export const partName = (name: string): string => PARTS.get(name)?.() ?? name;

const LIMITS: ReadonlyMap<string, () => string> = new Map([
  ['', () => t('Uso')],
  ['five_hour', () => t('Últimas {0} horas', 5)],
  ['seven_day', () => t('Semana')],
  ['seven_day_opus', () => t('Semana (Opus)')],
  ['seven_day_sonnet', () => t('Semana (Sonnet)')],
  ['overage', () => t('Uso extra')],
]);

export const limitName = (name: string): string =>
  LIMITS.get(name)?.() ?? (/^\d+$/.test(name) ? t('Últimas {0} horas', name) : name);

/** When a limit starts anew. */
export function resetText(at: number): string {
  const minutes = Math.round((at - Date.now()) / 60_000);
  if (minutes <= 0) return t('Zera agora');
  if (minutes < 60) return t('Zera em {0} min', minutes);
  if (minutes < 24 * 60) {
    const hours = Math.floor(minutes / 60);
    return minutes % 60 === 0 ? t('Zera em {0} h', hours) : t('Zera em {0} h {1} min', hours, minutes % 60);
  }
  const day = new Date(at).toLocaleDateString(LOCALE, { weekday: 'short' }).replace(/\.$/, '');
  return t('Zera {0} {1}', day, new Date(at).toLocaleTimeString(LOCALE, { hour: 'numeric', minute: '2-digit' }));
}
