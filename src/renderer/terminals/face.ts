// Which face a terminal card shows: its terminal, or the chat of the agent in it. Both stay in the card and only one is
// visible, so switching reloads nothing.
import { report } from '../../shared/report.ts';
import type { ChatView } from '../chat/view.ts';
import { whenWhole } from '../ui/half-typed.ts';
import { TypeAhead } from '../ui/type-ahead.ts';
import type { TerminalCard } from './card.ts';

/** The chat loads after the window's start; a card that shows it waits until then. */
export const chatFace: { make?: (node: string, workspace: string) => ChatView } = {};

export class TerminalFace {
  chat: ChatView | null = null;
  private readonly card: TerminalCard;
  /** None before the first decision. */
  private shownChat: boolean | null = null;
  private engine = false;
  private released = false;
  /** What is typed for the chat before it is there. */
  private readonly ahead = new TypeAhead();

  constructor(card: TerminalCard) {
    this.card = card;
  }

  /** Brings the card in line with what its node says and the engine can do. */
  apply(): void {
    const { card } = this;
    const chat = card.showsChat;
    if (chat && !this.chat && !this.released && chatFace.make) {
      this.chat = chatFace.make(card.id, card.workspaceId);
      this.chat.onTouched = () => card.onTyped?.();
      this.chat.mayConnect = () => card.channel.trustsServer();
      this.chat.onStrayKeyboard = () => card.focusContent();
      card.content.append(this.chat.el);
      if (this.shownChat) this.attach(false); // the face was decided before the chat could be made
      whenWhole(() => this.goOnTyping());
    }
    if (chat === this.shownChat) return;
    const back = this.shownChat !== null;
    const hadKeyboard = card.content.contains(document.activeElement);
    this.shownChat = chat;
    if (this.chat) this.chat.el.inert = !chat;
    card.content.classList.toggle('chat-mode', chat);
    card.el.classList.toggle('chat', chat);
    card.refreshIcon();
    card.showOverlay();
    if (hadKeyboard) card.focusContent(); // else it would go with the hidden face
    if (chat) this.attach(back);
    else if (card.channel.phase.kind === 'ended')
      void card.channel.act(); // the agent had left it for the chat
    else card.channel.resume();
  }

  focusChat(): void {
    if (this.chat) this.chat.focus();
    else this.ahead.begin(this.card.content);
  }

  writeToChat(text: string): void {
    if (this.chat) this.chat.write(text);
    else this.ahead.addBefore(text);
  }

  private goOnTyping(): void {
    const isHere = this.card.content.contains(document.activeElement);
    this.writeToChat(this.ahead.end());
    if (isHere) this.focusChat();
  }

  private attach(again: boolean): void {
    if (this.engine) void this.chat?.attach(again).catch(report);
  }

  setEngine(ready: boolean): void {
    this.engine = ready;
    if (!ready) this.chat?.engineLost();
    else if (this.card.showsChat) this.attach(false);
  }

  /** The person asks for the conversation anew. */
  reconnect(): void {
    this.attach(true);
  }

  /** The workspace has been hidden for long: the page's memory is freed, the conversation stays at the engine. */
  release(): void {
    if (this.chat?.holds) return;
    this.released = true;
    this.chat?.dispose();
    this.chat = null;
  }

  /** The workspace shows again; the conversation comes from its end. */
  restore(): void {
    this.released = false;
    this.apply();
  }

  dispose(): void {
    this.chat?.dispose();
  }
}
