import {
  ACCOUNT_KINDS,
  accountAgent,
  type AccountAgent,
  type AccountKind,
  type AgentAccount,
} from '../../shared/agent-accounts.ts';
import { report } from '../../shared/report.ts';
import { t } from '../base/i18n.ts';
import { onWindows } from '../base/on-windows.ts';
import { machineTarget } from '../machines/choices.ts';
import { h, listen } from '../ui/element.ts';
import { button, type Choice, field, nameControl, row, Segmented, textInput, Toggle } from '../ui/forms.ts';
import { Sheet } from '../ui/sheet.ts';
import { accountsIcon, agentLabel, folderFor, kindTitle } from './account-texts.ts';
import type { AgentAccounts } from './accounts.ts';
import { machinePicker } from './machine-pickers.ts';

export interface AccountSheetHost {
  readonly accounts: AgentAccounts;
  /** This computer first, with the empty value; servers by their alias. */
  machines(): readonly Choice[];
}

export interface NewAccountOptions {
  readonly machine: string;
  readonly agent?: string;
  /** Stands on the sheet that asked for the account, which goes on when it is there. */
  readonly stacked?: true;
  created(account: AgentAccount): void;
}

export function newAccountSheet(host: AccountSheetHost, options: NewAccountOptions): Sheet {
  return new NewAccount(host, options).sheet;
}

/** How the providers' keys begin. */
const KEY_STARTS: Readonly<Record<AccountAgent, string>> = { claude: 'sk-ant-…', codex: 'sk-…' };

class NewAccount {
  readonly sheet: Sheet;
  private readonly accounts: AgentAccounts;
  private readonly options: NewAccountOptions;
  private readonly machine;
  private readonly agent: Segmented;
  private kind = new Segmented([], '');
  private readonly kindSlot = h('div', 'kest-field');
  private readonly kindNote = h('div', 'kest-note');
  private readonly relayWarning = h('div', 'kest-note warn');
  private readonly name = textInput({ name: 'account-name', placeholder: t('Trabalho') });
  private readonly folder = textInput({ name: 'account-folder', mono: true });
  private readonly project = textInput({ name: 'account-project', placeholder: t('meu-projeto') });
  private readonly region = textInput({ name: 'account-region', placeholder: 'us-east5' });
  private readonly credential = textInput({
    name: 'account-credential',
    mono: true,
    placeholder: t('/home/eu/chaves/vertex.json'),
  });
  private readonly key = textInput({ name: 'account-key', secret: true });
  private readonly vertexFields: readonly HTMLElement[];
  private readonly keyField = field(t('Chave de API'), this.key).el;
  private readonly isDefault = new Toggle(
    t('Usar como padrão'),
    t('Os cartões novos deste agente nesta máquina abrem nesta conta.'),
    false,
    'account-default',
  );
  private readonly problem = h('div', 'kest-note warn');
  private readonly done: HTMLButtonElement;
  private busy = false;
  /** Made already, but without its key: the next press only sends the key. */
  private keyless: string | null = null;

  constructor({ accounts, machines }: AccountSheetHost, options: NewAccountOptions) {
    this.accounts = accounts;
    this.options = options;
    const { picker, close } = machinePicker(machines, options.machine);
    this.machine = picker;
    this.sheet = new Sheet({
      icon: accountsIcon(20),
      title: t('Nova conta do agente'),
      width: 560,
      name: 'account-new',
      stacked: options.stacked,
      onSubmit: () => this.create(),
      onClose: close,
    });
    const agents = (['claude', 'codex'] as const).map((value) => ({ value, label: agentLabel(value) }));
    this.agent = new Segmented(agents, accountAgent(options.agent) ?? 'claude', 'account-agent');
    const help = t(
      'O agente e os comandos dele usam esta credencial. Prefira uma conta de serviço só com o papel Vertex AI User (roles/aiplatform.user). Sem caminho, vale o login padrão do gcloud (Application Default Credentials) da máquina.',
    );
    this.vertexFields = [
      row(field(t('Projeto'), this.project).el, field(t('Região'), this.region).el),
      field(t('Credencial do Google (caminho na máquina)'), this.credential, help).el,
    ];
    this.relayWarning.textContent = t(
      'Neste sistema os servidores vão pelo relay do ssh, e a chave de API não passa por ele. Use uma conta de assinatura nesse servidor, ou a conta de chave neste computador.',
    );
    this.problem.role = 'alert';
    this.problem.hidden = true;
    const agentField = field(t('Agente'), this.agent.el).el;
    agentField.classList.add('fits');
    this.sheet.body.append(
      row(field(t('Máquina'), picker.el).el, agentField),
      this.kindSlot,
      row(field(t('Nome'), this.name).el, field(t('Pasta'), this.folder).el),
      ...this.vertexFields,
      this.keyField,
      this.isDefault.el,
      this.problem,
    );
    this.done = button(
      options.stacked ? t('Criar') : t('Criar e abrir'),
      'primary primary-action',
      () => this.create(),
      'create',
    );
    this.sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel'),
      this.done,
    );
    picker.onChange = () => this.refresh();
    this.agent.onChange = () => this.offerKinds();
    for (const input of [this.name, this.project, this.region, this.key]) listen(input, 'input', () => this.refresh());
    this.offerKinds();
    this.sheet.open(this.name);
  }

  private get chosenAgent(): AccountAgent {
    return this.agent.value === 'codex' ? 'codex' : 'claude';
  }

  /** On Windows, servers are reached by a relay that a key cannot take. */
  private get unreachable(): boolean {
    return this.kind.value === 'apiKey' && this.machine.value !== '' && onWindows();
  }

  private get complete(): boolean {
    if (this.keyless) return this.key.value.trim() !== '';
    const needed = {
      subscription: [],
      vertex: [this.project, this.region],
      apiKey: [this.key],
      unknown: [],
    }[this.kind.value as AccountKind];
    return !this.unreachable && [this.name, ...needed].every(({ value }) => value.trim() !== '');
  }

  private offerKinds(): void {
    const kinds = ACCOUNT_KINDS[this.chosenAgent].map((value) => ({ value, label: kindTitle(value) }));
    this.kind = new Segmented(kinds, 'subscription', 'account-kind');
    this.kind.onChange = () => this.refresh();
    const caption = h('label', 'kest-label', t('Tipo'));
    nameControl(this.kind.el, caption);
    this.kindSlot.replaceChildren(caption, this.kind.el, this.kindNote, this.relayWarning);
    this.refresh();
  }

  private refresh(): void {
    const kind = this.kind.value as AccountKind;
    for (const el of this.vertexFields) el.hidden = kind !== 'vertex';
    this.keyField.hidden = kind !== 'apiKey';
    this.key.placeholder = KEY_STARTS[this.chosenAgent];
    this.folder.placeholder = folderFor(this.chosenAgent, this.name.value);
    this.kindNote.textContent = this.kindText(kind);
    this.relayWarning.hidden = !this.unreachable;
    this.done.disabled = this.busy || !this.complete;
  }

  private kindText(kind: AccountKind): string {
    if (kind === 'vertex') {
      return t('O Claude Code usa o Vertex AI do Google Cloud: a cobrança vai para o projeto, não para a assinatura.');
    }
    if (kind !== 'apiKey') {
      return this.chosenAgent === 'claude'
        ? t('Abre um cartão na conta nova: entre com o Claude Pro ou Max nele. A conta Principal continua logada.')
        : t('Abre um cartão na conta nova: entre com o ChatGPT nele. A conta Principal continua logada.');
    }
    const billed = t('A cobrança vai para a chave, por uso.');
    if (this.unreachable) return billed;
    const kept = this.machine.value
      ? t(
          'A chave fica só no cofre deste computador e vai até o servidor, pelo túnel ssh, a cada início do agente (nunca para um arquivo).',
        )
      : t('A chave fica só no cofre deste computador; o agente a pede ao Kestrun quando começa.');
    return `${billed} ${kept}`;
  }

  private create(): void {
    if (this.done.disabled) return;
    this.busy = true;
    this.show('');
    this.make()
      .catch(report)
      .finally(() => {
        this.busy = false;
        this.refresh();
      });
  }

  private show(problem: string): void {
    this.problem.textContent = problem;
    this.problem.hidden = problem === '';
    this.refresh();
  }

  private async make(): Promise<void> {
    const id = this.keyless ?? (await this.request());
    if (id === null) return;
    if (this.kind.value === 'apiKey' && id) {
      const key = this.key.value.trim();
      this.key.value = '';
      const problem = await this.accounts.setKey(id, key);
      if (problem !== null) {
        this.keepFor(id);
        return this.show(problem);
      }
    }
    this.sheet.close();
    await this.accounts.load();
    const account = this.accounts.byId(id);
    if (account) this.options.created(account);
  }

  /** The new account's id; null when the engine refused. */
  private async request(): Promise<string | null> {
    const vertex = this.kind.value === 'vertex' && {
      project: this.project.value.trim(),
      region: this.region.value.trim(),
      credentialPath: this.credential.value.trim(),
    };
    const reply = await this.accounts.request('agents.accounts.create', {
      target: machineTarget(this.machine.value),
      agent: this.chosenAgent,
      kind: this.kind.value,
      name: this.name.value.trim(),
      folder: this.folder.value.trim() || this.folder.placeholder,
      ...vertex,
      isDefault: this.isDefault.on,
    });
    if ('err' in reply) {
      this.show(reply.err.msg);
      return null;
    }
    const { account } = reply.ok as { account?: { id?: unknown } };
    return typeof account?.id === 'string' ? account.id : '';
  }

  /** The account stands as it was made; only its key can still change. */
  private keepFor(id: string): void {
    this.keyless = id;
    for (const el of [this.machine.el, this.name, this.folder, this.isDefault.input]) el.disabled = true;
    for (const { el, buttons } of [this.agent, this.kind]) {
      el.classList.add('disabled');
      for (const segment of buttons.values()) segment.disabled = true;
    }
    this.key.focus();
  }
}
