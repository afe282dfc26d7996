// The extensions of the X protocol that tell of keys and press them. The package `x11` ships no types.
import type { XDisplay, XEvent } from '../x-display.ts';

export interface XKeyboardExtension {
  readonly UseCoreKbd: number;
  readonly NameDetail: { readonly KeyNames: number };
  readonly EventType: { readonly StateNotify: number };
  GetNames(
    device: number,
    which: number,
    reply: (error: unknown, names: { firstKey: number; keyNames: string[] }) => void,
  ): void;
  GetState(device: number, reply: (error: unknown, state: { baseMods: number }) => void): void;
  SelectEvents(
    device: number,
    which: number,
    clear: number,
    all: number,
    affectMap: number,
    map: number,
    details?: { stateNotify: [affect: number, parts: number] },
  ): void;
}

export interface XInputExtension {
  readonly AllMasterDevices: number;
  XISelectEvents(window: number, masks: { deviceId: number; mask: readonly string[] | 0 }): void;
}

export interface XTestExtension {
  FakeInput(type: number, key: number, time: number, root: number, x: number, y: number): void;
}

/** On events of these extensions. */
export interface XInputEvent extends XEvent {
  eventType: number;
  /** The modifiers that are held. */
  baseMods: number;
  /** The key or button. */
  detail: number;
}

export interface XExtensions {
  readonly xkb: XKeyboardExtension;
  readonly xinput: XInputExtension;
  readonly xtest: XTestExtension;
}

/** Fails where the server lacks one. */
export async function openExtensions(display: XDisplay): Promise<XExtensions> {
  const open = <T>(name: string) => display.ask<unknown>((reply) => display.client.require(name, reply)) as Promise<T>;
  const [xkb, xinput, xtest] = await Promise.all([
    open<XKeyboardExtension>('xkb'),
    open<XInputExtension>('xinput'),
    open<XTestExtension>('xtest'),
  ]);
  return { xkb, xinput, xtest };
}
