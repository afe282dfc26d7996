// Whether a chat's agent works, as its page shows it and as the person is called.
import type { ChatItem, ChatRequest } from '../../shared/chat.ts';
import { stoppedBy } from '../agents/service-fault.ts';
import type { WorkStatus } from '../../shared/attention.ts';
import { endingWith, type Ending, type Sign } from '../attention/signs.ts';
import type { TurnEnd } from './driver.ts';
import { records, text } from './loose.ts';
import type { PageState } from './page-state.ts';
import { stepSubject } from './steps.ts';

/** An agent that does not begin is shown as working, so that its silence is noticed. */
const BEGIN_MS = 10_000;

/** Its agent ended in the middle of its work. */
const CUT_OFF = 'Parou no meio';

export class AgentTurns {
  isWorking = false;
  private readonly page: PageState;
  private begins: NodeJS.Timeout | undefined;
  private count = 0;
  private lastEnd: TurnEnd = 'done';

  constructor(page: PageState) {
    this.page = page;
  }

  /** It has been given something to do. */
  work(): void {
    clearTimeout(this.begins);
    this.isWorking = true;
    this.begins = setTimeout(() => this.showBusy(), BEGIN_MS);
  }

  began(): void {
    clearTimeout(this.begins);
    this.isWorking = true;
    this.count++;
    this.showBusy();
  }

  private showBusy(): void {
    this.page.report({ busy: true, since: this.page.status.since ?? Date.now() });
  }

  rest(how: TurnEnd): void {
    this.end(how);
    this.page.settle();
  }

  /** Its agent runs no longer. `how`: the end of its turn, if it was in one. */
  gone(how: TurnEnd): void {
    this.end(this.isWorking ? how : this.lastEnd);
    this.page.settle(true);
    this.page.report({ background: [] });
  }

  private end(how: TurnEnd): void {
    clearTimeout(this.begins);
    this.isWorking = false;
    this.lastEnd = how;
    this.page.report({ busy: false, since: undefined, activity: undefined, compacting: undefined });
  }

  get sign(): Sign {
    const [request] = this.page.requests;
    const isBehind = (this.page.status.background ?? []).length > 0;
    const doing = request ? 'asking' : this.isWorking ? 'working' : isBehind ? 'behind' : 'still';
    return {
      doing,
      turn: `${this.count} ${request?.id ?? ''}`,
      reason: request?.kind === 'question' ? 'Perguntou' : 'Pediu permissão',
    };
  }

  /** What it does now. */
  get status(): WorkStatus {
    const { activity, background = [] } = this.page.status;
    const agents = background.flatMap((task) => task.agents ?? []);
    if (agents.length > 0) {
      return { kind: 'workflow', done: agents.filter(({ state }) => state === 'done').length, total: agents.length };
    }
    if (activity) return { kind: 'activity', activity };
    const count = background.filter(({ kind }) => kind === 'local_agent').length;
    return count > 0 ? { kind: 'agents', count } : { kind: background.length > 0 ? 'background' : 'turn' };
  }

  /** null: the person broke it off. While it asks: what for. */
  get ending(): Ending | null {
    const [request] = this.page.requests;
    if (request) return { reason: this.sign.reason, text: wishOf(request) };
    if (this.lastEnd === 'interrupted') return null;
    const failure = this.page.status.exitCode === undefined ? stoppedBy('silent') : CUT_OFF;
    let reason = this.lastEnd === 'failed' ? failure : 'Terminou';
    for (const item of this.page.conversation.backwards()) {
      if (item.parent !== undefined) continue;
      if (item.kind === 'result' && item.stats.fault) reason = stoppedBy(item.stats.fault);
      if (item.kind === 'result' && item.stats.subtype === 'agent_ended') reason = CUT_OFF;
      if (item.kind === 'user' && item.received) break; // it had no answer
      const said = saidIn(item);
      if (said) return endingWith(reason, said);
    }
    return { reason, text: '' };
  }
}

/** Some agents complain in a notice. */
function saidIn(item: ChatItem): string {
  if (item.kind === 'text') return item.source;
  return item.kind === 'notice' && item.level === 'error' ? item.text : '';
}

function wishOf({ kind, toolName: name, input }: ChatRequest): string {
  if (kind === 'question') return text(records(input.questions)[0]?.question);
  return name === 'ExitPlanMode' ? headingOf(text(input.plan)) : stepSubject({ name, input });
}

const headingOf = (markdown: string): string => /^[#\s]*(.*)/.exec(markdown)![1]!;
