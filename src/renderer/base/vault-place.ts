// Where the system has no vault of its own, secrets lie in an encrypted file, and no text may promise anything else.
import { parseVaultState } from '../../shared/machine-records.ts';
import { report } from '../../shared/report.ts';
import { api } from './api.ts';

/** As the engine last told it. */
let isSealed = false;

/** `el` tells that a secret is kept in the system's vault; it says `sealed` instead once it is known that there is none. */
export function orSealed<T extends HTMLElement>(el: T, sealed: string): T {
  const tell = (): void => {
    if (isSealed) el.textContent = sealed;
  };
  const look = async (): Promise<void> => {
    const reply = await api.request('vault.state', {});
    if ('ok' in reply) isSealed = !parseVaultState(reply.ok).keyring;
    tell();
  };
  tell();
  look().catch(report);
  return el;
}
