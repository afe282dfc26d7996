// How the shell and the scripts that it runs before a page's own talk to each other. A page says something by calling
// the function `SAY` with one JSON text; the shell is heard through the function `HEAR`, which it calls with a verb and
// its arguments. Both exist only where the bridge script has run.
import type { KeyAction, KeymapState } from './keymap.ts';

export const SAY = 'kestSay';
export const HEAR = 'kestHear';
/** The script world of its own in which framed pages have their keys watched, out of their reach. */
export const KEY_WORLD = 'kestrun';
/** The path, on each page's own host, of the worker that carries its message ports. The shell itself answers it. */
export const PORTS_SCRIPT = '/kest-ports.js';
/** An empty script, which the shell gives to a window's page as soon as that has its bridge. */
export const BRIDGED_SCRIPT = '/kest-bridged.js';

/** Of the app window; no part of its page needs less. */
export const SMALLEST_WINDOW = { width: 720, height: 480 };

export interface WindowPlace {
  left: number;
  top: number;
  width?: number;
  height?: number;
}

export type Said =
  | [verb: 'ask', id: number, channel: string, args: unknown[]]
  | [verb: 'tell', channel: string, args: unknown[]]
  /** The path of the file object that `HEAR('file', id)` gives. */
  | [verb: 'path', id: number]
  /** A message port stands ready. */
  | [verb: 'opened', port: number]
  /** On a message port: a record, or bytes in base64. */
  | [verb: 'post', port: number, message: unknown]
  | [verb: 'bytes', port: number, base64: string]
  | [verb: 'close', port: number]
  /** A key was taken, or changed what the next keys mean. */
  | [verb: 'key', action: KeyAction | null, state: KeymapState]
  /** A document of the window gained or lost the focus, or was hidden or shown. */
  | [verb: 'look']
  /** The person drags the window by its title strip, or one of its edges. In screen units. */
  | [verb: 'place', bounds: WindowPlace]
  /** A double click on the title strip. */
  | [verb: 'zoom'];

export type Heard =
  | [verb: 'answer', id: number, value: unknown]
  | [verb: 'refuse', id: number, message: string]
  | [verb: 'push', channel: string, payload: unknown]
  | [verb: 'file', id: number]
  | [verb: 'open', port: number, key: string, channel: number]
  | [verb: 'keys', state: KeymapState];

/** What the worker with the message ports hears. Packed bytes were deflated before they became base64. */
export type HeardByPorts =
  | [verb: 'post', port: number, message: unknown]
  | [verb: 'bytes' | 'packed', port: number, base64: string]
  | [verb: 'close', port: number];
