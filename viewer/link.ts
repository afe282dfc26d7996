// What the page and the window say to each other.
import { relayTextMenu } from '../src/framed/text-menu.ts';
import { hear, keepPlace, relayPress, relayTab, relayTyping, relayWheel, tell } from '../src/framed/window-link.ts';
import { isViewerFn, type ViewerCalls, type ViewerMessage } from '../src/shared/viewer.ts';

export type PageCalls = { readonly [F in keyof ViewerCalls]: (arg: ViewerCalls[F]) => void };

export const post = (message: ViewerMessage): void => tell({ kestViewer: message });

export function hearCalls(calls: PageCalls): void {
  hear(({ fn, arg }) => {
    if (isViewerFn(fn)) (calls[fn] as (arg: unknown) => void)(arg);
  });
}

/** Ctrl and the wheel zoom the canvas, a press selects the card, and dropped files must not open in place of the page. */
export function relayToWindow(): void {
  keepPlace();
  relayTab();
  relayTyping();
  relayTextMenu();
  relayWheel();
  relayPress();
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (drag) => drag.dataTransfer?.types.includes('Files') && drag.preventDefault());
  }
}
