// The models that can polish: those that the person's key may use, once the service has told.
import type { TextModel } from '../../../shared/voice/polish.ts';
import { DEFAULT_POLISH_MODEL } from '../../../shared/voice/settings.ts';
import { t } from '../../base/i18n.ts';
import { Picker } from '../../ui/forms.ts';
import type { VoicePageHost } from './host.ts';

/**
 * Fills the model picker from a built-in list until the service names the models of the key, then
 * keeps that answer until `forget` drops it.
 */
const KNOWN: readonly TextModel[] = [
  { id: 'gemini-3.8-flash', name: 'Gemini 3.8 Flash' },
  { id: 'gemini-3.5-flash', name: 'Gemini 3.5 Flash' },
  { id: 'gemini-3.5-flash-lite', name: 'Gemini 3.5 Flash Lite' },
];

export class ModelChoice {
  private readonly host: VoicePageHost;
  private models = KNOWN;
  private asked = false;

  constructor(host: VoicePageHost) {
    this.host = host;
  }

  /** Another key may use other models. */
  forget(): void {
    this.models = KNOWN;
    this.asked = false;
  }

  async ask(): Promise<void> {
    if (this.asked) return;
    // Set before the wait, as each drawing of the page may call this. An empty answer keeps the
    // list in use and is not asked for again until `forget`.
    this.asked = true;
    const models = await this.host.models();
    if (!models.length) return;
    this.models = models;
    this.host.refresh();
  }

  picker(chosen: string, choose: (model: string) => void): HTMLElement {
    const listed = this.models.some(({ id }) => id === chosen);
    // A chosen model that the list lacks goes first under its bare id: with the three known models
    // the picker then offers four, and the stored choice stays visible.
    const models = listed ? this.models : [{ id: chosen, name: chosen }, ...this.models];
    const choices = models.map(({ id, name }) => {
      return { value: id, label: id === DEFAULT_POLISH_MODEL ? t('%@ · recomendado', name) : name };
    });
    const picker = new Picker(choices, chosen, 'voice-model');
    picker.onChange = choose;
    picker.el.style.width = '280px';
    return picker.el;
  }
}
