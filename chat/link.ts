// What the page and the window say to each other.
import { hear, messageOf, tell } from '../src/framed/window-link.ts';
import { isChatFn, type ChatFn, type ChatPageMessage } from '../src/shared/chat.ts';

export type PageCalls = { readonly [F in ChatFn]?: (arg: never) => void };

export const post = (message: ChatPageMessage): void => tell({ kestChat: message });

/** Runs what applies an update. The page is out of step when that fails, so it asks for everything again. */
export function guarded(name: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    post({ type: 'jsError', text: `${name}: ${messageOf(error)}`, fatal: true });
    post({ type: 'needReset' });
  }
}

/** The window writes it to its log. */
const report = (text: string): void => post({ type: 'jsError', text, fatal: false });

/** Runs the calls of the window. */
export function hearCalls(functions: PageCalls): void {
  hear(({ fn, arg }) => {
    if (!isChatFn(fn)) return;
    const call = functions[fn] as ((arg: unknown) => void) | undefined;
    if (!call) {
      report(`kest.${fn} não existe`);
      return;
    }
    try {
      call(arg);
    } catch (error) {
      report(`kest.${fn}: ${messageOf(error)}`);
    }
  });
}
