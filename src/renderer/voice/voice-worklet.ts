// Runs on the browser's audio thread, as a file of its own: it hands the window a chunk of audio ten times a second.
import { PcmCutter } from './pcm.ts';

/** What the audio thread has; the page's own types do not name it. */
declare const registerProcessor: (name: string, processor: unknown) => void;
declare const AudioWorkletProcessor: new () => { readonly port: MessagePort };

class PcmCapture extends AudioWorkletProcessor {
  private readonly cutter = new PcmCutter((chunk) => this.port.postMessage(chunk, [chunk]));

  private heard = true;

  constructor() {
    super();
    this.port.onmessage = () => (this.heard = false); // the capture has ended
  }

  /** Answers whether the thread has to keep this processor. */
  process([input]: readonly (readonly Float32Array[])[]): boolean {
    const channel = input?.[0];
    if (channel && this.heard) this.cutter.add(channel);
    return this.heard;
  }
}

registerProcessor('kest-pcm', PcmCapture);
