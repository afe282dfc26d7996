// The sheet in which a server of the server book is made or edited. What it sends is the whole record, and beside it only
// the secrets that were typed in this editing.

import type { SecretKind } from '../shared/bridge.ts';
import { parseServerTest, type Server, type ServerTest } from '../shared/machine-records.ts';
import { ProtocolError } from '../shared/validate.ts';
import type { EngineApi } from './api.ts';
import { has } from './features.ts';
import { trustHostKey } from './host-key.ts';
import { t } from './i18n.ts';
import { AuthArea } from './server-editor/auth-area.ts';
import { confirmSecret, type SecretQuestion } from './server-editor/confirm-secret.ts';
import { parseEnvironment } from './server-editor/environment.ts';
import { type Auth, ServerVault } from './server-editor/vault.ts';
import { serverAddress, type ServerBook, serverGroupNames, serverName, serversInGroups } from './servers.ts';
import { h, listen } from './ui/element.ts';
import { button, type Choice, field, Picker, row, section, textArea, textInput, Toggle } from './ui/forms.ts';
import { ICONS } from './ui/icons.ts';
import { markup } from './ui/markup.ts';
import { Sheet } from './ui/sheet.ts';
import { tip } from './ui/tip.ts';

/**
 * The prefix keeps group names apart from the two fixed values of the picker: a group that is
 * called "new" has the value "g:new", and "" stands for no group.
 */
const GROUP = 'g:';
const NEW_GROUP = 'new';
const HIGHEST_PORT = 65535;

/**
 * A kind that is absent was not typed, and is then not sent.
 */
type Secrets = Partial<Record<SecretKind, string>>;

/**
 * Holds the form of one server and the steps around it. Saving and testing both go through
 * persist(), which checks the fields, sends record() and secrets(), and then takes over the id,
 * the alias and the state of the secrets from the engine and the book. A test therefore saves
 * first. The vault object reads the id and the name live from here and asks back for redraws and
 * confirmations. One instance serves one opening: closed() disposes of the vault.
 */
export class ServerEditor {
  private readonly api: EngineApi;
  private readonly book: ServerBook;
  private readonly sheet: Sheet;
  /**
   * May change after a save, if the engine answers with another id. Code that needs it later has
   * to read it anew.
   */
  private id: string;
  private alias: string;
  private busy = false;
  /**
   * The confirmation that is waiting for an answer, kept so that closing the sheet can cancel it.
   */
  private question: SecretQuestion | null = null;

  private readonly name: HTMLInputElement;
  private readonly group: Picker;
  private readonly newGroup = textInput({ name: 'newGroup', placeholder: t('Produção') });
  private readonly host: HTMLInputElement;
  private readonly port: HTMLInputElement;
  private readonly user: HTMLInputElement;
  private readonly jump: Picker;
  private readonly vault: ServerVault;
  private readonly auth: AuthArea;
  private readonly forwardAgent: Toggle;
  private readonly production: Toggle;
  private readonly trusted: Toggle;
  private readonly environment: HTMLTextAreaElement;

  private readonly error = h('div', 'kest-note warn server-error');
  private readonly result = h('div', 'test-result');
  private readonly tester: HTMLButtonElement;
  private readonly saver: HTMLButtonElement;
  private readonly leave: HTMLButtonElement;

  constructor(api: EngineApi, book: ServerBook, server: Server | null, group?: string) {
    this.api = api;
    this.book = book;
    // A new server gets its id here, so the vault and the list of jump servers have one to work
    // with before the first save.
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

    this.name = textInput({ name: 'name', value: server?.name ?? '', placeholder: t('Produção API') });
    // The `group` argument counts only for a new server; an existing one keeps its own, even if
    // that is none.
    const inGroup = server ? server.group : group;
    this.group = new Picker(groupChoices(book), inGroup ? GROUP + inGroup : '', 'group');
    this.host = textInput({
      name: 'host',
      mono: true,
      value: server?.host ?? '',
      placeholder: t('%@ ou %@', '203.0.113.10', 'api.exemplo.com'),
    });
    this.port = textInput({ name: 'port', value: String(server?.port ?? 22), placeholder: '22' });
    this.user = textInput({ name: 'user', mono: true, value: server?.user ?? '', placeholder: 'root' });
    // Takes the id so that the server is not offered as a jump to itself.
    this.jump = new Picker(jumpChoices(book, this.id), server?.jumpServerID ?? '', 'jump');

    // The getters below have the object literal as their `this`, so they need another name for the
    // editor. The arrow functions beside them do not.
    const editor = this;
    this.vault = new ServerVault(
      api,
      {
        // A getter and not a copy, because persist() may change the id after the vault was made.
        get id() {
          return editor.id;
        },
        get name() {
          return editor.name.value.trim() || editor.alias;
        },
        get open() {
          return editor.sheet.isOpen;
        },
        // `auth` is made just after the vault, as it needs it. A redraw asked for while the vault
        // is being constructed would find it undefined.
        redraw: () => this.auth.draw(),
        confirm: (kind, copy) => this.confirm(kind, copy),
      },
      {
        auth: server?.auth ?? null,
        keyInVault: server?.keyInVault ?? false,
        hasSecret: server?.hasSecret ?? false,
      },
    );
    this.auth = new AuthArea(this.vault, {
      auth: (server?.auth ?? 'password') as Auth,
      keyPath: server?.keyPath ?? '',
      keyInVault: server?.keyInVault ?? false,
    });

    this.forwardAgent = new Toggle(
      t('Encaminhar o agente SSH'),
      t('Suas chaves deste computador valem nos saltos e no git do servidor (ForwardAgent).'),
      server?.forwardAgent ?? false,
      'forwardAgent',
    );
    this.production = new Toggle(
      t('Servidor de produção'),
      t('Os agentes pedem sua permissão antes de rodar comandos nos shells daqui.'),
      server?.production ?? false,
      'production',
    );
    this.trusted = new Toggle(
      t('Servidor confiável'),
      t(
        'Os cartões daqui agem nas suas outras máquinas (mensagens, tela, comandos, cópias) sem perguntar. Ligue só em máquinas suas.',
      ),
      server?.trusted ?? false,
      'trusted',
    );
    this.environment = textArea({
      name: 'environment',
      mono: true,
      rows: 2,
      value: server?.environment.join('\n') ?? '',
      placeholder: 'CLAUDE_CONFIG_DIR=/home/eu/.claude-vertex',
    });

    this.tester = button(t('Testar conexão'), 'secondary', () => void this.test(), 'test');
    this.tester.insertAdjacentHTML('afterbegin', markup(ICONS.plug));
    this.saver = button(t('Salvar'), 'primary primary-action', () => void this.save(), 'save');
    this.leave = button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel');
    this.build(server !== null);
    // Only a server that exists is looked up; the id of a new one was made a moment ago.
    if (server) void this.vault.load();
  }

  open(): this {
    // The counterpart is dispose() in closed().
    this.vault.watch();
    this.sheet.open(this.name);
    return this;
  }

  private build(exists: boolean): void {
    const newGroup = field(t('Nome do grupo'), this.newGroup).el;
    // Shown only while the picker stands at the entry for a new group.
    newGroup.hidden = true;
    this.group.onChange = (value) => {
      newGroup.hidden = value !== NEW_GROUP;
      if (!newGroup.hidden) requestAnimationFrame(() => this.newGroup.focus()); // the picker takes the focus back first
    };
    const port = field(t('Porta'), this.port).el;
    port.classList.add('narrow');
    const lines = field(t('Variáveis de ambiente'), this.environment);
    const advanced: HTMLElement[] = [this.forwardAgent.el, this.production.el];
    // Without the feature the switch is not shown, but it still holds the server's value, and
    // record() sends that back unchanged.
    if (has('trustedServers')) advanced.push(this.trusted.el);
    advanced.push(lines.el);
    // The alias is shown for reading and copying; record() sends back the one the book gave, not
    // this field.
    if (exists) {
      const alias = textInput({ name: 'alias', mono: true, value: this.alias });
      alias.readOnly = true;
      advanced.push(field(t('Nome no ssh'), alias).el);
    }

    this.error.role = 'alert';
    this.error.hidden = true;
    this.result.role = 'status';
    this.result.hidden = true;
    this.sheet.body.append(
      section(
        t('Conexão'),
        row(field(t('Nome'), this.name).el, field(t('Grupo'), this.group.el).el),
        newGroup,
        row(field(t('Host ou IP'), this.host).el, port),
        row(field(t('Usuário'), this.user).el, field(t('Saltar por'), this.jump.el).el),
      ),
      section(t('Autenticação'), this.auth.auth.el, this.auth.el),
      section(t('Avançado'), ...advanced),
      this.error,
    );
    this.sheet.footerLeft.append(this.tester, this.result);
    this.sheet.footerRight.append(this.leave, this.saver);

    // Lines in the wrong form do not block saving: the note names them, and record() sends only
    // the valid ones.
    const environmentNote = () => {
      const { invalid } = parseEnvironment(this.environment.value);
      lines.note.textContent = invalid.length
        ? t('Ignoradas (não estão no formato NOME=valor): %@', invalid.join(', '))
        : t('Uma por linha, NOME=valor. Valem em todo terminal aberto neste servidor (e vão no SetEnv do ssh).');
      lines.note.classList.toggle('warn', invalid.length > 0);
      lines.note.hidden = false;
    };
    listen(this.environment, 'input', environmentNote);
    // Run once by hand, because setting a value in code fires no input event and the note should
    // be there from the start.
    environmentNote();
    for (const input of [this.host, this.port, this.user]) listen(input, 'input', () => this.showAddress());
    this.showAddress();
  }

  private showAddress(): void {
    const host = this.host.value.trim();
    // The port has its own place in the subtitle, so the address gets a fixed 22 and not the typed
    // one.
    const address = serverAddress({ user: this.user.value.trim(), host, port: 22 });
    // Only a display, so a port that is no number is shown as 22 here, while problem() refuses it.
    // An empty host clears the subtitle.
    this.sheet.setSubtitle(host && t('%@ · porta %@', address, Number(this.port.value) || 22));
  }

  /** The first thing that keeps the server from being saved. */
  private problem(): { text: string; control: HTMLElement } | null {
    const { auth, vault } = this;
    const empty = (input: { value: string }) => input.value.trim() === '';
    // An empty field means 22. "abc" becomes NaN and "22.5" is no integer, so both are refused.
    // "0" is a non-empty text and therefore stays 0, which is out of range.
    const port = Number(this.port.value.trim() || 22);
    const byPassword = auth.way === 'password';
    const byFile = auth.way === 'key' && !auth.pasted;
    // In the order in which they are reported: the first that fails is the one shown. An empty
    // password or pasted key is let through if the vault holds one already, since its text is not
    // put back into the field. The password is not trimmed, as spaces may belong to it.
    const checks: [fails: boolean, text: string, control: HTMLElement][] = [
      [empty(this.name), t('Dê um nome ao servidor.'), this.name],
      [empty(this.host), t('Digite o host ou o IP.'), this.host],
      [!Number.isInteger(port) || port < 1 || port > HIGHEST_PORT, t('A porta vai de 1 a 65535.'), this.port],
      [empty(this.user), t('Digite o usuário.'), this.user],
      [
        byPassword && !auth.password.value && !vault.holds('password', 'password'),
        t('Digite a senha do servidor.'),
        auth.password,
      ],
      [
        auth.pasted && empty(auth.privateKey) && !vault.holds('privateKey', 'key'),
        t('Cole a chave privada.'),
        auth.privateKey,
      ],
      [byFile && empty(auth.keyPath), t('Digite o caminho da chave.'), auth.keyPath],
      [this.group.value === NEW_GROUP && empty(this.newGroup), t('Dê um nome ao grupo.'), this.newGroup],
    ];
    const found = checks.find(([fails]) => fails);
    return found ? { text: found[1], control: found[2] } : null;
  }

  private record(): Server {
    const { auth, group } = this;
    // The group is cut out of the picker's value: "g:Loja" gives "Loja", while "" gives "" and so
    // null. A key path goes along only if the key is a file; with a pasted key it is null.
    // `hasSecret` repeats the last known state and does not count what was typed just now.
    return {
      id: this.id,
      alias: this.alias,
      name: this.name.value.trim(),
      group: group.value === NEW_GROUP ? this.newGroup.value.trim() : group.value.slice(GROUP.length) || null,
      host: this.host.value.trim(),
      port: Number(this.port.value.trim() || 22),
      user: this.user.value.trim(),
      auth: auth.way,
      keyPath: auth.way === 'key' && !auth.pasted ? auth.keyPath.value.trim() : null,
      keyInVault: auth.pasted,
      hasSecret: this.vault.saved.hasSecret,
      jumpServerID: this.jump.value || null,
      environment: parseEnvironment(this.environment.value).valid,
      forwardAgent: this.forwardAgent.on,
      production: this.production.on,
      trusted: this.trusted.on,
    };
  }

  /** What was typed for the chosen way of entering. It travels to the engine's vault and nowhere else. */
  private secrets(): Secrets {
    // Only the chosen way counts: a password typed before switching to a key stays behind.
    const { way, pasted, password, privateKey, passphrase } = this.auth;
    const key = privateKey.value.trim();
    // Spreading false or an empty text adds nothing, so empty fields leave no key. The private key
    // is trimmed and ends in exactly one line break, however it was pasted; password and
    // passphrase go out as typed. A passphrase belongs to a pasted key as well as to a key file.
    return {
      ...(way === 'password' && password.value && { password: password.value }),
      ...(pasted && key && { privateKey: `${key}\n` }),
      ...(way === 'key' && passphrase.value && { passphrase: passphrase.value }),
    };
  }

  /**
   * An empty text without a control clears the message and the mark of the time before.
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
    const problem = this.problem();
    // Called without a problem too, so that an earlier message does not stay up while the save
    // runs.
    this.showProblem(problem?.text ?? '', problem?.control);
    if (problem) return false;

    const server = this.record();
    const secret = this.secrets();
    const given = Object.keys(secret) as SecretKind[];
    // Without typed secrets the `secret` key is left out altogether, which is how a save of other
    // fields says nothing about them.
    const reply = await this.api.request('server.save', { server, ...(given.length > 0 && { secret }) });
    // The typed secrets stay in their fields, so the person can try again without typing them
    // anew.
    if ('err' in reply) {
      this.showProblem(t('O motor não salvou o servidor: %@', reply.err.msg));
      return false;
    }
    const { id } = reply.ok as { id?: unknown };
    // Has to come before the look into the book below and before a following test, as both go by
    // this id.
    if (typeof id === 'string' && id) this.id = id;
    if (given.length > 0) {
      // Told to the vault before the fields are emptied. At the next save problem() finds them
      // empty and relies on the vault holding the secrets; emptying also keeps them from being
      // sent twice.
      this.vault.stored(given);
      this.auth.clearSecrets();
    }
    await this.book.load();
    // Only after the reload does the book have the record as the engine wrote it, with its alias.
    const saved = this.book.byId(this.id);
    if (saved) this.alias = saved.alias;
    // If the book does not list the server after the reload, what was just sent decides: there is
    // a secret if there was one before or one was given.
    this.vault.saved = {
      auth: server.auth,
      keyInVault: server.keyInVault,
      hasSecret: saved?.hasSecret ?? (server.hasSecret || given.length > 0),
    };
    // Drawn at once from the new state, ahead of the vault's own load.
    this.auth.draw();
    await this.vault.load();
    return true;
  }

  private async save(): Promise<void> {
    await this.alone(async () => {
      if (await this.persist()) this.sheet.close();
    });
  }

  private async test(): Promise<void> {
    await this.alone(async () => {
      this.showResult(t('Conectando…'));
      // The engine tests by id, so it has to have the record as typed. If that fails, the form
      // shows the reason and the "connecting" line goes away.
      if (!(await this.persist())) {
        this.result.hidden = true;
        return;
      }
      // The server is saved by now, and leaving the sheet would no longer take that back, so the
      // button stops saying "cancel".
      this.leave.textContent = t('Fechar');
      let outcome = await this.connect();
      // The connection may take a while. If the sheet was closed meanwhile, nobody is asked about
      // the host key.
      if (outcome.hostKey && this.sheet.isOpen) {
        this.showResult(unconfirmed(outcome));
        // One more try after the key was accepted. If it is declined, the first outcome stands and
        // is shown below as unconfirmed.
        if (await trustHostKey(this.api, outcome.hostKey, (text) => this.book.onError?.(text))) {
          this.showResult(t('Conectando…'));
          outcome = await this.connect();
        }
      }
      const fallback = outcome.ok ? t('Conectado') : t('Não conectou');
      // An unconfirmed key goes before the engine's message, and that before the general words.
      // With a host key still open the result is marked as failed, even if `ok` is true.
      this.showResult(unconfirmed(outcome) || outcome.message || fallback, outcome.ok && !outcome.hostKey);
    });
  }

  private async connect(): Promise<ServerTest> {
    const reply = await this.api.request('server.test', { id: this.id });
    // A refused request and an unreadable reply both become a failed test with a message, so
    // test() has one kind of result to show. Other errors are passed on.
    if ('err' in reply) return { ok: false, message: reply.err.msg };
    try {
      return parseServerTest(reply.ok);
    } catch (error) {
      if (error instanceof ProtocolError) return { ok: false, message: error.message };
      throw error;
    }
  }

  /** One save or test at a time. */
  private async alone(run: () => Promise<void>): Promise<void> {
    // The flag is needed beside the disabled buttons, because the sheet's onSubmit calls save()
    // directly.
    if (this.busy) return;
    const setBusy = (busy: boolean) => {
      this.busy = this.saver.disabled = this.tester.disabled = busy;
    };
    setBusy(true);
    // Also after an error, or both buttons would stay disabled. The error itself still reaches the
    // caller.
    await run().finally(() => setBusy(false));
  }

  /**
   * Without `ok` the test is still running or waits for an answer: no icon and no colour.
   */
  private showResult(text: string, ok?: boolean): void {
    this.result.hidden = false;
    this.result.className = `test-result${ok === undefined ? '' : ok ? ' done' : ' failed'}`;
    // Replaces the old content, so it has to come before the text is appended.
    this.result.innerHTML = markup(ok === undefined ? '' : ok ? ICONS.check : ICONS.alert);
    this.result.append(h('span', 'cut', text));
    // The line may be cut off, so the tip carries the whole text.
    tip(this.result, { title: text });
  }

  private async confirm(kind: SecretKind, copy: boolean): Promise<boolean> {
    this.question = confirmSecret(this.sheet, kind, copy, this.name.value.trim() || this.alias);
    // Closing the sheet meanwhile reaches the question through the field, see closed().
    const agreed = await this.question.answer;
    this.question = null;
    return agreed;
  }

  private closed(): void {
    this.question?.cancel();
    this.vault.dispose();
  }
}

/**
 * Empty when there is no open key, so that the `||` chain in test() goes on to the message.
 */
const unconfirmed = ({ hostKey }: ServerTest) =>
  hostKey ? t('A chave de %@ ainda não foi confirmada.', hostKey.name) : '';

function groupChoices(book: ServerBook): Choice[] {
  return [
    { value: '', label: t('Sem grupo') },
    ...serverGroupNames(book).map((name) => ({ value: GROUP + name, label: name })),
    { value: NEW_GROUP, label: t('Novo grupo…') },
  ];
}

function jumpChoices(book: ServerBook, self: string): Choice[] {
  // A new server's id is not in the book yet, so nothing is left out for it.
  const others = serversInGroups(book).filter(({ server }) => server.id !== self);
  return [
    { value: '', label: t('Nenhum (conexão direta)') },
    ...others.map(({ server, group }) => ({
      value: server.id,
      label: serverName(server),
      ...(group !== null && { group }),
    })),
  ];
}
