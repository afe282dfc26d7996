// A sentence as a person would say it, polished with the choices of the page.
import type { PolishAnswer } from '../../../shared/bridge.ts';
import { reasonOf } from '../../../shared/protocol.ts';
import { report } from '../../../shared/report.ts';
import type { GeminiError, PolishResult } from '../../../shared/voice/polish.ts';
import { polishModels } from '../../../shared/voice/settings.ts';
import { customVocabulary } from '../../../shared/voice/vocabulary.ts';
import { saidText } from '../../base/engine-text.ts';
import { t } from '../../base/i18n.ts';
import { h, listen } from '../../ui/element.ts';
import { button, textInput } from '../../ui/forms.ts';
import type { VoicePageHost } from './host.ts';

/**
 * Polishes a sample sentence with the settings of the page and shows the text, or the reason for a
 * failure, under the field. The sentence, the running flag and the last outcome are kept in the
 * object, because each drawing builds new elements from them. A run marks itself as running,
 * refreshes, waits for the pending change and only then reads the settings; its answer replaces
 * the outcome and refreshes again.
 */
function failureText(error: GeminiError): string {
  if (error.kind === 'invalidKey') return t('O Gemini recusou a API key.');
  if (error.kind === 'quota') return t('A cota da sua API key do Gemini acabou por agora.');
  if (error.kind === 'empty') return t('O modelo não devolveu texto.');
  return error.kind === 'network' ? saidText(error.message) : error.message;
}

export class PolishTest {
  private readonly host: VoicePageHost;
  /** Settles when the choices made so far are stored. */
  private readonly stored: () => Promise<void>;
  private sample = t('É, então, roda os testes do match, não, do embedding, e me mostra o resultado.');
  private running = false;
  private result: PolishResult | null = null;
  private failure = '';

  constructor(host: VoicePageHost, stored: () => Promise<void>) {
    this.host = host;
    this.stored = stored;
  }

  /** The sentence stays. */
  forget(): void {
    this.result = null;
    this.failure = '';
  }

  /** `saved`: there is a key; null while nobody knows. */
  draw(saved: boolean | null): HTMLElement[] {
    const input = textInput({ name: 'voice-test', value: this.sample, placeholder: t('Frase') });
    input.ariaLabel = t('Frase');
    // Null, when nobody knows yet whether there is a key, blocks a run just as false does.
    const mayRun = () => saved === true && !this.running && this.sample.trim() !== '';
    // Checked again at the start, because Enter does not go through the button and its disabled
    // state.
    const start = () => void (mayRun() && this.run().catch(report));
    const run = button(t('Testar'), 'primary', start, 'voice-test-run');
    run.disabled = !mayRun();
    listen(input, 'input', () => {
      // Typing asks for no refresh: the button alone is updated, and the input being typed in
      // stays in place.
      this.sample = input.value;
      run.disabled = !mayRun();
    });
    listen(input, 'keydown', (event) => {
      if (event.key === 'Enter' && !event.isComposing) start();
    });
    const line = h('div', 'voice-key-line');
    line.append(input, run);
    const answer = this.answer(saved);
    return answer ? [line, answer] : [line];
  }

  private async run(): Promise<void> {
    const { host } = this;
    this.running = true;
    this.failure = '';
    host.refresh();
    // A choice clicked just before may still be on its way; settings read before this wait could
    // miss it.
    await this.stored();
    const settings = host.settings();
    const { intensity, instructions, thinking } = settings;
    const request = {
      ...{ text: this.sample, destination: 'agentChat' as const, intensity, instructions },
      vocabulary: customVocabulary(settings),
    };
    // A rejection becomes a network error, so it reaches `failureText` the same way as an error
    // that was answered.
    const answer = await host
      .polish(request, polishModels(settings), thinking)
      .catch((error: unknown): PolishAnswer => ({ error: { kind: 'network', message: reasonOf(error) } }));
    this.running = false;
    // Success empties the failure and an error drops the old result, so the two are not shown
    // together.
    this.result = 'ok' in answer ? answer.ok : null;
    this.failure = 'ok' in answer ? '' : failureText(answer.error);
    host.refresh();
  }

  private answer(saved: boolean | null): HTMLElement | null {
    const el = h('div', 'voice-test-answer');
    el.role = 'status';
    // The order decides what is seen: during a second run the old `result` is still set, but the
    // spinner comes first.
    if (this.running) el.append(h('span', 'spinner'), t('Arrumando…'));
    else if (this.failure) el.append(h('span', 'voice-test-failure', this.failure));
    else if (this.result) {
      const { text, model, seconds } = this.result;
      // One decimal: 1.26 seconds reads as 1.3 s.
      const made = `${model} · ${seconds.toFixed(1)} s`;
      el.append(h('div', 'voice-test-text', text), h('div', 'kest-note', made));
    } else if (saved === false) el.append(t('Cadastre a API key acima para testar.'));
    else return null;
    return el;
  }
}
