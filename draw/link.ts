// What the page and the window say to each other.
import { hear, keepPlace, relayPress, relayTab, relayTyping, relayWheel, tell } from '../src/framed/window-link.ts';
import { isDrawFn, type DrawCalls, type DrawMessage } from '../src/shared/drawings.ts';

export type PageCalls = { readonly [F in keyof DrawCalls]: (arg: DrawCalls[F]) => void };

export const post = (message: DrawMessage): void => tell({ kestDraw: message });

export function hearCalls(calls: PageCalls): void {
  hear(({ fn, arg }) => {
    if (isDrawFn(fn)) (calls[fn] as (arg: unknown) => void)(arg);
  });
}

/** Ctrl and the wheel zoom the canvas, and a press selects the card. */
export function relayToWindow(): void {
  keepPlace();
  relayTab();
  relayTyping();
  relayWheel();
  relayPress();
}
