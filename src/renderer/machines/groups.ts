// The small screens about groups of servers and about taking over the hosts that ssh knows.

import { t } from '../base/i18n.ts';
import { type AnchoredPanel, panelMenuRow } from '../ui/anchored-panel.ts';
import { drawn, h, listen } from '../ui/element.ts';
import { button, field, textInput } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { ask, Sheet } from '../ui/sheet.ts';
import { type Server, serverAddress, type ServerBook, serverGroupNames, serverName, serversInGroups } from './book.ts';

/**
 * Pixels, held in code because the width both sizes the panel and enters the sum that places its
 * left edge.
 */
const SERVER_ADD_WIDTH = 236;

export interface ServerAddActions {
  newServer(): void;
  newGroup(): void;
  importSSH(): void;
}

export function toggleServerAddPanel(holder: AnchoredPanel, button: HTMLElement, actions: ServerAddActions): void {
  const make = () => {
    const row = (symbol: string, title: string, name: string, run: () => void) =>
      panelMenuRow(
        symbol,
        title,
        () => {
          // The panel closes before the action runs, so a sheet that the action opens does not
          // appear beside a panel that is still open.
          holder.close();
          run();
        },
        { name },
      );
    const el = h('div', 'button-panel server-add-panel panel');
    el.style.width = `${SERVER_ADD_WIDTH}px`;
    el.append(
      row('server', t('Novo servidor…'), 'new-server', actions.newServer),
      row('folderPlus', t('Novo grupo de servidores…'), 'new-group', actions.newGroup),
      row('download', t('Importar do ~/.ssh/config'), 'import', actions.importSSH),
    );
    return el;
  };
  holder.toggle(button, make, (panel, { right, bottom }) => {
    // The panel's right edge stands 6 px beyond the right edge of the button: with right at 500,
    // left is 500 - 236 + 6 = 270 and the panel ends at 506. Near the left border the sum can fall
    // under 8, and then 8 wins.
    panel.style.left = `${Math.max(8, right - SERVER_ADD_WIDTH + 6)}px`;
    panel.style.top = `${bottom + 6}px`;
  });
}

export interface ServerGroupChoice {
  name: string;
  servers: Server[];
}

/** The new group's name and the servers to put into it; null when the person cancelled. */
export function askNewServerGroup(book: ServerBook): Promise<ServerGroupChoice | null> {
  // The promise can be settled from two places, create and onClose. The first call counts, so
  // create has to settle with the choice before it closes the sheet; the null from onClose then
  // changes nothing.
  return new Promise((settle) => {
    const taken = new Set(serverGroupNames(book));
    const input = textInput({ name: 'group-name', placeholder: t('Produção') });
    const name = field(t('Nome'), input, t('Já existe um grupo com esse nome.'));
    name.note.classList.add('warn');
    const chosen = new Set<string>();
    const count = h('span', 'sheet-count');

    const sheet = new Sheet({
      icon: icon('folderPlus', 20, { stroke: 1.6 }),
      title: t('Novo grupo de servidores'),
      subtitle: t('Junta servidores numa pasta da barra lateral.'),
      width: 440,
      ink: true,
      name: 'server-group',
      // Wrapped in an arrow because create is declared further down. Passing create itself would
      // read the constant before it has a value and throw.
      onSubmit: () => create(),
      onClose: () => settle(null),
    });
    const done = button(t('Criar grupo'), 'primary primary-action', () => create(), 'confirm');
    const create = () => {
      // The sheet's onSubmit reaches this without a click on the button, so the disabled state has
      // to be tested here as well. Otherwise an empty or taken name could be submitted.
      if (done.disabled) return;
      // Filtering the book gives the servers in the order of the book, not in the order in which
      // they were ticked.
      settle({ name: input.value.trim(), servers: book.servers.filter(({ id }) => chosen.has(id)) });
      sheet.close();
    };
    // An empty name disables the button without a note; a taken one disables it and shows the
    // note. The comparison is exact after trimming: with a group “Produção”, the text “ Produção ”
    // is taken and “produção” is not.
    const update = () => {
      const text = input.value.trim();
      name.note.hidden = !taken.has(text);
      done.disabled = !text || taken.has(text);
      count.textContent = chosen.size === 0 ? '' : serverCount(chosen.size);
    };

    sheet.body.append(name.el);
    if (book.servers.length > 0) {
      const list = h('div', 'server-checks');
      list.append(...serversInGroups(book).map(({ server, group }) => serverCheck(server, group, chosen, update)));
      const note = t('Dá para pular e arrastar servidores para a pasta depois.');
      sheet.body.append(field(t('Servidores no grupo'), list, note).el);
    }
    sheet.footerLeft.append(count);
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      done,
    );
    listen(input, 'input', update);
    // No input event has fired yet, so this first call is what hides the note and disables the
    // button for the empty field.
    update();
    sheet.open(input);
  });
}

const serverCount = (count: number) => (count === 1 ? t('1 servidor') : t('%lld servidores', count));

/**
 * The row is a label around its checkbox, so a click on the name or the address ticks it too. The
 * set belongs to askNewServerGroup, which reads it on submit; the row writes to it and keeps no
 * other record of the choice.
 */
function serverCheck(server: Server, group: string | null, chosen: Set<string>, changed: () => void): HTMLElement {
  const row = h('label', 'server-check');
  const box = h('input');
  box.type = 'checkbox';
  listen(box, 'change', () => {
    if (box.checked) chosen.add(server.id);
    else chosen.delete(server.id);
    // Comes after the set has changed, because the callback counts the set to write the number in
    // the footer.
    changed();
  });
  row.append(box, drawn('ico', icon('server', 16)), h('span', 'cut', serverName(server)));
  if (group !== null) row.append(h('span', 'server-check-group cut', group));
  row.append(h('span', 'server-check-address cut', serverAddress(server)));
  return row;
}

/** The trimmed name; null when it is empty or the person cancelled. */
export function askGroupName(title: string, value = ''): Promise<string | null> {
  return new Promise((settle) => {
    const input = textInput({ name: 'group-name', value, placeholder: t('Meu SaaS') });
    input.ariaLabel = title;
    const save = () => {
      // A name of blanks trims to an empty string and becomes null, so the caller cannot tell it
      // from a cancel. Settling before the close keeps the null of onClose from winning.
      settle(input.value.trim() || null);
      sheet.close();
    };
    const sheet = new Sheet({
      icon: icon('folder', 20, { stroke: 1.6 }),
      title,
      width: 420,
      name: 'group-name',
      onSubmit: save,
      onClose: () => settle(null),
    });
    sheet.body.append(input);
    sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel'),
      button(t('Salvar'), 'primary primary-action', save, 'confirm'),
    );
    sheet.open(input);
    // Selects the preset name once the sheet is open, so that typing replaces it.
    input.select();
  });
}

/**
 * With a count of 0 the group is not mentioned, so its value does not matter then. The promise
 * resolves when the message has been answered.
 */
export async function reportImport(count: number, group: string): Promise<void> {
  const imported = count === 1 ? t('1 servidor importado') : t('%lld servidores importados', count);
  await ask({
    icon: icon('download', 20, { stroke: 1.6 }),
    title: count === 0 ? t('Nada novo para importar') : imported,
    message:
      count === 0
        ? t('Os hosts do ~/.ssh/config já estão cadastrados (ou não há hosts lá).')
        : t('Eles estão no grupo “%@”. Senhas não vêm do ~/.ssh: cadastre-as editando o servidor.', group),
    name: 'server-import',
    buttons: [{ label: 'OK', kind: 'primary', name: 'ok' }],
  });
}
