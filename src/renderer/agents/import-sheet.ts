import type { AccountCandidate } from '../../shared/agent-accounts.ts';
import { report } from '../../shared/report.ts';
import { parseSaid } from '../../shared/said.ts';
import { fieldsOf, list } from '../../shared/validate.ts';
import { saidText } from '../base/engine-text.ts';
import { t } from '../base/i18n.ts';
import { machineTarget } from '../machines/choices.ts';
import { h, listen } from '../ui/element.ts';
import { button, field } from '../ui/forms.ts';
import { Sheet } from '../ui/sheet.ts';
import { accountsIcon, candidateDetail } from './account-texts.ts';
import { machinePicker } from './machine-pickers.ts';
import type { AccountSheetHost } from './new-account-sheet.ts';

export function importSheet(host: AccountSheetHost, machine: string): Sheet {
  return new ImportAccounts(host, machine).sheet;
}

/** Takes folders that a machine has already as accounts. A list belongs to the machine that it was searched on. */
class ImportAccounts {
  readonly sheet: Sheet;
  private readonly accounts;
  private readonly machine;
  private readonly status = h('div', 'kest-note');
  private readonly list = h('div', 'account-checks');
  private readonly problem = h('div', 'kest-note warn problems');
  private readonly done = button(t('Importar'), 'primary primary-action', () => this.submit(), 'import');
  private candidates: readonly AccountCandidate[] = [];
  private readonly chosen = new Set<AccountCandidate>();
  private search = 0;

  constructor({ accounts, machines }: AccountSheetHost, machine: string) {
    this.accounts = accounts;
    const { picker, close } = machinePicker(machines, machine);
    this.machine = picker;
    this.sheet = new Sheet({
      icon: accountsIcon(20),
      title: t('Importar contas'),
      width: 560,
      name: 'account-import',
      onSubmit: () => this.submit(),
      onClose: close,
    });
    this.status.role = 'status';
    this.problem.role = 'alert';
    this.sheet.body.append(
      field(t('Máquina'), picker.el).el,
      this.status,
      this.list,
      h('div', 'kest-note', t('Importar não muda nada na pasta: ela continua funcionando como antes fora do Kestrun.')),
      this.problem,
    );
    this.sheet.footerRight.append(
      button(t('Cancelar'), 'secondary', () => this.sheet.close(), 'cancel'),
      this.done,
    );
    picker.onChange = () => void this.detect().catch(report);
    void this.detect().catch(report);
    this.sheet.open(picker.el);
  }

  private async detect(): Promise<void> {
    const search = ++this.search;
    this.fill([]);
    this.show('');
    this.status.textContent = t('Procurando pastas de contas…');
    const target = machineTarget(this.machine.value);
    const reply = await this.accounts.request('agents.accounts.detect', { target });
    if (search !== this.search) return;
    const { candidates } = ('ok' in reply ? reply.ok : {}) as { candidates?: AccountCandidate[] };
    this.fill(Array.isArray(candidates) ? candidates : []);
    if ('err' in reply) this.show(reply.err.msg);
    this.status.textContent =
      this.candidates.length > 0
        ? ''
        : t(
            'Nenhuma pasta de conta encontrada (procuro ~/.claude-*, ~/.codex-* e as funções e aliases do seu shell que usam CLAUDE_CONFIG_DIR ou CODEX_HOME).',
          );
  }

  private fill(candidates: readonly AccountCandidate[]): void {
    this.candidates = candidates;
    this.chosen.clear();
    for (const candidate of candidates) if (!candidate.known) this.chosen.add(candidate);
    this.list.replaceChildren(...candidates.map((candidate) => this.line(candidate)));
    this.list.hidden = candidates.length === 0;
    this.refresh();
  }

  private line(candidate: AccountCandidate): HTMLElement {
    const el = h('label', 'account-check');
    el.dataset.folder = candidate.folder;
    const box = h('input');
    box.type = 'checkbox';
    box.checked = true;
    box.disabled = candidate.known;
    listen(box, 'change', () => {
      if (box.checked) this.chosen.add(candidate);
      else this.chosen.delete(candidate);
      this.refresh();
    });
    const text = h('span', 'grow');
    text.append(h('div', 'cut', candidate.name), h('div', 'kest-note cut', candidateDetail(candidate)));
    el.append(box, text);
    return el;
  }

  private refresh(): void {
    this.done.disabled = this.chosen.size === 0;
  }

  private show(problem: string): void {
    this.problem.textContent = problem;
    this.problem.hidden = problem === '';
  }

  private submit(): void {
    if (!this.done.disabled) void this.take().catch(report);
  }

  private async take(): Promise<void> {
    const search = this.search;
    this.done.disabled = true;
    this.show('');
    const reply = await this.accounts.request('agents.accounts.import', {
      target: machineTarget(this.machine.value),
      candidates: this.candidates.filter((candidate) => this.chosen.has(candidate)),
    });
    if (search !== this.search) return; // another machine is on view
    this.refresh();
    const { problems } = fieldsOf('ok' in reply && reply.ok);
    const left = list(problems, 'result.problems', parseSaid);
    if ('err' in reply) this.show(reply.err.msg);
    else if (left.length > 0) this.show(left.map(saidText).join('\n'));
    else this.sheet.close();
  }
}
