// This page's part of a dictation into another program: it hears and shows what it hears, and hands every phrase to the main
// process, which alone reaches that program.
import { report } from '../../../shared/report.ts';
import type { AnywhereEvent, AnywhereMode } from '../../../shared/voice/anywhere.ts';
import { goingOn } from '../../../shared/voice/phrase.ts';
import { t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { onWindows } from '../../base/on-windows.ts';
import type { VoiceController } from '../controller.ts';
import type { DictationSink, VoiceTarget } from '../target.ts';
import { PictureBar, type VoiceBar, WindowBar } from './bar.ts';

/** How long a polish shows before its bar closes. */
const POLISHED_MS = 700;
const NOWHERE = { x: 0, y: 0, w: 0, h: 0 };

const fieldOf = (title: string): VoiceTarget => ({ node: '', workspace: '', kind: 'textField', title });

export class AnywhereVoice {
  private readonly voice: VoiceController;
  private readonly bar: VoiceBar = onWindows() ? new PictureBar() : new WindowBar();
  /** Null while no other program is written into. */
  private mode: AnywhereMode | 'polish' | null = null;
  /** The phrases on their way, one after the other. */
  private queue: Promise<unknown> = Promise.resolve();
  /** In a bar, the text so far. */
  private text = '';

  constructor(voice: VoiceController) {
    this.voice = voice;
    native().onAnywhere((event) => this.heard(event));
  }

  /** The voice has changed. */
  update(): void {
    if (!this.mode) return;
    const { phase, transcript } = this.voice;
    const { interim } = transcript;
    const said = this.mode === 'bar' ? this.text : '';
    if (phase === 'connecting') this.bar.show(said, t('Conectando…'));
    else if (phase === 'polishing') this.bar.show('', t('Arrumando…'));
    else if (phase === 'listening' && !said && !interim) this.bar.show('', t('Pode falar…'));
    else this.bar.show(said, goingOn(said, interim));
  }

  /** The voice is at rest again. A bar waits for the person. */
  ended(): void {
    if (this.mode === 'inline') this.queue.then(() => this.close()).catch(report);
  }

  /** What stands in the person's way is shown in the app window. */
  toFront(): void {
    if (!this.mode) return;
    this.forget();
    native().anywhereFront();
  }

  sink(): DictationSink {
    const [nothing, nowhere] = [() => {}, () => null];
    return {
      isOpen: () => this.mode !== null,
      interim: nothing, // the bar shows it
      commit: (text) => {
        this.commit(text);
        return { text };
      },
      replace: ({ text: before }, text) => this.replace(before, text),
      caret: nowhere,
      interimEnd: nowhere,
      watchKeys: nothing, // the main process holds them back
      end: nothing,
    };
  }

  private heard(event: AnywhereEvent): void {
    const { voice } = this;
    if (event.kind === 'here') voice.startForSelection();
    else if (event.kind === 'start') void this.start(event.mode, event.name).catch(report);
    else if (event.kind === 'polish') this.polish(event.name, event.text);
    else if (!this.mode) return;
    else if (event.kind === 'tap') this.tapped();
    else if (event.kind === 'return') void this.send().catch(report);
    else {
      this.forget();
      voice.cancel();
    }
  }

  private async start(mode: AnywhereMode, name: string): Promise<void> {
    const { voice } = this;
    if (voice.isShown) {
      voice.stop('pause'); // it was writing into a card, and whoever asks again wants it to end
      return native().anywhereClose();
    }
    this.open(mode);
    await voice.startTarget(fieldOf(name));
    if (!voice.isShown) this.close();
  }

  private polish(name: string, text: string): void {
    this.open('polish');
    this.voice.polishSelection(fieldOf(name), text, NOWHERE, (outcome) => {
      if (this.mode !== 'polish') return;
      const replaced = 'text' in outcome ? native().anywhereReplace(outcome.text) : Promise.resolve(false);
      replaced.catch(report).finally(() => setTimeout(() => this.mode === 'polish' && this.close(), POLISHED_MS));
    });
  }

  private open(mode: AnywhereMode | 'polish'): void {
    this.mode = mode;
    this.queue = Promise.resolve();
    this.text = '';
    const keys = (event: KeyboardEvent) => this.key(event);
    this.bar.open(mode, keys, () => this.cancel());
  }

  private tapped(): void {
    if (this.voice.isListening) this.voice.stop('pause');
    else if (this.mode === 'bar' && !this.voice.isShown) void this.send().catch(report);
  }

  /** Only a bar that has the keyboard gets any. */
  private key(event: KeyboardEvent): void {
    const { key, shiftKey, isComposing } = event;
    if (isComposing || (key !== 'Escape' && (key !== 'Enter' || shiftKey))) return;
    event.preventDefault();
    if (key === 'Escape') return this.cancel();
    // A key that is still down would go on in the program that gets the keyboard next.
    event.view?.addEventListener('keyup', () => void this.send().catch(report), { once: true });
  }

  /** The phrase being said goes along, and the person's Return comes behind it. */
  private async send(): Promise<void> {
    const { mode, voice } = this;
    voice.stop('send');
    await this.queue;
    if (this.mode !== mode || !mode) return; // a phrase could not be put in
    if (mode === 'bar') {
      await native().anywhereDeliver(this.text); // closes the bar once the text is safe
      return;
    }
    this.forget();
    await native().anywhereReturn();
    voice.cancel();
  }

  private commit(text: string): void {
    if (this.mode === 'bar') {
      this.text += goingOn(this.text, text);
      this.update();
      return;
    }
    this.queue = this.queue.then(() => this.mode && native().anywherePhrase(text));
  }

  /** What went into another program cannot be taken back. */
  private replace(before: string, text: string): boolean {
    const said = before.trim();
    if (this.mode !== 'bar' || !said || !this.text.endsWith(said)) return false;
    const kept = this.text.slice(0, -said.length).trimEnd();
    this.text = kept + goingOn(kept, text);
    this.update();
    return true;
  }

  private cancel(): void {
    this.close();
    this.voice.cancel();
  }

  private close(): void {
    if (!this.mode) return;
    this.forget();
    native().anywhereClose();
  }

  private forget(): void {
    this.mode = null;
    this.bar.close();
  }
}
