// A lone tap of the right Alt key, in whatever program it happens. The server tells when held modifiers change. Other keys and
// buttons are looked at only from the press of that key to its release: what a person types is never seen.
import type { Disposer } from '../../shared/disposers.ts';
import { report } from '../../shared/report.ts';
import { PROPERTY_CHANGE, type XDisplay } from '../x-display.ts';
import type { XInputEvent } from './extensions.ts';
import { frontWindow, processOf } from './front.ts';
import { PRESS, RELEASE, type XKeyboard } from './keyboard.ts';

/** In milliseconds: whoever holds the key longer means something else. */
const LONGEST = 500;
/** This long after the press the watch must stand. On a busy computer it may not, and a letter might have gone unseen. */
const LATEST_WATCH = 60;
/** By its place: on many layouts it writes third letters and is no Alt. */
const PLACE = 'RALT';
const ALT = 0xffea;
const EVERY_PART = 0x3fff;
const HELD_MODIFIERS = 2;

export interface TapsHost {
  tapped(): void;
  isOurs(process: number): boolean;
}

export async function watchTaps(display: XDisplay, keyboard: XKeyboard, host: TapsHost): Promise<Disposer> {
  const { xkb, xinput } = keyboard.extensions;
  const { firstKey, keyNames } = await display.ask<{ firstKey: number; keyNames: string[] }>((reply) => {
    xkb.GetNames(xkb.UseCoreKbd, xkb.NameDetail.KeyNames, reply);
  });
  const key = firstKey + keyNames.indexOf(PLACE);
  if (key < firstKey) throw new Error('this keyboard has no right Alt key');
  const { blank } = keyboard;
  const { StateNotify } = xkb.EventType;

  const watchOthers = (on: boolean): void => {
    const mask = on ? ['RawKeyPress', 'RawButtonPress'] : 0;
    xinput.XISelectEvents(display.root, { deviceId: xinput.AllMasterDevices, mask });
  };
  // The server tells when it has read a request, by the time at which it changed a property of this window.
  const { client } = display;
  const clock = client.AllocID();
  client.CreateWindow(clock, display.root, 0, 0, 1, 1);
  client.ChangeWindowAttributes(clock, { eventMask: PROPERTY_CHANGE });
  const mark = await display.atom('KEST_CLOCK');

  const ours = (code: number): boolean => code === key || code === blank || keyboard.own.includes(code);
  let held = 0;
  let since: number | null = null;
  let watches = false;
  const forget = (): void => {
    since = null;
    watches = false;
    watchOthers(false);
  };
  /**
   * Alt alone opens the menu bar of some programs, and the text would go into the menus. This program has none: its own cards
   * would take the key for typing, and its terminals would send an Escape.
   */
  const keepMenusShut = async (key: number): Promise<void> => {
    const window = await frontWindow(display);
    if (window && !host.isOurs(await processOf(display, window))) keyboard.tap(key);
  };
  const modifiersChanged = ({ keycode, eventType, baseMods, time }: XInputEvent): void => {
    const alone = held === 0;
    held = baseMods;
    if (keycode === key && eventType === PRESS && alone) {
      since = time;
      watchOthers(true);
      client.ChangeProperty(0, clock, mark, mark, 8, Buffer.alloc(0));
      if (blank !== null && keyboard.meaningOf(key) === ALT) keepMenusShut(blank).catch(report);
    } else if (since !== null && !keyboard.own.includes(keycode)) {
      const isTap = keycode === key && eventType === RELEASE && held === 0 && watches && time - since < LONGEST;
      forget();
      if (isTap) host.tapped();
    }
  };
  const stop = display.events.on((event) => {
    const { name, detail, wid, time } = event as XInputEvent;
    if (name === 'XkbStateNotify') modifiersChanged(event as XInputEvent);
    else if (since === null) return;
    else if (name === 'PropertyNotify' && wid === clock) watches = time - since < LATEST_WATCH;
    else if (name === 'XIRawButtonPress' || (name === 'XIRawKeyPress' && !ours(detail))) forget();
  });
  xkb.SelectEvents(xkb.UseCoreKbd, StateNotify, 0, 0, 0, 0, { stateNotify: [EVERY_PART, HELD_MODIFIERS] });
  return () => {
    stop();
    if (since !== null) watchOthers(false);
    xkb.SelectEvents(xkb.UseCoreKbd, StateNotify, StateNotify, 0, 0, 0);
  };
}
