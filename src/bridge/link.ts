// The page's end of its link to the main process: questions and answers, pushed messages, and message ports.
import type { TerminalPortOffer } from '../shared/bridge.ts';
import { HEAR, SAY, type Heard, type Said } from '../shared/page-link.ts';

type Listener = (payload: unknown) => void;
type Bytes = Uint8Array<ArrayBuffer>;

const post = (window as unknown as Record<string, (text: string) => void>)[SAY]!;
const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
const listeners = new Map<string, Set<{ listener: Listener }>>();
const ports = new Map<number, MessagePort>();
/** Files whose path is being asked for. */
const files = new Map<number, File>();
let lastId = 0;

export function say(...message: Said): void {
  post(JSON.stringify(message));
}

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
  const entry = { listener };
  all.add(entry);
  return () => all.delete(entry);
}

export function push(channel: string, payload: unknown): void {
  for (const { listener } of [...(listeners.get(channel) ?? [])]) {
    try {
      listener(payload);
    } catch (error) {
      reportError(error);
    }
  }
}

// Newer browsers turn bytes into base64 and back by themselves.
type Encoder = { toBase64?(): string };
type Decoder = { fromBase64?(text: string): Bytes };

function encode(bytes: Bytes): string {
  const fast = (bytes as Encoder).toBase64?.();
  if (fast !== undefined) return fast;
  let text = '';
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192));
  return btoa(text);
}

function decode(text: string): Bytes {
  return (
    (Uint8Array as unknown as Decoder).fromBase64?.(text) ?? Uint8Array.from(atob(text), (part) => part.charCodeAt(0))
  );
}

function openPort(id: number, key: string, channel: number): void {
  const { port1: ours, port2: theirs } = new MessageChannel();
  ports.set(id, ours);
  ours.onmessage = ({ data }: MessageEvent<unknown>) => {
    if (data instanceof ArrayBuffer) say('bytes', id, encode(new Uint8Array(data)));
    else if (data instanceof Uint8Array) say('bytes', id, encode(data as Bytes));
    else say('post', id, data);
  };
  addEventListener('message', watch, true);
  window.postMessage({ kestTerminalPort: { key, channel } }, '*', [theirs]);

  /** A port does not hear when its other end closes, so the page's end tells of it. */
  function watch({ source, data, ports: [port] }: MessageEvent<Partial<TerminalPortOffer> | null>): void {
    if (source !== window || data?.kestTerminalPort?.key !== key || !port) return;
    removeEventListener('message', watch, true);
    port.close = () => {
      MessagePort.prototype.close.call(port);
      if (ports.delete(id)) say('close', id);
    };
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
    case 'post':
      return ports.get(message[1])?.postMessage(message[2]);
    case 'bytes': {
      const bytes = decode(message[2]);
      return ports.get(message[1])?.postMessage(bytes, [bytes.buffer]);
    }
    case 'close':
      ports.get(message[1])?.close();
      return ports.delete(message[1]);
    case 'keys':
      return push('keys', message[1]);
  }
}

export function listen(): void {
  Object.defineProperty(window, HEAR, { value: hear });
}
