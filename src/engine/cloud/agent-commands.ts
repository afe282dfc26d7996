// Runs the cloud commands of agents. An agent sees an account only while its card is joined to one of the account's cards,
// and never its login: the tool runs here, and only what it prints goes back.

import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import type { Readable } from 'node:stream';
import type { CloudLogEntry, CloudOutcome, CloudRisk } from '../../shared/cloud.ts';
import { effectiveMode } from '../../shared/cloud-rules.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { base64, type AgentTool, type ToolCall } from '../agent-tool/agent-tools.ts';
import type { Approvals } from '../approvals.ts';
import { inEnglish } from '../in-english.ts';
import { quoted } from '../quoted.ts';
import { joinedCards, type Workspaces } from '../workspaces/index.ts';
import type { CloudAccounts } from './cloud-accounts.ts';
import { choiceText, chosenAccount } from './account-choice.ts';
import { passes, riskOf } from './risk.ts';
import type { StoredCloud } from './storage.ts';
import type { CloudTools } from './tools.ts';

export interface AgentCommandsOptions {
  readonly accounts: CloudAccounts;
  readonly tools: CloudTools;
  readonly approvals: Approvals;
  readonly workspaces: Pick<Workspaces, 'workspaceOf' | 'find'>;
}

type CloudTool = 'gcloud' | 'aws';
type Wish = Pick<ToolCall, 'card' | 'args' | 'cwd' | 'account'> & { readonly tool: CloudTool };

const FREE_SECONDS = 15 * 60;
/** As shells tell that a command may not run. */
const NOT_ALLOWED = 126;
const MARKS: Readonly<Record<CloudOutcome, string>> = {
  ran: '✓',
  refused: '⊘',
  unanswered: '…',
  notRun: '!',
  stopped: '■',
};

/** Of what a failing command says, its end tells why. */
const MOST_HEARD = 4000;

/** The tools run outside the agent's shell, which alone can open these. */
const SHELLS_OWN = /\/(dev|proc\/self)\/fd\/[1-9]/;

interface Asker {
  readonly workspace: string;
  readonly title: string;
  /** Those of the tool's provider whose cards are joined to the agent's. */
  readonly accounts: readonly StoredCloud[];
}

interface Joined extends Omit<Asker, 'accounts'> {
  readonly account: StoredCloud;
}

export class AgentCommands {
  readonly programs: Readonly<Record<CloudTool, AgentTool>> = {
    gcloud: (call) => this.serve('gcloud', call),
    aws: (call) => this.serve('aws', call),
  };
  private readonly options: AgentCommandsOptions;

  constructor(options: AgentCommandsOptions) {
    this.options = options;
  }

  /** Answers false when the card is joined to no account: its agent then has the computer's own tool. */
  private async serve(tool: CloudTool, link: ToolCall): Promise<boolean> {
    const wish = { tool, card: link.card, args: link.args, cwd: link.cwd, account: link.account };
    const asker = this.askerOf(wish);
    if (!asker || (asker.accounts.length === 0 && wish.account === '')) return false;
    const refuse = (why: string): true => {
      link.send({ err: base64(`Kestrun: ${why}\n`) });
      link.send({ exit: NOT_ALLOWED });
      return true;
    };
    const account = chosenAccount(asker.accounts, wish.account);
    if (!account) return refuse(choiceText(asker.accounts, wish.account, lineOf(wish)));
    const hindrance = this.hindrance(account, wish);
    if (hindrance !== null) return refuse(hindrance);
    const joined = { workspace: asker.workspace, title: asker.title, account };
    const { access } = account;
    const risk = riskOf(tool, wish.args);
    const asks = !passes(risk, effectiveMode(access), access.askDestructive);
    const refusal = asks ? await this.ask(joined, wish, risk, link.signal) : null;
    if (refusal !== null) return refuse(refusal);
    await this.run(joined, wish, asks, link);
    return true;
  }

  private askerOf({ card, tool }: Wish): Asker | null {
    const { workspaces, accounts } = this.options;
    const workspace = workspaces.find(workspaces.workspaceOf(card) ?? '');
    const node = workspace?.nodes.find(({ id }) => id === card);
    if (!workspace || !node) return null;
    const found = joinedCards(workspace, card)
      .flatMap(({ cloud }) => (cloud && accounts.find(cloud.account)) ?? [])
      .filter(({ provider }) => provider === tool);
    return { workspace: workspace.id, title: node.title, accounts: [...new Set(found)] };
  }

  /** Why the command could not do what its agent expects, which the tool itself would tell misleadingly. */
  private hindrance(account: StoredCloud, { args }: Wish): string | null {
    if (this.options.accounts.providerOf(account).isOpen(account)) {
      return `the person has not chosen yet in which AWS account and role "${account.name}" works. They can on its card.`;
    }
    if (!args.some((word) => SHELLS_OWN.test(word))) return null;
    return 'this command runs outside your shell, so it cannot read <(…). Write a file, or use /dev/stdin.';
  }

  /** Answers why the command does not run; null when the person allows it. */
  private async ask(
    { account, title, workspace }: Joined,
    wish: Wish,
    risk: CloudRisk,
    signal: AbortSignal,
  ): Promise<string | null> {
    const { accounts, approvals } = this.options;
    const { access, aws, email, id, name, project, provider, region } = account;
    const mode = effectiveMode(access);
    const cloud = {
      ...{ account: id, name, email: email ?? '', project, region, provider, risk, mode },
      offersFree: mode !== 'free' && passes(risk, 'free', true),
      command: lineOf(wish),
      accountName: aws?.accountName ?? null,
    };
    const asker = { node: wish.card, title };
    const answer = await approvals.ask(workspace, { kind: 'cloudCommand', asker, cloud }, signal);
    if (answer === 'free15') {
      accounts.setAccess(id, { mode: 'free', askDestructive: true, duration: FREE_SECONDS });
    }
    if (answer === 'once' || answer === 'free15') return null;
    const unanswered = signal.aborted ? 'stopped' : 'unanswered';
    this.log(account, title, wish, {
      outcome: answer === null ? unanswered : 'refused',
      code: null,
      askedPerson: true,
    });
    return answer === null
      ? 'the person has not answered; nothing was run.'
      : 'the person refused this command; nothing was run.';
  }

  private async run({ account, title }: Joined, wish: Wish, askedPerson: boolean, link: ToolCall): Promise<void> {
    const { accounts, tools } = this.options;
    const done = (outcome: CloudOutcome, code: number | null): void => {
      this.log(account, title, wish, { outcome, code, askedPerson });
      link.send({ exit: code ?? 1 });
    };
    try {
      const own = await accounts.providerOf(account).environment(account);
      const { argv, environment } = await tools.start(wish.tool, wish.args, own);
      const child = spawn(argv[0]!, argv.slice(1), { env: environment, cwd: wish.cwd, signal: link.signal });
      const { stdin, stdout, stderr } = child;
      stdout.on('data', (bytes: Buffer) => link.send({ out: base64(bytes) }) || holdBack(stdout, link.client));
      stderr.on('data', (bytes: Buffer) => link.send({ err: base64(bytes) }) || holdBack(stderr, link.client));
      let said = '';
      stderr.on('data', (bytes: Buffer) => (said = `${said}${bytes.toString()}`.slice(-MOST_HEARD)));
      stdin.on('error', () => {}); // it did not read to the end
      const readsOn = (): void => void link.send({ reads: true });
      link.lines.on('line', (text: string) => {
        const { in: bytes, end } = fieldsOf(JSON.parse(text));
        if (typeof bytes === 'string') stdin.write(Buffer.from(bytes, 'base64'), readsOn);
        if (end) stdin.end();
      });
      readsOn();
      child.on('error', () => {}); // told by its end
      child.on('close', (code) => {
        done(link.signal.aborted ? 'stopped' : code === null ? 'notRun' : 'ran', code);
        if (code !== null) accounts.heard(account.id, { code, stderr: said });
      });
    } catch (error) {
      link.send({ err: base64(`Kestrun: ${inEnglish(error)}\n`) });
      done('notRun', null);
    }
  }

  private log(
    { id }: StoredCloud,
    asker: string,
    wish: Wish,
    end: Pick<CloudLogEntry, 'outcome' | 'code' | 'askedPerson'>,
  ): void {
    const mark = end.outcome === 'ran' && end.code !== 0 ? '✗' : MARKS[end.outcome];
    this.options.accounts.record(id, { date: Date.now(), asker, command: lineOf(wish), mark, ...end });
  }
}

/** A command may print more than fits into the memory: it goes on when the agent's side has taken what there is. */
function holdBack(source: Readable, client: Socket): void {
  if (source.isPaused()) return;
  const goOn = (): void => {
    client.off('drain', goOn).off('close', goOn);
    source.resume();
  };
  source.pause();
  client.on('drain', goOn).on('close', goOn);
}

const lineOf = ({ tool, args }: Wish): string =>
  [tool, ...args.map((word) => (/^[\w@%+=:,./-]+$/.test(word) ? word : quoted(word, 'sh')))].join(' ');
