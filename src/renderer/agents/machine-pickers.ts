// The machine pickers of the account sheets that are open. A server can leave the book meanwhile.

import type { Disposer } from '../../shared/disposers.ts';
import { type Choice, Picker } from '../ui/forms.ts';

const open = new Map<Picker, () => readonly Choice[]>();

/** The returned function must run when the sheet closes. */
export function machinePicker(machines: () => readonly Choice[], machine: string): { picker: Picker; close: Disposer } {
  const picker = new Picker(machines(), machine, 'account-machine');
  open.set(picker, machines);
  return { picker, close: () => open.delete(picker) };
}

/** A picked machine that is gone makes room for this computer. */
export function machinesChanged(): void {
  for (const [picker, machines] of [...open]) {
    const before = picker.value;
    picker.setChoices(machines());
    if (picker.value !== before) picker.onChange?.(picker.value);
  }
}
