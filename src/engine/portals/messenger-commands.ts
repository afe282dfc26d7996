// What an agent's command asks of the messenger in a web page.
import type { Messenger, Use } from '../messenger/index.ts';
import { limit } from './agent-commands.ts';

/** What an agent does with a page. */
export type Work = (messenger: Messenger, use: Use) => Promise<string>;

interface Command {
  readonly usage: string;
  readonly help: string;
  /** Null when the words do not fit. */
  readonly run: (words: readonly string[]) => Work | null;
}

export const MESSENGER_COMMANDS: Readonly<Record<string, Command>> = {
  chats: {
    usage: '[COUNT]',
    help: 'the latest conversations',
    run(words) {
      const count = limit(words);
      return count && ((messenger, use) => messenger.chats(use, count.limit));
    },
  },
  messages: {
    usage: 'CHAT [COUNT]',
    help: 'the latest messages of a conversation, named by its id or its whole name',
    run([chat, ...words]) {
      const count = limit(words);
      return chat && count ? (messenger, use) => messenger.messages(use, chat, count.limit) : null;
    },
  },
  send: {
    usage: 'CHAT TEXT',
    help: 'sends a message to a conversation that exists; the person may be asked first',
    run([chat, ...words]) {
      const text = words.join(' ');
      return chat && text.trim() ? (messenger, use) => messenger.send(use, chat, text) : null;
    },
  },
  batch: {
    usage: 'LIST',
    help: 'sends to many: JSON, [{"chat": "NAME", "text": "…"}, …]; the person is asked once, with the whole list',
    run: (words) => (words.length > 0 ? (messenger, use) => messenger.batch(use, words.join(' ')) : null),
  },
};
