// Agents that the person started by hand in a terminal card. The app gives them no alerts, no chat and no resume, so their
// cards say so and offer the conversion: the engine closes the agent and opens the same conversation as one of the app's.

import { agentTraits, canChat, type CodingAgent } from '../../shared/coding-agents.ts';
import {
  type ConversionPhase,
  type ConvertDone,
  type ExternalAgents,
  parseExternalAgents,
  parseExternalLook,
} from '../../shared/running-sessions.ts';
import type { Node } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { withKeys } from '../base/shortcuts.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { badgeHooks, type TerminalBadge } from '../terminals/badges.ts';
import { setupIcon } from '../ui/icons.ts';
import { ask, type AskButton } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';

export interface ExternalHost {
  readonly api: EngineApi;
  readonly toast: Toast;
  /** These cards show something else now. */
  changed(nodes: ReadonlySet<string>): void;
}

/**
 * Keeps the engine's latest picture of outside agents and derives badges, phases and the right to
 * convert from it. Asking for a conversion changes nothing here by itself: a card's phase moves
 * when the engine's next message comes in through receive.
 */
export class ExternalController {
  /** As the engine last told: each time the whole of it. */
  agents: ExternalAgents = { cards: new Map(), converting: new Map() };
  private readonly host: ExternalHost;

  constructor(host: ExternalHost) {
    this.host = host;
    // Each hook is a single slot, so a controller made later takes the place of an earlier one.
    badgeHooks.extra = (node) => this.badges(node);
    cardHooks.runningAgent = (node) => this.agent(node);
  }

  /** The engine tells of changes by itself; this is how things stand when it comes. */
  async connected(): Promise<void> {
    if (!has('convert')) return;
    const reply = await this.host.api.request('agents.external', {});
    // After an error reply the last known picture stays as it is.
    if ('ok' in reply) this.receive(parseExternalAgents(reply.ok));
  }

  receive(next: ExternalAgents): void {
    // Cards of the old and the new picture are gathered before the swap. If n was external and is
    // missing from the next message, it is still in the set and gets redrawn without its badge.
    const maps = [this.agents, next].flatMap(({ cards, converting }) => [cards, converting]);
    // Replaced before the host is told, because the redraw reads the badges from here.
    this.agents = next;
    this.host.changed(new Set(maps.flatMap((map) => [...map.keys()])));
  }

  done({ ok, title, agent }: ConvertDone): void {
    const { toast } = this.host;
    if (ok) toast(withKeys(t('"%@" convertido: agora com alertas, chat (⌘J) e retomada.', title)));
    else {
      const { label } = agentTraits(agent);
      toast(t('Não consegui fechar o %@ para converter: feche-o (Ctrl-C) e tente de novo.', label), 'error');
    }
  }

  agent(node: string): CodingAgent | null {
    return this.agents.cards.get(node) ?? null;
  }

  phase(node: string): ConversionPhase | null {
    return this.agents.converting.get(node) ?? null;
  }

  /**
   * A card already waiting or converting is refused, so the question cannot be raised twice for
   * one conversion.
   */
  canConvert(node: string): boolean {
    return this.agent(node) !== null && this.phase(node) === null;
  }

  /** Asks the person first. An agent that is busy is left to finish, unless they will not wait. */
  async confirm(workspace: string, node: string, title: string): Promise<void> {
    if (!this.canConvert(node)) return;
    // The stored picture does not say whether the agent is busy, so the engine is asked at this
    // moment.
    const reply = await this.host.api.request('terminal.external', { workspace, node });
    if ('err' in reply) return this.refused(reply.err.msg);
    const { agent, working } = parseExternalLook(reply.ok);
    // The engine sees no agent there now, so there is nothing to ask about.
    if (!agent) return;
    const buttons: AskButton[] = working
      ? [
          { label: t('Converter quando ele parar'), kind: 'primary', name: 'convert-later' },
          { label: t('Converter agora'), kind: 'secondary', name: 'convert-now' },
        ]
      : [{ label: t('Converter'), kind: 'primary', name: 'convert' }];
    const chosen = await ask({
      icon: setupIcon('wandStars', 20, { stroke: 1.3 }),
      title: t('Converter "%@" para o Kestrun?', title),
      message: question(agent, working),
      name: 'convert',
      buttons,
      cancel: t('Agora não'),
    });
    // The answer is the index of the button, negative when cancelled. For a busy agent 0 means
    // wait and 1 means now; for an idle one the sole button is also 0, and `working` keeps that
    // from turning into a wait.
    if (chosen >= 0) await this.convert(workspace, node, working && chosen === 0);
  }

  /**
   * A granted request shows nothing here; a refusal is told in a toast with the engine's reason.
   */
  async convert(workspace: string, node: string, waitForIdle: boolean): Promise<void> {
    const reply = await this.host.api.request('terminal.convert', { workspace, node, waitForIdle });
    if ('err' in reply) this.refused(reply.err.msg);
  }

  private refused(reason: string): void {
    this.host.toast(t('O motor recusou a mudança: %@', reason), 'error');
  }

  private badges({ id, kind }: Node): TerminalBadge[] {
    // The phase goes first: a card on its way to conversion shows that alone, without the external
    // badge, even though its agent may still be listed in `cards`.
    const phase = this.phase(id);
    if (phase) {
      const text = phase === 'waiting' ? t('converte quando parar') : t('convertendo…');
      return [{ text, icon: 'wandStars', color: 'accent', detail: '' }];
    }
    // The external badge is for terminal cards only, whatever else the engine may name.
    if (!this.agent(id) || kind !== 'terminal') return [];
    const detail = has('maestro')
      ? t('Aberto fora do Kestrun: sem alertas, chat (⌘J), retomada nem Maestro. Selecione o cartão e use Converter.')
      : t('Aberto fora do Kestrun: sem alertas, chat (⌘J) nem retomada. Selecione o cartão e use Converter.');
    return [{ text: t('externo'), icon: 'plug', color: 'waiting', detail: withKeys(detail) }];
  }
}

/**
 * Lists what the person gains, leaving out what this engine or this agent does not offer: the chat
 * line needs both the feature and an agent that can chat. Resuming is always listed, so the list
 * is never empty.
 */
function question(agent: CodingAgent, working: boolean): string {
  const { label } = agentTraits(agent);
  const opening = working
    ? t('O %@ está trabalhando: o Kestrun espera ele parar, fecha e reabre a mesma conversa já com:', label)
    : t('O Kestrun fecha o %@ e reabre a mesma conversa já com:', label);
  const gains = [
    ...(has('attention') ? [t('alertas quando ele precisar de você')] : []),
    ...(canChat(agent) && has('chat') ? [withKeys(t('o chat do Kestrun (⌘J)'))] : []),
    t('retomar a conversa depois de reiniciar'),
    ...(has('maestro') ? [t('Maestro e mensagens entre agentes')] : []),
  ];
  const rest = t('A conversa, os arquivos e o tmux continuam; só o processo do agente reinicia.');
  // The empty string makes a blank line between the list and the closing sentence.
  return [opening, ...gains.map((gain) => `•  ${gain}`), '', rest].join('\n');
}
