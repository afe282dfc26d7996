// A connection to the X server, for what the browser cannot do on an X11 desktop. It is made when first needed, and is
// absent where there is no such desktop.
import { Signal } from '../shared/signal.ts';

type Reply<T> = (error: unknown, value: T) => void;

export interface XEvent {
  name: string;
  wid: number;
  /** On selection events. */
  requestor: number;
  selection: number;
  target: number;
  property: number;
  time: number;
  /** On property events. */
  atom: number;
  state: number;
  /** On key events. */
  keycode: number;
}

export interface XProperty {
  type: number;
  data: Buffer;
  bytesAfter: number;
}

/** The part of the package `x11` that is used here. It ships no types. */
interface XClient {
  on(event: 'event', listener: (event: XEvent) => void): void;
  on(event: 'error' | 'end', listener: (error: unknown) => void): void;
  AllocID(): number;
  InternAtom(onlyExisting: boolean, name: string, reply: Reply<number>): void;
  CreateWindow(
    id: number,
    parent: number,
    x: number,
    y: number,
    width: number,
    height: number,
    ...look: [] | [border: number, depth: number, kind: number, visual: number, values: { backgroundPixel: number }]
  ): void;
  ChangeWindowAttributes(
    window: number,
    values: { eventMask?: number; backgroundPixel?: number; backgroundPixmap?: 0; overrideRedirect?: 1 },
  ): void;
  ReparentWindow(window: number, parent: number, x: number, y: number): void;
  MapWindow(window: number): void;
  RaiseWindow(window: number): void;
  DestroyWindow(window: number): void;
  MoveResizeWindow(window: number, x: number, y: number, width: number, height: number): void;
  GetGeometry(window: number, reply: Reply<{ width: number; height: number }>): void;
  QueryTree(window: number, reply: Reply<{ children: number[] }>): void;
  GetProperty(
    remove: 0 | 1,
    window: number,
    property: number,
    type: number,
    offset: number,
    length: number,
    reply: Reply<XProperty>,
  ): void;
  ChangeProperty(mode: 0, window: number, name: number, type: number, unit: 8 | 32, data: Buffer): void;
  DeleteProperty(window: number, property: number): void;
  SetSelectionOwner(owner: number, selection: number, time: number): void;
  GetSelectionOwner(selection: number, reply: Reply<number>): void;
  ConvertSelection(requestor: number, selection: number, target: number, property: number, time: number): void;
  SendEvent(window: number, propagate: boolean, mask: number, event: Buffer): void;
  UnmapWindow(window: number): void;
  Bell(percent: number): void;
  GrabKey(window: number, ownerEvents: boolean, modifiers: number, key: number, pointer: 1, keyboard: 1): void;
  UngrabKey(window: number, key: number, modifiers: number): void;
  /** The meanings of each key, beginning with the one that is asked for. */
  GetKeyboardMapping(first: number, count: number, reply: Reply<number[][]>): void;
  /** An extension of the protocol. */
  require(name: 'shape', reply: Reply<XShape>): void;
  require(name: string, reply: Reply<unknown>): void;
}

/** Windows that are no rectangles. */
export interface XShape {
  readonly Op: Readonly<Record<'Set' | 'Subtract', number>>;
  readonly Kind: Readonly<Record<'Bounding' | 'Input', number>>;
  /** Each as x, y, width, height. */
  Rectangles(
    operation: number,
    kind: number,
    window: number,
    x: number,
    y: number,
    rectangles: readonly (readonly number[])[],
  ): void;
}

interface XSetup {
  client: XClient;
  screen: { root: number }[];
  min_keycode: number;
  max_keycode: number;
  resource_mask: number;
}

interface XPackage {
  createClient(ready: Reply<XSetup>): XClient;
}

export const PROPERTY_CHANGE = 1 << 22;
export const SUBSTRUCTURE_NOTIFY = 1 << 19;
export const SUBSTRUCTURE_REDIRECT = 1 << 20;
export const STRUCTURE_NOTIFY = 1 << 17;

/** A list of 32-bit values as the server reads it. */
export function words(values: readonly number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  values.forEach((value, index) => bytes.writeUInt32LE(value >>> 0, index * 4));
  return bytes;
}

export class XDisplay {
  readonly client: XClient;
  readonly root: number;
  readonly events = new Signal<XEvent>();
  readonly keys: { readonly first: number; readonly last: number };
  /** Windows of one program differ only in these bits. */
  private readonly own: number;
  private readonly atoms = new Map<string, Promise<number>>();
  private shapes: Promise<XShape> | undefined;

  private constructor({ client, screen, min_keycode: first, max_keycode: last, resource_mask: own }: XSetup) {
    this.client = client;
    this.root = screen[0]!.root;
    this.keys = { first, last };
    this.own = own;
    client.on('event', (event) => this.events.emit(event));
  }

  static async connect(): Promise<XDisplay> {
    const { default: x11 } = (await import('x11' as string)) as { default: XPackage };
    return new Promise((resolve, reject) => {
      const client = x11.createClient((error, display) => {
        if (error) reject(error instanceof Error ? error : new Error(String(error)));
        else resolve(new XDisplay(display));
      });
      client.on('error', reject); // later ones are the answers to requests about windows that have gone
    });
  }

  atom(name: string): Promise<number> {
    let atom = this.atoms.get(name);
    if (!atom) {
      atom = this.ask<number>((reply) => this.client.InternAtom(false, name, reply));
      this.atoms.set(name, atom);
    }
    return atom;
  }

  shape(): Promise<XShape> {
    return (this.shapes ??= this.ask((reply) => this.client.require('shape', reply)));
  }

  ask<T>(send: (reply: Reply<T>) => void): Promise<T> {
    return new Promise((resolve, reject) => {
      send((error, value) => (error ? reject(new Error(String(error))) : resolve(value)));
    });
  }

  isSameProgram(one: number, other: number): boolean {
    return (one & ~this.own) === (other & ~this.own);
  }

  property(window: number, name: number, remove = false): Promise<XProperty> {
    const whole = 0x1fffffff;
    return this.ask((reply) => this.client.GetProperty(remove ? 1 : 0, window, name, 0, 0, whole, reply));
  }
}
