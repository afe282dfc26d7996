// The line at the top when the agent cannot be reached, starts, or has ended.
import { button, byId, el } from '../element.ts';
import { post } from '../link.ts';
import { agentLabel } from '../names.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';

/** Connecting for this long, the person is offered to try at once. */
const PATIENCE_MS = 15_000;

/**
 * Without a level, renderBanner chooses one by whether there is an action.
 */
interface Banner {
  readonly text: string;
  readonly level?: 'error' | 'warning';
  readonly action?: readonly [label: string, message: string];
}

/**
 * Functions, so that the words are looked up when the banner is drawn and not once when the module
 * loads.
 */
const HELD = {
  working: () => t('O agente ainda trabalha no terminal: o chat abre quando ele terminar.'),
  asking: () => t('O agente espera uma resposta sua no terminal.'),
  kept: () => t('O terminal ainda guarda a conversa: o chat abre em cerca de um minuto.'),
};

const banner = byId('banner');

/**
 * At most one is pending: renderBanner clears it before content may set another.
 */
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * The first case that fits wins: a missing connection hides the news of an agent that has ended,
 * and that hides the start. Null means there is nothing to say.
 */
function content(): Banner | null {
  const { state: link, message, held } = state.connection;
  const { exitCode } = state.status;
  if (link === 'connecting') {
    // Counted on the clock of performance.now, which connectingSince must share. If connecting
    // began at 10 000 and it is 18 000 now, 7 000 ms are left: the timer draws the banner again
    // then, this time with the button.
    const left = state.connectingSince + PATIENCE_MS - performance.now();
    if (left > 0) timer = setTimeout(renderBanner, left);
    return { text: message || t('Conectando…'), ...(left <= 0 && { action: [t('Tentar agora'), 'retry'] as const }) };
  }
  if (link === 'offline') {
    const text = message || t('Sem conexão com o agente.');
    return { text, level: 'error', action: [t('Tentar de novo'), 'retry'] };
  }
  // Compared with undefined and null, because code 0 is also an end that must be shown.
  if (exitCode !== undefined && exitCode !== null) {
    const text = t('O {0} parou (código {1}).', agentLabel(), exitCode);
    return { text, level: 'warning', action: [t('Reiniciar'), 'restart'] };
  }
  return link === 'starting' ? { text: message || (held ? HELD[held]() : t('Iniciando…')) } : null;
}

export function renderBanner(): void {
  clearTimeout(timer);
  const shown = content();
  banner.hidden = shown === null;
  if (!shown) return;
  const { text, action, level = action ? '' : 'passing' } = shown;
  const { detail = '' } = state.connection;
  // Everything that the drawing depends on, as one string. It is kept when the banner is hidden,
  // so the same banner can come back without being rebuilt.
  const look = JSON.stringify([shown, detail]);
  if (banner.dataset.shown === look) return; // a button that has the keyboard keeps it
  banner.dataset.shown = look;
  banner.className = level;
  banner.title = detail;
  // The way to the terminal is offered in every banner, after the banner's own action if it has
  // one.
  const actions = [...(action ? [action] : []), ['Terminal', 'terminal'] as const];
  const buttons = actions.map(([label, type]) => button(label, 'button', () => post({ type })));
  banner.replaceChildren(el('span', 'banner-text', text), ...buttons);
}
