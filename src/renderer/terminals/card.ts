// A card that shows one terminal session of the engine, on this computer or on a server. The card puts its parts
// together; each does one thing:
//
//   channel            the channel to the engine            screen             all that needs the emulator, made when it opens
//   emulator           the emulator as the window has it    phase, overlay     how the session stands
//   output             flow control and pacing              lens               renderer, size and sharpness
//   input              what is typed and pasted             keys               which keys the emulator gets
//   mouse              selecting and clicking               history            scrolling back in the session
//   face               the agent's chat in its place        labels             tab, foot and colour

import type { Terminal } from '@xterm/xterm';
import { canChat, codingAgent } from '../../shared/coding-agents.ts';
import { Disposers } from '../../shared/disposers.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import type { Node } from '../../shared/workspace.ts';
import { has } from '../base/features.ts';
import { native } from '../base/native.ts';
import { onWindows } from '../base/on-windows.ts';
import { CardView } from '../cards/card.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { openingQueue } from '../cards/opening.ts';
import type { ChatView } from '../chat/view.ts';
import { h, listen } from '../ui/element.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { TypeAhead, typesAhead } from '../ui/type-ahead.ts';
import type { TerminalActivity } from './activity.ts';
import { allTerminals } from './all-terminals.ts';
import { TerminalChannel, type ChannelState } from './channel.ts';
import { asOneLine, takePastes } from './clipboard.ts';
import { openEmulator } from './emulator.ts';
import { TerminalFace } from './face.ts';
import { TerminalFind } from './find.ts';
import type { TerminalHistory } from './history.ts';
import type { TerminalInput } from './input.ts';
import { TerminalLabels } from './labels.ts';
import { cellsIn, type TerminalLens, type TerminalRenderer } from './lens.ts';
import { lensQueue } from './lens-queue.ts';
import { currentTheme, termSettings } from './look.ts';
import { openLink } from './open-links.ts';
import type { TerminalOutput } from './output.ts';
import { TerminalOverlay } from './overlay.ts';
import { overlayFor, type TerminalPhase } from './phase.ts';
import { drawAnew, drawLess } from './private.ts';
import { TerminalScreen } from './screen.ts';
import { TerminalSilence } from './silence.ts';

/** So many come back above a new session, when the old one has gone with all that it had. */
const LAST_LINES = 500;

export interface TerminalStats {
  readonly received: number;
  readonly pauses: number;
  readonly resizes: number;
  readonly attaches: number;
  readonly contextLosses: number;
  readonly links: number;
}

export class TerminalCard extends CardView {
  readonly workspaceId: string;
  /** The person typed into this card, or pasted into it. */
  onTyped?: () => void;
  /** While a dictation writes here it sees every key, press and paste first. Answers whether a key is taken. */
  voiceKeyFilter: ((event: Event) => boolean) | null = null;

  private readonly host = h('div', 'term-host');
  readonly labels = new TerminalLabels(this);
  readonly face = new TerminalFace(this);
  readonly overlay = new TerminalOverlay(() => {
    this.focusContent(); // whoever wants it back goes on in it
    void this.channel.act();
  });
  readonly silence = new TerminalSilence();
  private readonly owned = new Disposers();
  readonly channel: TerminalChannel;
  private made: TerminalScreen | undefined;
  find: TerminalFind | undefined;
  private opened = false;
  private asksAhead = false;
  /** What the person types before the emulator is open. */
  private readonly ahead = new TypeAhead();
  private received = 0;
  private links = 0;

  constructor(node: Node, workspaceId: string) {
    super(node, true);
    this.workspaceId = workspaceId;
    this.content.classList.add('term');
    this.content.append(this.host);
    this.body.append(this.silence.el, this.overlay.el, this.labels.foot);

    this.channel = this.makeChannel();
    this.listenToHost();

    allTerminals.add(this);
    this.face.apply();
    this.labels.show();
    this.showOverlay();
  }

  /** Made when somebody needs it: the card shows without. */
  private get screen(): TerminalScreen {
    if (!this.made) {
      this.made = new TerminalScreen(this, this.host);
      this.made.lens.fit();
    }
    return this.made;
  }

  get term(): Terminal {
    return this.screen.term;
  }

  get activity(): TerminalActivity {
    return this.screen.activity;
  }

  get output(): TerminalOutput {
    return this.screen.output;
  }

  get lens(): TerminalLens {
    return this.screen.lens;
  }

  get history(): TerminalHistory {
    return this.screen.history;
  }

  get input(): TerminalInput {
    return this.screen.input;
  }

  private makeChannel(): TerminalChannel {
    return new TerminalChannel({
      workspace: this.workspaceId,
      node: this.id,
      target: () => this.target,
      canAttach: () => (this.opened || this.asksAhead) && !this.showsChat,
      onScreen: () => cardHooks.isShown?.(this) ?? true,
      size: () => this.made?.size ?? cellsIn(this),
      shown: () =>
        this.lines(Math.max(0, this.term.buffer.active.length - LAST_LINES))
          .join('\n')
          .trimEnd(),
      beforeCursor: () => this.beforeCursor(),
      phaseChanged: () => {
        this.silence.over();
        this.showOverlay();
      },
      attached: () => {
        this.made?.activity.redraws();
        this.setStatus('');
        if (this.channel.hasMissed) this.silence.missed();
      },
      output: (bytes) => {
        this.received += bytes.length;
        this.silence.over();
        this.activity.received();
        this.output.add(bytes);
      },
      dropOutput: () => this.made?.output.drop(),
      restart: () => this.made?.output.restart(),
    });
  }

  private listenToHost(): void {
    const { host, owned } = this;
    const keyPressed = (event: KeyboardEvent) => {
      this.made?.input.keyPressed();
      this.overlay.keyDown(event);
    };
    owned.add(listen(host, 'keydown', keyPressed, true));
    owned.add(
      listen(host, 'focusin', () => {
        this.channel.lastFocusAt = performance.now();
        this.made?.output.setPriority(true);
      }),
    );
    owned.add(listen(host, 'focusout', () => this.made?.output.setPriority(false)));
    const pasted = (text: string) => {
      if (typesAhead()) document.execCommand('insertText', false, asOneLine(text));
      else this.input.paste(text);
    };
    owned.add(takePastes(host, pasted));
  }

  // What the card tells of itself.

  get target(): Target {
    return this.node.terminal?.target ?? LOCAL;
  }

  get state(): ChannelState {
    return this.channel.state;
  }

  get phase(): TerminalPhase {
    return this.channel.phase;
  }

  get stats(): TerminalStats {
    const { attaches, resizes } = this.channel;
    const { received, links } = this;
    const { lens, pauses } = this.screen;
    return { received, pauses, resizes, attaches, contextLosses: lens.contextLosses, links };
  }

  /** An engine without the chat always shows the terminal. */
  get showsChat(): boolean {
    return this.node.terminal?.chat === true && has('chat');
  }

  /** The agent has a chat. */
  get canChat(): boolean {
    const agent = codingAgent(this.node.terminal?.agent);
    return agent !== null && canChat(agent);
  }

  get chat(): ChatView | null {
    return this.face.chat;
  }

  get hasFocus(): boolean {
    return this.host.contains(document.activeElement);
  }

  get keyboardInside(): boolean {
    return this.hasFocus || this.find?.el.contains(document.activeElement) === true;
  }

  /** Milliseconds since the terminal last showed something new. */
  quietMs(): number {
    return this.activity.quietMs(this.output.inflight);
  }

  lines(first = 0, count = this.term.buffer.active.length - first): string[] {
    const { active } = this.term.buffer;
    return Array.from({ length: count }, (_, row) => active.getLine(first + row)?.translateToString(true) ?? '');
  }

  /** In its row and the one above. */
  private beforeCursor(): string {
    const { active } = this.term.buffer;
    const row = active.baseY + active.cursorY;
    const cells = (at: number, end?: number) => active.getLine(at)?.translateToString(false, 0, end) ?? '';
    return cells(row - 1) + cells(row, active.cursorX);
  }

  /** The lines in view. */
  screenLines(): string[] {
    return this.lines(this.term.buffer.active.viewportY, this.term.rows);
  }

  // The channel.

  setEngine(ready: boolean): void {
    this.channel.setEngine(ready);
    this.face.setEngine(ready);
  }

  reconnect(): void {
    if (this.showsChat) this.face.reconnect();
    else this.channel.reconnect();
  }

  showOverlay(): void {
    const place = cardHooks.placeName(this.target);
    const info = this.showsChat ? null : overlayFor(this.phase, this.target, place);
    this.overlay.show(info);
    const { classList } = this.el;
    const before = classList.value;
    classList.toggle('conn-connecting', info !== null && !info.offline);
    classList.toggle('conn-offline', info?.offline === true);
    if (classList.value !== before) cardHooks.looked?.(this);
  }

  // How it is drawn.

  /** Drawn by the document, as large as it is on the canvas. */
  get isPlain(): boolean {
    return !this.made || (this.lens.renderer === 'dom' && this.lens.zoom === 1);
  }

  /** The canvas's wish: a GPU-drawn terminal is always drawn at its size on the screen. */
  plan(renderer: TerminalRenderer, lens: boolean, zoom: number): void {
    if (renderer === 'webgl')
      this.open(); // it is in view
    else if (!this.made && !lens) return; // it will be made so
    const plain = this.showsChat;
    this.lens.setRenderer(plain || termSettings.renderer === 'dom' ? 'dom' : renderer);
    lensQueue.add(this.lens, !plain && (lens || this.lens.renderer === 'webgl') ? zoom : 1);
  }

  applyTheme(): void {
    if (!this.made) return;
    this.history.close();
    this.term.options.theme = currentTheme();
  }

  /** Another size of it, or another screen. */
  fontChanged(): void {
    this.made?.lens.fontChanged();
  }

  /** It was there too late for what is drawn. */
  fontCame(): void {
    if (this.made) drawAnew(this.term);
  }

  // Text.

  /** What copying takes now. */
  copySelection(): string {
    return this.history.selection || this.term.getSelection();
  }

  copyAndClear(): boolean {
    const text = this.copySelection();
    if (text === '') return false;
    native().writeClipboard(text);
    if (this.history.selection !== '') this.history.clearSelection();
    else this.term.clearSelection();
    return true;
  }

  selectAll(): void {
    this.term.selectAll();
  }

  /** Clears what this window shows; the session keeps its own history. */
  clearBuffer(): void {
    this.term.write('\x1b[3J\x1b[H\x1b[2J');
  }

  override showFind(): void {
    if (this.showsChat) {
      this.chat?.call('find');
      return;
    }
    if (!this.find) {
      this.find = new TerminalFind(this.term, () => this.term.focus(), this.history);
      this.content.append(this.find.el);
    }
    this.find.show();
  }

  openLink(text: string, event: MouseEvent): void {
    const directory = this.node.terminal?.directory;
    const showThere = (address: string) => cardHooks.showThere?.(this, address) ?? false;
    const place = { target: this.target, directory, windows: onWindows(), showThere };
    if (openLink(text, event, place)) this.links++;
  }

  // What the base asks of a card.

  override get keyboardOnTab(): boolean {
    return true;
  }

  override mounted(): void {
    if (!this.opened) openingQueue.add(this);
  }

  askAhead(): void {
    this.asksAhead = true;
    this.channel.resume();
  }

  /** The emulator enters the page, measures itself, and the card asks for its channel. */
  open(): void {
    if (this.opened) return;
    this.opened = true;
    openingQueue.remove(this);
    openEmulator(this.term, this.host);
    drawLess(this.term, () => this.output.isFlooded);
    this.screen.mouse.opened();
    this.lens.mounted();
    this.channel.resized(); // it may have been asked for before the card got this size
    this.channel.resume();
    if (this.ahead.isOpen) setTimeout(() => whenWhole(() => this.takeOver())); // behind the keys pressed while emulators opened
  }

  /** The person goes on in the emulator. */
  private takeOver(): void {
    if (!allTerminals.has(this)) return; // closed meanwhile
    const hadKeyboard = this.hasFocus;
    const typed = this.ahead.end();
    if (hadKeyboard) this.term.focus();
    if (typed) this.input.type(typed.replaceAll('\n', '\r'));
  }

  override setUndoByTab(on: boolean): void {
    super.setUndoByTab(on);
    if (this.showsChat) this.chat?.undoToCanvas(on); // the page receives the keys
  }

  override focusContent(): void {
    if (this.showsChat) {
      this.face.focusChat();
      return;
    }
    if (this.el.isConnected && !openingQueue.isHeld) this.open();
    if (this.opened && !this.ahead.isOpen) this.term.focus();
    else if (this.el.isConnected) this.ahead.begin(this.host);
  }

  override goOnTyping(text: string, pasted = false): void {
    if (this.showsChat) this.face.writeToChat(text);
    else this.input.type(pasted ? asOneLine(text) : text.replaceAll('\n', '\r'));
  }

  override didResize(): void {
    if (this.holding) return;
    if (this.made) this.lens.fit();
    else this.channel.resized();
  }

  override updated(): void {
    this.face.apply();
    this.labels.show();
  }

  override dispose(): void {
    allTerminals.delete(this);
    openingQueue.remove(this);
    this.face.dispose();
    this.channel.dispose();
    this.silence.over();
    this.find?.dispose();
    this.made?.dispose();
    this.owned.dispose();
    super.dispose();
  }
}
