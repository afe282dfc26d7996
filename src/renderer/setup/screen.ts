// The guided first setup, over the whole window. While it shows, nothing behind it can be clicked, focused or read aloud.
import { Disposers } from '../../shared/disposers.ts';
import type { SetupStep } from '../../shared/setup.ts';
import { t } from '../base/i18n.ts';
import { claim, h, listen } from '../ui/element.ts';
import { drawUnpressed } from '../ui/press.ts';
import { currentSheet } from '../ui/sheet.ts';
import { tabStops } from '../ui/tab-stops.ts';
import { trafficLights } from '../ui/traffic-lights.ts';
import { drawsWindowButtons } from '../ui/window-chrome.ts';
import { accountsStep } from './accounts-step.ts';
import { donePage } from './done.ts';
import type { Drawn, ScreenHost } from './host.ts';
import { rail } from './rail.ts';
import { toolsStep } from './tools-step.ts';
import { voiceStep } from './voice-step.ts';
import { welcomePage } from './welcome.ts';

/**
 * The buttons that lead on from a step; Enter presses the first one found in the content.
 */
const MAIN = ['begin', 'continue', 'finish'].map((action) => `[data-action=${action}]`).join();

/**
 * Lives for one showing: the controller constructs it, mounts it, calls `render()` after each
 * change, and disposes of it when the setup closes.
 */
export class SetupScreen {
  readonly el = h('div', 'setup');
  /** The step on screen. */
  drawn: SetupStep | null = null;
  private readonly host: ScreenHost;
  private readonly content = h('div', 'setup-content');
  private readonly owned = new Disposers();
  private relayout: (() => void) | undefined;
  /**
   * Only what this screen itself made inert, so that `dispose()` frees nothing that was inert
   * before.
   */
  private inert: HTMLElement[] = [];

  constructor(host: ScreenHost) {
    this.host = host;
    const { el } = this;
    el.id = 'setup';
    el.role = 'dialog';
    el.ariaModal = 'true';
    el.ariaLabel = t('Configurar este computador');
    el.tabIndex = -1;
    if (drawsWindowButtons()) {
      const strip = h('div', 'setup-strip');
      strip.append(trafficLights(document, 'app', t));
      el.append(strip);
    }
    el.append(this.content);
    const isStrip = ({ target }: Event) => (target as Element).matches('.setup-strip'); // it moves the window
    // Keeps these events from listeners further out in the page. The strip is let through.
    for (const type of ['pointerdown', 'wheel', 'contextmenu'] as const) {
      listen(el, type, (event) => isStrip(event) || event.stopPropagation(), { passive: true });
    }
    listen(el, 'keydown', (event) => this.key(event));
    // The window outlives the screen, so this listener is the one that must be taken off in
    // `dispose()`.
    this.owned.add(listen(window, 'resize', () => this.relayout?.()));
  }

  mount(parent: HTMLElement): void {
    if (!this.el.isConnected) parent.append(this.el);
    this.blockBehind();
  }

  /** What the engine tells may come in the middle of a click. */
  render(): void {
    drawUnpressed(this.content, () => this.drawAnew());
  }

  /** Who was writing, or had chosen a button, goes on there. */
  private drawAnew(): void {
    const { terminal } = this.host;
    const { activeElement } = document;
    const wasTyping = terminal?.hasFocus === true;
    // Focus and scroll position are noted before the content is replaced, since both are lost with
    // the old elements. The new ones are found by their action or, for fields, their name.
    const { dataset, name } = (activeElement ?? document.body) as HTMLInputElement;
    const place = dataset.action ? `[data-action="${dataset.action}"]` : name && `[name="${name}"]`;
    // Compared before `draw()` sets `drawn` to the new step: the same step keeps its place,
    // another one begins at the top.
    const scrolled = this.drawn === this.host.step ? (this.content.querySelector('.setup-main')?.scrollTop ?? 0) : 0;
    const { el, relayout } = this.draw();
    this.content.replaceChildren(el);
    const main = this.content.querySelector('.setup-main');
    if (main) main.scrollTop = scrolled;
    // Runs only once the new content is in the document, because it fits things to the room there.
    relayout?.();
    this.relayout = relayout;
    if (wasTyping && terminal?.el.isConnected) return terminal.focus();
    // A button that has become disabled is not found, and the focus then falls to the dialog,
    // unless a sheet is open that needs it.
    const again = place && this.content.querySelector<HTMLElement>(`${place}:enabled`);
    if (again) again.focus({ preventScroll: true });
    else if (!currentSheet()) this.focus();
  }

  /** Whoever has chosen something in it already goes on there. */
  focus(): void {
    if (!this.el.contains(document.activeElement)) this.el.focus({ preventScroll: true });
  }

  dispose(): void {
    this.owned.dispose();
    for (const el of this.inert) el.inert = false;
    this.inert = [];
    this.el.remove();
    this.drawn = null;
  }

  private draw(): Drawn {
    const { host } = this;
    const { step } = host;
    this.el.dataset.step = step;
    this.drawn = step;
    // The first and last pages fill the content alone; the steps between them stand beside the
    // rail.
    if (step === 'welcome') return welcomePage(host);
    if (step === 'done') return donePage(host);
    const draw = { accounts: accountsStep, tools: toolsStep, voice: voiceStep }[step];
    const { el: main, relayout } = draw(host);
    const el = h('div', 'setup-layout');
    el.append(rail(host, step), main);
    return { el, ...(relayout && { relayout }) };
  }

  private key(event: KeyboardEvent): void {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    // The terminal needs Tab and Enter for itself, and an input method needs Enter while
    // composing.
    if (ctrlKey || altKey || metaKey || event.isComposing || this.host.terminal?.hasFocus) return;
    if (key === 'Tab') {
      claim(event);
      this.step(shiftKey ? -1 : 1);
    } else if (key === 'Enter' && !shiftKey && !(event.target as Element).matches('input, textarea, button, a')) {
      // Enter reaches this point only outside fields, buttons and links, which have their own use
      // for it; otherwise a focused button could be overruled by the main one.
      const main = this.content.querySelector<HTMLButtonElement>(MAIN);
      if (!main || main.disabled) return;
      claim(event);
      main.click();
    }
  }

  /** The Tab key goes round inside. */
  private step(by: 1 | -1): void {
    const stops = tabStops(this.el);
    const at = stops.indexOf(document.activeElement as HTMLElement);
    // With four stops, going on from 3 gives 4 % 4 = 0, and going back from 0 gives -1, which
    // `at()` reads as the last. From outside the list it starts at the first or last; with no
    // stops the dialog itself is focused.
    const next = at < 0 ? (by > 0 ? 0 : -1) : (at + by) % stops.length;
    (stops.at(next) ?? this.el).focus();
  }

  private blockBehind(): void {
    // Climbs from the screen to the body and blocks the siblings on each level. The ancestors are
    // left alone, because inert would pass from them to the screen itself.
    for (let el: HTMLElement | null = this.el; el && el !== document.body; el = el.parentElement) {
      for (const other of el.parentElement?.children ?? []) {
        if (other === el || !(other instanceof HTMLElement) || other.inert || other.matches('script')) continue;
        other.inert = true;
        this.inert.push(other);
      }
    }
  }
}
