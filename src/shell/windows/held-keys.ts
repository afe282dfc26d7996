// Return and Escape in one window of another program come here while the voice writes there. Elsewhere they stay the person's.
import { frontWindow, holdKey, letKeyGo } from './functions.ts';
import type { HiddenWindow } from './hidden-window.ts';
import { KEYS } from './key-codes.ts';
import { isDown } from './keys.ts';

const HELD = [KEYS.Return, KEYS.Escape] as const;
const PRESSED = 0x312;
const ONCE = 0x4000;
/** In milliseconds: sooner than a person who goes to another window presses a key there. */
const LOOK = 30;

export class HeldKeys {
  private readonly window: HiddenWindow;
  private readonly heard: (key: number) => void;
  private timer: NodeJS.Timeout | undefined;
  private isHolding = false;
  /** Still down. */
  private pressed = 0;

  constructor(window: HiddenWindow, heard: (key: number) => void) {
    this.window = window;
    this.heard = heard;
    window.on(PRESSED, (key) => void (this.pressed = key));
  }

  hold(target: number): void {
    this.letGo();
    const look = (): void => {
      this.set(frontWindow() === target);
      const { pressed } = this;
      if (!pressed || isDown(pressed)) return;
      this.pressed = 0;
      this.heard(pressed);
    };
    look();
    this.timer = setInterval(look, LOOK);
  }

  letGo(): void {
    clearInterval(this.timer);
    this.pressed = 0;
    this.set(false);
  }

  private set(holds: boolean): void {
    if (holds === this.isHolding) return;
    this.isHolding = holds;
    const { handle } = this.window;
    for (const key of HELD) {
      if (holds) holdKey(handle, key, ONCE, key);
      else letKeyGo(handle, key);
    }
  }
}
