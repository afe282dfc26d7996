// The chat face of a terminal card: the frame with the chat page, and the card's end of the engine's calls for it. Both
// the page and the engine may come late or come again; calls wait for the page, and a page that comes again has the
// engine send everything anew.
import { pageAddress } from '../../shared/addresses.ts';
import type { ChatImage } from '../../shared/bridge.ts';
import { LOCAL_TYPES, PERSON_TYPES, type ChatFn, type ChatPageCall } from '../../shared/chat.ts';
import type { Frame } from '../../shared/frame.ts';
import { MAX_FRAME } from '../../shared/frames.ts';
import { report } from '../../shared/report.ts';
import { api } from '../base/api.ts';
import { has } from '../base/features.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { keepLast } from '../base/keep-last.ts';
import { forget, remember, remembered } from '../base/remember.ts';
import { noteTyping } from '../base/typing-watch.ts';
import { h, listen } from '../ui/element.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { TypeAhead } from '../ui/type-ahead.ts';
import { ComingPictures } from './coming-pictures.ts';
import { CHAT_ORIGIN, chatHub } from './hub.ts';
import { CallQueue } from './queue.ts';

/** These ask for something to show, or come by themselves; all others are orders of the person. */
const NO_ORDERS: ReadonlySet<string> = new Set([
  ...['ready', 'needReset', 'draft', 'pictures', 'earlier', 'files', 'usage', 'models', 'conversations'],
  ...['taskOutput', 'btwClose'],
]);

/** Of each kind of report that is kept to be looked at. */
const KEEP = 200;

type Fields = Readonly<Record<string, unknown>>;

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const number = (value: unknown, otherwise = 0): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

/** The engine takes only so much at once; text is small beside pictures. */
const fits = ({ images }: Fields): boolean =>
  !Array.isArray(images) || (images as ChatImage[]).reduce((sum, { data }) => sum + data.length, 0) < MAX_FRAME * 0.95;

export class ChatView {
  readonly node: string;
  readonly workspace: string;
  readonly el = h('div', 'chathost');
  readonly frame = h('iframe', 'chat-frame');
  readonly queue = new CallQueue((call) => this.deliver(call));
  /** The engine sends this card's calls. */
  attached = false;
  /** The person acted in the page. */
  onTouched?: () => void;
  /** Asks the person what no attempt to connect gets past, if anything. Answers whether to try. */
  mayConnect?: () => Promise<boolean>;
  /** The page has taken the keyboard although it is hidden. */
  onStrayKeyboard?: () => void;
  /** The page has something that only it keeps, such as pictures for the next message. */
  holds = false;
  /** Where dictated text goes in, in window pixels. */
  voiceCaret: Frame | null = null;
  readonly stats = {
    loads: 0,
    readies: 0,
    attaches: 0,
    detaches: 0,
    wheel: 0,
    undoToCanvas: 0,
    calls: {} as Partial<Record<ChatFn, number>>,
    posted: [] as string[],
    local: [] as string[],
    jsErrors: [] as string[],
    csp: [] as unknown[],
  };
  /** What is typed before the page is there. */
  private readonly ahead = new TypeAhead();
  /** The page is getting what was typed before, in pieces. */
  private catchesUp = false;
  /** It has not taken in the last piece yet. */
  private isTaking = false;
  private readonly pictures = new ComingPictures();
  private attaching = false;
  private disposed = false;
  /** The person has written since the card last asked for its calls: a draft that the engine kept would be an older one. */
  private isWritten = false;
  /** A draft that the engine was not there for. The next page has it when this one closes before. */
  private unsaved: Fields | null = null;
  private readonly draftKey: string;
  /** The page begins with a draft that an earlier one left; the engine may still have an older state of it. */
  private readonly goesOn: boolean;

  constructor(node: string, workspace: string) {
    this.node = node;
    this.workspace = workspace;
    this.draftKey = `draft.${node}`;
    const text = remembered(this.draftKey);
    this.goesOn = text !== null;
    if (text !== null) {
      this.call('draft', text);
      this.unsaved = { type: 'draft', text };
    }
    this.frame.title = t('Chat');
    const { theme = '' } = document.documentElement.dataset;
    this.frame.src = pageAddress('chat', '/index.html', { lang: currentLanguage(), theme });
    listen(this.frame, 'load', () => this.stats.loads++);
    this.el.append(this.frame);
    chatHub.register(this);
  }

  // To the page.

  call(fn: ChatFn, arg: unknown = null): void {
    if (fn !== 'draft' || !this.isWritten) {
      this.queue.push({ fn, arg });
      return;
    }
    const isKnown = this.goesOn || this.stats.attaches > 1; // the page has had it, or one that came after it
    if (!isKnown) this.queue.push({ fn: 'giveBack', arg: { text: arg, images: [] } });
  }

  private deliver(call: ChatPageCall): void {
    if (call.fn === 'focus' && this.keyboardElsewhere) return; // also when the person has gone on while the page loaded
    const { calls } = this.stats;
    calls[call.fn] = (calls[call.fn] ?? 0) + 1;
    this.frame.contentWindow?.postMessage(call, CHAT_ORIGIN);
  }

  /** The frame would follow the desktop's theme, which need not be the window's. */
  showTheme(): void {
    const { theme } = document.documentElement.dataset;
    this.frame.contentWindow?.postMessage({ kestTheme: theme }, CHAT_ORIGIN);
  }

  /** Whether the page offers dictation and polishing. */
  showVoice(): void {
    this.frame.contentWindow?.postMessage({ kestVoice: has('voice') }, CHAT_ORIGIN);
  }

  /** Whether Ctrl+Z in the page is the canvas's. */
  undoToCanvas(on: boolean): void {
    this.frame.contentWindow?.postMessage({ kestUndoToCanvas: on }, CHAT_ORIGIN);
  }

  /** What the person has typed for the message box before it was there. */
  write(text: string): void {
    this.ahead.addBefore(text);
    if (this.queue.isReady) this.goOnTyping();
  }

  /** Whoever is in the middle of a letter here finishes it, unless they go elsewhere. */
  focus(): void {
    if (this.hasFocus) whenWhole(() => this.keyboardElsewhere || this.takeKeyboard());
    else this.takeKeyboard();
  }

  private takeKeyboard(): void {
    if (!this.queue.isReady || this.catchesUp) {
      this.ahead.begin(this.el); // a page that loads takes no keys
      return;
    }
    this.frame.focus({ preventScroll: true });
    this.frame.contentWindow?.focus(); // the element alone may have the keyboard, without its page
    this.call('focus');
  }

  get hasFocus(): boolean {
    return this.el.contains(document.activeElement);
  }

  /** Something that is not this card has the keyboard. */
  get keyboardElsewhere(): boolean {
    const focused = document.activeElement;
    if (!focused || focused === document.body) return false;
    return !(this.el.closest('.card') ?? this.el).contains(focused);
  }

  /** They go with the next message, also with one that is sent before they are read. */
  async attachPictures(pictures: Promise<readonly ChatImage[]>): Promise<void> {
    const images = await this.pictures.add(pictures);
    if (images.length > 0) this.call('attach', images);
  }

  // From the page.

  /** One envelope. The canvas draws the frame at its own zoom, so points of the page are scaled to the window's. */
  receive(data: unknown): void {
    if (!isRecord(data)) return;
    const { kestTouch: touch, kestWheel: wheel, kestDrop: drop } = data;
    const { hooks } = chatHub;
    if (touch) hooks?.touched(this);
    else if (isRecord(wheel)) {
      this.stats.wheel++;
      const { x, y } = this.windowRect({ x: number(wheel.clientX), y: number(wheel.clientY), w: 0, h: 0 });
      hooks?.zoom(this, number(wheel.deltaY), number(wheel.deltaMode), x, y);
    } else if (isRecord(drop)) {
      const files = Array.isArray(drop.files) ? drop.files.filter((file) => file instanceof File) : [];
      this.onTouched?.();
      if (files.length > 0) hooks?.drop(this, files);
    } else if (data.kestCSP) {
      keepLast(this.stats.csp, data.kestCSP, KEEP);
      console.warn('[chat] violação de CSP na página:', JSON.stringify(data.kestCSP));
    } else if ('kestHolds' in data) this.holds = data.kestHolds === true;
    else if ('kestUndo' in data) {
      this.stats.undoToCanvas++;
      hooks?.undo(this, data.kestUndo === 'redo');
    } else if ('kestChat' in data) this.page(data.kestChat);
  }

  private page(message: unknown): void {
    if (!isRecord(message)) return;
    const { type } = message;
    if (typeof type !== 'string' || type === '') return;
    if (PERSON_TYPES.has(type)) {
      this.onTouched?.();
      noteTyping();
    }
    if (LOCAL_TYPES.has(type)) {
      this.answer(type, message);
      return;
    }
    if (type === 'ready') this.pageReady();
    if (type === 'draft' || type === 'send') this.isWritten = true;
    if (type === 'draft') this.unsaved = null;
    if (type === 'draft' && this.isTaking) {
      this.isTaking = false;
      this.goOnTyping();
    }
    keepLast(this.stats.posted, type, KEEP);
    void this.pass(type, message).catch(report);
  }

  private async pass(type: string, message: Fields): Promise<void> {
    if (type === 'send') return this.send(message);
    if (type === 'draft') return this.keepDraft(message);
    if (type === 'interrupt') this.pictures.lastSent?.then(() => this.post(type, message)).catch(report); // that message too
    if (type !== 'retry' || !this.mayConnect || (await this.mayConnect())) await this.post(type, message);
  }

  /** The engine keeps the text of a message until it has the message itself, also when the window ends meanwhile. */
  private async keepDraft(message: Fields): Promise<void> {
    if (this.pictures.lastSent) await this.pictures.lastSent;
    await this.post('draft', message);
  }

  private answer(type: string, message: Fields): void {
    keepLast(this.stats.local, type, KEEP);
    if (type === 'jsError') {
      const text = String(message.text ?? '?');
      keepLast(this.stats.jsErrors, text, KEEP);
      console.warn(`[chat] erro na página: ${text}`);
    }
    chatHub.hooks?.local(this, type, message);
  }

  private pageReady(): void {
    this.stats.readies++;
    this.showTheme();
    this.showVoice();
    this.frame.classList.add('ready');
    this.queue.markReady();
    this.isTaking = false;
    this.goOnTyping();
    if (this.stats.readies > 1 && this.attached) void this.attach(true).catch(report);
  }

  /**
   * Whoever has begun to write meanwhile goes on in the message box. It gets the keyboard once it has every word: the next key
   * would overtake them, and Enter would send half a message.
   */
  private goOnTyping(): void {
    whenWhole(() => this.handOver());
  }

  private handOver(): void {
    if (this.isTaking) return;
    const isHere = this.hasFocus;
    const typed = this.ahead.take();
    const text = typed.replace(/\n+$/, ''); // what has not been seen yet is not sent
    const goesOn = this.catchesUp;
    this.catchesUp = this.isTaking = text !== '';
    if (text === '') {
      if (isHere) this.focus();
      return;
    }
    if (isHere) {
      this.ahead.begin(this.el);
      this.ahead.addBefore(typed.slice(text.length));
    }
    if (isHere || goesOn) this.call('typed', { text, goesOn });
    else this.call('giveBack', { text, images: [] });
  }

  private send(message: Fields): Promise<void> {
    return this.pictures.send((late) => {
      const { images = [] } = message;
      return this.post(
        'send',
        late.length === 0 ? message : { ...message, images: [...(images as ChatImage[]), ...late] },
      );
    });
  }

  private async post(type: string, message: Fields): Promise<void> {
    const reply = fits(message)
      ? await api.request('chat.post', { node: this.node, message })
      : { err: { code: 'too_large', msg: t('As imagens juntas são grandes demais. Tire uma delas.') } };
    if (!('err' in reply)) {
      if (type === 'draft') forget(this.draftKey);
      return;
    }
    const { code, msg } = reply.err;
    if (type === 'draft') {
      this.unsaved = message;
      remember(this.draftKey, String(message.text));
    }
    const text = type === 'send' ? message.text : message.written;
    const images = type === 'pictures' ? [] : (message.images ?? []); // the page still has those
    const isWritten = Boolean(text) || (images as readonly unknown[]).length > 0;
    if (isWritten) this.call('giveBack', { text: text ?? '', images });
    if (code === 'lost') return; // the page says so
    console.warn(`[chat] o motor recusou ${type}: ${msg}`);
    if (!NO_ORDERS.has(type)) chatHub.hooks?.refused(msg, isWritten);
  }

  /** A rectangle of the page in window pixels. Without the width of the page's view, the frame's own counts. */
  windowRect({ x, y, w, h: height }: Frame, viewWidth = 0): Frame {
    const box = this.frame.getBoundingClientRect();
    const k = box.width / Math.max(1, viewWidth || this.frame.offsetWidth);
    return { x: box.left + x * k, y: box.top + y * k, w: Math.max(1, w * k), h: Math.max(1, height * k) };
  }

  /** The rectangle that a message of the page tells. */
  pageRect({ x, y, w, h: height, vw }: Fields): Frame {
    return this.windowRect({ x: number(x), y: number(y), w: number(w, 1), h: number(height, 1) }, number(vw));
  }

  // The engine's calls.

  /** Asks for this card's calls; `again`: for everything anew, although they come already. */
  async attach(again = false): Promise<void> {
    if (this.disposed || this.attaching || !has('chat') || (this.attached && !again)) return;
    this.attaching = true;
    const { unsaved } = this;
    this.isWritten = unsaved !== null;
    try {
      const { workspace, node } = this;
      const reply = await api.request('chat.attach', { workspace, node });
      this.stats.attaches++;
      const accepted = !('err' in reply);
      if (this.disposed) {
        if (accepted) this.detach();
        return;
      }
      this.attached = accepted;
      if (accepted && unsaved && this.unsaved === unsaved) {
        this.unsaved = null;
        void this.post('draft', unsaved).catch(report);
      }
      if ('err' in reply) this.refused(reply.err);
    } finally {
      this.attaching = false;
    }
  }

  private refused({ code, msg }: { code: string; msg: string }): void {
    console.warn(`[chat] o motor não ligou o chat: ${msg}`);
    if (code === 'lost') return;
    this.call('connection', { state: 'offline', message: t('O motor não abriu este chat: %@', msg) });
  }

  private detach(): void {
    this.stats.detaches++;
    void api.request('chat.detach', { node: this.node }).catch(report);
  }

  engineLost(): void {
    this.attached = false;
    this.call('connection', { state: 'connecting', message: t('Conectando ao motor…') });
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    chatHub.unregister(this);
    if (this.attached) this.detach();
    this.attached = false;
    this.el.remove();
  }
}
