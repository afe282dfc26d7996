// The voice for the pages: live transcriptions, polishing, and what the person's key can do. Only this process reads that
// key, from the engine's vault and anew for every use; it is neither kept nor logged nor given to a page.
import type { KeyCheck, PolishAnswer, VoiceOpened } from '../../shared/bridge.ts';
import type { Environment } from '../../shared/engine-place.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { inPortuguese } from '../../shared/said.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { TextModel } from '../../shared/voice/polish.ts';
import type { Log } from '../desktop.ts';
import type { IpcGuard } from '../ipc-guard.ts';
import { Recent } from '../recent.ts';
import { askedModels, askedOptions, askedPolish, askedThinking } from './asked.ts';
import { geminiEndpoints, type Endpoints } from './endpoints.ts';
import { GeminiLiveSession } from './live-session.ts';
import { Microphone, type MicrophoneWindow } from './microphone.ts';
import { checkKey, listModels } from './models.ts';
import { GeminiPolisher } from './polisher.ts';
import { failureOf } from './service-call.ts';

/** For the last phrase, after the person stopped. */
const LAST_PHRASE = 1500;
/** Two seconds of sound: pages send a tenth of one. */
const LARGEST_CHUNK = 64_000;
/**
 * Means something only on Windows, which microphoneSettings checks before opening it.
 */
const MICROPHONE_SETTINGS = 'ms-settings:privacy-microphone';

export interface VoiceHost {
  /** Asks the engine as the main process itself. */
  request(method: string, params: unknown): Promise<EngineReply>;
  /** The engine is there and keeps the key. */
  hasVoice(): boolean;
  openAddress(address: string): Promise<void>;
  platform: string;
  env: Environment;
  /** This copy may talk to a stand-in of the service. */
  testHooks: boolean;
  log: Log;
}

/** The document that a session belongs to. */
export interface VoicePage {
  push(channel: string, payload: unknown): void;
  isDestroyed(): boolean;
  whenDestroyed(run: () => void): void;
}

/**
 * Who sent a message: the window is what the microphone question is about, the place is the
 * document that will own a session.
 */
interface Asker {
  window: MicrophoneWindow;
  place: VoicePage;
}

/**
 * Pages know a session only by its number: voice:open gives it out, and audio, finish and close
 * bring it back. Events travel the other way, pushed to the page that opened the session.
 * Polishing, checking and listing are single questions that leave no session behind. Each use of
 * the service begins with `key`, and what follows it must cope with null.
 */
export class VoiceMain {
  readonly microphone: Microphone;
  private readonly host: VoiceHost;
  private readonly endpoints: Endpoints;
  /**
   * A session is in here from just before it starts until its onClose runs. Messages that name a
   * number no longer here are ignored.
   */
  private readonly sessions = new Map<number, { session: GeminiLiveSession; page: VoicePage }>();
  /**
   * Pages that already have a handler for their end, so that several sessions of one page add just
   * one. It is weak in order not to keep a page alive, and it goes by identity: a document must be
   * represented by the same object each time.
   */
  private readonly watched = new WeakSet<VoicePage>();
  private readonly counts = { opened: 0, chunks: 0, bytes: 0, finishes: 0, polishes: 0, checks: 0, lists: 0, keys: 0 };
  private readonly closes = new Recent<string>();

  constructor(host: VoiceHost) {
    this.host = host;
    this.endpoints = geminiEndpoints(host.env, host.testHooks);
    this.microphone = new Microphone(host.log);
  }

  register(guard: Pick<IpcGuard, 'handle' | 'handleFrom' | 'listen'>): void {
    guard.handleFrom('voice:open', ({ place }: Asker, options: unknown) => this.open(place, options));
    guard.listen('voice:audio', (id: number, pcm: unknown) => this.audio(id, pcm));
    // Only a real true counts, since the value comes from a page and can be of any type.
    guard.handle('voice:finish', (id: number, expectFinal: unknown) => this.finish(id, expectFinal === true));
    guard.listen('voice:close', (id: number) => this.sessions.get(id)?.session.close());
    guard.handle('voice:polish', (...asked: unknown[]) => this.polish(...asked));
    guard.handle('voice:check', () => this.check());
    guard.handle('voice:models', () => this.models());
    guard.handleFrom('voice:mic', ({ window }: Asker) => this.microphone.ask(window));
    guard.handle('voice:micSettings', () => this.microphoneSettings());
  }

  /** Somebody keeps the key, so the voice can be offered. */
  get isThere(): boolean {
    return this.host.hasVoice();
  }

  closeAll(): void {
    // Goes over a copy, because onClose takes its session out of the map while the loop closes
    // them. The same holds for the loop in `watch`.
    for (const { session } of [...this.sessions.values()]) session.close();
  }

  /** For inspection. */
  stats() {
    const { counts, closes, microphone, sessions } = this;
    // The lists are copied, so whoever inspects them cannot change what is kept here.
    return { ...counts, open: sessions.size, closes: [...closes.entries], microphone: [...microphone.answers.entries] };
  }

  private async key(): Promise<string | null> {
    const { host } = this;
    if (!host.hasVoice()) return null;
    // Counts the times the engine was asked, whether or not it gave a key.
    this.counts.keys++;
    const reply = await host.request('voice.key.get', {});
    if ('err' in reply) {
      host.log('[voz] o motor não deu a chave:', reply.err.msg);
      return null;
    }
    const { key } = fieldsOf(reply.ok);
    // An empty key is the same as none, so callers need just one test.
    return typeof key === 'string' && key ? key : null;
  }

  private async open(page: VoicePage, options: unknown): Promise<VoiceOpened> {
    const apiKey = await this.key();
    const { openLiveSocket } = await import('./live-socket.ts'); // what it needs is slow to load, and no start needs it
    // The page is tested after both waits, as it may have gone during either. From here to the
    // return nothing waits, so it cannot vanish between this test and `watch`, which would leave a
    // session without anyone to close it.
    if (!apiKey || page.isDestroyed()) return { error: 'nokey' };
    // The count doubles as the number of the session: the first is 1, and none is given twice in
    // the life of this object.
    const id = ++this.counts.opened;
    const { live: endpoint } = this.endpoints;
    // The page's options come first, so that the key, the endpoint and the socket set here win
    // over fields of the same name.
    const session = new GeminiLiveSession({ ...askedOptions(options), apiKey, endpoint, socket: openLiveSocket });
    // Both handlers are set before session.start(), so that nothing the session tells from its
    // start on is missed.
    session.onEvent = (event) => page.push('voice:event', { id, event });
    session.onClose = (reason) => {
      // Must come before the size is read: the closing session would otherwise count as open, and
      // the microphone would stay held after the last one.
      this.sessions.delete(id);
      if (!this.sessions.size) this.microphone.release();
      this.closes.add(reason.kind);
      // Only a network reason holds text that needs putting into Portuguese; for the other kinds
      // the message is already a plain string, and a normal close has none.
      const why =
        reason.kind === 'normal' ? [] : [reason.kind === 'network' ? inPortuguese(reason.message) : reason.message];
      if (this.host.env.KEST_VOICE_LOG) this.host.log(`[voz] sessão ${id} fechou: ${reason.kind}`, ...why);
      page.push('voice:closed', { id, reason });
    };
    this.sessions.set(id, { session, page });
    this.watch(page);
    // Called for each session, while release comes only once no session is left; the two are not
    // paired one to one.
    this.microphone.hold();
    session.start();
    return { id };
  }

  /** A page that closes or loads again leaves nobody to hear its sessions. */
  private watch(page: VoicePage): void {
    if (this.watched.has(page)) return;
    this.watched.add(page);
    page.whenDestroyed(() => {
      // Other pages may have sessions open at the same time, so only those of this owner are
      // closed.
      for (const { session, page: owner } of [...this.sessions.values()]) if (owner === page) session.close();
    });
  }

  private audio(id: number, encoded: unknown): void {
    const session = this.sessions.get(id)?.session;
    // Sound that arrives after its session closed is dropped quietly, without an error for the
    // page.
    if (!session || typeof encoded !== 'string') return;
    const pcm = Buffer.from(encoded, 'base64');
    // Measured after decoding, since base64 is a third longer than its bytes. 64,000 bytes in two
    // seconds are 2 bytes for each of 16,000 samples a second, so a tenth of a second is 3,200. A
    // larger chunk is dropped whole and not counted.
    if (pcm.length > LARGEST_CHUNK) return;
    this.counts.chunks++;
    this.counts.bytes += pcm.length;
    session.sendAudio(pcm);
  }

  private async finish(id: number, expectFinal: boolean): Promise<boolean> {
    const session = this.sessions.get(id)?.session;
    // False tells the page that there was no such session to finish.
    if (!session) return false;
    this.counts.finishes++;
    await session.finish(expectFinal, LAST_PHRASE);
    return true;
  }

  private async polish(request?: unknown, models?: unknown, thinking?: unknown): Promise<PolishAnswer> {
    const asked = askedPolish(request);
    // Comes before the key is read, so a request that is turned down never touches the vault.
    if (!asked) return { error: { kind: 'rejected', message: 'texto longo demais' } };
    const apiKey = await this.key();
    if (!apiKey) return { error: { kind: 'invalidKey', message: 'sem chave' } };
    this.counts.polishes++;
    const choice = { models: askedModels(models), thinking: askedThinking(thinking) };
    try {
      const polisher = new GeminiPolisher({ apiKey, ...choice, base: this.endpoints.models });
      // The await has to be inside the try: without it the failure would escape the catch and the
      // page would get no error answer.
      return { ok: await polisher.polish(asked) };
    } catch (error) {
      return { error: failureOf(error) };
    }
  }

  private async check(): Promise<KeyCheck> {
    const apiKey = await this.key();
    if (!apiKey) return { error: { kind: 'nokey' } };
    this.counts.checks++;
    // Null means that the key was accepted.
    const error = await checkKey(apiKey, this.endpoints.models);
    return error ? { error } : { ok: true };
  }

  private async models(): Promise<TextModel[]> {
    const apiKey = await this.key();
    // The page gets an empty list and no reason, just as listModels gives for a refused key.
    if (!apiKey) return [];
    this.counts.lists++;
    return listModels(apiKey, this.endpoints.models);
  }

  private microphoneSettings(): boolean {
    const { host } = this;
    if (host.platform !== 'win32') return false;
    // Not awaited: true says that opening the settings was asked for, not that it worked. The
    // catch keeps a failure from becoming an unhandled rejection.
    host.openAddress(MICROPHONE_SETTINGS).catch((error: unknown) => host.log('[voz] ajustes do microfone:', error));
    return true;
  }
}
