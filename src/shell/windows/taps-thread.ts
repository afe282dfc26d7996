// A lone tap of the right Alt key, in whatever program it happens. The system tells of all keys, after they have gone where they
// belong; this thread asks only whether it is that one, and sleeps until the next. `taps.ts` starts and ends it.
import { parentPort } from 'node:worker_threads';
import { createWindow, dispatchMessage, nextMessage, readInput, wakeEvery } from './functions.ts';
import { BLANK, holdsOthers, press } from './keys.ts';
import { hear, hearNoMore, KEYBOARD, MOUSE } from './raw-input.ts';

/** In milliseconds: whoever holds the key longer means something else. */
const LONGEST = 500;
/** A layout that writes letters with this key presses Ctrl with it, in the same moment. */
const SAME_MOMENT = 5;
/** Where the keys stand on every keyboard. */
const [ALT, CONTROL] = [0x38, 0x1d] as const;
const [IS_RELEASE, IS_RIGHT] = [1, 2] as const;
const INPUT = 0xff;
const READ = 0x10000003;
const HEAD = 24;
/** This thread can be ended only while it is awake. */
const REST = 500;

const window = createWindow(0, 'STATIC', '', 0, 0, 0, 0, 0, 0, 0, 0, 0);

let isDown = false;
/** When what may become a tap began. */
let since: number | null = null;
/** When Ctrl went down. */
let control: number | null = null;

function begin(time: number): void {
  if (isDown) return; // it repeats while it is held
  isDown = true;
  if (holdsOthers() || (control !== null && time - control > SAME_MOMENT)) return;
  since = time;
  hear(MOUSE, window);
  press(BLANK); // Alt alone opens the menu bar, and the text would go into the menus
}

function forget(): void {
  if (since !== null) hearNoMore(MOUSE);
  since = null;
}

function end(time: number): void {
  isDown = false;
  const isTap = since !== null && time - since < LONGEST;
  forget();
  if (isTap) parentPort!.postMessage('tap');
}

function keyMoved(input: Buffer, time: number): void {
  const [place, how, key] = [input.readUInt16LE(HEAD), input.readUInt16LE(HEAD + 2), input.readUInt16LE(HEAD + 6)];
  const isPress = (how & IS_RELEASE) === 0;
  if (key === BLANK) return;
  if (place === ALT && (how & IS_RIGHT) !== 0) return isPress ? begin(time) : end(time);
  if (place === CONTROL) control = isPress ? (control ?? time) : null;
  if (isPress) forget();
}

const message = Buffer.alloc(48);
const input = Buffer.alloc(64);
const size = Buffer.alloc(4);
if (!hear(KEYBOARD, window)) throw new Error('Windows does not tell of keys');
wakeEvery(window, 1, REST, 0);
parentPort!.postMessage('ready');
while (nextMessage(message, 0, 0, 0) > 0) {
  if (message.readUInt32LE(8) === INPUT) {
    size.writeUInt32LE(input.length);
    readInput(Number(message.readBigInt64LE(24)), READ, input, size, HEAD);
    const isMouse = input.readUInt32LE(0) === 0;
    if (!isMouse) keyMoved(input, message.readUInt32LE(32));
    else if (input.readUInt16LE(HEAD + 4) !== 0) forget(); // a button, or the wheel
  }
  dispatchMessage(message);
}
