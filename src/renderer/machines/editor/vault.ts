// What the engine's vault holds for one server, and the secrets that are on screen for a moment. Until the vault has
// answered, the saved settings tell what it probably holds.
//
// A secret is shown only after the owner of the computer has agreed, which the main process sees to. It goes after 30
// seconds, and at once when the window loses the focus, the screen locks or the editor closes.

import type { SecretAnswer, SecretKind } from '../../../shared/bridge.ts';
import { Disposers } from '../../../shared/disposers.ts';
import {
  parsePublicKey,
  parseServerSecretKinds,
  parseVaultState,
  type SecretKinds,
  type VaultState,
} from '../../../shared/machine-records.ts';
import { ProtocolError } from '../../../shared/validate.ts';
import type { EngineApi } from '../../base/api.ts';
import { reasonText } from '../../base/engine-text.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { listen } from '../../ui/element.ts';

export type Auth = 'password' | 'key' | 'system';
export type Anchor = SecretKind | 'publicKey' | 'keyPath';

const REVEAL_MS = 30_000;
const MARK_MS = 2000;
const NOTICE_MS = 4000;

/** Whoever inspects the window may set another time. */
function revealMs(): number {
  const { __kestRevealMs: set } = window as { __kestRevealMs?: unknown };
  return typeof set === 'number' && set > 0 ? set : REVEAL_MS;
}

export interface VaultHost {
  id(): string;
  /** The server's, for the owner's prompt. */
  name(): string;
  isOpen(): boolean;
  redraw(): void;
  /** Asks in the window, where the system has no prompt of its own. */
  confirm(kind: SecretKind, copy: boolean): Promise<boolean>;
}

export interface SavedAuth {
  auth: string | null;
  keyInVault: boolean;
  hasSecret: boolean;
}

export class ServerVault {
  readonly canReveal = has('serverSecrets');
  publicKey: string | null = null;
  fetching: SecretKind | null = null;
  /** Why the last wish to see or copy a secret gave nothing. */
  note: { kind: SecretKind; text: string; warn: boolean } | null = null;
  copied: SecretKind | null = null;
  notice: { anchor: Anchor; text: string } | null = null;
  saved: SavedAuth;
  /** Where this computer keeps secrets, and how it asks before they are shown. Null until the engine has told. */
  state: VaultState | null = null;
  private kinds: SecretKinds | null = null;
  /** Known to be missing, or about to be replaced, whatever the vault answers later. */
  private readonly gone = new Set<SecretKind>();
  private readonly revealed = new Map<SecretKind, { value: string; timer: number }>();
  private readonly api: EngineApi;
  private readonly host: VaultHost;
  private readonly owned = new Disposers();
  private markTimer = 0;
  private noticeTimer = 0;

  constructor(api: EngineApi, host: VaultHost, saved: SavedAuth) {
    this.api = api;
    this.host = host;
    this.saved = saved;
  }

  watch(): void {
    if (!this.canReveal) return;
    this.owned.add(listen(window, 'blur', () => this.hideAll()));
    this.owned.add(native().onSecretsHide(() => this.hideAll()));
    void this.look();
  }

  dispose(): void {
    this.owned.dispose();
    this.forgetShown();
    clearTimeout(this.markTimer);
    clearTimeout(this.noticeTimer);
    if (this.canReveal) void this.api.request('owner.forget', {});
  }

  private async look(): Promise<void> {
    this.state = await this.read('vault.state', {}, parseVaultState);
    if (this.state && this.host.isOpen()) this.host.redraw();
  }

  /** Asks what the vault holds. Silence leaves the guess standing. */
  async load(): Promise<void> {
    if (!this.canReveal) return;
    const id = this.host.id();
    const kinds = await this.read('server.secrets', { id }, parseServerSecretKinds);
    if (!kinds) return;
    this.kinds = kinds;
    this.publicKey = null;
    if (this.saved.auth === 'key' && this.saved.keyInVault) {
      this.publicKey = await this.read('server.publicKey', { id }, parsePublicKey);
    }
    this.host.redraw();
  }

  /** Whether the vault holds that secret for the way of entering that is chosen now. */
  holds(kind: SecretKind, auth: Auth): boolean {
    if (auth !== (kind === 'password' ? 'password' : 'key') || this.gone.has(kind)) return false;
    if (this.kinds) return this.kinds[kind];
    const { saved } = this;
    return saved.hasSecret && saved.auth === auth && (kind === 'password' || saved.keyInVault);
  }

  /** The vault has just been given these. */
  stored(kinds: readonly SecretKind[]): void {
    for (const kind of kinds) {
      this.gone.delete(kind);
      if (this.kinds) this.kinds = { ...this.kinds, [kind]: true };
    }
  }

  /** The person wants to give another one. */
  replace(kind: SecretKind): void {
    this.forgetShown();
    this.gone.add(kind);
  }

  shown(kind: SecretKind): string | undefined {
    return this.revealed.get(kind)?.value;
  }

  hide(kind: SecretKind): void {
    const shown = this.revealed.get(kind);
    if (!shown) return;
    clearTimeout(shown.timer);
    this.revealed.delete(kind);
    this.host.redraw();
  }

  /** Another way of entering was chosen: nothing of the last one stays on screen. */
  forgetShown(): void {
    for (const { timer } of this.revealed.values()) clearTimeout(timer);
    this.revealed.clear();
    this.note = null;
  }

  private hideAll(): void {
    if (this.revealed.size === 0) return;
    this.forgetShown();
    this.host.redraw();
  }

  async fetch(kind: SecretKind, copy: boolean, confirmed = false): Promise<void> {
    if (this.fetching || !this.canReveal) return;
    this.note = null;
    this.fetching = kind;
    this.host.redraw();
    const answer = await this.ask(kind, copy, confirmed);
    this.fetching = null;
    if (!this.host.isOpen()) return;
    if ('needsConfirm' in answer) {
      this.host.redraw();
      const agreed = await this.host.confirm(kind, copy);
      if (!this.host.isOpen()) return;
      if (agreed) return this.fetch(kind, copy, true);
      this.cancelled(kind, copy);
    } else if ('value' in answer) this.show(kind, answer.value);
    else if ('copied' in answer) this.markCopied(kind);
    else if ('cancelled' in answer) this.cancelled(kind, copy);
    else if ('missing' in answer) {
      this.gone.add(kind);
      this.note = { kind, text: missingText(kind), warn: true };
    } else this.note = { kind, text: answer.error, warn: true };
    this.host.redraw();
  }

  /** A short word under a field that something of it is on the clipboard. */
  tell(anchor: Anchor, text: string): void {
    this.notice = { anchor, text };
    clearTimeout(this.noticeTimer);
    this.noticeTimer = window.setTimeout(() => {
      this.notice = null;
      this.host.redraw();
    }, NOTICE_MS);
    this.host.redraw();
  }

  private async ask(kind: SecretKind, copy: boolean, confirmed: boolean): Promise<SecretAnswer> {
    const [id, name] = [this.host.id(), this.host.name()];
    const bridge = native();
    try {
      if (copy) return await bridge.copyServerSecret(id, kind, name, confirmed);
      return await bridge.revealServerSecret(id, kind, name, confirmed);
    } catch (error) {
      return { error: reasonText(error) };
    }
  }

  private show(kind: SecretKind, value: string): void {
    clearTimeout(this.revealed.get(kind)?.timer);
    this.revealed.set(kind, { value, timer: window.setTimeout(() => this.hide(kind), revealMs()) });
  }

  private markCopied(kind: SecretKind): void {
    this.copied = kind;
    clearTimeout(this.markTimer);
    this.markTimer = window.setTimeout(() => {
      this.copied = null;
      this.host.redraw();
    }, MARK_MS);
    this.tell(kind, copiedText(kind));
  }

  private cancelled(kind: SecretKind, copy: boolean): void {
    const text = copy ? t('Cancelado: nada foi copiado.') : t('Cancelado: nada foi mostrado.');
    this.note = { kind, text, warn: false };
  }

  private async read<T>(method: string, params: object, parse: (value: unknown) => T): Promise<T | null> {
    const reply = await this.api.request(method, params);
    if ('err' in reply) return null;
    try {
      return parse(reply.ok);
    } catch (error) {
      if (error instanceof ProtocolError) return null;
      throw error;
    }
  }
}

function missingText(kind: SecretKind): string {
  if (kind === 'password') return t('Não achei esta senha no cofre deste computador. Digite de novo para guardar.');
  if (kind === 'privateKey') return t('Não achei esta chave no cofre deste computador. Cole de novo para guardar.');
  return t('Não achei a senha da chave no cofre deste computador. Digite de novo para guardar.');
}

function copiedText(kind: SecretKind): string {
  if (kind === 'password') return t('Senha copiada · sai da área de transferência em 60 s');
  if (kind === 'privateKey') return t('Chave privada copiada · sai da área de transferência em 60 s');
  return t('Senha da chave copiada · sai da área de transferência em 60 s');
}
