// The part of the server editor that changes with the way of entering a server. It is drawn anew with every change; the
// inputs themselves stay the same, with what was typed in them.

import type { SecretKind } from '../../../shared/bridge.ts';
import { currentLanguage, t } from '../../base/i18n.ts';
import { native } from '../../base/native.ts';
import { onWindows } from '../../base/on-windows.ts';
import { drawn, h, listen } from '../../ui/element.ts';
import { button, field, Segmented, textArea, textInput } from '../../ui/forms.ts';
import { hicon, icon, ICONS, cloudIcon } from '../../ui/icons.ts';
import { markup } from '../../ui/markup.ts';
import { showInFolder } from '../../ui/open-guard.ts';
import { tip } from '../../ui/tip.ts';
import type { Anchor, Auth, ServerVault } from './vault.ts';

const KEY_EXAMPLE = '-----BEGIN OPENSSH PRIVATE KEY-----\n…';

export interface AuthStart {
  auth: Auth;
  keyPath: string;
  keyInVault: boolean;
}

export class AuthArea {
  readonly el = h('div', 'auth-area');
  readonly auth: Segmented;
  readonly keyMode: Segmented;
  readonly password = textInput({ name: 'password', secret: true, placeholder: t('Senha do servidor') });
  readonly privateKey = textArea({ name: 'privateKey', mono: true, rows: 4, placeholder: KEY_EXAMPLE });
  readonly keyPath: HTMLInputElement;
  readonly passphrase = textInput({ name: 'passphrase', secret: true, placeholder: t('Se a chave tiver senha') });
  private readonly vault: ServerVault;
  private held: HTMLElement | null = null;
  private readonly placeholders = new Map([this.password, this.passphrase].map((el) => [el, el.placeholder]));

  constructor(vault: ServerVault, { auth, keyPath, keyInVault }: AuthStart) {
    this.vault = vault;
    this.auth = new Segmented(
      [
        { value: 'password', label: t('Senha') },
        { value: 'key', label: t('Chave SSH') },
        { value: 'system', label: t('Padrão do sistema') },
      ],
      auth,
      'auth',
    );
    const fromFile = auth === 'key' && !keyInVault && keyPath !== '';
    this.keyMode = new Segmented(
      [
        { value: 'paste', label: t('Colar chave') },
        { value: 'file', label: t('Arquivo') },
      ],
      fromFile ? 'file' : 'paste',
      'keyMode',
    );
    this.keyPath = textInput({ name: 'keyPath', mono: true, value: keyPath, placeholder: '~/.ssh/id_ed25519' });
    this.auth.onChange = this.keyMode.onChange = () => {
      vault.forgetShown();
      this.draw();
    };
    this.draw();
  }

  get way(): Auth {
    return this.auth.value as Auth;
  }

  get pasted(): boolean {
    return this.way === 'key' && this.keyMode.value === 'paste';
  }

  /**
   * The keyboard stays where it was: in the same input, or on the new button of the same name. One that is off for a moment
   * gets it back later.
   */
  draw(): void {
    const focused = document.activeElement as HTMLElement | null;
    if (focused !== document.body) this.held = this.el.contains(focused) ? focused : null;
    this.el.replaceChildren(...this.content());
    const { el, held } = this;
    const name = held?.getAttribute('name') ?? '';
    const opposite = name.replace(/^(show|hide)-/, (verb) => (verb === 'show-' ? 'hide-' : 'show-'));
    const again = el.contains(held)
      ? held
      : name && el.querySelector<HTMLElement>(`[name=${name}], [name=${opposite}]`);
    if (again) again.focus({ preventScroll: true });
  }

  clearSecrets(): void {
    for (const input of [this.password, this.privateKey, this.passphrase]) input.value = '';
  }

  private content(): HTMLElement[] {
    if (this.way === 'system') {
      const text = t('Usa o que o ssh deste computador já usaria: o agente (ssh-agent) e as chaves padrão em ~/.ssh.');
      return [h('div', 'kest-note', text)];
    }
    if (this.way === 'password') {
      const held = this.vault.holds('password', 'password');
      const notes = [held ? this.kept() : this.stays()];
      if (held && this.vault.canReveal) notes.push(this.askedOnce());
      return [this.secretField('password', t('Senha'), this.password, notes)];
    }
    const held = this.vault.holds('passphrase', 'key');
    return [
      field(t('Chave'), this.keyMode.el).el,
      ...(this.pasted ? this.pastedKey() : [this.keyFile()]),
      this.secretField('passphrase', t('Senha da chave'), this.passphrase, held ? [this.kept()] : []),
    ];
  }

  private pastedKey(): HTMLElement[] {
    const { vault } = this;
    if (!vault.holds('privateKey', 'key')) {
      const { el } = field(t('Chave privada'), this.privateKey, this.stays());
      el.append(...this.remarks('privateKey'));
      return [el];
    }
    return [this.storedKey(), ...(vault.publicKey === null ? [] : [this.publicKeyField(vault.publicKey)])];
  }

  /** The engine seals secrets in a file of its own where the system has no keyring. */
  private get sealed(): boolean {
    return this.vault.state?.keyring === false;
  }

  private place(): string {
    if (this.sealed) return t('Fica cifrada neste computador, que não tem cofre do sistema.');
    return t('Fica no cofre do sistema, nunca no disco.');
  }

  private kept(): string {
    return `${this.place()} ${t('Digite para trocar.')}`;
  }

  private stays(): string {
    if (!this.sealed) return t('Fica só no cofre do sistema e na memória do motor, nunca em arquivo.');
    return t('Este computador não tem cofre do sistema: fica num arquivo cifrado que só a sua conta lê.');
  }

  private askedOnce(): string {
    const { state } = this.vault;
    if (onWindows() || (state && state.prompt !== 'system')) {
      return t('Mostrar e Copiar pedem a sua confirmação uma vez enquanto esta janela estiver aberta.');
    }
    return t('Mostrar e Copiar pedem a sua senha do sistema uma vez enquanto esta janela estiver aberta.');
  }

  private secretField(kind: SecretKind, label: string, input: HTMLInputElement, notes: readonly string[]): HTMLElement {
    const { vault } = this;
    const shown = vault.shown(kind);
    const box = h('div', 'secret-box');
    const { el } = field(label, box);
    if (shown !== undefined) {
      const value = h('output', 'kest-input mono secret-shown', shown);
      listen(value, 'click', () => vault.hide(kind));
      box.append(value, this.tools(kind));
      el.append(note(`${t('Visível · some em 30 s.')} ${this.place()}`));
    } else {
      const held = vault.holds(kind, this.way);
      input.placeholder = held ? '•'.repeat(10) : this.placeholders.get(input)!;
      input.ariaLabel = label;
      box.append(input);
      if (held) {
        const badge = drawn('vault-badge', ICONS.shield);
        badge.append(t('no cofre'));
        box.append(this.tools(kind, badge)); // typing replaces the stored secret: the styles hide these then
      }
      el.append(...notes.map(note));
    }
    el.append(...this.remarks(kind));
    return el;
  }

  private tools(kind: SecretKind, ...before: readonly HTMLElement[]): HTMLElement {
    const { vault } = this;
    const el = h('span', 'secret-tools');
    el.append(...before);
    if (!vault.canReveal) return el;
    const shown = vault.shown(kind) !== undefined;
    const eye = this.tool(`${shown ? 'hide' : 'show'}-${kind}`, shown ? t('Ocultar') : t('Mostrar'), () =>
      shown ? vault.hide(kind) : void vault.fetch(kind, false),
    );
    if (vault.fetching === kind) eye.append(h('span', 'spinner'));
    else eye.innerHTML = markup(cloudIcon('eye', 15));
    const copy = this.tool(`copy-${kind}`, t('Copiar'), () => void vault.fetch(kind, true));
    copy.innerHTML = markup(vault.copied === kind ? icon('check', 15) : hicon('copy', 15));
    el.append(eye, copy);
    return el;
  }

  private tool(name: string, title: string, run: () => void): HTMLButtonElement {
    const el = button('', '', run, name);
    el.className = 'icon-button';
    el.disabled = this.vault.fetching !== null;
    tip(el, { title });
    return el;
  }

  private storedKey(): HTMLElement {
    const { vault } = this;
    const kind = 'privateKey';
    const shown = vault.shown(kind);
    const links = h('span', 'vault-links');
    const busy = vault.fetching !== null;
    if (vault.canReveal) {
      const copied = vault.copied === kind;
      const copy = link(copied ? t('Copiada') : t('Copiar'), `copy-${kind}`, () => void vault.fetch(kind, true));
      if (copied) copy.insertAdjacentHTML('afterbegin', markup(icon('check', 13)));
      copy.disabled = busy;
      const show = link(t('Mostrar'), `show-${kind}`, () => void vault.fetch(kind, false));
      show.disabled = busy;
      if (shown !== undefined)
        links.append(
          link(t('Ocultar'), `hide-${kind}`, () => vault.hide(kind)),
          copy,
        );
      else links.append(vault.fetching === kind ? h('span', 'spinner') : show, copy);
    }
    // other languages say this with another word than switching to something
    const swap = currentLanguage() === 'pt-BR' ? 'Trocar' : t('Trocar a chave');
    links.append(link(swap, 'swapKey', () => this.swapKey()));

    const box = h('div', 'vault-key');
    if (shown === undefined) {
      box.innerHTML = markup(ICONS.shield);
      box.append(h('span', 'grow', t('Guardada no cofre')), links);
    }
    const { el, caption } = field(
      t('Chave privada'),
      shown === undefined ? box : h('pre', 'kest-input area mono', shown),
    );
    if (shown !== undefined) {
      const chip = drawn('vault-badge', cloudIcon('eye', 13));
      chip.append(t('visível · some em 30 s'));
      caption.append(chip);
      el.append(links);
    }
    el.append(...this.remarks(kind));
    return el;
  }

  private swapKey(): void {
    this.vault.replace('privateKey');
    this.draw();
    this.privateKey.focus();
  }

  private publicKeyField(key: string): HTMLElement {
    const box = h('div', 'kest-row');
    const copy = () => {
      native().writeClipboard(key);
      this.vault.tell('publicKey', t('Chave pública copiada'));
    };
    box.append(h('div', 'kest-input mono public-key', key), button(t('Copiar'), 'secondary', copy, 'copy-publicKey'));
    const about = t('É a que vai no authorized_keys do servidor. Copiar não pede confirmação.');
    const { el } = field(t('Chave pública'), box, about);
    el.append(...this.remarks('publicKey'));
    return el;
  }

  private keyFile(): HTMLElement {
    const { keyPath } = this;
    const path = () => keyPath.value.trim();
    const links = h('span', 'vault-links');
    const reveal = link(t('Mostrar na pasta'), 'show-keyFile', () => void showInFolder(path()));
    reveal.insertAdjacentHTML('afterbegin', markup(icon('folder', 13)));
    const copy = link(t('Copiar caminho'), 'copy-keyPath', () => {
      native().writeClipboard(path());
      this.vault.tell('keyPath', t('Caminho copiado'));
    });
    links.append(reveal, copy);
    const update = () => (links.hidden = path() === '');
    keyPath.oninput = update;
    const choose = async () => {
      const chosen = await native().pickKeyFile(t('Usar chave'));
      if (chosen === null) return;
      keyPath.value = chosen;
      update();
    };
    update();
    const box = h('div', 'kest-row');
    box.append(
      keyPath,
      button(t('Escolher…'), 'secondary', () => void choose(), 'choose-key'),
    );
    const { el } = field(t('Arquivo da chave'), box);
    el.append(links, ...this.remarks('keyPath'));
    return el;
  }

  private remarks(anchor: Anchor): HTMLElement[] {
    const { note: about, notice } = this.vault;
    const found: HTMLElement[] = [];
    if (about?.kind === anchor) {
      const el = note(about.text);
      if (about.warn) {
        el.classList.add('warn');
        el.insertAdjacentHTML('afterbegin', markup(ICONS.alert));
      }
      found.push(el);
    }
    if (notice?.anchor === anchor) {
      const el = note(notice.text);
      el.classList.add('done');
      el.insertAdjacentHTML('afterbegin', markup(ICONS.check));
      found.push(el);
    }
    for (const el of found) el.role = 'status';
    return found;
  }
}

const note = (text: string) => h('div', 'kest-note', text);

function link(label: string, name: string, run: () => void): HTMLButtonElement {
  const el = button(label, '', run, name);
  el.className = 'text-link';
  return el;
}
