// Tells the person that the engine could not go on with their data as it was, and what took its place. It is told at every
// start until they have read it, before anything else asks for them.
import { parseDataLoss, type DataLoss } from '../../shared/data-loss.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { api } from '../base/api.ts';
import { currentLanguage, t } from '../base/i18n.ts';
import { ICONS } from '../ui/icons.ts';
import { ask } from '../ui/sheet.ts';

export async function tellLoss(): Promise<void> {
  const reply = await api.request('data.loss', {});
  const { loss } = fieldsOf('ok' in reply ? reply.ok : null);
  if (loss) await tell(parseDataLoss(loss));
}

async function tell({ kind, aside, copy }: DataLoss): Promise<void> {
  const when = new Intl.DateTimeFormat(currentLanguage(), { dateStyle: 'long', timeStyle: 'short' });
  const now = copy
    ? t('Você continua com a cópia de %@. O que mudou depois dela não está aqui.', when.format(copy))
    : t('Ainda não havia uma cópia: você continua com o que deu para ler.');
  const read = await ask({
    icon: ICONS.warning,
    title: kind === 'newer' ? t('Seus dados são de uma versão mais nova') : t('Seus dados estavam danificados'),
    message: `${now} ${t('Nada foi apagado: os dados de antes estão em %@, com as notas e os arquivos ao lado.', aside)}`,
    name: 'data-lost',
    buttons: [{ label: t('Entendi'), kind: 'primary' }],
  });
  if (read === 0) await api.request('data.lossRead', {});
}
