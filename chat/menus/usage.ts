// The panel behind the ring: what fills the context, the limits of the person's plan, the conversation's id.
import type { ChatLimit } from '../../src/shared/chat.ts';
import { button, el, wrap } from '../element.ts';
import { post } from '../link.ts';
import { agentName, speaksACP } from '../names.ts';
import { redraw } from '../redraw.ts';
import { state } from '../state.ts';
import { t } from '../texts.ts';
import { tokensText } from '../work/work-words.ts';
import { ChipPanel } from './panels.ts';
import { limitName, partName, planName, resetText } from './usage-words.ts';

const HIGH = 0.8;
const COPIED_MS = 1500;

/** Lists what fills the context. */
let showsParts = false;

/**
 * Runs once the panel is visible, which renderUsage requires. It first draws what state already
 * holds, then asks the engine for usage, so the panel need not wait for an answer.
 */
export const usagePanel = new ChipPanel('usage', 'context', 4, () => {
  renderUsage();
  post({ type: 'usage' });
});

/**
 * Safe to call at any update, since a closed panel is left alone. It builds the sections anew from
 * state each time.
 */
export function renderUsage(): void {
  if (!usagePanel.isOpen) return;
  redraw(usagePanel.el, ...contextSection(), ...limitsSection(), ...sessionSection());
}

const percent = (share: number): number => Math.round(share * 100);

function bar(share: number): HTMLElement {
  // Compares the unrounded share, so 0.796 reads as 80% but is not yet marked high. The width is
  // held between 0 and 100%, though the number beside the bar may go beyond.
  const fill = el('i', share >= HIGH ? 'fill high' : 'fill');
  fill.style.width = `${Math.max(0, Math.min(100, percent(share)))}%`;
  return wrap('div', 'usage-bar', fill);
}

function contextSection(): HTMLElement[] {
  const { contextUsed: used, contextWindow: window, autoCompactAt, contextParts = [] } = state.info;
  // A use of 0 counts as known, but a window of 0 or none does not, which also keeps the divisions
  // below from dividing by zero.
  const known = used !== undefined && Boolean(window);
  const facts = known
    ? `${tokensText(used)} / ${tokensText(window!)} (${percent(used / window!)}%)`
    : t('ainda sem números');
  const made: HTMLElement[] = [wrap('div', 'usage-title', el('b', '', t('Contexto')), el('span', 'hint', facts))];
  if (known) {
    const full = bar(used / window!);
    // Marks where the agent sums up by itself: at 160,000 of 200,000 the mark stands at 80% of the
    // bar. A threshold at or past the window's end gets no mark.
    if (autoCompactAt && autoCompactAt < window!) {
      const reserve = el('i', 'reserve');
      reserve.style.left = `${(autoCompactAt / window!) * 100}%`;
      full.append(reserve);
    }
    made.push(full);
  }
  if (!speaksACP()) made.push(compactRow());
  // Parts without tokens are dropped first, so if nothing is left there is no button to unfold an
  // empty list.
  const parts = contextParts.filter(({ tokens }) => tokens > 0);
  if (parts.length === 0) return made;
  const more = button(showsParts ? t('Esconder o que ocupa') : t('Ver o que ocupa'), 'link-button', () => {
    // The choice is kept outside the drawn elements, so it outlasts redraws and closing the panel.
    showsParts = !showsParts;
    renderUsage();
  });
  more.dataset.key = 'parts';
  made.push(wrap('p', 'usage-more', more));
  if (!showsParts) return made;
  const rows = parts.map(({ name, tokens, kind }) =>
    wrap(
      'div',
      kind === 'used' ? 'usage-row' : 'usage-row faint',
      el('span', '', partName(name)),
      el('span', 'number', tokensText(tokens)),
    ),
  );
  return [...made, ...rows];
}

function compactRow(): HTMLElement {
  const { contextUsed: used, autoCompactAt } = state.info;
  const agent = agentName();
  const note =
    autoCompactAt && used !== undefined
      ? t('{0} até resumir sozinho', tokensText(Math.max(0, autoCompactAt - used)))
      : t('O {0} resume a conversa sozinho quando ela enche', agent);
  const compact = button(t('Resumir agora'), 'button', () => {
    // Closing first also hands the keyboard back to the message box if it was in the panel.
    usagePanel.close();
    post({ type: 'compact' });
  });
  compact.dataset.key = 'compact';
  // Read when the row is drawn, so the button follows the agent's status only through another
  // renderUsage.
  compact.disabled = state.status.busy;
  compact.title = compact.disabled
    ? t('Espere o {0} terminar o que está fazendo', agent)
    : t('Resume a conversa agora, para liberar espaço');
  return wrap('div', 'usage-row', el('span', 'hint', note), compact);
}

function limitsSection(): HTMLElement[] {
  const { limits = [], subscription } = state.info;
  // Without limits the rule and the title go too, so no empty section remains.
  if (limits.length === 0) return [];
  const title = t('Limites do plano') + (subscription ? ` · ${planName(subscription)}` : '');
  const row = (limit: ChatLimit): HTMLElement => {
    const { share, resetsAt } = limit;
    const facts = [
      el('span', '', limitName(limit)),
      resetsAt !== undefined && el('span', 'hint', resetText(resetsAt)),
      el('span', 'number', `${percent(share)}%`),
    ];
    return wrap('div', 'usage-limit', wrap('div', 'usage-row', ...facts), bar(share));
  };
  return [el('hr'), wrap('div', 'usage-title', el('b', '', title)), ...limits.map(row)];
}

function sessionSection(): HTMLElement[] {
  const { sessionID } = state.info;
  if (!sessionID) return [];
  const copy = button(t('Copiar'), 'link-button', () => {
    // The engine does the copying, and the button says so at once without waiting for an answer.
    // After COPIED_MS its first text returns.
    post({ type: 'copy', text: sessionID });
    copy.textContent = t('Copiado');
    setTimeout(() => (copy.textContent = t('Copiar')), COPIED_MS);
  });
  copy.dataset.key = 'copy';
  return [el('hr'), wrap('div', 'usage-row session', el('b', '', t('Sessão')), el('span', 'code', sessionID), copy)];
}
