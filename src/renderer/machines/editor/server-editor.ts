// The sheet in which a server of the server book is made or edited. What it sends is the whole record, and beside it only
// the secrets that were typed in this editing.

import type { SecretKind } from '../../../shared/bridge.ts';
import { parseServerTest, type Server, type ServerTest } from '../../../shared/machine-records.ts';
import { asPrinted } from '../../../shared/said.ts';
import type { EngineApi } from '../../base/api.ts';
import { parsed, saidText } from '../../base/engine-text.ts';
import { t } from '../../base/i18n.ts';
import { h } from '../../ui/element.ts';
import { button } from '../../ui/forms.ts';
import { ICONS } from '../../ui/icons.ts';
import { markup } from '../../ui/markup.ts';
import { Sheet } from '../../ui/sheet.ts';
import { tip } from '../../ui/tip.ts';
import type { ServerBook } from '../book.ts';
import { keyWaits, trustHostKey } from '../host-key.ts';
import { confirmSecret, type SecretQuestion } from './confirm-secret.ts';
import { ServerForm } from './form.ts';
import { offerOwnerPrompt } from './owner-prompt.ts';
import { ServerVault } from './vault.ts';

/**
 * Ties the sheet, the form and the vault together. Save and test both run through alone and
 * persist, so a test works on the stored record too, and closing the sheet is what ends an open
 * question and the vault's listeners and timers.
 */
export class ServerEditor {
  private readonly api: EngineApi;
  private readonly book: ServerBook;
  private readonly sheet: Sheet;
  private readonly vault: ServerVault;
  private readonly form: ServerForm;
  private readonly error = h('div', 'kest-note warn server-error');
  private readonly result = h('div', 'test-result');
  private readonly tester = button(t('Testar conexão'), 'secondary', () => void this.test(), 'test');
  private readonly saver = button(t('Salvar'), 'primary primary-action', () => void this.save(), 'save');
  private readonly leave = button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel');
  private id: string;
  private alias: string;
  private busy = false;
  private question: SecretQuestion | null = null;

  /** null makes a new server, in the group when one is given. */
  constructor(api: EngineApi, book: ServerBook, server: Server | null, group: string | null = null) {
    this.api = api;
    this.book = book;
    // A new server has its id before the engine knows of it. It stays the same between saves
    // unless the engine's reply names another, so a save after a test sends the same server and
    // not a second one.
    this.id = server?.id ?? crypto.randomUUID().toUpperCase();
    this.alias = server?.alias ?? '';
    this.sheet = new Sheet({
      icon: ICONS.server,
      title: server ? t('Editar servidor') : t('Novo servidor'),
      width: 600,
      ink: true,
      name: 'server-editor',
      onSubmit: () => void this.save(),
      onClose: () => this.closed(),
    });
    // The form needs the vault, so the vault is made first and gets functions in place of values:
    // the form does not exist yet, and the id and the name can change while the editor is open.
    this.vault = new ServerVault(
      api,
      {
        id: () => this.id,
        name: () => this.shownName,
        isOpen: () => this.sheet.isOpen,
        redraw: () => this.form.auth.draw(),
        confirm: (kind, copy) => this.confirm(kind, copy),
      },
      {
        auth: server?.auth ?? null,
        keyInVault: server?.keyInVault ?? false,
        hasSecret: server?.hasSecret ?? false,
      },
    );
    this.form = new ServerForm(this.vault, book, server, group);

    this.error.role = 'alert';
    this.error.hidden = true;
    this.result.role = 'status';
    this.result.hidden = true;
    this.tester.insertAdjacentHTML('afterbegin', markup(ICONS.plug));
    this.sheet.body.append(...this.form.sections);
    this.sheet.body.after(this.error);
    this.sheet.footerLeft.append(this.tester, this.result);
    this.sheet.footerRight.append(this.leave, this.saver);
    const showAddress = () => this.sheet.setSubtitle(this.form.address);
    this.form.onAddress(showAddress);
    showAddress();
    // For a new server there is nothing in the vault to ask about.
    if (server) void this.vault.load();
  }

  open(): this {
    this.vault.watch();
    this.sheet.open(this.form.name);
    return this;
  }

  private get shownName(): string {
    return this.form.name.value.trim() || this.alias;
  }

  /**
   * An empty text takes the last complaint away, which persist needs once the form is in order.
   * Old marks go before the new one is set, so at most one control is marked.
   */
  private showProblem(text: string, control?: HTMLElement): void {
    this.error.textContent = text;
    this.error.hidden = text === '';
    for (const marked of this.sheet.body.querySelectorAll('.invalid')) marked.classList.remove('invalid');
    control?.classList.add('invalid');
    control?.focus();
  }

  /** True when the engine has the server as it stands here. */
  private async persist(): Promise<boolean> {
    const { form, vault } = this;
    const { problem } = form;
    this.showProblem(problem?.text ?? '', problem?.control);
    if (problem) return false;

    const { hasSecret } = vault.saved;
    // The settings come without id, alias and hasSecret, so spreading them last leaves these three
    // as the editor knows them.
    const server: Server = { id: this.id, alias: this.alias, hasSecret, ...form.settings };
    const secret = form.secrets;
    const given = Object.keys(secret) as SecretKind[];
    const reply = await this.api.request('server.save', { server, ...(given.length > 0 && { secret }) });
    if ('err' in reply) {
      this.showProblem(t('O motor não salvou o servidor: %@', reply.err.msg));
      return false;
    }
    const { id } = reply.ok as { id?: unknown };
    if (typeof id === 'string' && id) this.id = id;
    // Only after the engine has accepted the record: a failed save keeps the typed secrets in
    // their fields. Marked as stored, they let the emptied fields pass the next check.
    if (given.length > 0) {
      vault.stored(given);
      form.auth.clearSecrets();
    }
    await this.book.load();
    const saved = this.book.byId(this.id);
    // A new server was sent with an empty alias, and the reloaded book tells which one it has now.
    if (saved) this.alias = saved.alias;
    // Set before the vault loads again, because load looks here to decide whether to ask for a
    // public key. If the book lacks the record, an earlier secret or one just sent is enough for
    // hasSecret.
    vault.saved = {
      auth: server.auth,
      keyInVault: server.keyInVault,
      hasSecret: saved?.hasSecret ?? (hasSecret || given.length > 0),
    };
    form.auth.draw();
    await vault.load();
    return true;
  }

  private async save(): Promise<void> {
    await this.alone(async () => {
      // Counted before persist, which empties the fields; afterwards the answer would be no.
      const withSecret = Object.keys(this.form.secrets).length > 0;
      if (!(await this.persist())) return;
      this.sheet.close();
      // Not awaited, so the save is over while the person thinks about the offer.
      if (withSecret) void offerOwnerPrompt(this.api, this.vault.state, (text) => this.book.onError?.(text));
    });
  }

  private async test(): Promise<void> {
    await this.alone(async () => {
      this.showResult(t('Conectando…'));
      // The engine tests by id what it has stored, so the form is saved first. If that fails, the
      // complaint is already on screen and the line with the result goes away.
      if (!(await this.persist())) {
        this.result.hidden = true;
        return;
      }
      // The record is saved by now, so leaving no longer cancels it.
      this.leave.textContent = t('Fechar');
      let outcome = await this.connect();
      // Each yes to a key leads to another attempt: two unknown servers on the way mean two
      // questions and three connections. A no, a closed sheet or an outcome without a key ends it.
      while (outcome.hostKey && this.sheet.isOpen) {
        this.showResult(unconfirmed(outcome));
        if (!(await trustHostKey(this.api, outcome.hostKey, (text) => this.book.onError?.(text)))) break;
        this.showResult(t('Conectando…'));
        outcome = await this.connect(); // perhaps to the next server on the way, whose key is new too
      }
      const fallback = outcome.ok ? t('Conectado') : t('Não conectou');
      // After a no the outcome still carries the key, so the line says that the key waits, and it
      // is not marked as done.
      this.showResult(
        unconfirmed(outcome) || (outcome.message && saidText(outcome.message)) || fallback,
        outcome.ok && !outcome.hostKey,
      );
    });
  }

  /**
   * A refused request becomes an outcome like a failed connection, so that test has one kind to
   * deal with.
   */
  private async connect(): Promise<ServerTest> {
    const reply = parsed(await this.api.request('server.test', { id: this.id }), parseServerTest);
    return 'err' in reply ? { ok: false, message: asPrinted(reply.err.msg) } : reply.ok;
  }

  /** One save or test at a time. */
  private async alone(run: () => Promise<void>): Promise<void> {
    // Needed beside the disabled buttons, since the sheet's own submit calls save without them. A
    // second call is dropped, not queued.
    if (this.busy) return;
    const setBusy = (busy: boolean) => {
      this.busy = this.saver.disabled = this.tester.disabled = busy;
    };
    const pressed = document.activeElement as HTMLElement;
    setBusy(true);
    // Frees the buttons also when the run throws.
    await run().finally(() => setBusy(false));
    if (document.activeElement === document.body) pressed.focus(); // a button that is off has no keyboard
  }

  private showResult(text: string, ok?: boolean): void {
    // Without ok the line is neutral, as it is during an attempt.
    const [look, icon] = ok === undefined ? ['', ''] : ok ? [' done', ICONS.check] : [' failed', ICONS.alert];
    this.result.hidden = false;
    this.result.className = `test-result${look}`;
    this.result.innerHTML = markup(icon);
    this.result.append(h('span', '', text));
    tip(this.result, { title: text });
  }

  private async confirm(kind: SecretKind, copy: boolean): Promise<boolean> {
    // Kept while it is open, so that closing the editor can answer it with no and the vault does
    // not wait on.
    this.question = confirmSecret(this.sheet, kind, copy, this.shownName);
    const agreed = await this.question.answer;
    this.question = null;
    return agreed;
  }

  private closed(): void {
    this.question?.cancel();
    this.vault.dispose();
  }
}

const unconfirmed = ({ hostKey }: ServerTest) => (hostKey ? keyWaits(hostKey) : '');
