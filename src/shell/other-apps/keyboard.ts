// Presses keys for the person, in whatever program has the keyboard.
import { setTimeout as pause } from 'node:timers/promises';
import type { XDisplay } from '../x-display.ts';
import type { XExtensions } from './extensions.ts';

export const [PRESS, RELEASE] = [2, 3] as const;

const MEANINGS = { Shift: 0xffe1, Control: 0xffe3, Insert: 0xff63, Return: 0xff0d, Escape: 0xff1b } as const;
export type KeyName = keyof typeof MEANINGS;

const MODIFIERS: { readonly [name in KeyName]?: number } = { Shift: 1, Control: 4 };

/** For the person to let go of Ctrl, Alt, Shift, and of a key that is held back. */
const PATIENCE = { looks: 100, pause: 20 } as const;

export class XKeyboard {
  readonly extensions: XExtensions;
  /** The keys that this program presses right now: they are not the person's. */
  own: readonly number[] = [];
  private readonly display: XDisplay;
  /** What each key means, from the first one on. */
  private readonly meanings: readonly number[][];
  /** A key that comes here in place of the program takes all others along until it is let go of. */
  private grabbed = false;
  /** This program's own keys came back here, since the person pressed such a key just before them. */
  private strayed = false;

  private constructor(display: XDisplay, extensions: XExtensions, meanings: readonly number[][]) {
    this.display = display;
    this.extensions = extensions;
    this.meanings = meanings;
    display.events.on(({ name, keycode }) => {
      if (name !== 'KeyPress' && name !== 'KeyRelease') return;
      const isPress = name === 'KeyPress';
      if (!this.own.includes(keycode)) this.grabbed = isPress;
      else if (isPress) this.strayed = true;
    });
  }

  static async open(display: XDisplay, extensions: XExtensions): Promise<XKeyboard> {
    const { first, last } = display.keys;
    const meanings = await display.ask<number[][]>((reply) => {
      display.client.GetKeyboardMapping(first, last - first + 1, reply);
    });
    return new XKeyboard(display, extensions, meanings);
  }

  code(name: KeyName): number {
    return this.find((meanings) => meanings[0] === MEANINGS[name]) ?? 0;
  }

  /** A key that no program acts on. */
  get blank(): number | null {
    return this.find((meanings) => meanings.every((meaning) => meaning === 0));
  }

  meaningOf(code: number): number {
    return this.meanings[code - this.display.keys.first]?.[0] ?? 0;
  }

  /**
   * All at once, as a person holds them. False when the person goes on holding keys that would change their meaning, or when
   * `isThere` says that they have gone to another program meanwhile.
   */
  async press(names: readonly KeyName[], isThere: () => Promise<boolean>): Promise<boolean> {
    for (let looks = 0; looks < PATIENCE.looks; looks++) {
      if ((await this.held()) === 0 && !this.grabbed) {
        if (!(await isThere())) return false;
        if (await this.pressNow(names)) return true;
      }
      await pause(PATIENCE.pause);
    }
    return false;
  }

  /** False when the person pressed a key since the last look: the program took these for others, or never got them. */
  private async pressNow(names: readonly KeyName[]): Promise<boolean> {
    const codes = names.map((name) => this.code(name));
    const meant = names.reduce((modifiers, name) => modifiers | (MODIFIERS[name] ?? 0), 0);
    this.own = codes;
    this.strayed = false;
    for (const code of codes.slice(0, -1)) this.fake(PRESS, code);
    const held = this.held();
    this.fake(PRESS, codes.at(-1)!);
    for (const code of codes.toReversed()) this.fake(RELEASE, code);
    const released = this.held();
    const isMeant = meant === 0 || (await held) === meant; // a lone key acts all the same
    await released;
    this.own = [];
    return isMeant && !this.strayed;
  }

  tap(code: number): void {
    this.fake(PRESS, code);
    this.fake(RELEASE, code);
  }

  private fake(type: number, code: number): void {
    this.extensions.xtest.FakeInput(type, code, 0, this.display.root, 0, 0);
  }

  private async held(): Promise<number> {
    const { xkb } = this.extensions;
    const state = await this.display.ask<{ baseMods: number }>((reply) => xkb.GetState(xkb.UseCoreKbd, reply));
    return state.baseMods;
  }

  private find(fits: (meanings: readonly number[]) => boolean): number | null {
    const at = this.meanings.findIndex(fits);
    return at < 0 ? null : at + this.display.keys.first;
  }
}
