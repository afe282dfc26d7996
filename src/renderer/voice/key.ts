import { fieldsOf } from '../../shared/validate.ts';
import { api } from '../base/api.ts';
import { has } from '../base/features.ts';

/** Whether a key of the speech service is saved. Without an engine there is none. */
export async function keySaved(): Promise<boolean> {
  if (!has('voice')) return false;
  const reply = await api.request('voice.key', {});
  return 'ok' in reply && fieldsOf(reply.ok).saved === true;
}
