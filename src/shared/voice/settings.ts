// What the person chose for the voice, and what a dictation and a polish make of it.
import { cut, flag, matching, oneOf } from '../lenient.ts';
import { fieldsOf } from '../validate.ts';

export const VOICE_LANGUAGES = ['', 'auto', 'pt-BR', 'en-US', 'es-ES'] as const;
export const THINKING_LEVELS = ['default', 'minimal', 'low', 'medium', 'high'] as const;
export const INTENSITIES = ['light', 'normal', 'rewrite'] as const;
export const SILENCE_CHOICES = [0, 3, 5, 10] as const;
export const MINI_IDLE_CHOICES = [0, 5, 10, 20, 30] as const;

export const DEFAULT_LIVE_MODEL = 'gemini-3.5-transcribe-live';
export const DEFAULT_POLISH_MODEL = 'gemini-3.8-flash';
export const FALLBACK_POLISH_MODEL = 'gemini-3.5-flash-lite';

/** Where a person makes a key for the speech service. */
export const KEY_PAGE = 'https://aistudio.google.com/apikey';

const MODEL_NAME = /^[\w./-]{0,120}$/;
const MODEL_NAMES = /^[\w.,\- ]{0,400}$/;
export const LONGEST_INSTRUCTIONS = 4000;
const LONGEST_VOCABULARY = 20_000;

export type ThinkingLevel = (typeof THINKING_LEVELS)[number];
export type Intensity = (typeof INTENSITIES)[number];

export interface VoiceSettings {
  /** What was dictated into a card is polished as soon as the dictation ends. */
  autoPolish: boolean;
  /** The language spoken; empty is the app's. */
  language: (typeof VOICE_LANGUAGES)[number];
  /** Empty: the default. */
  liveModel: string;
  /** Names with commas between them; they replace the chosen model and its fallback. */
  polishModels: string;
  polishModel: string;
  thinking: ThinkingLevel;
  intensity: Intensity;
  instructions: string;
  fallback: boolean;
  /** Names and terms, with line breaks or commas between them. */
  vocabulary: string;
  /** The service drops hesitations while the person speaks. */
  smart: boolean;
  /** Seconds; 0 never stops by itself. */
  silenceStop: (typeof SILENCE_CHOICES)[number];
  anywhere: boolean;
  anywhereMode: 'full' | 'mini';
  miniIdle: (typeof MINI_IDLE_CHOICES)[number];
}

export const VOICE_DEFAULTS: VoiceSettings = {
  autoPolish: false,
  language: '',
  liveModel: '',
  polishModels: '',
  polishModel: DEFAULT_POLISH_MODEL,
  thinking: 'low',
  intensity: 'normal',
  instructions: '',
  fallback: true,
  vocabulary: '',
  smart: false,
  silenceStop: 0,
  anywhere: false,
  anywhereMode: 'full',
  miniIdle: 10,
};

export function sanitizeVoice(value: unknown, base: VoiceSettings = VOICE_DEFAULTS): VoiceSettings {
  const raw = fieldsOf(value);
  return {
    autoPolish: flag(raw.autoPolish, base.autoPolish),
    language: oneOf(VOICE_LANGUAGES, raw.language, base.language),
    liveModel: matching(MODEL_NAME, raw.liveModel, base.liveModel),
    polishModels: matching(MODEL_NAMES, raw.polishModels, base.polishModels),
    polishModel: matching(MODEL_NAME, raw.polishModel, base.polishModel) || DEFAULT_POLISH_MODEL,
    thinking: oneOf(THINKING_LEVELS, raw.thinking, base.thinking),
    intensity: oneOf(INTENSITIES, raw.intensity, base.intensity),
    instructions: cut(raw.instructions, LONGEST_INSTRUCTIONS, base.instructions),
    fallback: flag(raw.fallback, base.fallback),
    vocabulary: cut(raw.vocabulary, LONGEST_VOCABULARY, base.vocabulary),
    smart: flag(raw.smart, base.smart),
    silenceStop: oneOf(SILENCE_CHOICES, raw.silenceStop, base.silenceStop),
    anywhere: flag(raw.anywhere, base.anywhere),
    anywhereMode: oneOf(['full', 'mini'], raw.anywhereMode, base.anywhereMode),
    miniIdle: oneOf(MINI_IDLE_CHOICES, raw.miniIdle, base.miniIdle),
  };
}

export function voiceAreDefaults(settings: VoiceSettings): boolean {
  return (Object.keys(VOICE_DEFAULTS) as (keyof VoiceSettings)[]).every(
    (field) => settings[field] === VOICE_DEFAULTS[field],
  );
}

/** For a live session, with `shown` the window's own language. An empty list lets the service find out. */
export function languageCodes({ language }: VoiceSettings, shown: string): string[] {
  if (language) return language === 'auto' ? [] : [language];
  const code = shown.toLowerCase();
  if (code.startsWith('en')) return ['en-US'];
  return [code.startsWith('es') ? 'es-ES' : 'pt-BR'];
}

export const liveModel = (settings: VoiceSettings): string => settings.liveModel || DEFAULT_LIVE_MODEL;

export const polishModel = (settings: VoiceSettings): string => settings.polishModel || DEFAULT_POLISH_MODEL;

/** The models to try, in this order. */
export function polishModels(settings: VoiceSettings): string[] {
  const own = settings.polishModels.split(',').flatMap((name) => name.trim() || []);
  if (own.length) return own;
  const chosen = polishModel(settings);
  return settings.fallback && chosen !== FALLBACK_POLISH_MODEL ? [chosen, FALLBACK_POLISH_MODEL] : [chosen];
}
