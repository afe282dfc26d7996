/*
 * Draws the rows about a closed lid from the stored setting, the host's latest status and the last
 * lock test. The test's state belongs to the caller and is handed in on each drawing, so it
 * outlives the rows, which are thrown away. Running a test changes that state and asks the host to
 * refresh twice, once to show it running and once to show its result. Only Linux gets the row for
 * the test.
 */
import type { LidTest } from '../../shared/keep-awake.ts';
import { t } from '../base/i18n.ts';
import { button, Toggle } from '../ui/forms.ts';
import type { EnergyPageHost } from './energy-host.ts';
import type { SettingsParts } from './parts.ts';
import { statusLine } from './status-line.ts';

/** The test of the system's lock, as long as the settings are open. */
export interface LockTest {
  /**
   * Set while a test is in flight; it disables the button and turns away a second start.
   */
  running: boolean;
  result: TestResult | null;
}

interface TestResult {
  ok: boolean;
  text: string;
}

/** What the settings say and do about a closed lid. */
export function lidRows(host: EnergyPageHost, { row }: SettingsParts, test: LockTest): HTMLElement[] {
  const { lidClosed } = host.settings().keepAwake;
  const lid = host.status()?.lid;
  const closed = new Toggle(t('Também com a tampa fechada'), lidNote(host.platform), lidClosed, 'awake-lid');
  closed.onChange = (on) => void host.update({ keepAwake: { lidClosed: on } });
  // Only a clear "not supported" disables the switch. Before there is a status, the value is
  // undefined and the switch stays usable.
  closed.input.disabled = lid?.supported === false;
  closed.el.classList.toggle('disabled', closed.input.disabled);
  const rows: HTMLElement[] = [closed.el];
  // At most one of these three lines appears, and an error comes before the rest. It counts only
  // while the person wants the lid held and the system can do it.
  if (lid?.error && lid.supported && lidClosed) {
    rows.push(statusLine('lid-status', 'error', t('A tampa não ficou segura: %@', t(lid.error))));
  } else if (lid?.supported === false && !test.result) {
    rows.push(statusLine('lid-status', 'idle', missingText()));
  } else if (lid?.holding) {
    rows.push(statusLine('lid-status', 'on', t('Pronto: com a tampa fechada, o computador não dorme agora.')));
  }
  // Stands apart from the chain above, as a restored lid action can be told along with any of
  // those lines.
  if (lid?.restored) {
    const text = t(
      'A ação da tampa que tinha ficado em "Não fazer nada" (o Kestrun fechou de repente ou o computador reiniciou) voltou a ser a sua.',
    );
    rows.push(statusLine('lid-restored', 'idle', text));
  }
  if (host.platform !== 'linux') return rows;
  const start = button(
    test.running ? t('Testando…') : t('Testar'),
    'secondary small',
    () => void runTest(host, test),
    'awake-test',
  );
  start.disabled = test.running;
  const detail = t('Segura o sono (e a tampa, com a opção ligada) por um instante e mostra o que o sistema registrou.');
  rows.push(row(t('Testar neste Linux'), detail, start));
  if (test.result) rows.push(statusLine('awake-test-result', test.result.ok ? 'on' : 'error', test.result.text));
  return rows;
}

function lidNote(platform: string): string {
  if (platform === 'win32') {
    return t(
      'Enquanto o computador fica acordado, a ação da tampa no plano de energia vira "Não fazer nada"; ao parar, ao sair do Kestrun ou se ele fechar de repente, a sua volta. Não pede administrador.',
    );
  }
  if (platform === 'linux') {
    return t(
      'Enquanto o computador fica acordado, o Kestrun pede ao sistema para ignorar a tampa (systemd-inhibit), só na sua sessão. Ao sair do Kestrun, ou se ele fechar de repente, a trava some. GNOME e KDE tratam a tampa de jeitos diferentes: teste aqui.',
    );
  }
  return t('Neste sistema o Kestrun serve só para desenvolvimento: a tampa fechada não é tratada aqui.');
}

async function runTest(host: EnergyPageHost, test: LockTest): Promise<void> {
  // The button is disabled only by the redraw, so this check also covers a start that comes before
  // it.
  if (test.running) return;
  test.running = true;
  host.refresh();
  // A rejected test becomes null and then a failed result, so the running flag is cleared and the
  // button comes back.
  const answer = await host.test().catch(() => null);
  test.running = false;
  test.result = answer ? testText(answer) : { ok: false, text: t('O teste não rodou.') };
  host.refresh();
}

/**
 * Turns an answer into the line under the button. A missing tool is handled first, with the same
 * text as the status line, which is why that one steps aside once there is a result. The refusal
 * text puts its own full stop after the detail, so one at the end is cut: "Access denied." goes in
 * as "Access denied".
 */
export function testText({ ok, desktop, detail, missing }: LidTest): TestResult {
  const name = desktop || t('ambiente desconhecido');
  if (missing) return { ok: false, text: missingText() };
  const text = ok
    ? t(
        'Funciona no %1$@: o sistema registrou a trava do Kestrun (%2$@). Para ter certeza, feche a tampa por um minuto com um agente trabalhando e veja se ele continuou.',
        name,
        detail,
      )
    : t(
        'O sistema recusou a trava no %1$@: %2$@. Ela só vale na sessão gráfica de quem usa o computador.',
        name,
        detail.replace(/\.$/, ''),
      );
  return { ok, text };
}

const missingText = (): string =>
  t('Este Linux não tem o systemd-inhibit: o Kestrun não consegue segurar o sono aqui.');
