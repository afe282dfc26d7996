// The controls of the server editor: what they start with, what is wrong with them, and the records that they make.

import type { SecretKind } from '../../../shared/bridge.ts';
import type { Server, ServerBook } from '../../../shared/machine-records.ts';
import { has } from '../../base/features.ts';
import { t } from '../../base/i18n.ts';
import { listen } from '../../ui/element.ts';
import { type Choice, field, Picker, row, section, textArea, textInput, Toggle } from '../../ui/forms.ts';
import { serverAddress, serverGroupNames, serverName, serversInGroups } from '../book.ts';
import { AuthArea } from './auth-area.ts';
import { parseEnvironment } from './environment.ts';
import type { Auth, ServerVault } from './vault.ts';

/**
 * Stands before a group's name in the picker's values, so that no name can be taken for one of the
 * fixed choices: a group called “new” has the value “g:new”, while NEW_GROUP is “new” and no group
 * is the empty string.
 */
const GROUP = 'g:';
const NEW_GROUP = 'new';
const HIGHEST_PORT = 65535;

/**
 * The part of the record that the form answers for. The editor adds the id, the alias and
 * hasSecret when it saves.
 */
export type ServerSettings = Omit<Server, 'id' | 'alias' | 'hasSecret'>;

/** A new server starts with these. */
const FRESH: Pick<Server, 'name' | 'host' | 'port' | 'user' | 'auth'> & Partial<Server> = {
  name: '',
  host: '',
  port: 22,
  user: '',
  auth: 'password',
};

/**
 * Builds its controls once, from the saved record or from FRESH, and reads them again at each
 * question, so the getters tell what stands in the fields at that moment. Ask for the problem
 * before the settings: these pass on a port that is out of range or not a number just as it is.
 */
export class ServerForm {
  readonly name: HTMLInputElement;
  readonly auth: AuthArea;
  readonly sections: readonly HTMLElement[];
  private readonly vault: ServerVault;
  private readonly group: Picker;
  private readonly newGroup = textInput({ name: 'newGroup', placeholder: t('Produção') });
  private readonly host: HTMLInputElement;
  private readonly port: HTMLInputElement;
  private readonly user: HTMLInputElement;
  private readonly jump: Picker;
  private readonly forwardAgent: Toggle;
  private readonly production: Toggle;
  private readonly trusted: Toggle;
  private readonly environment: HTMLTextAreaElement;

  constructor(vault: ServerVault, book: ServerBook, server: Server | null, group: string | null) {
    const start = server ?? FRESH;
    this.vault = vault;
    this.name = textInput({ name: 'name', value: start.name, placeholder: t('Produção API') });
    // The group from outside counts only for a new server. A saved one keeps its own, also when it
    // has none.
    const inGroup = server ? server.group : group;
    this.group = new Picker(groupChoices(book), inGroup ? GROUP + inGroup : '', 'group');
    const example = t('%@ ou %@', '203.0.113.10', t('api.exemplo.com'));
    this.host = textInput({ name: 'host', mono: true, value: start.host, placeholder: example });
    this.port = textInput({ name: 'port', mono: true, value: String(start.port), placeholder: '22' });
    this.user = textInput({ name: 'user', mono: true, value: start.user, placeholder: 'root' });
    this.jump = new Picker(jumpChoices(book, server), start.jumpServerID ?? '', 'jump');
    this.auth = new AuthArea(vault, {
      auth: start.auth as Auth,
      keyPath: start.keyPath ?? '',
      keyInVault: start.keyInVault ?? false,
    });
    this.forwardAgent = new Toggle(
      t('Encaminhar o agente SSH'),
      t('Suas chaves deste computador valem nos saltos e no git do servidor (ForwardAgent).'),
      start.forwardAgent ?? false,
      'forwardAgent',
    );
    this.production = new Toggle(
      t('Servidor de produção'),
      t('Os agentes pedem sua permissão antes de rodar comandos nos shells daqui.'),
      start.production ?? false,
      'production',
    );
    this.trusted = new Toggle(
      t('Servidor confiável'),
      t(
        'Os cartões daqui agem nas suas outras máquinas (mensagens, tela, comandos, cópias) sem perguntar. Ligue só em máquinas suas.',
      ),
      start.trusted ?? false,
      'trusted',
    );
    this.environment = textArea({
      name: 'environment',
      mono: true,
      rows: 2,
      value: start.environment?.join('\n') ?? '',
      placeholder: t('CLAUDE_CONFIG_DIR=/home/eu/.claude-vertex'),
    });
    // Comes last because both builders put controls into the page that must have been made above.
    this.sections = [
      section(t('Conexão'), ...this.connection()),
      section(t('Autenticação'), this.auth.auth.el, this.auth.el),
      section(t('Avançado'), ...this.advanced(server?.alias)),
    ];
  }

  /** Where the server is; empty without a host. */
  get address(): string {
    const host = this.host.value.trim();
    const place = serverAddress({ user: this.user.value.trim(), host, port: 22 });
    // Without a host the whole text is empty. A port that is blank, 0 or not a number reads as 22
    // here, but “70000” appears as typed, since the range is checked only in the problem getter.
    return host && t('%@ · porta %@', place, Number(this.port.value) || 22);
  }

  onAddress(run: () => void): void {
    for (const input of [this.host, this.port, this.user]) listen(input, 'input', run);
  }

  /** The first thing that keeps the server from being saved. */
  get problem(): { text: string; control: HTMLElement } | null {
    const { auth, vault } = this;
    const empty = (input: { value: string }) => input.value.trim() === '';
    const port = this.portNumber;
    const byPassword = auth.way === 'password';
    const byFile = auth.way === 'key' && !auth.pasted;
    // The first row that fails is the one reported, so the order of the rows decides what the
    // person hears first. An empty password or pasted key passes when the vault holds one, which
    // lets a saved server be edited without typing its secret again.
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

  /**
   * Text is trimmed, and the key's path is dropped when the chosen way does not use it: going from
   * a key file to a password saves null. Environment lines in the wrong form are left out here;
   * the note under the field names them while the person types.
   */
  get settings(): ServerSettings {
    const { auth, group } = this;
    // For the group, “g:Produção” loses its two-character prefix and gives “Produção”; the empty
    // choice stays empty and becomes null.
    return {
      name: this.name.value.trim(),
      group: group.value === NEW_GROUP ? this.newGroup.value.trim() : group.value.slice(GROUP.length) || null,
      host: this.host.value.trim(),
      port: this.portNumber,
      user: this.user.value.trim(),
      auth: auth.way,
      keyPath: auth.way === 'key' && !auth.pasted ? auth.keyPath.value.trim() : null,
      keyInVault: auth.pasted,
      jumpServerID: this.jump.value || null,
      environment: parseEnvironment(this.environment.value).valid,
      forwardAgent: this.forwardAgent.on,
      production: this.production.on,
      trusted: this.trusted.on,
    };
  }

  /** What was typed for the chosen way of entering. It travels to the engine's vault and nowhere else. */
  get secrets(): Partial<Record<SecretKind, string>> {
    // Spreading false or an empty string adds no key, so the result names only secrets that were
    // given. The editor counts these keys to learn whether it has any to send.
    const { way, pasted, password, privateKey, passphrase } = this.auth;
    // A pasted key loses the blank space around it and gets one line break at its end. The
    // password and the passphrase go as typed, because a space can be part of them.
    const key = privateKey.value.trim();
    return {
      ...(way === 'password' && password.value && { password: password.value }),
      ...(pasted && key && { privateKey: `${key}\n` }),
      ...(way === 'key' && passphrase.value && { passphrase: passphrase.value }),
    };
  }

  /**
   * A blank field means 22. Anything else goes through Number: “22.5” stays 22.5 and “abc” becomes
   * NaN, and the problem getter refuses both.
   */
  private get portNumber(): number {
    return Number(this.port.value.trim() || 22);
  }

  private connection(): HTMLElement[] {
    const newGroup = field(t('Nome do grupo'), this.newGroup).el;
    // The picker starts on no group or on a prefixed name, never on NEW_GROUP, so the field for
    // the name starts hidden.
    newGroup.hidden = true;
    this.group.onChange = (value) => {
      newGroup.hidden = value !== NEW_GROUP;
      if (!newGroup.hidden) requestAnimationFrame(() => this.newGroup.focus()); // the picker takes the focus back first
    };
    const port = field(t('Porta'), this.port).el;
    port.classList.add('narrow');
    return [
      row(field(t('Nome'), this.name).el, field(t('Grupo'), this.group.el).el),
      newGroup,
      row(field(t('Host ou IP'), this.host).el, port),
      row(field(t('Usuário'), this.user).el, field(t('Saltar por'), this.jump.el).el),
    ];
  }

  private advanced(alias: string | undefined): HTMLElement[] {
    const controls: HTMLElement[] = [this.forwardAgent.el, this.production.el];
    // Without the feature the toggle stays out of the page, but the settings still read it, so the
    // saved value is sent back.
    if (has('trustedServers')) controls.push(this.trusted.el);
    const usual = t(
      'Uma por linha, NOME=valor. Valem em todo terminal aberto neste servidor (e vão no SetEnv do ssh).',
    );
    const lines = field(t('Variáveis de ambiente'), this.environment, usual);
    // Wrong lines, such as “9=x” or one without a sign, are only pointed out. They do not keep the
    // server from being saved.
    const check = () => {
      const { invalid } = parseEnvironment(this.environment.value);
      const ignored = t('Ignoradas (não estão no formato NOME=valor): %@', invalid.join(', '));
      lines.note.textContent = invalid.length > 0 ? ignored : usual;
      lines.note.classList.toggle('warn', invalid.length > 0);
    };
    listen(this.environment, 'input', check);
    // The starting value sets off no input event, so the first check is made by hand.
    check();
    controls.push(lines.el);
    // A new server has no alias to show yet.
    if (alias !== undefined) {
      const name = textInput({ name: 'alias', mono: true, value: alias });
      name.readOnly = true;
      controls.push(field(t('Nome no ssh'), name).el);
    }
    return controls;
  }
}

function groupChoices(book: ServerBook): Choice[] {
  return [
    { value: '', label: t('Sem grupo') },
    ...serverGroupNames(book).map((name) => ({ value: GROUP + name, label: name })),
    { value: NEW_GROUP, label: t('Novo grupo…') },
  ];
}

function jumpChoices(book: ServerBook, self: Server | null): Choice[] {
  // A server cannot be its own jump. For a new one self is null, so nothing is left out.
  const others = serversInGroups(book).filter(({ server }) => server.id !== self?.id);
  return [
    { value: '', label: t('Nenhum (conexão direta)') },
    ...others.map(({ server, group }) => ({
      value: server.id,
      label: serverName(server),
      ...(group !== null && { group }),
    })),
  ];
}
