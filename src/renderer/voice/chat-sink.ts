// Dictation into the message box of a chat. The page shows and writes the text itself, and reports keys by `voiceStop`.
import type { ChatView } from '../chat/view.ts';
import type { DictatedText, DictationSink } from './target.ts';

export class ChatSink implements DictationSink {
  private readonly find: () => ChatView | null;

  constructor(find: () => ChatView | null) {
    this.find = find;
    find()?.call('voiceBegin');
  }

  isOpen(): boolean {
    return this.find() !== null;
  }

  interim(text: string): void {
    this.find()?.call('voiceInterim', text);
  }

  commit(text: string): DictatedText {
    this.find()?.call('voiceCommit', text);
    return { text };
  }

  replace({ text: old }: DictatedText, text: string): boolean {
    this.find()?.call('voiceReplace', { old, text });
    return true;
  }

  caret() {
    return this.find()?.voiceCaret ?? null;
  }

  interimEnd() {
    return this.caret();
  }

  watchKeys(): void {}

  end(): void {
    this.find()?.call('voiceEnd');
  }
}
