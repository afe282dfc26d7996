// What one dictation says and writes: the transcript, and the sink in which its phrases land.
import type { Frame } from '../../shared/frame.ts';
import { trim } from '../../shared/voice/text.ts';
import { TranscriptAssembler } from '../../shared/voice/transcript.ts';
import type { Delivery } from './phase.ts';
import type { DictatedText, DictationSink } from './target.ts';

/** How long a written phrase counts as just written. */
const DELIVERED_MS = 2000;

export class Writing {
  readonly transcript = new TranscriptAssembler();
  deliveries: readonly Delivery[] = [];
  aim: Frame | null = null;
  private sink: DictationSink | null = null;
  /** Written as heard when the person paused: the service's own text for it takes its place. */
  private early: DictatedText | null = null;

  /** Something was written or heard that the service has not settled yet. */
  get isUnsettled(): boolean {
    return this.transcript.interim !== '' || this.early !== null;
  }

  /** The target can still take text. */
  get isOpen(): boolean {
    return this.sink?.isOpen() ?? true;
  }

  begin(sink: DictationSink): void {
    this.transcript.reset();
    this.deliveries = [];
    this.early = null;
    this.sink = sink;
    this.aim = sink.caret();
  }

  interim(text: string): void {
    this.transcript.apply({ kind: 'interim', text });
    this.sink?.interim(text);
    this.aim = this.sink?.interimEnd() ?? this.sink?.caret() ?? this.aim;
  }

  /** Answers whether it was written as a phrase of its own. */
  final(text: string): boolean {
    const { early, transcript } = this;
    if (!early) {
      transcript.apply({ kind: 'final', text });
      this.write(text);
      return true;
    }
    if (trim(text) === '') return false; // nothing better came: the phrase stays
    this.early = null;
    transcript.replaceLastFinal(text);
    if (trim(early.text) !== trim(text)) this.sink?.replace(early, text);
    return false;
  }

  /** The phrase being heard counts as said. `written`: the target holds it already. */
  settle(written = false): void {
    const { interim } = this.transcript;
    if (interim !== '' && !written) this.write(interim);
    this.transcript.commitInterim();
  }

  /** As `settle`, for a pause: the service still has the last word on this phrase. */
  settleEarly(written: boolean): void {
    const { interim } = this.transcript;
    if (interim !== '') this.early = written ? { text: interim } : this.write(interim);
    this.transcript.commitInterim();
  }

  forgetEarly(): void {
    this.early = null;
  }

  /** The phrase being heard was not meant. */
  drop(): void {
    this.sink?.interim('');
    this.transcript.dropInterim();
  }

  /** Nothing more is written. `sent`: by the person, who has left the text behind. */
  end(sent = false): void {
    const { sink } = this;
    this.sink = null;
    if (!sent) sink?.finished?.();
    sink?.end();
  }

  private write(text: string): DictatedText | null {
    const { sink } = this;
    if (!sink) return null;
    const landing = sink.interimEnd() ?? sink.caret(); // the phrase ends where its grey shadow does
    sink.interim('');
    if (trim(text) === '') return null;
    const written = sink.commit(text);
    const caret = sink.caret();
    const land = landing ?? caret;
    const now = performance.now();
    if (land) {
      this.deliveries = [...this.deliveries.filter(({ at }) => now - at < DELIVERED_MS), { text, at: now, land }];
    }
    this.aim = caret ?? landing ?? this.aim;
    return written;
  }
}
