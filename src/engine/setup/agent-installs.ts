// Whether a machine has a coding agent, and the cards in which one is being installed there.
import { randomUUID } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { TRAITS, type CodingAgent } from '../../shared/coding-agents.ts';
import { report } from '../../shared/report.ts';
import { machineKey, type Target } from '../../shared/target.ts';
import { told, type Events } from '../method.ts';
import type { Machine } from '../terminals/machine.ts';
import type { Place, Places } from '../terminals/places.ts';
import type { Start } from '../terminals/session.ts';
import { startCommand } from '../terminals/start-command.ts';
import type { WorkspaceChange } from '../workspaces/index.ts';
import type { SetupMarks } from './marks.ts';
import { agentInstaller } from './recipes.ts';
import { installInCard } from './windows.ts';

export interface AgentInstallOptions {
  readonly places: Pick<Places, 'of'>;
  readonly marks: SetupMarks;
  readonly events: Events;
}

interface Install {
  readonly workspace: string;
  readonly agent: CodingAgent;
  readonly target: Target;
}

/**
 * The card stays a shell with all that the installer said above it. How the installer ended stands in the name of an empty
 * folder: nobody else's file can be in its way.
 */
const INSTALL = `
trap : INT QUIT
end=/tmp/kestrun-$1 shell=$2
shift 2
if "$@"; then mkdir "$end-ok"; else mkdir "$end-failed"; fi
exec "$shell" -l
`;

const ENDED = `
for end in ok failed; do rmdir "/tmp/kestrun-$1-$end" 2>/dev/null && echo "$end"; done
exit 0
`;

const LOOK_MS = 1500;
/** Nobody waits for an answer any longer. */
const PATIENCE_MS = 60 * 60_000;

/** Start-up files of the shell may print something before it. */
const FIND = `command -v "$1" >/dev/null && printf '\\nkestrun:yes\\n' || printf '\\nkestrun:no\\n'`;

const markOf = (target: Target, agent: CodingAgent): string => `found ${agent} on ${machineKey(target)}`;

export class AgentInstalls {
  private readonly options: AgentInstallOptions;
  /** By card. An installer runs once: whoever starts the card again gets a shell. */
  private readonly asked = new Map<string, Install>();
  private readonly running = new Set<string>();

  constructor(options: AgentInstallOptions) {
    this.options = options;
  }

  /** What was found once is believed, so that nobody waits for a shell; and looked at again for the next time. */
  async has(target: Target, agent: CodingAgent): Promise<boolean> {
    const look = this.find(target, agent);
    if (!this.options.marks.has(markOf(target, agent))) return look;
    look.catch(report);
    return true;
  }

  changed({ id: workspace, intent, come, gone }: WorkspaceChange): void {
    for (const { id } of gone) {
      this.asked.delete(id);
      this.running.delete(id);
    }
    if (intent?.kind !== 'installAgent') return;
    const { agent, target } = intent;
    for (const { id } of come) this.asked.set(id, { workspace, agent, target });
  }

  /** null for a card that installs nothing, or has done so. */
  start(card: string, place: Place): Promise<Start> | null {
    const install = this.asked.get(card);
    if (!install) return null;
    this.asked.delete(card);
    this.running.add(card);
    const id = randomUUID();
    const { env, machine, shell } = place;
    const program = ['sh', '-c', INSTALL, 'sh', id, shell, ...agentInstaller(install.agent)];
    this.follow(card, install, place, id).catch(report);
    const argv = machine.has ? installInCard(install.agent) : startCommand(shell, program);
    return Promise.resolve({ directory: null, argv, env });
  }

  private async follow(card: string, install: Install, { machine }: Place, id: string): Promise<void> {
    const { workspace, agent, target } = install;
    const end = performance.now() + PATIENCE_MS;
    let how = '';
    while (how === '' && this.running.has(card) && performance.now() < end) {
      await pause(LOOK_MS, undefined, { ref: false });
      if (machine.has) {
        how = machine.has(TRAITS[agent].program) ? 'ok' : '';
        continue;
      }
      const look = machine.run(['sh', '-c', ENDED, 'sh', id]);
      how = await look.then(({ stdout }) => stdout.trim()).catch(() => ''); // the connection may come back
    }
    this.running.delete(card);
    if (how !== 'ok' || !(await this.find(target, agent))) return;
    this.options.events.send('agents.installed', { workspace, node: card, agent, target });
  }

  /** As a terminal there would find it. */
  private async find(target: Target, agent: CodingAgent): Promise<boolean> {
    const { machine, shell } = await this.options.places.of(target);
    const { program } = TRAITS[agent];
    const isThere = machine.has ? machine.has(program) : await foundBy(machine, shell, program);
    this.options.marks.set(markOf(target, agent), isThere);
    return isThere;
  }
}

async function foundBy(machine: Machine, shell: string, program: string): Promise<boolean> {
  const { stdout } = await machine.run(startCommand(shell, ['sh', '-c', FIND, 'sh', program]));
  const answer = /^kestrun:(yes|no)$/m.exec(stdout)?.[1];
  if (!answer) throw told('failed', 'O shell não respondeu.');
  return answer === 'yes';
}
