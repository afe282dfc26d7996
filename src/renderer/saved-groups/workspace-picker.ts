/*
 * Builds a picker of workspaces and keeps an icon before its label in step with the choice.
 */
import type { Summary } from '../../shared/answers.ts';
import { tintIcon } from '../ui/colors.ts';
import { h } from '../ui/element.ts';
import { Picker } from '../ui/forms.ts';
import { icon, workspaceIcon } from '../ui/icons.ts';
import { markup } from '../ui/markup.ts';

/** Shows the chosen workspace with its icon and its colour. */
export function workspacePicker(workspaces: readonly Summary[], chosen: string, name: string): Picker {
  const choices = workspaces.map(({ id, name: label }) => ({ value: id, label }));
  const picker = new Picker(choices, chosen, name);
  const ico = h('span', 'ico');
  const show = (id: string): void => {
    const workspace = workspaces.find((one) => one.id === id);
    // An id that is not in the list falls back to the icon for an empty name and to no colour.
    ico.innerHTML = markup(icon(workspaceIcon(workspace?.icon ?? ''), 16));
    tintIcon(ico, workspace?.color);
  };
  picker.label.before(ico);
  picker.onChange = show;
  // Draws the icon for the initial choice, before any change.
  show(chosen);
  return picker;
}
