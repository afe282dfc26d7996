// Opening things that may be dangerous: the main process says what needs the person's word, and the window asks.

import type { OpenConfirm } from '../../shared/bridge.ts';
import { t } from '../base/i18n.ts';
import { native } from '../base/native.ts';
import { confirm } from './sheet.ts';

/** True when the thing was opened. */
export async function confirmedOpen(open: (confirmed: boolean) => Promise<boolean | OpenConfirm>): Promise<boolean> {
  // The first try carries no agreement. A boolean settles the matter at once, and only an
  // `OpenConfirm` leads to a question.
  const answer = await open(false);
  if (typeof answer === 'boolean') return answer;
  // The second try is made only after a yes. Comparing with `true` matters because another
  // `OpenConfirm` would be truthy: it counts as not opened, and nobody is asked twice.
  return (await agreed(answer)) && (await open(true)) === true;
}

function agreed({ confirm: reason, path }: OpenConfirm): Promise<boolean> {
  // Takes the last piece that is not empty, with either separator: `C:\jogos\x.exe` gives `x.exe`,
  // and a folder's trailing slash does no harm. A path of separators alone is shown whole.
  const name = path.split(/[\\/]/).findLast((piece) => piece) ?? path;
  // Every reason other than `program` gets the question about another machine.
  const question =
    reason === 'program'
      ? {
          name: 'abrir-programa',
          title: t('Abrir um programa?'),
          message: t(
            '“%@” é um programa: abrir roda esse programa neste computador, com o seu usuário.\n\n%@',
            name,
            path,
          ),
        }
      : {
          name: 'abrir-rede',
          title: t('Abrir um arquivo de outra máquina?'),
          message: t(
            '“%@” fica em outra máquina da rede: abrir conecta nela com o seu usuário do Windows.\n\n%@',
            name,
            path,
          ),
        };
  return confirm({ ...question, confirm: t('Abrir mesmo assim'), danger: true });
}

export function openPath(path: string): Promise<boolean> {
  return confirmedOpen((confirmed) => native().openPath(path, confirmed));
}

export function showInFolder(path: string): Promise<boolean> {
  return confirmedOpen((confirmed) => native().showInFolder(path, confirmed));
}

export function openAttachment(workspace: string, node: string): Promise<boolean> {
  return confirmedOpen((confirmed) => native().openAttachment(workspace, node, confirmed));
}
