/*
 * Shows the sheet in which a workspace gets its name, colour and symbol, with a live preview of
 * its sidebar row. The inputs hold the state: `fields` reads them, `refresh` redraws from them
 * after each change, and `submit` hands them to the caller's `save`. A null answer closes the
 * sheet; a text stays on it as the error until the name is edited or a save succeeds.
 */
import type { Summary } from '../../shared/answers.ts';
import { t } from '../base/i18n.ts';
import { tintIcon, WORKSPACE_COLOR_NAMES, workspaceColor } from '../ui/colors.ts';
import { h, listen } from '../ui/element.ts';
import { button, field, onClick, textInput } from '../ui/forms.ts';
import { icon, workspaceIcon } from '../ui/icons.ts';
import { colorName, symbolName } from '../ui/look-names.ts';
import { markup } from '../ui/markup.ts';
import { Sheet } from '../ui/sheet.ts';
import { tip } from '../ui/tip.ts';
import { workspaceRow } from './row.ts';

/** The symbols offered for a workspace, in this order. */
export const WORKSPACE_ICONS: readonly string[] = [
  'building.2',
  'building.columns',
  'briefcase',
  'person',
  'house',
  'hammer',
  'chart.bar',
  'cart',
  'cross.case',
  'graduationcap',
  'leaf',
  'bolt',
  'cpu',
  'cloud',
  'server.rack',
  'flask',
  'iphone',
  'globe',
  'apple.terminal',
  'app.badge',
];

export interface WorkspaceFields {
  name: string;
  icon: string;
  color: string;
}

const EXAMPLE = 'Acme Corp';

/** Creates a workspace, or edits the given one. `save` answers with what went wrong, or with nothing. */
export function editWorkspace(
  workspace: Summary | null,
  save: (fields: WorkspaceFields) => Promise<string | null>,
): Sheet {
  return new WorkspaceEditor(workspace, save).sheet;
}

/**
 * Does its work from the constructor on: it builds the sheet, fills it and opens it, so whoever
 * makes one needs nothing but `sheet`.
 */
class WorkspaceEditor {
  readonly sheet: Sheet;
  private readonly save: (fields: WorkspaceFields) => Promise<string | null>;
  private readonly name: HTMLInputElement;
  private readonly tile = h('span', 'ico');
  private readonly preview = h('div', 'we-preview');
  private readonly error = h('div', 'kest-note warn');
  private readonly done: HTMLButtonElement;
  private readonly colors: Choices;
  private readonly symbols: Choices;
  /**
   * True from the call of `save` until it settles; a second submit in between does nothing.
   */
  private saving = false;

  constructor(workspace: Summary | null, save: (fields: WorkspaceFields) => Promise<string | null>) {
    this.save = save;
    this.sheet = new Sheet({
      icon: '',
      title: workspace ? t('Editar workspace') : t('Novo workspace'),
      subtitle: t('Um projeto ou uma empresa: seus cartões, grupos e histórico.'),
      width: 480,
      name: 'workspace-edit',
      ink: true,
      onSubmit: () => void this.submit(),
    });
    this.sheet.iconEl.replaceChildren(this.tile);
    this.name = textInput({ value: workspace?.name ?? '', placeholder: EXAMPLE, name: 'name' });
    // `||` rather than `??`, so an empty colour falls back to gray too. A colour that is not
    // offered is kept, with no swatch marked.
    this.colors = new Choices('swatches', WORKSPACE_COLOR_NAMES, workspace?.color || 'gray', (color) => {
      const swatch = h('button', 'swatch');
      swatch.style.setProperty('--tint', workspaceColor(color));
      tip(swatch, { title: colorName(color) });
      return swatch;
    });
    this.symbols = new Choices('we-icons', WORKSPACE_ICONS, workspace?.icon || WORKSPACE_ICONS[0]!, (symbol) => {
      const choice = h('button', 'we-icon');
      choice.innerHTML = markup(icon(workspaceIcon(symbol), 17));
      choice.ariaLabel = symbolName(symbol);
      return choice;
    });
    this.error.role = 'alert';
    this.error.hidden = true;
    this.sheet.body.append(
      field(t('Nome'), this.name).el,
      field(t('Cor'), this.colors.el).el,
      field(t('Ícone'), this.symbols.el).el,
      field(t('Na barra lateral'), this.preview).el,
      this.error,
    );
    this.done = button(
      workspace ? t('Salvar') : t('Criar workspace'),
      'primary primary-action',
      () => void this.submit(),
      'confirm',
    );
    this.sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel'),
      this.done,
    );
    // Set once both choices exist, since `refresh` reads the two of them through `fields`.
    this.colors.onChange = this.symbols.onChange = () => this.refresh();
    listen(this.name, 'input', () => {
      // The error spoke of the name as it was sent. Picking a colour or symbol leaves it in view.
      this.error.hidden = true;
      this.refresh();
    });
    // Needs `done` and both choices. It draws the tile and the preview and sets the button's state
    // before the sheet is seen.
    this.refresh();
    this.sheet.open(this.name);
    this.name.select();
  }

  private get fields(): WorkspaceFields {
    return { name: this.name.value.trim(), icon: this.symbols.value, color: this.colors.value };
  }

  private refresh(): void {
    const { name, icon: symbol, color } = this.fields;
    this.tile.innerHTML = markup(icon(workspaceIcon(symbol), 20));
    tintIcon(this.tile, color);
    // The chosen symbol wears the workspace's colour, the others none, so a change of colour must
    // pass here as well.
    for (const choice of this.symbols.buttons) tintIcon(choice, choice.dataset.value === symbol ? color : null);
    // While the name is empty the row shows the example, but `fields` still gives the empty name
    // and nothing can be saved.
    const row = workspaceRow({ id: '', name: name || EXAMPLE, icon: symbol, color }, { selected: true, terminals: 0 });
    // The row is a real button; inert keeps it from taking clicks or focus inside the form.
    row.inert = true;
    this.preview.replaceChildren(row);
    this.done.disabled = name === '';
  }

  private async submit(): Promise<void> {
    const { fields } = this;
    // The disabled button does not cover Enter, which reaches this by the sheet's onSubmit, so the
    // name is tested here again.
    if (!fields.name || this.saving) return;
    this.saving = true;
    // The flag falls also when `save` rejects; otherwise the sheet could never save again.
    // `fields` was read before the wait, so typing meanwhile does not alter what is sent.
    const problem = await this.save(fields).finally(() => (this.saving = false));
    if (problem === null) return this.sheet.close();
    this.error.textContent = problem;
    this.error.hidden = false;
  }
}

/** Buttons of which one is chosen. A value that none of them has stays as it is until another is picked. */
class Choices {
  readonly el: HTMLElement;
  readonly buttons: readonly HTMLButtonElement[];
  /**
   * May be a value that no button has, such as 'book' among the symbols: then none is marked and
   * the value is returned untouched.
   */
  value: string;
  onChange?: () => void;

  constructor(className: string, values: readonly string[], value: string, draw: (value: string) => HTMLButtonElement) {
    this.el = h('div', className);
    this.el.role = 'radiogroup';
    this.value = value;
    this.buttons = values.map((choice) => {
      const el = draw(choice);
      // Without this a button inside a form would submit it.
      el.type = 'button';
      el.role = 'radio';
      el.dataset.value = choice;
      onClick(el, () => this.choose(choice));
      return el;
    });
    this.el.append(...this.buttons);
    this.mark();
  }

  /**
   * Tells of the change after the value and the marks are set, so a listener reads the new state.
   * The constructor marks without telling.
   */
  private choose(value: string): void {
    this.value = value;
    this.mark();
    this.onChange?.();
  }

  private mark(): void {
    for (const button of this.buttons) {
      const chosen = button.dataset.value === this.value;
      button.classList.toggle('chosen', chosen);
      button.ariaChecked = String(chosen);
    }
  }
}
