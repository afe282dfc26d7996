// Cuts the microphone's samples into what the speech service takes: chunks of 100 ms of signed 16-bit integers.

/** At 16,000 samples a second. */
export const SAMPLES = 1600;

export class PcmCutter {
  private readonly full: (chunk: ArrayBuffer) => void;
  private buffer = new Int16Array(SAMPLES);
  private filled = 0;

  /** Each full chunk belongs to whoever takes it. */
  constructor(full: (chunk: ArrayBuffer) => void) {
    this.full = full;
  }

  add(samples: Float32Array): void {
    for (const sample of samples) {
      const held = Math.min(1, Math.max(-1, sample));
      this.buffer[this.filled++] = Math.round(held * (held < 0 ? 32768 : 32767));
      if (this.filled === SAMPLES) this.flush();
    }
  }

  private flush(): void {
    const { buffer } = this.buffer;
    this.buffer = new Int16Array(SAMPLES);
    this.filled = 0;
    this.full(buffer);
  }
}
