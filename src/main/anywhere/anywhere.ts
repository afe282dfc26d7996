// Dictation into any other program of the desktop. A lone tap of the right Alt key starts it there; the app window's page
// hears and sends each phrase, and this process puts it where that program's cursor is. Return and Escape are held back
// meanwhile: Return reaches the program only behind the last phrase.
import type { Disposer } from '../../shared/disposers.ts';
import type { AnywhereEvent, LinuxAnywhere } from '../../shared/voice/anywhere.ts';
import { joining, prepareInsert } from '../../shared/voice/phrase.ts';
import type { Caret, FrontApp, OtherApps, PasteResult } from '../../shell/index.ts';
import type { Log } from '../desktop.ts';
import type { IpcGuard } from '../ipc-guard.ts';
import type { Translate } from '../translate.ts';
import type { ApartPrograms } from './apart.ts';

const DOUBLE_TAP = 300;
const CARET_PATIENCE = 300;
/** For the page to show that it listens, and for its last phrase: nobody's Return key is held for longer. */
const PAGE_PATIENCE = 4000;

export interface AnywhereHost {
  /** Where the desktop keeps its programs apart. */
  apart: ApartPrograms | null;
  /** Null where they cannot be reached. */
  otherApps(): Promise<OtherApps | null>;
  /** One of this program's windows has the keyboard. */
  isInFront(): Promise<boolean>;
  /** The person wants it. */
  isOn(): boolean;
  /** There is a speech service to hear them. */
  hasVoice(): boolean;
  isOurs(app: FrontApp): boolean;
  /** Null when that program does not tell where it writes. */
  caretOf(app: FrontApp): Promise<Caret | null>;
  /** Tells the app window's page, which may open a window now. */
  tell(event: AnywhereEvent): Promise<void>;
  barIsOpen(): boolean;
  closeBar(): void;
  /** A picture stands for the bar. */
  showBar(image: string): void;
  bringToFront(): void;
  notify(text: string): void;
  t: Translate;
  log: Log;
}

/** A program whose window is known. */
interface Session {
  readonly to: FrontApp;
  readonly apps: OtherApps;
  /** What is selected there is being polished. */
  readonly polishes: boolean;
  readonly letKeysGo: Disposer;
  /** Where the first phrase goes; null once it is in. */
  caret: Promise<Caret | null> | null;
  patience?: NodeJS.Timeout;
  /** By pictures. */
  isShown?: boolean;
}

export class Anywhere {
  private readonly host: AnywhereHost;
  private session: Session | null = null;
  private watched = false;
  private taps = 0;
  private stopWatching: Disposer | null = null;
  private changing: Promise<void> = Promise.resolve();
  /** Takes the next tap while it is not yet known what the first one meant. */
  private second: (() => void) | null = null;

  constructor(host: AnywhereHost) {
    this.host = host;
  }

  register(guard: Pick<IpcGuard, 'handle' | 'listen'>): void {
    guard.handle('anywhere:phrase', (text: unknown) => this.phrase(text));
    guard.handle('anywhere:replace', (text: unknown) => this.replace(text));
    guard.handle('anywhere:deliver', (text: unknown) => this.deliver(text));
    guard.handle('anywhere:linux', () => this.status());
    guard.handle('anywhere:allow', () => this.host.apart?.allow() ?? { granted: false, error: 'unavailable' });
    guard.handle('anywhere:return', () => this.pressReturn());
    guard.listen('anywhere:picture', (image: unknown) => this.showPicture(image));
    guard.listen('anywhere:close', () => this.close());
    guard.listen('anywhere:front', () => {
      this.close();
      this.host.bringToFront();
    });
  }

  get state() {
    const { session, stopWatching, taps } = this;
    const open = session && { name: session.to.name, mode: session.polishes ? 'polish' : 'inline' };
    return { watches: stopWatching !== null, taps, open };
  }

  /** The settings or the engine have changed. */
  update(): void {
    const wanted = this.host.isOn() && this.host.hasVoice();
    this.host.apart?.update(this.host.isOn());
    if (wanted === this.watched) return;
    this.watched = wanted;
    if (!wanted) this.end();
    this.changing = this.changing.then(() => this.watch(wanted)).catch((error: unknown) => this.failed(error));
  }

  /** The desktop's shortcut, which starts this program once more. `outside`: whatever is in front is another program. */
  async shortcut(outside = false): Promise<void> {
    const { host } = this;
    if (host.barIsOpen()) return host.tell({ kind: 'tap' });
    if (!this.watched) return host.log('[voz] em qualquer app: o atalho com o recurso desligado');
    const apps = outside ? null : await host.otherApps();
    if (apps) return this.tapped(apps);
    const isHere = !outside && (await host.isInFront());
    await host.tell(isHere ? { kind: 'here' } : { kind: 'start', mode: 'bar', name: '' });
  }

  /** The page is done, or has gone. */
  close(): void {
    const { session } = this;
    this.host.closeBar();
    if (!session) return;
    this.session = null;
    clearTimeout(session.patience);
    session.letKeysGo();
  }

  /** The page's own window is there, so it listens. */
  barOpened(): void {
    clearTimeout(this.session?.patience);
  }

  private showPicture(image: unknown): void {
    const { session } = this;
    if (!session || typeof image !== 'string') return;
    if (!session.isShown) this.barOpened();
    session.isShown = true;
    this.host.showBar(image);
  }

  private async watch(on: boolean): Promise<void> {
    this.stopWatching?.();
    this.stopWatching = null;
    if (!on) return;
    const apps = await this.host.otherApps();
    this.stopWatching = (await apps?.watchTaps(() => this.tapped(apps))) ?? null;
  }

  private tapped(apps: OtherApps): void {
    this.taps++;
    if (this.session) void this.host.tell({ kind: 'tap' });
    else if (this.second) this.second();
    else this.start(apps).catch((error: unknown) => this.failed(error));
  }

  private async start(apps: OtherApps): Promise<void> {
    const isDouble = new Promise<boolean>((resolve) => {
      this.second = () => resolve(true);
      setTimeout(resolve, DOUBLE_TAP, false);
    });
    try {
      const to = await apps.front();
      if (!to || this.host.isOurs(to)) return await this.host.tell({ kind: 'here' });
      // Only where something may be selected is it worth the wait.
      const text = (await apps.maySelect(to)) && (await isDouble) ? await apps.selection(to) : null;
      if (text !== '') await this.open(apps, to, text);
    } finally {
      this.second = null;
    }
  }

  /** `text`: what is to be polished. */
  private async open(apps: OtherApps, to: FrontApp, text: string | null): Promise<void> {
    const letKeysGo = apps.hold(to, (key) => (key === 'Escape' ? this.end() : this.returnPressed()));
    const session: Session = { to, apps, polishes: text !== null, letKeysGo, caret: this.caretOf(to) };
    this.session = session;
    this.waitForPage(session);
    const { name } = to;
    await this.host.tell(text === null ? { kind: 'start', mode: 'inline', name } : { kind: 'polish', name, text });
  }

  private waitForPage(session: Session): void {
    clearTimeout(session.patience);
    session.patience = setTimeout(() => session === this.session && this.end(), PAGE_PATIENCE);
  }

  /** Not by the page, which hears of it. */
  private end(): void {
    if (!this.session) return;
    this.close();
    void this.host.tell({ kind: 'gone' });
  }

  private returnPressed(): void {
    const { session } = this;
    if (!session) return;
    this.waitForPage(session);
    void this.host.tell({ kind: 'return' });
  }

  private async pressReturn(): Promise<void> {
    const { session } = this;
    this.close();
    await session?.apps.press(session.to, 'Return');
  }

  private async phrase(text: unknown): Promise<boolean> {
    const { session } = this;
    if (!session || session.polishes || typeof text !== 'string') return false;
    const caret = await session.caret;
    const isAfterWord = session.caret === null || /\S/.test(caret?.before ?? '');
    const piece = prepareInsert(joining(text, isAfterWord), session.to.terminal);
    if (piece === '') return true;
    session.caret = null;
    return this.paste(session, piece, caret?.secret);
  }

  /** A text takes the place of what is selected. An empty one would only delete that. */
  private async replace(text: unknown): Promise<boolean> {
    const { session } = this;
    const piece = typeof text === 'string' ? prepareInsert(text, false) : '';
    return session?.polishes === true && piece !== '' && this.paste(session, piece);
  }

  /** The whole text of a bar, which has the keyboard until it is closed. It stays open when the text cannot be copied. */
  private async deliver(text: unknown): Promise<boolean> {
    const { apart } = this.host;
    if (!apart || typeof text !== 'string') return false;
    const piece = prepareInsert(text, false);
    if (piece) await apart.copy(piece);
    this.close();
    const result = piece ? await apart.paste() : 'pasted';
    if (result !== 'pasted') this.host.notify(this.problem(result, ''));
    return result === 'pasted';
  }

  private async status(): Promise<LinuxAnywhere | 'tap' | null> {
    const { apart, otherApps } = this.host;
    return apart ? apart.status() : (await otherApps()) && 'tap';
  }

  /** Programs are not waited for: most have nothing to tell. */
  private caretOf(to: FrontApp): Promise<Caret | null> {
    const late = new Promise<null>((resolve) => setTimeout(resolve, CARET_PATIENCE, null));
    return Promise.race([this.host.caretOf(to), late]);
  }

  private async paste({ apps, to }: Session, text: string, secret = false): Promise<boolean> {
    if (secret) await apps.copy(text);
    const pasted: Promise<PasteResult> = secret ? Promise.resolve('secureField') : apps.paste(text, to);
    const result = await pasted.catch((error: unknown): PasteResult => {
      this.failed(error);
      return 'unavailable';
    });
    if (result === 'pasted') return true;
    this.end();
    this.host.notify(this.problem(result, to.name));
    return false;
  }

  private problem(result: PasteResult, name: string): string {
    const { t } = this.host;
    if (result === 'secureField') return t('Campo de senha: não colei. O texto ficou copiado.');
    if (result === 'elevated') {
      return t('%@ roda como administrador e o Windows não deixa colar. O texto ficou copiado: Ctrl+V.', name);
    }
    if (result === 'notFrontmost') return t('%@ não estava mais na frente. O texto ficou copiado: Ctrl+V.', name);
    if (result === 'notAllowed') {
      return t('Sem a permissão para colar (Ajustes › Voz › Em qualquer app). O texto ficou copiado.');
    }
    return process.platform === 'win32'
      ? t('Não deu para colar. O texto ficou copiado: Ctrl+V.')
      : t('Não deu para colar. O texto ficou copiado.');
  }

  private failed(error: unknown): void {
    this.host.log('[voz] em qualquer app:', error);
  }
}
