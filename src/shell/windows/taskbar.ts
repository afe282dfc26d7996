// The picture over the program's button in the taskbar, which tells how many cards wait. Windows offers the taskbar as an object:
// its functions stand in a table, at fixed places.
import { call } from 'koffi';
import { createIcon, createObject, destroyIcon, prepareObjects, read, taskbarFunctions } from './functions.ts';

/** The names of the object and of its newest table, as Windows keeps them. */
const TASKBAR = Buffer.from('44f3fd566dfdd011958a006097c9a090', 'hex');
const TABLE = Buffer.from('91fb1aea289e864b90e99e9f8a5eefaf', 'hex');
const INSIDE = 1;
/** Only this thread uses it. */
const ON_ONE_THREAD = 2;
const BEGIN = 3;
const SET_OVERLAY = 18;
const ICON_VERSION = 0x30000;

export class Taskbar {
  private taskbar = 0;
  private picture: Uint8Array | null = null;
  private label = '';

  /** `picture`: a PNG file; null takes it away. */
  show(windows: readonly number[], picture: Uint8Array | null, label: string): void {
    this.picture = picture;
    this.label = label;
    this.again(windows);
  }

  /** A window that comes back has a new button. */
  again(windows: readonly number[]): void {
    if (!this.picture && !this.taskbar) return;
    this.taskbar ||= open();
    const { label, picture, taskbar } = this;
    const icon = picture ? createIcon(picture, picture.length, 1, ICON_VERSION, 32, 32, 0) : 0;
    for (const window of windows) {
      const code = call(functionOf(taskbar, SET_OVERLAY), taskbarFunctions.setOverlay, taskbar, window, icon, label);
      if (code < 0) throw new Error(`the taskbar shows no number (${code})`);
    }
    if (icon) destroyIcon(icon); // the taskbar has made its own
  }
}

function open(): number {
  const found = Buffer.alloc(8);
  prepareObjects(0, ON_ONE_THREAD);
  const code = createObject(TASKBAR, 0, INSIDE, TABLE, found);
  if (code < 0) throw new Error(`there is no taskbar (${code})`);
  const taskbar = Number(found.readBigInt64LE());
  call(functionOf(taskbar, BEGIN), taskbarFunctions.begin, taskbar);
  return taskbar;
}

/** The object begins with the address of its table. */
function functionOf(object: number, place: number): bigint {
  const address = Buffer.alloc(8);
  read(object, address);
  read(Number(address.readBigInt64LE()) + 8 * place, address);
  return address.readBigInt64LE();
}
