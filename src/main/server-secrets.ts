// Secrets of servers and accounts on their way between the engine's vault and the person. Pages cannot ask the engine
// for them: this process first has the engine prove that the person at the machine is its owner.
import type { SecretAnswer, SecretKind } from '../shared/bridge.ts';
import { failureText } from '../shared/failure-text.ts';
import type { EngineReply } from '../shared/protocol.ts';
import { obj, optStr, ProtocolError } from '../shared/validate.ts';
import type { Log } from './desktop.ts';
import type { EngineLink } from './engine-link.ts';
import type { SecretClipboard } from './secret-clipboard.ts';
import type { Translate } from './translate.ts';

/** Shown by the system's prompt. */
const REASONS: Readonly<Record<SecretKind, { show: string; copy: string }>> = {
  password: { show: 'mostrar a senha de “%@”', copy: 'copiar a senha de “%@”' },
  privateKey: { show: 'mostrar a chave privada de “%@”', copy: 'copiar a chave privada de “%@”' },
  passphrase: { show: 'mostrar a senha da chave de “%@”', copy: 'copiar a senha da chave de “%@”' },
};

const MAX_KEY = 4096;

export interface SecretServices {
  link: Pick<EngineLink, 'request' | 'mainRequest'>;
  clipboard: SecretClipboard;
  t: Translate;
  log: Log;
  /** Tells the app window to hide every secret it shows. */
  hide(): void;
}

export interface SecretRequest {
  id: unknown;
  kind: unknown;
  name: unknown;
  /** The person has confirmed in the window, on a system without a prompt of its own. */
  confirmed: unknown;
}

export class ServerSecrets {
  private readonly services: SecretServices;

  constructor(services: SecretServices) {
    this.services = services;
  }

  async fetch({ id, kind, name, confirmed }: SecretRequest, copy: boolean): Promise<SecretAnswer> {
    if (typeof id !== 'string' || !id || typeof kind !== 'string' || !Object.hasOwn(REASONS, kind)) {
      return { error: failureText({ code: 'bad_request', msg: 'pedido inválido' }, this.services.t) };
    }
    const { link, clipboard, t } = this.services;
    const server = (typeof name === 'string' && name.trim().slice(0, 120)) || id;
    const reason = t(REASONS[kind as SecretKind][copy ? 'copy' : 'show'], server);
    const owner = await link.mainRequest('owner.verify', { reason, ...(confirmed === true && { inApp: true }) });
    if ('err' in owner)
      return owner.err.code === 'cancelled' ? { cancelled: true } : this.refused('owner.verify', owner);
    if (!isVerified(owner.ok)) return { needsConfirm: true };
    const secret = await link.mainRequest('secret.reveal', { scope: 'server', id, kind });
    if ('err' in secret) return this.refused('secret.reveal', secret);
    const { copied, value } = obj(secret.ok, 'result');
    if (copied === true) {
      await clipboard.remember();
      return { copied };
    }
    if (value === undefined) throw new ProtocolError('result.value: esperava texto');
    const text = optStr(value, 'result.value');
    if (text === null) return { missing: true };
    if (!copy) return { value: text };
    await clipboard.copy(text);
    return { copied: true };
  }

  /** The screen was locked or the machine sleeps: whoever comes back must prove the ownership again. */
  revoke(): void {
    void this.services.link.request('owner.forget');
    this.services.hide();
  }

  async setAccountKey(id: unknown, key: unknown): Promise<EngineReply> {
    const valid = typeof id === 'string' && /^[0-9a-f-]{36}$/i.test(id);
    if (!valid || typeof key !== 'string' || !key.trim() || key.length > MAX_KEY) {
      return { err: { code: 'bad_request', msg: 'conta ou chave inválida' } };
    }
    const reply = await this.services.link.mainRequest('agents.accounts.setKey', { id, key: key.trim() });
    return 'err' in reply ? reply : { ok: {} };
  }

  private refused(method: string, { err }: Extract<EngineReply, { err: unknown }>): SecretAnswer {
    this.services.log(`[cofre] ${method}:`, err.code, err.msg);
    return { error: failureText(err, this.services.t) };
  }
}

/** False: this system has no prompt that could prove the owner. */
function isVerified(answer: unknown): boolean {
  const { ok, available } = obj(answer, 'result');
  if (ok === true) return true;
  if (ok === false && available === false) return false;
  throw new ProtocolError('result.ok: resposta desconhecida');
}
