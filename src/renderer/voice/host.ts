import type { PolishAnswer, MicrophoneAccess } from '../../shared/bridge.ts';
import type { LiveOptions, LiveSession } from '../../shared/voice/live.ts';
import type { PolishRequest } from '../../shared/voice/polish.ts';
import type { ThinkingLevel, VoiceSettings } from '../../shared/voice/settings.ts';
import type { AudioSource } from './microphone.ts';
import type { DictationSink, VoiceTarget } from './target.ts';

/** What a window gives its voice controller, which itself knows neither cards nor pages. */
export interface VoiceControllerHost {
  /** Read anew at every use. */
  settings(): VoiceSettings;
  /** The window's. */
  language(): string;
  /** Null for a card that takes no dictation. */
  resolve(node: string): VoiceTarget | null;
  /** The card that the corner button means. */
  selectionTarget(): string | null;
  /** Names that the person may say near this target. */
  context(target: VoiceTarget): readonly string[];
  /** A key of the speech service is saved. It never fails. */
  hasKey(): Promise<boolean>;
  microphone(): Promise<MicrophoneAccess>;
  open(options: LiveOptions): LiveSession;
  audioSource(): AudioSource;
  /** It never fails. */
  polish(request: PolishRequest, models: readonly string[], thinking: ThinkingLevel): Promise<PolishAnswer>;
  /** Asked once for each dictation, when it begins. */
  sink(target: VoiceTarget): DictationSink;
  notice(text: string): void;
  askForKey(): void;
  microphoneDenied(): void;
  /** Something that shows has changed. */
  changed(): void;
  /** A dictation into another application is over. */
  ended?(): void;
}
