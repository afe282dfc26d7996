/*
 * Opens a sheet with a machine picker and a folder field, and turns the person's choice into a
 * promise. Confirming settles it with the machine and path and remembers the folder for that
 * machine; closing the sheet otherwise settles it with null. Picking another machine swaps the
 * proposed folder, unless the person has changed it.
 */
import { FilePath } from '../../../shared/file-paths.ts';
import type { Target } from '../../../shared/target.ts';
import { t } from '../../base/i18n.ts';
import { folderField } from '../../folder-browser/folder-field.ts';
import type { FolderBrowserHost } from '../../folder-browser/host.ts';
import { machineTarget, machineValue } from '../../machines/choices.ts';
import { listen } from '../../ui/element.ts';
import { button, field, Picker, textInput, type Choice } from '../../ui/forms.ts';
import { icon } from '../../ui/icons.ts';
import { Sheet } from '../../ui/sheet.ts';
import { lastFolder, rememberFolder } from '../last-folder.ts';

export interface Destination {
  readonly target: Target;
  /** As typed; it may begin with "~". */
  readonly path: string;
}

export interface DestinationOptions {
  readonly title: string;
  readonly confirm: string;
  /** The machine that is chosen at first. */
  readonly target: Target;
  readonly machines: readonly Choice[];
  readonly name: string;
  /** Looks for folders. */
  readonly folders: FolderBrowserHost;
}

/** Asks for a machine and a folder on it; null when the person cancelled. */
export function askDestination({
  title,
  confirm,
  target,
  machines,
  name,
  folders,
}: DestinationOptions): Promise<Destination | null> {
  return new Promise((settle) => {
    // The folder last put in the field by this code, kept to tell a proposal from something typed.
    let proposed = lastFolder(target);
    const where = new Picker(machines, machineValue(target), 'where');
    const folder = textInput({ mono: true, value: proposed, name: 'folder' });
    // The machine is read at each call, so browsing follows the picker.
    const looksIn = folderField(folder, folders, () => machineTarget(where.value));
    // The arrow function delays the lookup, since submit is declared only below.
    const done = button(confirm, 'primary primary-action', () => submit(), 'confirm');
    const submit = () => {
      const path = FilePath.folder(folder.value.trim());
      // The sheet stays open on an empty path; onSubmit can get here without the button, so
      // disabling that is not enough.
      if (path === '') return;
      const chosen = machineTarget(where.value);
      rememberFolder(chosen, path);
      // Settling must come before closing: a promise keeps its first result, and onClose settles
      // with null.
      settle({ target: chosen, path });
      sheet.close();
    };
    const sheet = new Sheet({
      icon: icon('folder', 19),
      title,
      width: 440,
      ink: true,
      name,
      onSubmit: submit,
      onClose: () => settle(null),
    });
    const typed = () => {
      done.disabled = folder.value.trim() === '';
    };
    where.onChange = (value) => {
      // With "~/a" proposed and still in the field, a machine last used at "~/b" changes it to
      // "~/b"; a typed "~/x" is left alone.
      const before = proposed;
      proposed = lastFolder(machineTarget(value));
      if (folder.value === before) folder.value = proposed; // a folder that was typed stays
      // Setting the value from code fires no input event, so the button is updated by hand.
      typed();
    };
    listen(folder, 'input', typed);
    sheet.body.append(field(t('Onde'), where.el).el, field(t('Pasta'), looksIn).el);
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      done,
    );
    sheet.open(folder);
  });
}
