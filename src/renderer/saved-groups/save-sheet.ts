/*
 * Asks in a sheet how a group on the canvas is to be saved: under which name and description, in
 * which workspace's list, and whether the group is closed afterwards. Nothing is saved here; the
 * promise carries the choice, or null, back to the caller. If the group is linked to a saved one,
 * the fields start with that one's values and a switch offers to update it or make another. The
 * foot of the sheet tells what goes along, counted from the members and the workspace's cables.
 */
import type { Summary } from '../../shared/answers.ts';
import type { SavedGroup } from '../../shared/saved-groups.ts';
import type { Connection, Node } from '../../shared/workspace.ts';
import { t } from '../base/i18n.ts';
import { cardsText } from '../groups/bar.ts';
import { h } from '../ui/element.ts';
import { button, field, row, Segmented, textArea, textInput } from '../ui/forms.ts';
import { cloudIcon } from '../ui/icons.ts';
import { Sheet } from '../ui/sheet.ts';
import { savedCardLines, type PlaceName } from './card-line.ts';
import { workspacePicker } from './workspace-picker.ts';

export interface SaveGroupRequest {
  readonly workspace: Summary;
  readonly group: string;
  readonly groupName: string;
  readonly members: readonly Node[];
  /** All cables of the workspace. */
  readonly connections: readonly Connection[];
  /** The saved group that this one was saved as, or opened from. */
  readonly linked: SavedGroup | null;
  readonly workspaces: readonly Summary[];
  readonly placeName: PlaceName;
}

export interface SaveGroupChoice {
  readonly name: string;
  readonly details: string;
  readonly listedIn: string;
  /** The saved group that takes up the new state; null makes another one. */
  readonly replacing: string | null;
  readonly close: boolean;
}

/** null: nothing is to be saved. */
export function askSaveGroup(request: SaveGroupRequest): Promise<SaveGroupChoice | null> {
  const { workspace, groupName, linked, workspaces } = request;
  // Built in either case, but put on the sheet only for a linked group. Without a link it stays at
  // "new".
  const place = new Segmented(
    [
      { value: 'update', label: t('Atualizar “%@”', linked?.name ?? '') },
      { value: 'new', label: t('Salvar como um grupo novo') },
    ],
    linked ? 'update' : 'new',
    'replacing',
  );
  const name = textInput({ value: linked?.name ?? groupName, placeholder: t('Nome'), name: 'name' });
  const details = textArea({ value: linked?.details ?? '', placeholder: t('opcional'), name: 'details' });
  // Starts at the workspace in whose list the linked group is. Without a link, or if that
  // workspace is no longer among the choices, it is the one the group stands in.
  const before = workspaces.find(({ id }) => id === linked?.workspace) ?? workspace;
  const listed = workspacePicker(workspaces, before.id, 'listed-in');

  return new Promise((answer) => {
    const save = (close: boolean): void => {
      // The answer must come before the close: closing calls onClose, which answers null, and a
      // promise keeps its first answer.
      answer({
        name: name.value,
        details: details.value,
        listedIn: listed.value,
        replacing: linked && place.value === 'update' ? linked.id : null,
        close,
      });
      sheet.close();
    };
    const sheet = new Sheet({
      icon: cloudIcon('bookmark', 20, { stroke: 1.6 }),
      title: t('Salvar grupo'),
      subtitle: t(
        'Fica nos grupos salvos do workspace. Se ele for excluído, você escolhe para qual workspace o grupo vai.',
      ),
      width: 540,
      name: 'save-group',
      ink: true,
      // Submitting with the keyboard does the same as the primary button: save and close the
      // group.
      onSubmit: () => save(true),
      onClose: () => answer(null),
    });
    if (linked) sheet.body.append(field(t('Onde salvar'), place.el).el);
    const where = field(t('Fica em'), listed.el).el;
    where.classList.add('save-listed');
    sheet.body.append(row(field(t('Nome'), name).el, where), field(t('Descrição'), details).el, contents(request));
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      button(t('Salvar'), 'secondary', () => save(false), 'save'),
      button(t('Salvar e fechar'), 'primary primary-action', () => save(true), 'save-close'),
    );
    sheet.open(name);
    // The whole name is selected, so typing replaces the suggestion.
    name.select();
  });
}

function contents({ members, connections, placeName }: SaveGroupRequest): HTMLElement {
  const ids = new Set(members.map(({ id }) => id));
  // A cable goes along only if both its ends are in the group. With members a and b, a cable a–b
  // counts and a cable a–x does not.
  const cables = connections.filter(({ from, to }) => ids.has(from) && ids.has(to)).length;
  const between = cables === 1 ? t('1 cabo entre eles') : t('%lld cabos entre eles', cables);
  // With no cables between the members the label names the cards alone.
  const label = t('Vai junto · %@', cardsText(members.length) + (cables > 0 ? `, ${between}` : ''));
  const lines = h('div', 'saved-lines framed');
  lines.append(...savedCardLines(members, placeName));
  return field(label, lines, t('Salvar e fechar tira o grupo do canvas e encerra as sessões.')).el;
}
