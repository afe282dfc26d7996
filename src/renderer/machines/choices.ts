import type { ServerBook } from '../../shared/machine-records.ts';
import { LOCAL, type Target } from '../../shared/target.ts';
import { t } from '../base/i18n.ts';
import type { Choice } from '../ui/forms.ts';
import { serverName, serversInGroups } from './book.ts';

/** The machines for a picker: this computer, then every server under the name of its group. */
export function machineChoices(book: ServerBook): Choice[] {
  const servers = serversInGroups(book).map(({ server, group }) => ({
    value: server.alias,
    label: serverName(server),
    ...(group && { group }),
  }));
  return [{ value: '', label: t('Este computador') }, ...servers];
}

/** A picker's value names this computer by the empty text. */
export const machineValue = (target: Target): string => (target.kind === 'host' ? target.alias : '');

export const machineTarget = (value: string): Target => (value === '' ? LOCAL : { kind: 'host', alias: value });
