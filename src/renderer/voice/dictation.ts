// The state machine of the voice in one window, as far as it dictates. A dictation opens a session of the speech service
// and the microphone side by side, writes each phrase as it comes, and ends when the person pauses, sends or cancels, or
// when something fails.
//
// What was set up for one dictation may answer during the next: every continuation compares `flow`.
import type { Frame } from '../../shared/frame.ts';
import { report } from '../../shared/report.ts';
import { dbfs, normalizedLevel } from '../../shared/voice/level.ts';
import type { CloseReason, LiveEvent, LiveSession } from '../../shared/voice/live.ts';
import { languageCodes, liveModel } from '../../shared/voice/settings.ts';
import { cleanVocabulary, customVocabulary } from '../../shared/voice/vocabulary.ts';
import { reasonText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import type { VoiceControllerHost } from './host.ts';
import { stopBy, type Stop } from './keys.ts';
import { LiveSessions } from './live-sessions.ts';
import { MicDenied, type AudioSource } from './microphone.ts';
import type { Delivery, Phase, ShownVoice, VoiceOrigin } from './phase.ts';
import { dictationProblem } from './problems.ts';
import type { VoiceTarget } from './target.ts';
import { Writing } from './writing.ts';

const SENDING_MS = 1300;
/** In dBFS: what is quieter is no speech. */
const SOUND = -42;
/** How often in one dictation the service may close the session by itself. */
const MOST_RECONNECTS = 3;

export class Dictation implements ShownVoice {
  phase: Phase = 'idle';
  phaseStart = performance.now();
  target: VoiceTarget | null = null;
  origin: VoiceOrigin = 'card';
  level = 0;
  /** What the last failure said, until the next dictation. */
  problem: string | null = null;
  polishRect: Frame | null = null;
  /** A dictation has ended, and the person wants what was said polished. */
  onAutoPolish: ((target: VoiceTarget, spoken: string) => void) | null = null;
  protected readonly host: VoiceControllerHost;
  protected readonly writing = new Writing();
  protected flow = 0;
  private readonly sessions = new LiveSessions(() => this.openSession(), {
    heard: (event) => this.received(event),
    ended: (reason) => this.closed(reason),
  });
  private source: AudioSource | null = null;
  private reconnects = 0;
  private starting = false;
  private lastSound = performance.now();
  protected lastWords = performance.now();
  private lastFinalAt = -Infinity;

  constructor(host: VoiceControllerHost) {
    this.host = host;
  }

  get transcript() {
    return this.writing.transcript;
  }

  get deliveries(): readonly Delivery[] {
    return this.writing.deliveries;
  }

  get aim(): Frame | null {
    return this.writing.aim;
  }

  get isListening(): boolean {
    return this.phase === 'connecting' || this.phase === 'listening';
  }

  get isShown(): boolean {
    return this.phase !== 'idle';
  }

  // Starting.

  async start(node: string, origin: VoiceOrigin): Promise<void> {
    const target = this.phase === 'idle' ? this.host.resolve(node) : null;
    if (target && (await this.ready())) this.begin(target, origin);
  }

  /** Whether a dictation can begin. The person is told what is missing. */
  protected async ready(): Promise<boolean> {
    const { host } = this;
    if (this.starting) return false;
    this.starting = true;
    try {
      if (!(await host.hasKey())) {
        host.askForKey();
        return false;
      }
      if ((await host.microphone()) === 'denied') {
        host.microphoneDenied();
        return false;
      }
      return this.phase === 'idle';
    } finally {
      this.starting = false;
    }
  }

  protected begin(target: VoiceTarget, origin: VoiceOrigin): void {
    this.source?.stop();
    this.closeNow();
    this.reconnects = 0;
    this.lastFinalAt = -Infinity;
    this.flow++;
    this.target = target;
    this.origin = origin;
    this.problem = null;
    this.level = 0;
    this.polishRect = null;
    const sink = this.host.sink(target);
    this.writing.begin(sink);
    sink.watchKeys((event) => {
      const how = this.isListening ? stopBy(event, target.kind) : null;
      if (how) this.stop(how);
      return how === 'cancel'; // every other key is also for the target
    });
    this.enter('connecting');
    this.sessions.open();
    this.startAudio();
  }

  protected enter(phase: Phase): void {
    this.phase = phase;
    this.phaseStart = performance.now();
    this.host.changed();
  }

  /** What the person calls things near the target; their own terms come first. */
  protected vocabulary(target: VoiceTarget): string[] {
    return cleanVocabulary([...customVocabulary(this.host.settings()), ...this.host.context(target)]);
  }

  private openSession(): LiveSession {
    const { host, target } = this;
    const settings = host.settings();
    return host.open({
      model: liveModel(settings),
      languages: languageCodes(settings, host.language()),
      vocabulary: target ? this.vocabulary(target) : [],
      smart: settings.smart,
    });
  }

  private startAudio(): void {
    const { flow, host } = this;
    const source = host.audioSource();
    this.source = source;
    this.lastSound = performance.now();
    const started = source.start((chunk) => flow === this.flow && this.heard(chunk));
    started.then(
      () => flow === this.flow && host.changed(),
      (error: unknown) => flow === this.flow && this.deaf(error),
    );
  }

  private deaf(error: unknown): void {
    if (error instanceof MicDenied) {
      this.cancel();
      this.host.microphoneDenied();
      return;
    }
    this.fail(t('Não deu para ouvir o microfone: %@', reasonText(error)));
  }

  // While the person speaks.

  private heard(chunk: Uint8Array): void {
    if (!this.isListening || this.isStranded()) return;
    const db = dbfs(chunk);
    const now = performance.now();
    this.level = normalizedLevel(db);
    if (db > SOUND) this.lastSound = now;
    this.sessions.sendAudio(chunk);
    const { silenceStop } = this.host.settings();
    const isSilent = silenceStop > 0 && now - this.lastSound > silenceStop * 1000;
    const mayStop = this.target?.kind !== 'textField' && this.phase === 'listening' && !this.transcript.isEmpty;
    if (isSilent && mayStop) this.stop('pause');
  }

  /** The card has gone, or its program has ended: nobody speaks to nothing. */
  private isStranded(): boolean {
    if (this.writing.isOpen) return false;
    this.fail(t('A voz parou: “%@” não recebe mais texto.', this.target?.title ?? ''));
    return true;
  }

  private received(event: LiveEvent): void {
    if (this.isListening && this.isStranded()) return;
    const now = performance.now();
    switch (event.kind) {
      case 'setupComplete':
        if (this.phase !== 'connecting') return;
        this.lastWords = now;
        this.enter('listening');
        return;
      case 'interim':
        if (!this.isListening) return;
        this.lastWords = now;
        this.writing.interim(event.text);
        this.host.changed();
        return;
      case 'final':
        this.lastFinalAt = this.lastWords = now;
        if (this.writing.final(event.text)) this.host.changed();
        return;
      case 'goAway':
        if (this.phase === 'listening') this.reopen();
        return;
      case 'serverError':
        this.fail(event.message);
    }
  }

  /** The microphone goes on. */
  private reopen(): void {
    this.writing.settle();
    this.sessions.open();
  }

  private closed(reason: CloseReason): void {
    if (reason.kind !== 'normal') {
      this.fail(dictationProblem(reason));
    } else if (this.isListening) {
      if (this.reconnects === MOST_RECONNECTS) {
        this.fail(t('A conexão com o Gemini fechou.'));
        return;
      }
      this.reconnects++;
      this.reopen();
    }
  }

  // Ending.

  /** `committedByPage`: the target holds the phrase being heard already. */
  stop(how: Stop, committedByPage = false): void {
    if (!this.isListening) return;
    this.source?.stop();
    this.level = 0;
    if (how === 'cancel') {
      this.writing.drop();
      this.closeNow();
      this.finishDictation();
    } else if (how === 'send') {
      this.writing.settle(committedByPage);
      this.closeNow();
      this.writing.end(true);
      this.enter('sending');
      const { flow } = this;
      setTimeout(() => flow === this.flow && this.phase === 'sending' && this.finishDictation(), SENDING_MS);
    } else {
      this.writing.settleEarly(committedByPage);
      this.enter('closing');
      this.handOff();
    }
  }

  /** The service finishes the last phrase in the background. */
  private handOff(): void {
    const { flow } = this;
    const expectsFinal = this.writing.isUnsettled || this.lastSound > this.lastFinalAt;
    const done = () => {
      if (flow === this.flow) this.finishDictation();
    };
    this.sessions.finish(expectsFinal).then(done).catch(report);
  }

  private closeNow(): void {
    this.sessions.close();
    this.writing.forgetEarly();
  }

  private finishDictation(): void {
    const { host, phase, target, transcript, writing } = this;
    const spoken = transcript.committed;
    const polishes = host.settings().autoPolish && phase === 'closing' && target?.kind !== 'textField' && spoken !== '';
    writing.forgetEarly();
    writing.end();
    writing.aim = null;
    this.target = null;
    this.enter('idle');
    if (target?.kind === 'textField') host.ended?.();
    if (polishes && target) this.onAutoPolish?.(target, spoken);
  }

  /** What was written stays. */
  private fail(message: string): void {
    this.source?.stop();
    this.writing.settle();
    this.closeNow();
    this.problem = message;
    this.flow++;
    this.finishDictation();
    this.host.notice(message);
  }

  /** Stops whatever runs; the phrase being heard is not written. */
  cancel(): void {
    if (this.isListening) {
      this.stop('cancel');
      return;
    }
    this.flow++;
    this.source?.stop();
    this.closeNow();
    this.writing.drop();
    this.finishDictation();
  }
}
