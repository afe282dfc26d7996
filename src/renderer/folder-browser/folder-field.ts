/*
 * Joins a text field and a button that opens the folder browser and writes the chosen folder into
 * the field. The target is asked for at each use, so both the browser and the button's tip follow
 * a machine that changes later.
 */
import { report } from '../../shared/report.ts';
import type { Target } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import { h, listen } from '../ui/element.ts';
import { iconButton } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { tip } from '../ui/tip.ts';
import { folderBrowser, type FolderBrowserHost } from './host.ts';

/** The text field with a button that looks for the folder on the machine of the moment. */
export function folderField(input: HTMLInputElement, host: FolderBrowserHost, target: () => Target): HTMLElement {
  const el = h('div', 'folder-field');
  const title = () => ({ title: t('Escolher a pasta em %@', host.machineName(target())) });
  const browse = async () => {
    const browseFolder = await folderBrowser.load();
    const chosen = await browseFolder(host, target(), input.value);
    if (chosen !== null) {
      input.value = chosen;
      // Setting `value` from code fires no event, so listeners of the field are told by this one.
      // A browser that was given up changes nothing.
      input.dispatchEvent(new Event('input', { bubbles: true }));
    }
    input.focus();
  };
  const button = iconButton(icon('folder', 15), title(), () => void browse().catch(report), 'browse');
  listen(button, 'pointerenter', () => tip(button, title()));
  el.append(input, button);
  return el;
}
