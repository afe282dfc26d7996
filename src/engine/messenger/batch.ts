// Messages to many chats at once, as an agent writes them down and as the person is asked about them.
import type { Batch, Chat } from '../../shared/messenger.ts';
import type { WhatsAppLimits } from '../../shared/settings.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { chatNamed } from './chats.ts';
import { nameOf } from './consent.ts';
import { plainLine } from './strangers.ts';

/** Seconds between two messages. */
export const PACE = { least: 10, most: 30 };
/** The person sees them all before they agree. */
const MOST = 300;
const HOUR = 3600;

export interface Letter {
  readonly chat: Chat;
  readonly text: string;
}

export interface Sorted {
  readonly letters: readonly Letter[];
  /** Not found, named twice, or without a text. */
  readonly refused: readonly string[];
}

export function sorted(list: string, chats: readonly Chat[]): Sorted {
  const letters: Letter[] = [];
  const refused: string[] = [];
  for (const { chat: name, text } of itemsOf(list)) {
    const chat = chatNamed(chats, name);
    const isNew = letters.every((letter) => letter.chat !== chat);
    if (chat && isNew && text.trim()) letters.push({ chat, text });
    else refused.push(plainLine(name));
  }
  return { letters, refused };
}

function itemsOf(list: string): { chat: string; text: string }[] {
  let items: unknown;
  try {
    items = JSON.parse(list);
  } catch {
    items = null;
  }
  if (!Array.isArray(items)) throw new Error('the list is JSON: [{"chat": "NAME", "text": "…"}, …]');
  if (items.length > MOST) throw new Error(`nothing was sent: a batch has at most ${MOST} messages`);
  return items.map((item) => {
    const { chat, text } = fieldsOf(item);
    return { chat: String(chat ?? ''), text: String(text ?? '') };
  });
}

/** `delay`: the seconds that the first message has to wait. */
export function asked({ letters, refused }: Sorted, limits: WhatsAppLimits, delay: number): Batch {
  const { interval, perHour, perDay } = limits;
  const [paceMin, paceMax] = [Math.max(PACE.least, interval), Math.max(PACE.most, interval)];
  const count = letters.length;
  const last = count - 1;
  const way = Math.max(
    (last * (paceMin + paceMax)) / 2,
    Math.floor(last / perHour) * HOUR,
    Math.floor(last / perDay) * 24 * HOUR,
  );
  return {
    count,
    recipients: letters.map(({ chat }) => nameOf(chat)),
    more: 0,
    previews: letters.map(({ chat, text }) => ({ to: nameOf(chat), text })),
    ...{ seconds: delay + way, refused, paceMin, paceMax, interval, perHour, perDay },
  };
}
