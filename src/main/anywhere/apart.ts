// Dictation into other programs where the desktop keeps its programs apart. A shortcut of the desktop starts this program once
// more with `--voz`; a bar takes the keyboard and the words; on Enter the text is copied, and the desktop presses the keys that
// paste it, once the person has allowed that.
import { readFileSync, writeFileSync } from 'node:fs';
import type { AllowAnswer, LinuxAnywhere } from '../../shared/voice/anywhere.ts';
import { bindingLabel, isGnome, KeysRefused, type GnomeShortcut, type PortalKeyboard } from '../../shell/index.ts';
import type { PasteResult } from '../../shell/index.ts';
import type { Log } from '../desktop.ts';

/** For the desktop to give the keyboard back to the program behind the bar. */
const FOCUS_BACK = 300;

export interface ApartHost {
  shortcut: GnomeShortcut;
  /** What the shortcut runs. */
  command: string;
  keyboard(token: string | null): Promise<PortalKeyboard>;
  copy(text: string): Promise<void>;
  /** Keeps the desktop's token for next time. */
  tokenFile: string;
  log: Log;
}

export class ApartPrograms {
  private readonly host: ApartHost;
  private keyboard: Promise<PortalKeyboard> | null = null;
  private on = false;
  private changing: Promise<void> = Promise.resolve();

  constructor(host: ApartHost) {
    this.host = host;
  }

  /** The shortcut is there as long as the person wants it. */
  update(on: boolean): void {
    if (on === this.on) return;
    this.on = on;
    this.changing = this.changing.then(() => this.host.shortcut.ensure(on));
  }

  async status(): Promise<LinuxAnywhere> {
    await this.changing;
    const binding = await this.host.shortcut.binding();
    const allowed = this.keyboard !== null || this.token !== null;
    return { gnome: isGnome(), binding: binding && bindingLabel(binding), command: this.host.command, allowed };
  }

  async allow(): Promise<AllowAnswer> {
    try {
      await this.keys();
      return { granted: true };
    } catch (error) {
      if (error instanceof KeysRefused) return { granted: false, refused: true };
      this.host.log('[voz] em qualquer app: o portal:', error);
      return { granted: false, error: error instanceof Error ? error.message : String(error) };
    }
  }

  copy(text: string): Promise<void> {
    return this.host.copy(text);
  }

  /** Into whatever program has the keyboard by then. */
  async paste(): Promise<PasteResult> {
    if (!(await this.allow()).granted) return 'notAllowed';
    await new Promise((resolve) => setTimeout(resolve, FOCUS_BACK));
    try {
      await (await this.keys()).press('Shift', 'Insert');
      return 'pasted';
    } catch (error) {
      this.host.log('[voz] em qualquer app: as teclas:', error);
      this.keyboard = null; // the person has taken it back, or the portal began anew
      return 'unavailable';
    }
  }

  private keys(): Promise<PortalKeyboard> {
    if (!this.keyboard) {
      const keyboard = this.host.keyboard(this.token).then((open) => {
        this.token = open.token;
        return open;
      });
      keyboard.catch(() => (this.keyboard = null));
      this.keyboard = keyboard;
    }
    return this.keyboard;
  }

  private get token(): string | null {
    try {
      return readFileSync(this.host.tokenFile, 'utf8') || null;
    } catch {
      return null; // none was given yet
    }
  }

  private set token(token: string | null) {
    writeFileSync(this.host.tokenFile, token ?? '', { mode: 0o600 });
  }
}
