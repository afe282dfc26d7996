// What the window does about machines beyond one request: it asks the person first, or tells what came of it.

import { t } from '../../base/i18n.ts';
import type { Canvas } from '../../canvas/canvas.ts';
import { type Server, type ServerBook, serverName } from '../../machines/book.ts';
import { askGroupName, askNewServerGroup, reportImport } from '../../machines/groups.ts';
import { confirm } from '../../ui/sheet.ts';

/**
 * A cancelled sheet or a refused `add` ends it before any server moves, so no server is sent to a
 * group that was not made.
 */
export async function newServerGroup(book: ServerBook): Promise<void> {
  const choice = await askNewServerGroup(book);
  if (!choice || !(await book.editGroup('add', choice.name))) return;
  // One move at a time: each waits for the one before it.
  for (const server of choice.servers) await book.move(server, choice.name);
}

export async function importSSH(book: ServerBook): Promise<void> {
  const group = t('Importados do ~/.ssh');
  const count = await book.importSSHConfig(group);
  // Null means nothing to report, but a count of 0 is still told to the person.
  if (count !== null) await reportImport(count, group);
}

export async function moveToNewGroup(book: ServerBook, server: Server): Promise<void> {
  const name = await askGroupName(t('Novo grupo'));
  // Goes straight to the move, without the separate `add` that newServerGroup does first.
  if (name !== null) await book.move(server, name);
}

export async function renameServerGroup(book: ServerBook, group: string): Promise<void> {
  const name = await askGroupName(t('Renomear grupo'), group);
  // Confirming the old name unchanged sends no edit.
  if (name !== null && name !== group) await book.editGroup('rename', group, name);
}

/** How many terminals of the open workspaces run on the server, also in workspaces out of sight. */
function terminalsOn({ alias }: Server, canvas: Canvas): number {
  // Counts over the boards held by the canvas, not just the current one. Nodes without a terminal
  // drop out in the filter, as `undefined` is not `'host'`.
  const nodes = [...canvas.boards.values()].flatMap((board) => board.store.view.nodes);
  return nodes.filter(({ terminal }) => terminal?.target.kind === 'host' && terminal.target.alias === alias).length;
}

/**
 * Gathers the consequences first, asks once with all of them in the message, and removes only on
 * agreement.
 */
export async function removeServer(book: ServerBook, server: Server, canvas: Canvas): Promise<void> {
  const used = terminalsOn(server, canvas);
  // Built even when no terminal uses the server, but joined to the message only above 0: with 1
  // the singular text is used, with 3 the plural one takes the number.
  const warning =
    used === 1
      ? t(' 1 terminal no canvas usa este servidor e vai parar de conectar.')
      : t(' %lld terminais no canvas usam este servidor e vão parar de conectar.', used);
  // Servers that reach the network through this one. Two of them, named A and B, appear in the
  // message as "A, B"; with none, the sentence is left out.
  const behind = book.servers.filter(({ jumpServerID }) => jumpServerID === server.id).map(serverName);
  const jumps = behind.length > 0 ? t(' Conectam por ele, e depois vão tentar direto: %@.', behind.join(', ')) : '';
  const agreed = await confirm({
    name: 'remove-server',
    title: t('Apagar "%@"?', serverName(server)),
    message: t('A senha e a chave guardadas no cofre também são apagadas.') + (used > 0 ? warning : '') + jumps,
    confirm: t('Apagar'),
    danger: true,
  });
  if (agreed) await book.remove(server);
}
