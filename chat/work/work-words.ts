// How the work that an agent left in the background is told: kinds, counts and times.
import type { ChatTask } from '../../src/shared/chat.ts';
import { state } from '../state.ts';
import { LOCALE, t } from '../texts.ts';
import { seconds } from '../words.ts';

export const isAgentWork = ({ kind }: ChatTask): boolean => kind === 'local_agent' || kind === 'local_workflow';

export interface BackgroundWork {
  readonly running: readonly ChatTask[];
  /** Agents at work; a workflow between two phases counts as one. */
  readonly agents: number;
  /**
   * All running work that is not an agent's, monitors included; backgroundWords takes those out.
   */
  readonly commands: number;
}

export function backgroundWork(): BackgroundWork {
  const running = state.status.background ?? [];
  const agentWork = running.filter(isAgentWork);
  // A workflow counts its running agents, but at least one. A subagent, a workflow with 3 running
  // agents and one with none give 1 + 3 + 1 = 5.
  const working = ({ kind, agents = [] }: ChatTask): number =>
    kind === 'local_agent' ? 1 : Math.max(1, agents.filter((agent) => agent.state === 'running').length);
  const agents = agentWork.reduce((sum, task) => sum + working(task), 0);
  return { running, agents, commands: running.length - agentWork.length };
}

export const runningWords = (agents: number): string =>
  agents === 1 ? t('1 agente rodando') : t('{0} agentes rodando', agents);

export function backgroundWords({ running, agents, commands: all }: BackgroundWork): string {
  // Monitors are told apart by their tool. With 3 commands in all, one of them a monitor, and 2
  // agents, the words name 2 commands, 1 monitor and 2 agents.
  const monitors = running.filter((task) => !isAgentWork(task) && task.tool === 'Monitor').length;
  const commands = all - monitors;
  // Counts of zero leave false here and are filtered out. If nothing remains, the joined text is
  // empty and the words for nothing running take over.
  const words = [
    commands > 0 && (commands === 1 ? t('1 comando') : t('{0} comandos', commands)),
    monitors > 0 && (monitors === 1 ? t('1 monitor') : t('{0} monitores', monitors)),
    agents > 0 && runningWords(agents),
  ].filter((part) => part);
  return words.join(' · ') || t('nada rodando');
}

export function taskKind({ tool, kind, agentType }: ChatTask): string {
  // Asked before the kind, so that a monitor is called one whatever its kind is.
  if (tool === 'Monitor') return t('Monitor');
  if (kind === 'local_bash') return t('Comando');
  if (kind === 'local_workflow') return t('Workflow');
  return agentType && agentType !== 'general-purpose' ? agentType : t('Subagente');
}

/**
 * No moment gives 0, and so does one that lies ahead of this clock, so times never run backwards
 * below what was reported.
 */
const since = (moment: number | undefined): number => (moment ? Math.max(0, Date.now() - moment) : 0);

/**
 * The reported time plus what has passed since the report: 5000 ms heard 2000 ms ago makes 7000
 * ms.
 */
const workTime = ({ elapsedMs = 0, heardAt }: ChatTask): string => seconds(elapsedMs + since(heardAt));

/** The end of a running line; the clock writes it anew each second. */
export function workFacts(task: ChatTask): string {
  const { tokens, events } = task;
  const time = workTime(task);
  // Tokens are left out only when unknown, so 0 is still shown. Events below are left out at 0
  // too.
  if (isAgentWork(task)) return tokens === undefined ? time : `${time} · ${t('↓ {0} tokens', tokensText(tokens))}`;
  return events ? `${time} · ${events === 1 ? t('1 evento') : t('{0} eventos', events)}` : time;
}

/** How much older the figures of a workflow's agents are by now. */
export const pictureAge = ({ pictureAt }: ChatTask): number => since(pictureAt);

export function tokensText(tokens: number): string {
  // One decimal at most, in the form of the locale: 1500 is divided to 1.5 thousand and 2500000 to
  // 2.5 million, while 999 stays as it is.
  const short = (unit: number): string => (tokens / unit).toLocaleString(LOCALE, { maximumFractionDigits: 1 });
  if (tokens >= 1e6) return t('{0} mi', short(1e6));
  return tokens >= 1000 ? t('{0} mil', short(1000)) : String(tokens);
}

/** A model's short name. */
export function modelName(id: string | undefined): string {
  // Drops a bracketed ending, so `name[x]` is looked up as `name`.
  const bare = (id ?? '').replace(/\[[^\]]*\]$/, '');
  const same = state.info.models?.filter(({ resolved, value }) => bare !== '' && (resolved === bare || value === bare));
  // The default entry gives its name only when no other entry matches.
  const known = same?.find(({ value }) => value !== 'default') ?? same?.[0]; // that one is no name of a model
  if (known) return known.name;
  // For models that are not in the list: `claude-abc-4-1` becomes `Abc 4.1`, and `claude-abc-4`
  // becomes `Abc 4`. An id of another shape leaves family undefined and is shown bare.
  const [, family, major, minor] = /^claude-([a-z]+)-(\d+)(?:-(\d+))?/.exec(bare) ?? [];
  if (!family) return bare;
  return `${family[0]!.toUpperCase()}${family.slice(1)} ${major}${minor ? `.${minor}` : ''}`;
}
