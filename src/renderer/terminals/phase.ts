/*
 * Turns the phase of a terminal card into what its overlay shows. `overlayFor` keeps no state:
 * `live` has no overlay, and the other phases go through `busy`, where something is under way, or
 * `offline`, where the person has to act.
 */
import type { HostKey } from '../../shared/answers.ts';
import type { Target } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import { keyWaits } from '../machines/host-key.ts';

/** What a terminal card shows over its content. */
export type TerminalPhase =
  | { readonly kind: 'connecting' | 'opening' | 'live' | 'detached' | 'ended' | 'waiting' | 'engine' }
  | { readonly kind: 'reconnecting'; readonly attempt: number; readonly message?: string }
  | { readonly kind: 'failed'; readonly message: string; readonly hostKey?: HostKey };

export interface OverlayInfo {
  readonly text: string;
  /** Why the last attempt failed. */
  readonly reason?: string | undefined;
  readonly action: string | null;
  readonly busy: boolean;
  /** Nothing happens by itself: the card waits for the person. */
  readonly offline: boolean;
}

/**
 * Without an action there is no button; only `reconnecting` gives one here. `offline` demands it,
 * as such a card would otherwise offer no way on.
 */
const busy = (text: string, action: string | null = null): OverlayInfo => ({
  text,
  action,
  busy: true,
  offline: false,
});
const offline = (text: string, action: string): OverlayInfo => ({ text, action, busy: false, offline: true });

/** `place` names the machine as the person knows it. */
export function overlayFor(phase: TerminalPhase, target: Target, place: string): OverlayInfo | null {
  switch (phase.kind) {
    case 'live':
      return null;
    case 'connecting':
      return busy(target.kind === 'local' ? t('Abrindo o terminal…') : t('Conectando a %@…', place));
    case 'opening':
      return busy(t('Abrindo a sessão…'));
    case 'reconnecting':
      // The number shows from the second attempt on: 1 gives the plain text, 2 gives "tentativa
      // 2". Without a message `reason` is undefined, and TerminalOverlay hides its line.
      return {
        ...busy(
          phase.attempt < 2 ? t('Reconectando…') : t('Reconectando… (tentativa %lld)', phase.attempt),
          t('Tentar agora'),
        ),
        reason: phase.message,
      };
    case 'engine':
      return busy(t('Conectando ao motor…'));
    case 'detached':
      return offline(t('Desanexado. A sessão continua no servidor.'), t('Reconectar'));
    case 'ended':
      return offline(t('A sessão terminou.'), t('Iniciar de novo'));
    case 'waiting':
      return offline(t('Em espera: limite de terminais conectados neste servidor.'), t('Conectar este'));
    case 'failed':
      // A host key goes before the message, which is then not shown. TerminalOverlay calls the
      // same `act` whatever the button says, so the label alone does not decide what a click does.
      return phase.hostKey
        ? offline(keyWaits(phase.hostKey), t('Conferir a chave…'))
        : offline(phase.message, t('Tentar de novo'));
  }
}
