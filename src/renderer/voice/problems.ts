// What the person is told when the voice fails.
import type { ServiceFailure } from '../../shared/voice/live.ts';
import type { GeminiError } from '../../shared/voice/polish.ts';
import { saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';

/**
 * Shared by dictation and polishing, so a refused key reads the same in both. It is a function, so
 * t runs at each use and not while the module loads.
 */
const refusedKey = (): string => t('O Gemini recusou a API key. Confira a chave em Ajustes › Voz.');

/**
 * Only two kinds show the service's own message: rejected puts it in as it came, network passes it
 * through saidText first.
 */
export function dictationProblem({ kind, message }: ServiceFailure): string {
  switch (kind) {
    case 'invalidKey':
      return refusedKey();
    case 'quota':
      return t('A cota da sua API key do Gemini acabou por agora. Tente de novo em alguns minutos.');
    case 'rejected':
      return t('O Gemini recusou a transcrição: %@', message);
    case 'network':
      return t('A conexão com o Gemini caiu: %@', saidText(message));
  }
}

/** The polish never began. */
export const notPolished = (): string => t('Não deu para arrumar agora.');

export function polishProblem({ kind }: GeminiError): string {
  if (kind === 'invalidKey') return refusedKey();
  // Unlike the quota text for a dictation, this one adds that the text stayed as it was.
  if (kind === 'quota') return t('A cota da sua API key do Gemini acabou por agora. O texto ficou como estava.');
  return t('Não deu para arrumar agora. O texto ficou como estava.');
}
