// One capture of the microphone. The context that carries it is made once and rests between captures.

const RATE = 16_000;

/** The person or the system refused the microphone. */
export class MicDenied extends Error {
  override readonly name = 'MicDenied';

  constructor() {
    super('microfone negado');
  }
}

/** Good for one dictation. */
export interface AudioSource {
  /** Settles when the capture runs, or at once when `stop` came first. Fails with `MicDenied`, or with another error. */
  start(onChunk: (chunk: Uint8Array) => void): Promise<void>;
  /** At any time, and more than once. No chunk comes after it. */
  stop(): void;
}

interface SharedAudio {
  readonly context: AudioContext;
  /** The module that cuts the chunks has loaded. */
  readonly ready: Promise<void>;
}

let shared: SharedAudio | null = null;

function sharedAudio(): SharedAudio {
  if (shared && shared.context.state !== 'closed') return shared;
  const context = new AudioContext({ sampleRate: RATE, latencyHint: 'interactive' });
  const made: SharedAudio = { context, ready: context.audioWorklet.addModule('voice-worklet.js') };
  made.ready.catch(() => {
    if (shared === made) shared = null; // the next capture tries again
  });
  shared = made;
  return made;
}

const isRefusal = (error: unknown): boolean =>
  error instanceof DOMException && (error.name === 'NotAllowedError' || error.name === 'SecurityError');

const ignore = (): void => {};

export class MicrophoneSource implements AudioSource {
  private stream: MediaStream | null = null;
  private context: AudioContext | null = null;
  private capture: AudioWorkletNode | null = null;
  private source: AudioNode | null = null;
  private stopped = false;

  async start(onChunk: (chunk: Uint8Array) => void): Promise<void> {
    const stream = await microphone();
    this.stream = stream;
    if (this.stopped) return this.stop();
    const { context, ready } = sharedAudio();
    this.context = context;
    await ready;
    if (this.stopped) return this.stop();
    const source = context.createMediaStreamSource(stream);
    const capture = new AudioWorkletNode(context, 'kest-pcm', {
      numberOfInputs: 1,
      numberOfOutputs: 0,
      channelCount: 1,
    });
    capture.port.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      if (!this.stopped) onChunk(new Uint8Array(data));
    };
    source.connect(capture);
    this.source = source;
    this.capture = capture;
    await context.resume().catch(ignore); // the last capture may still be putting it to rest
  }

  stop(): void {
    this.stopped = true;
    this.source?.disconnect();
    this.capture?.port.postMessage('end'); // else the audio thread would keep it
    this.source = this.capture = null;
    for (const track of this.stream?.getTracks() ?? []) track.stop();
    this.stream = null;
    if (this.context?.state === 'running') this.context.suspend().catch(ignore);
    this.context = null;
  }
}

/** As the microphone hears it: the speech service does its own cleaning. */
async function microphone(): Promise<MediaStream> {
  const audio = { channelCount: 1, echoCancellation: false, noiseSuppression: false, autoGainControl: false };
  try {
    return await navigator.mediaDevices.getUserMedia({ audio, video: false });
  } catch (error) {
    throw isRefusal(error) ? new MicDenied() : error;
  }
}
