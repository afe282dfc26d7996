import type { KeyCheck, PolishAnswer } from '../../../shared/bridge.ts';
import type { AllowAnswer, LinuxAnywhere } from '../../../shared/voice/anywhere.ts';
import type { PolishRequest, TextModel } from '../../../shared/voice/polish.ts';
import type { ThinkingLevel, VoiceSettings } from '../../../shared/voice/settings.ts';

/** What the field for the speech service's key needs, in the settings and wherever else the person may give it. */
export interface KeyFieldHost {
  keySaved(): Promise<boolean>;
  /** Null removes it. Answers why the vault refused, or nothing. */
  saveKey(key: string | null): Promise<string | undefined>;
  /** Asks the service about the saved key. */
  check(): Promise<KeyCheck>;
  openExternal(address: string): void;
  /** What shows the field draws it again. */
  refresh(): void;
}

export interface VoicePageHost extends KeyFieldHost {
  settings(): VoiceSettings;
  /** Ends once the window shows the stored answer. */
  update(patch: Partial<VoiceSettings>): Promise<void>;
  /** Those that the saved key may use. */
  models(): Promise<TextModel[]>;
  /** How the voice gets into other programs; null where it cannot. */
  anywhere(): Promise<LinuxAnywhere | 'tap' | null>;
  /** The desktop asks the person. */
  allowAnywhere(): Promise<AllowAnswer>;
  copy(text: string): void;
  polish(request: PolishRequest, models: readonly string[], thinking: ThinkingLevel): Promise<PolishAnswer>;
}
