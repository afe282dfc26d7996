// Leads through the setup: which step shows, what the engine last told, and the one terminal of an installation or sign-in.
import type { CodingAgent } from '../../shared/coding-agents.ts';
import type { KeyAction } from '../../shared/keymap.ts';
import { report } from '../../shared/report.ts';
import {
  parseSetupStatus,
  toolName,
  type RunWish,
  type SetupRun,
  type SetupStatus,
  type SetupStep,
  type SetupToolName,
} from '../../shared/setup.ts';
import { ProtocolError } from '../../shared/validate.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import { t } from '../base/i18n.ts';
import { forget, remember, remembered } from '../base/remember.ts';
import type { Toast } from '../ui/toasts.ts';
import { readyAgent } from './done.ts';
import type { QuickStart, ScreenHost } from './host.ts';
import { SetupScreen } from './screen.ts';
import { SetupTerminal } from './terminal.ts';

/**
 * What the setup needs of the window around it. The controller calls these; none of them is called
 * by the screen directly.
 */
export interface SetupHost {
  readonly api: EngineApi;
  /** Where the screen stands. */
  readonly app: HTMLElement;
  /** The setup may show by itself. */
  readonly autoShow: boolean;
  readonly installKind: string;
  /** The person is through with it, and wants nothing in particular. */
  finished(): void;
  /**
   * `agent` is null when no agent is installed yet.
   */
  newTerminal(agent: CodingAgent | null): void;
  newServer(): void;
  newWorkspace(): void;
  keys(kind: QuickStart): string;
  /** Makes the field for the key of the speech service; `refresh` draws it again. Without it there is no such step. */
  voiceField?(refresh: () => void): () => HTMLElement;
  readonly toast: Toast;
  /**
   * Told once when the screen is put up and once when it is taken down, not when only the step
   * changes.
   */
  shownChanged(shown: boolean): void;
}

const STEP = 'setupStep';
const STEPS: readonly SetupStep[] = ['welcome', 'tools', 'accounts', 'voice', 'done'];

/** Keys that mean something in the setup too. */
const KEPT = new Set<KeyAction['kind']>(['copy', 'paste', 'selectAll']);

/** The last page shows these on its cards. */
const SHOWN_KEYS: Readonly<Partial<Record<KeyAction['kind'], QuickStart>>> = {
  newTerminal: 'agent',
  newWorkspace: 'workspace',
};

/**
 * Anything remembered that is not one of STEPS counts as nothing, and the setup then begins at the
 * welcome step.
 */
const rememberedStep = (): SetupStep | null => STEPS.find((step) => step === remembered(STEP)) ?? null;

const titleOf = (run: RunWish | SetupRun): string =>
  run.purpose === 'install'
    ? t('Instalando %@', toolName(run.tool ?? 'claude'))
    : t('Entrando no %@', toolName(run.agent ?? 'claude'));

/**
 * Keeps the state that the screen draws. Methods change `status`, `step` or `terminal` first and
 * then call `render()`, and the screen reads them back through ScreenHost. A status comes as a
 * reply in `ask()` or as a message in `changed()`; both pass through `take()`.
 */
export class SetupController implements ScreenHost {
  status: SetupStatus | null = null;
  step: SetupStep = 'welcome';
  terminal: SetupTerminal | null = null;
  private readonly host: SetupHost;
  private enabled = false;
  private screen: SetupScreen | null = null;
  /**
   * The run that `watch()` was asked for, kept so that it has a title before the engine tells of
   * it. It goes together with the terminal.
   */
  private pending: RunWish | null = null;
  private refreshing: Promise<void> | null = null;
  private drawVoiceField: (() => HTMLElement) | null = null;
  /** It shows states that were given to it. */
  private frozen = false;

  constructor(host: SetupHost) {
    this.host = host;
  }

  get shown(): boolean {
    return this.screen !== null;
  }

  get drawn(): SetupStep | null {
    return this.screen?.drawn ?? null;
  }

  /**
   * A running run comes first, then the one just asked for, then the last one. With a finished
   * codex installation in the status and a sign-in to claude just begun, the title is that of the
   * sign-in.
   */
  get runTitle(): string {
    const last = this.status?.run;
    const run = last?.running ? last : (this.pending ?? last);
    return run ? titleOf(run) : '';
  }

  get hasVoice(): boolean {
    return has('voice') && this.host.voiceField !== undefined;
  }

  /**
   * The drawing function is made once and kept for later screens. Its refresh looks up
   * `this.screen` when it is called, so it reaches whichever screen is up then, or does nothing.
   */
  voiceField(): HTMLElement | null {
    this.drawVoiceField ??= this.host.voiceField?.(() => this.screen?.render()) ?? null;
    return this.drawVoiceField?.() ?? null;
  }

  get installText(): string {
    switch (this.host.installKind) {
      case 'deb':
        return t('Abre pelo menu de aplicativos e se atualiza.');
      case 'appimage':
        return t('Roda deste arquivo (AppImage) e se atualiza.');
      case 'nsis':
        return t('Abre pelo menu Iniciar e se atualiza.');
      case 'portable':
        return t('Versão portátil: roda desta pasta.');
      default:
        return t('Versão de desenvolvimento.');
    }
  }

  setEnabled(on: boolean): void {
    this.enabled = on;
    if (!on) this.hide();
  }

  /** The engine is there. Until the person has finished the setup, it comes back where they left it. */
  async connected(): Promise<void> {
    // A true answer from `ask()` means that `status` has been set, which is what allows the `!` in
    // the next line.
    if (!this.enabled || !(await this.ask('setup.status'))) return;
    if (this.host.autoShow && !this.status!.completed && !this.shown) this.show(rememberedStep() ?? 'welcome');
    else this.screen?.render();
    if (this.shown) this.takeUp();
  }

  changed(payload: unknown): void {
    if (this.frozen) return;
    this.take('setup.changed', payload);
    this.screen?.render();
  }

  /** Answers whether the key is none of the window's now. */
  key({ kind }: KeyAction): boolean {
    if (!this.shown) return false;
    // Taken before `quick()`, which closes the setup and sets the field to null.
    const { terminal } = this;
    const start = this.step === 'done' ? SHOWN_KEYS[kind] : undefined;
    if (start) this.quick(start);
    if (!KEPT.has(kind)) return true;
    // Without the focus in the terminal, copy, paste and select all are left to the window, for
    // instance for a text field in a step.
    if (!terminal?.hasFocus) return false;
    if (kind === 'copy') terminal.copy();
    else if (kind === 'selectAll') terminal.selectAll();
    else terminal.paste().catch(report);
    return true;
  }

  open(): void {
    if (!this.enabled) return this.host.toast(t('Este motor ainda não faz a configuração inicial.'));
    this.dropTerminal();
    this.show('tools');
  }

  /**
   * The remembered step is kept, so `connected()` can come back to it; only `end()` forgets it.
   */
  hide(): void {
    if (!this.screen) return;
    this.dropTerminal();
    this.screen.dispose();
    this.screen = null;
    this.host.shownChanged(false);
  }

  retheme(): void {
    this.terminal?.retheme();
  }

  /** Shows fixed states, and what a terminal would have printed. */
  showScene(step: SetupStep, status: unknown, terminal?: { title: string; text: string }): void {
    // Set before anything else, so that `go()` neither remembers the step nor asks the engine, and
    // late replies do not overwrite the scene.
    this.frozen = true;
    this.status = parseSetupStatus(status);
    this.dropTerminal();
    if (terminal) this.terminal = new SetupTerminal(terminal.title);
    this.show(step);
    requestAnimationFrame(() => terminal && this.terminal?.show(terminal.text));
  }

  hideScene(): void {
    this.hide();
    this.frozen = false;
  }

  /**
   * When a screen is up already, this only changes its step. A new one is mounted before `go()`,
   * so the first drawing happens inside the document.
   */
  private show(step: SetupStep): void {
    if (!this.screen) {
      this.screen = new SetupScreen(this);
      this.screen.mount(this.host.app);
      this.host.shownChanged(true);
    }
    this.go(step);
    requestAnimationFrame(() => this.screen?.focus());
  }

  go(step: SetupStep): void {
    // A remembered or requested voice step falls to the last page when there is no field for it.
    this.step = step === 'voice' && !this.hasVoice ? 'done' : step;
    if (!this.frozen) {
      remember(STEP, this.step);
      // Without a status, or while all tools are still `checking`, each step asks for a look. Once
      // one tool is known, only the tools and accounts steps do, since their lists should be
      // fresh.
      const isSeen = this.status?.tools.some(({ state }) => state !== 'checking');
      if (!isSeen || this.step === 'tools' || this.step === 'accounts') this.refresh().catch(report);
    }
    this.screen?.render();
  }

  /** Everybody who waits for it shares one look. */
  private refresh(): Promise<void> {
    this.refreshing ??= this.ask('setup.refresh').then(() => {
      this.refreshing = null;
      this.screen?.render();
    });
    return this.refreshing;
  }

  /**
   * One run at a time: while the status tells of a running one, a further wish is dropped without
   * a word.
   */
  private async run(wish: RunWish): Promise<void> {
    if (!this.status?.run?.running) await this.watch(wish);
  }

  /** What was begun in a window that has gone may wait for an answer. */
  private takeUp(): void {
    // Only a running run without an attached terminal is taken up. A tool name makes it an
    // installation, otherwise an agent name makes it a sign-in; with neither there is nothing to
    // watch.
    const { running, tool, agent } = this.status?.run ?? {};
    if (!running || this.terminal?.isAttached) return;
    const wish: RunWish | null = tool ? { purpose: 'install', tool } : agent ? { purpose: 'signIn', agent } : null;
    if (wish) this.watch(wish).catch(report);
  }

  /**
   * The old terminal goes first, because `dropTerminal()` also clears `pending`, which is set here
   * afterwards. The drawing has to come before `start()`, since the terminal needs its place on
   * the page to measure.
   */
  private async watch(wish: RunWish): Promise<void> {
    this.dropTerminal();
    const terminal = new SetupTerminal(titleOf(wish));
    this.terminal = terminal;
    this.pending = wish;
    this.screen?.render(); // it measures the room that it is given
    const failure = await terminal.start(wish);
    if (failure !== null) this.host.toast(t('Não deu para abrir o terminal: %@', failure), 'error');
  }

  install(tool: SetupToolName): void {
    this.run({ purpose: 'install', tool }).catch(report);
  }

  signIn(agent: CodingAgent): void {
    this.run({ purpose: 'signIn', agent }).catch(report);
  }

  /**
   * Changes nothing here: the run counts as running until the engine sends a status that says
   * otherwise.
   */
  cancelRun(): void {
    void this.host.api.request('setup.stop', {});
  }

  finish(): void {
    this.end();
    this.host.finished();
  }

  /**
   * Does not wait for the engine. If `setup.finish` fails, the status still says unfinished and a
   * later `connected()` may show the setup again.
   */
  private end(): void {
    if (this.status?.run?.running) this.cancelRun();
    this.hide();
    forget(STEP);
    void this.ask('setup.finish');
  }

  keys(kind: QuickStart): string {
    return this.host.keys(kind);
  }

  quick(kind: QuickStart): void {
    const agent = readyAgent(this.status);
    // The setup closes before the host opens anything, because what lies behind is inert until
    // then and could not take the focus.
    this.end();
    if (kind === 'agent') this.host.newTerminal(agent);
    else if (kind === 'server') this.host.newServer();
    else this.host.newWorkspace();
  }

  /** Answers whether the engine told a state that can be read. */
  private async ask(method: string): Promise<boolean> {
    const reply = await this.host.api.request(method, {});
    // `frozen` is looked at after the reply has come, so an answer asked for before a scene began
    // is dropped too.
    return 'ok' in reply && !this.frozen && this.take(method, reply.ok);
  }

  /**
   * The assignment happens only when parsing succeeds, so a bad status leaves the last good one in
   * place. Errors other than ProtocolError are passed on.
   */
  private take(source: string, status: unknown): boolean {
    try {
      this.status = parseSetupStatus(status);
      return true;
    } catch (error) {
      if (!(error instanceof ProtocolError)) throw error;
      console.warn(`${source} inválido:`, error.message);
      return false;
    }
  }

  private dropTerminal(): void {
    this.terminal?.dispose();
    this.terminal = null;
    this.pending = null;
  }
}
