// Every chat page of the window. What a page says goes to the view whose frame said it; what the engine calls, to the
// view of that card.
import { pageOrigin } from '../../shared/addresses.ts';
import { isChatFn, parseChatCall, type ChatConnection, type ChatItem, type ChatPayload } from '../../shared/chat.ts';
import { saidText } from '../base/engine-text.ts';
import { listen } from '../ui/element.ts';
import type { ChatView } from './view.ts';

export const CHAT_ORIGIN = pageOrigin('chat');

/** In the window's language. */
const readable = ({ message, ...connection }: ChatConnection): ChatConnection<string> => ({
  ...connection,
  ...(message && { message: saidText(message) }),
});

const wordedItem = (item: ChatItem): ChatItem =>
  item.kind === 'notice' && item.said ? { ...item, text: saidText(item.said) } : item;

/** What the engine itself says in a conversation, in the window's language. */
const worded = ({ aside, items, prepend, ...payload }: ChatPayload): ChatPayload => ({
  ...payload,
  ...(prepend && { prepend: { ...prepend, items: prepend.items.map(wordedItem) } }),
  ...(items && { items: items.map(wordedItem) }),
  ...(aside !== undefined && { aside: aside?.said ? { ...aside, error: saidText(aside.said) } : aside }),
});

/** What the window around the cards does for a chat page. */
export interface ChatHooks {
  /** A message that the window answers itself. */
  local(view: ChatView, type: string, message: Readonly<Record<string, unknown>>): void;
  /** Ctrl and the wheel over the page, at this point of the window. */
  zoom(view: ChatView, deltaY: number, deltaMode: number, x: number, y: number): void;
  /** The person pressed somewhere in the page. */
  touched(view: ChatView): void;
  drop(view: ChatView, files: readonly File[]): void;
  undo(view: ChatView, redo: boolean): void;
  /** The engine did not take an order of the person. `isWritten`: their words are in the message box again. */
  refused(why: string, isWritten: boolean): void;
}

export class ChatHub {
  readonly views = new Map<string, ChatView>();
  hooks: ChatHooks | null = null;
  private listening = false;

  register(view: ChatView): void {
    if (!this.listening) {
      listen(window, 'message', (event) => this.message(event));
      listen(window, 'blur', () => this.keyboardLeft());
    }
    this.listening = true;
    this.views.set(view.node, view);
  }

  /** A newer view of the same card stays. */
  unregister(view: ChatView): void {
    if (this.views.get(view.node) === view) this.views.delete(view.node);
  }

  /** A call of the engine. Throws when it is malformed. */
  call(payload: unknown): void {
    const { node, fn, arg } = parseChatCall(payload);
    const view = this.views.get(node);
    if (!view) return;
    if (!isChatFn(fn)) console.warn('[chat] o motor chamou uma função que a página não tem:', fn);
    else if (fn === 'connection') view.call(fn, readable(arg as ChatConnection));
    else if (fn === 'reset' || fn === 'update') view.call(fn, worded(arg as ChatPayload));
    else view.call(fn, arg);
  }

  /** Into a page: one that was about to take the keyboard when its card turned to the terminal must give it back. */
  private keyboardLeft(): void {
    for (const view of this.views.values()) if (view.el.inert && view.hasFocus) view.onStrayKeyboard?.();
  }

  private message({ origin, source, data }: MessageEvent): void {
    if (origin !== CHAT_ORIGIN) return;
    for (const view of this.views.values()) {
      if (view.frame.contentWindow !== source) continue;
      view.receive(data);
      return;
    }
  }
}

export const chatHub = new ChatHub();
