// The line at the end of the conversation: what the agent does, for how long, and what it waits for.
import type { ChatCompacting } from '../../src/shared/chat.ts';
import { byId, setWords } from '../element.ts';
import { post } from '../link.ts';
import { agentName } from '../names.ts';
import { state } from '../state.ts';
import { activityWords } from '../steps.ts';
import { t } from '../texts.ts';
import { seconds } from '../words.ts';
import { backgroundWork, runningWords } from '../work/work-words.ts';

/** How long a working agent may say nothing, in seconds. */
const SILENCE = 60;
/** While it summarizes: once it gave signs of life, and before. */
const COMPACT_SILENCE = { beating: 90, quiet: 600 };

const line = byId('status');
const text = byId('status-text');
const time = byId('status-time');
const action = byId('status-action');
const hint = byId('status-hint');
const stay = byId('cancel-switch');

/**
 * One reading of the shared state, taken once per drawing so that classes, words and clock agree.
 * A summary counts only while the agent is neither waiting nor silent.
 */
interface Situation {
  readonly waiting: boolean;
  readonly busy: boolean;
  readonly sending: boolean;
  readonly background: boolean;
  readonly quiet: number;
  readonly silent: boolean;
  readonly summary: ChatCompacting | null;
}

/** In seconds: how long an agent that should be working has said nothing. */
export function silence(): number {
  const { requests, status, lastHeard } = state;
  // An open request or a running tool accounts for the quiet, so either gives 0, as does an agent
  // that is not busy.
  const works = status.busy && requests.length === 0 && !runsTool();
  return works ? (performance.now() - lastHeard) / 1000 : 0;
}

function situation(): Situation {
  const { requests, status, sending } = state;
  const waiting = requests.length > 0;
  const { busy } = status;
  const quiet = silence();
  const compacting = (busy && status.compacting) || null;
  const beating = compacting && compacting.beats > 1;
  // Up to one beat the limit is 600 seconds, from the second on 90. After 120 quiet seconds, an
  // agent with one beat still passes as summarizing, one with two counts as silent.
  const limit = !compacting ? SILENCE : beating ? COMPACT_SILENCE.beating : COMPACT_SILENCE.quiet;
  const silent = busy && !waiting && quiet >= limit;
  return {
    waiting,
    busy,
    sending: !waiting && !busy && sending.size > 0,
    background: backgroundWork().running.length > 0,
    quiet,
    silent,
    summary: waiting || silent ? null : compacting,
  };
}

function runsTool(): boolean {
  for (const item of state.items.values()) if (item.kind === 'tool' && item.tool?.status === 'running') return true;
  return false;
}

export function renderStatus(): void {
  const now = situation();
  const { waiting, busy, sending, background, silent, summary } = now;
  const { switchPending } = state;
  // A pending switch is enough to show the line; a connection that is not live hides it whatever
  // else goes on.
  line.hidden = state.connection.state !== 'live' || !(waiting || busy || sending || background || switchPending);
  if (line.hidden) return;
  const resting = !waiting && !busy && !sending;
  const looks = {
    waiting,
    sending,
    working: busy && !waiting,
    silent,
    compacting: summary !== null,
    background: resting && background,
  };
  // Waiting, sending and working exclude one another, and background needs all three off. Silent
  // and compacting come on top of working, never together.
  for (const [look, on] of Object.entries(looks)) line.classList.toggle(look, on);
  const asksPermission = state.requests.some(({ kind }) => kind === 'permission');
  setWords(text, words(now, resting));
  setWords(time, clock(now));
  action.hidden = !silent;
  stay.hidden = !switchPending;
  setWords(hint, busy && !waiting ? t('esc para parar') : asksPermission ? t('1 e ↵ permite · esc nega') : '');
}

function words(now: Situation, resting: boolean): string {
  const { waiting, busy, background } = now;
  const parts = [resting ? backgroundNames() : turnWords(now)];
  if (background && !waiting) {
    const { agents, commands } = backgroundWork();
    if (agents > 0) parts.push(runningWords(agents));
    if (commands > 0 && !resting) parts.push(t('{0} em segundo plano', commands));
  }
  // With no turn and no background work, the first part would speak of background work that does
  // not exist, so this sentence stands alone. It also displaces the words for a message being
  // sent.
  if (state.switchPending) {
    const opens = t('o terminal abre quando terminar');
    if (!busy && !waiting && !background) return opens;
    parts.push(opens);
  }
  return parts.join(' · ');
}

function turnWords({ waiting, sending, silent, quiet, summary }: Situation): string {
  const agent = agentName();
  if (waiting) {
    return state.requests.some(({ kind }) => kind === 'permission')
      ? t('Esperando você: o {0} pediu permissão', agent)
      : t('Esperando você: o {0} perguntou', agent);
  }
  if (sending) return t('Enviando…');
  if (silent) return t('Sem notícias do {0} há {1}', agent, seconds(quiet * 1000));
  if (summary) return summary.automatic ? t('Contexto cheio: resumindo a conversa…') : t('Resumindo a conversa…');
  const { activity } = state.status;
  return activity ? activityWords(activity) : t('Trabalhando');
}

function backgroundNames(): string {
  const { running } = backgroundWork();
  // Work with neither name nor description drops out here; if nothing is left, the general phrase
  // stands in. Of five names, two are shown and three counted.
  const names = running.map(({ name, description }) => name || description).filter((name) => name);
  if (names.length === 0) return t('Em segundo plano');
  const more = names.length > 2 ? ` ${t('e mais {0}', names.length - 2)}` : '';
  return t('Em segundo plano: {0}', names.slice(0, 2).join(', ') + more);
}

function clock({ waiting, busy, silent, summary }: Situation): string {
  const { busySince } = state;
  const worked = busySince === null ? null : performance.now() - busySince;
  if (summary) {
    const now = Date.now();
    // The start of a summary is compared with the wall clock, while the turn is timed by the
    // page's own clock, so the two must not be mixed. A start that is missing or lies in the
    // future falls back to the time of the turn, which avoids a negative duration.
    const lasts = summary.since && summary.since <= now ? now - summary.since : worked;
    return lasts === null ? '' : seconds(lasts);
  }
  return busy && !waiting && !silent && worked !== null ? t('há {0}', seconds(worked)) : '';
}

export function installStatus(): void {
  action.addEventListener('click', () => {
    // Counting anew has to come before the redraw: the quiet time falls to about 0, so the silent
    // look and this button go at once.
    state.lastHeard = performance.now();
    post({ type: 'retry' });
    renderStatus();
  });
  stay.addEventListener('click', () => post({ type: 'cancelSwitch' }));
}
