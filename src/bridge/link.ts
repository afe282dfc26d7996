// The page's end of its link to the main process: questions and answers, and pushed messages.
import { HEAR, SAY, type Heard, type Said } from '../shared/page-link.ts';
import { openPort } from './ports.ts';

type Listener = (payload: unknown) => void;

/**
 * Read once, when the module loads, so the function must be on the global object before that, in a
 * page and in the worker alike.
 */
const post = (globalThis as unknown as Record<string, (text: string) => void>)[SAY]!;
const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
const listeners = new Map<string, Set<{ listener: Listener }>>();
/** Files whose path is being asked for. */
const files = new Map<number, File>();
let lastId = 0;

export function say(...message: Said): void {
  post(JSON.stringify(message));
}

/**
 * The id is registered before `send` runs, so that an answer finds its promise however soon it
 * comes. Nothing here limits the wait: without an answer or a refusal the promise stays pending.
 */
function expect(send: (id: number) => void): Promise<unknown> {
  const id = ++lastId;
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve, reject });
    send(id);
  });
}

export function ask(channel: string, args: unknown[]): Promise<unknown> {
  return expect((id) => say('ask', id, channel, args));
}

/**
 * The file itself cannot go through JSON, so only an id is sent, and `hear` hands out the file for
 * that id while the question is open. A refusal gives an empty path instead of an error.
 */
export async function filePath(file: File): Promise<string> {
  let offered = 0;
  const path = expect((id) => {
    files.set((offered = id), file);
    say('path', id);
  });
  try {
    return (await path) as string;
  } catch {
    return '';
  } finally {
    files.delete(offered);
  }
}

export function subscribe(channel: string, listener: Listener): () => void {
  let all = listeners.get(channel);
  if (!all) listeners.set(channel, (all = new Set()));
  // A new object for each call: a function that subscribes twice is called twice, and each
  // returned function ends only its own subscription.
  const entry = { listener };
  all.add(entry);
  return () => all.delete(entry);
}

export function push(channel: string, payload: unknown): void {
  // Goes through a copy, so listeners may come and go meanwhile: one added now waits for the next
  // push, and one removed now is still called this time.
  for (const { listener } of [...(listeners.get(channel) ?? [])]) {
    try {
      listener(payload);
    } catch (error) {
      reportError(error);
    }
  }
}

function hear(...message: Heard): unknown {
  switch (message[0]) {
    case 'answer':
      waiting.get(message[1])?.resolve(message[2]);
      return waiting.delete(message[1]);
    case 'refuse':
      waiting.get(message[1])?.reject(new Error(message[2]));
      return waiting.delete(message[1]);
    case 'push':
      return push(message[1], message[2]);
    case 'file':
      return files.get(message[1]);
    case 'open':
      return openPort(message[1], message[2], message[3]);
    case 'keys':
      return push('keys', message[1]);
  }
}

export function listen(): void {
  Object.defineProperty(window, HEAR, { value: hear });
}
