import type { AgentAccount } from '../../shared/agent-accounts.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { onWindows } from '../base/on-windows.ts';
import { button, Toggle } from '../ui/forms.ts';
import { icon } from '../ui/icons.ts';
import { message, Sheet } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';
import { FilePath } from '../../shared/file-paths.ts';
import type { AgentAccounts } from './accounts.ts';

export function deleteSheet(accounts: AgentAccounts, account: AgentAccount, toast: Toast): Sheet {
  const { id, name, kind, origin, folder, target } = account;
  const created = origin === 'created';
  const sheet = new Sheet({
    icon: icon('trash', 20, { stroke: 1.6 }),
    title: t('Apagar a conta “%@”?', name),
    width: 460,
    name: 'account-delete',
    danger: true,
  });
  const text = [
    t('Os cartões nela voltam para a conta Principal e o agente deles recomeça lá.'),
    ...(kind === 'apiKey' ? [t('A chave sai do cofre.')] : []),
    created
      ? t('A pasta pode ficar (com o login e as conversas) ou ir para a lixeira.')
      : t('A pasta é sua e fica onde está.'),
  ];
  sheet.body.append(message(text.join(' ')));

  const folderToo = new Toggle(t('Apagar também a pasta'), FilePath.fromHome(folder), false, 'delete-folder');
  const isOnWindows = target.kind === 'local' && onWindows();
  if (created && !isOnWindows) sheet.body.append(folderToo.el);

  const remove = async () => {
    confirm.disabled = true;
    const reply = await accounts.request('agents.accounts.delete', { id, deleteFolder: folderToo.on });
    if ('ok' in reply) return sheet.close();
    toast(reply.err.msg, 'error');
    confirm.disabled = false;
  };
  const confirm = button(t('Apagar a conta'), 'danger', () => void remove().catch(report), 'confirm');
  const cancel = button(t('Cancelar'), 'secondary', () => sheet.close(), 'cancel');
  sheet.footerRight.append(cancel, confirm);
  return sheet.open(cancel);
}
