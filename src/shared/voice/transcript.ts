// What was said in one dictation: the phrases that no longer change, and the one still being heard.
import type { LiveEvent } from './live.ts';
import { goingOn } from './phrase.ts';
import { trim } from './text.ts';

/** As the phrases stand in the text that was dictated. */
const joined = (parts: readonly string[]): string => parts.reduce((text, part) => text + goingOn(text, part), '');

export class TranscriptAssembler {
  /** Oldest first; each trimmed, none empty. */
  finals: string[] = [];
  interim = '';

  get text(): string {
    return joined([...this.finals, this.interim]);
  }

  get committed(): string {
    return joined(this.finals);
  }

  get isEmpty(): boolean {
    return this.text === '';
  }

  apply(event: LiveEvent): void {
    if (event.kind === 'interim') this.interim = event.text;
    if (event.kind !== 'final') return;
    this.add(event.text);
    this.interim = '';
  }

  /** The dictation ends before the service has settled the last phrase: it counts as heard so far. */
  commitInterim(): void {
    this.add(this.interim);
    this.interim = '';
  }

  dropInterim(): void {
    this.interim = '';
  }

  /** The service's own text for the last phrase, which was taken as heard when the person paused. */
  replaceLastFinal(text: string): void {
    const phrase = trim(text);
    if (phrase) this.finals.splice(-1, 1, phrase);
  }

  reset(): void {
    this.finals = [];
    this.interim = '';
  }

  private add(text: string): void {
    const phrase = trim(text);
    if (phrase) this.finals.push(phrase);
  }
}
