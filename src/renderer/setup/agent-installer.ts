// Asked before a terminal opens a coding agent: a machine that lacks it gets the offer of an installation in a card, and the
// agent's terminal opens by itself afterwards.
import type { CodingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import { parseAgentInstalled, toolName } from '../../shared/setup.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import { fieldsOf } from '../../shared/validate.ts';
import type { Frame } from '../../shared/workspace.ts';
import type { EngineApi } from '../base/api.ts';
import { t } from '../base/i18n.ts';
import type { Board } from '../canvas/board.ts';
import { setupIcon } from '../ui/icons.ts';
import { ask, currentSheet, whenFree } from '../ui/sheet.ts';
import type { Toast } from '../ui/toasts.ts';

export interface InstallerHost {
  readonly api: EngineApi;
  board(): Board | null;
  placeName(target: Target): string;
  /** A free place for a new terminal. */
  frame(board: Board): Frame;
  /** A plain shell, without another question. */
  openShell(target: Target, directory: string | null): void;
  show(board: Board, card: string): void;
  readonly toast: Toast;
}

export interface AgentWish {
  readonly target: Target;
  readonly agent: CodingAgent;
  readonly directory: string | null;
  /** Opens the agent's terminal. */
  open(): void;
  /** Where the person was before: they go on there when they want no installation. */
  readonly back?: (() => void) | undefined;
}

/** A server may have to be connected first; after this time the person is told what is being waited for. */
const PATIENCE_MS = 700;
/** After this one the terminal opens, and tells itself how the server answers. */
const LONGEST_MS = 3000;

const keyOf = (target: Target, agent: CodingAgent): string => `${machineKey(target)}|${agent}`;

export class AgentInstaller {
  private readonly host: InstallerHost;
  /** What the engine has found; it is not asked again. */
  private readonly known = new Set<string>();
  /** What opens when the agent has been installed, by the card in which that happens. */
  private readonly waiting = new Map<string, () => void>();

  constructor(host: InstallerHost) {
    this.host = host;
  }

  /** Opens the agent at once where it is installed, and answers whether it is. */
  async open(wish: AgentWish): Promise<boolean> {
    const wishedAt = performance.now();
    const isThere = await this.has(wish);
    if (isThere) wish.open();
    else this.offer(wish, wishedAt).catch(report);
    return isThere;
  }

  installed(payload: unknown): void {
    const { agent, node, target } = parseAgentInstalled(payload);
    this.known.add(keyOf(target, agent));
    this.host.toast(t('%@ instalado em %@.', toolName(agent), this.host.placeName(target)));
    const open = this.waiting.get(node);
    this.waiting.delete(node);
    open?.();
  }

  private async has({ target, agent }: AgentWish): Promise<boolean> {
    const key = keyOf(target, agent);
    if (this.known.has(key)) return true;
    const { api, placeName, toast } = this.host;
    const tell = () => toast(t('Procurando o %@ em %@…', toolName(agent), placeName(target)));
    const timer = setTimeout(tell, PATIENCE_MS);
    const late = new Promise<null>((resolve) => setTimeout(resolve, LONGEST_MS, null));
    const reply = await Promise.race([api.request('agents.check', { target, agent }), late]);
    clearTimeout(timer);
    if (!reply || 'err' in reply) return true; // its terminal shows what is wrong
    const isThere = fieldsOf(reply.ok).installed === true;
    if (isThere) this.known.add(key);
    return isThere;
  }

  private async offer(wish: AgentWish, wishedAt: number): Promise<void> {
    const { target, agent, directory } = wish;
    const name = toolName(agent);
    const choice = await ask({
      name: 'agent-install',
      armMs: await whenFree(wishedAt),
      icon: setupIcon('downCircle', 19, { stroke: 1.6 }),
      title: t('O %@ não está instalado em %@', name, this.host.placeName(target)),
      message:
        target.kind === 'host'
          ? t(
              'Instalamos com o instalador oficial, sem senha, num terminal que você acompanha. Depois você entra na sua conta com um link e um código.',
            )
          : t(
              'Instalamos com o instalador oficial, sem senha, num terminal que você acompanha. Depois você entra na sua conta pelo navegador.',
            ),
      buttons: [
        { label: t('Instalar o %@', name), kind: 'primary', name: 'install-agent' },
        { label: t('Abrir um Shell'), kind: 'secondary', name: 'open-shell' },
      ],
      cancel: t('Cancelar'),
    });
    if (choice === 0) await this.install(wish);
    else if (choice === 1) this.host.openShell(target, directory);
    else if (!currentSheet()) wish.back?.();
  }

  private async install({ target, agent, directory, open }: AgentWish): Promise<void> {
    const { host } = this;
    const board = host.board();
    if (!board) return;
    const title = t('Instalando %@', toolName(agent));
    const outcome = await board.store.intent({
      ...{ kind: 'installAgent', agent, target, frame: host.frame(board), title },
      ...(directory !== null && { directory }),
    });
    const card = outcome.status === 'ok' ? outcome.created[0] : undefined;
    if (card === undefined) return;
    this.waiting.set(card, open);
    host.show(board, card);
  }
}
