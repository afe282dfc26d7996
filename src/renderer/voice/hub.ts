// Voice dictation in the app window: it decides where a dictation writes, and shows its state on the microphones of cards
// and in the corner.
import type { Settings } from '../../shared/settings.ts';
import { has } from '../base/features.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import type { Canvas } from '../canvas/canvas.ts';
import { cardHooks } from '../cards/card-hooks.ts';
import { chatHub } from '../chat/hub.ts';
import { h, listen } from '../ui/element.ts';
import { kestMark } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';
import { tip } from '../ui/tip.ts';
import { TIPS } from '../ui/tips.ts';
import { AnywhereVoice } from './anywhere/anywhere.ts';
import { VoiceCards } from './cards.ts';
import { ChatSink } from './chat-sink.ts';
import { VoiceController } from './controller.ts';
import { shownFrame } from './frames.ts';
import type { VoiceControllerHost } from './host.ts';
import { keySaved } from './key.ts';
import { ChatMic, showMics } from './mic-buttons.ts';
import { MicrophoneSource } from './microphone.ts';
import { NoteSink } from './note-sink.ts';
import { VoiceOverlay } from './overlay.ts';
import { Polishing } from './polish/polishing.ts';
import { RemoteLiveSession } from './session.ts';
import { askForKey, microphoneDenied } from './sheets.ts';
import type { DictationSink, VoiceTarget } from './target.ts';
import { TerminalSink } from './terminal-sink.ts';

export interface VoiceHubHost {
  readonly app: HTMLElement;
  /** The round buttons in the lower right corner. */
  readonly corner: HTMLElement;
  readonly canvas: Canvas;
  settings(): Settings;
  servers(): readonly { readonly name: string }[];
  toast(text: string): void;
  /** On the voice's page. */
  openSettings(): void;
}

/**
 * The controller asks for what it needs through the object of `controllerHost`: settings, targets,
 * sinks, sheets. News comes back through its `changed`, and the method of that name here passes it
 * on to the overlay, the microphones and the polish. The state of a dictation is read from `voice`
 * and not kept here.
 */
export class VoiceHub {
  readonly voice: VoiceController;
  readonly overlay: VoiceOverlay;
  readonly button = h('button', 'round glass voice-corner');
  readonly polishing: Polishing;
  readonly cards: VoiceCards;
  private readonly anywhere: AnywhereVoice;
  private readonly host: VoiceHubHost;
  private readonly chatMic = new ChatMic();

  /**
   * The order matters. `controllerHost` takes `cards` out of the hub at once, so they come before
   * the controller; the overlay, the polish and `anywhere` are handed the finished controller.
   */
  constructor(host: VoiceHubHost) {
    this.host = host;
    this.cards = new VoiceCards(host.canvas, host.servers);
    this.voice = new VoiceController(this.controllerHost());
    const scene = () => this.scene();
    this.overlay = new VoiceOverlay(this.voice, { scene, reduceMotion: () => this.reduceMotion }, host.app);
    this.polishing = new Polishing(this.voice, this.cards, host.app, host.toast);
    this.anywhere = new AnywhereVoice(this.voice);
    this.mountButton();
    cardHooks.voice = (card) => this.voice.micTapped(card.id);
    this.refresh();
  }

  /** The engine's features may be others than before. */
  refresh(): void {
    // Without the feature the button stays in the page but hidden, so a later call can show it
    // again.
    const on = has('voice');
    this.button.hidden = !on;
    document.body.classList.toggle('voice-on', on);
    for (const view of chatHub.views.values()) view.showVoice();
  }

  /** The cards are elsewhere on the screen. Runs on every frame of a camera move. */
  moved(): void {
    this.polishing.moved();
  }

  /**
   * Inside the method the bare name means the imported function, not the method, so this does not
   * call itself.
   */
  askForKey(): void {
    askForKey(this.host.openSettings);
  }

  microphoneDenied(): void {
    microphoneDenied();
  }

  private mountButton(): void {
    const { button, host, voice } = this;
    button.id = 'voice-button';
    button.type = 'button';
    button.innerHTML = markup(kestMark(19));
    tip(button, TIPS.voice(), t('Falar com o Kestrun: dite para o cartão selecionado'));
    listen(button, 'click', () => voice.startForSelection());
    host.corner.prepend(button);
  }

  private controllerHost(): VoiceControllerHost {
    // `anywhere` is not taken out here with the others: the constructor sets it after this runs,
    // so the functions below read it from `this` when they are called.
    const { cards, host } = this;
    return {
      settings: () => host.settings().voice,
      language: currentLanguage,
      resolve: (node) => cards.resolve(node),
      selectionTarget: () => cards.chosen(),
      context: (target) => cards.context(target),
      hasKey: keySaved,
      microphone: () => native().voiceMic(),
      open: (options) => new RemoteLiveSession(options),
      audioSource: () => new MicrophoneSource(),
      polish: (...request) => native().voicePolish(...request),
      sink: (target) => this.sink(target),
      notice: host.toast,
      askForKey: () => {
        this.anywhere.toFront();
        this.askForKey();
      },
      microphoneDenied: () => {
        this.anywhere.toFront();
        this.microphoneDenied();
      },
      ended: () => this.anywhere.ended(),
      changed: () => this.changed(),
    };
  }

  private changed(): void {
    const { cards, overlay, polishing, voice } = this;
    const { target } = voice;
    // A dictation into a `textField` leaves the overlay as it is. With no target at all the kind
    // is undefined, so the overlay is still updated.
    if (target?.kind !== 'textField') overlay.update();
    this.anywhere.update();
    showMics((node) => voice.cardState(node));
    // For a note, a terminal or no target `chat` is null, and `show` is called all the same, so
    // that it hears of the change.
    const chat = target?.kind === 'chat' ? cards.chat(target) : null;
    this.chatMic.show(chat, target ? voice.cardState(target.node) : 'none');
    polishing.update();
  }

  /** The card comes into view and gets the keyboard. */
  private sink(target: VoiceTarget): DictationSink {
    // Returns before the canvas is touched, so no card is revealed or focused for a text field.
    if (target.kind === 'textField') return this.anywhere.sink();
    const { canvas } = this.host;
    const { cards, polishing } = this;
    const card = cards.shownCard(target);
    cards.note(target)?.editor?.dictation.begin();
    // A target without a shown card skips the move and still gets a sink.
    if (card) {
      canvas.moves.reveal(card);
      canvas.focusCard(card);
    }
    // The sinks get a function instead of the chat, note or terminal itself, so they can look it
    // up again by the target at each use.
    if (target.kind === 'chat') return new ChatSink(() => cards.chat(target));
    if (target.kind === 'note') return new NoteSink(() => cards.note(target));
    return new TerminalSink(
      () => cards.terminal(target),
      (typed) => polishing.offer.make(target, typed),
    );
  }

  private scene() {
    const { target } = this.voice;
    const el = target && this.cards.shownCard(target)?.el;
    // A card may hold several microphones, some without a shown frame; the first that has one
    // counts. Without a target or a card the list is empty and `mic` becomes null.
    const mic = [...(el?.querySelectorAll('.card-mic') ?? [])].map(shownFrame).find((frame) => frame !== null);
    return { card: shownFrame(el), mic: mic ?? null, button: shownFrame(this.button) };
  }

  /**
   * Asked again at every read, so a change of either setting counts from the next read on.
   */
  private get reduceMotion(): boolean {
    return this.host.settings().lite || matchMedia('(prefers-reduced-motion: reduce)').matches;
  }
}
