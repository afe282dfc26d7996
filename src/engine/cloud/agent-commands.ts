// Runs the cloud commands of agents. An agent sees an account only while its card is joined to one of the account's cards,
// and never its login: the tool runs here, and only what it prints goes back.

import { spawn } from 'node:child_process';
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import type { CloudLogEntry, CloudOutcome, CloudRisk } from '../../shared/nuvem.ts';
import { effectiveMode } from '../../shared/nuvem-rules.ts';
import { listOf, oneOf, recordOf } from '../../shared/record.ts';
import { report } from '../../shared/report.ts';
import { fieldsOf, str } from '../../shared/validate.ts';
import type { Approvals } from '../approvals.ts';
import { quoted } from '../quoted.ts';
import type { Workspaces } from '../workspaces/index.ts';
import { agentTool } from './agent-tool.ts';
import type { CloudAccounts } from './cloud-accounts.ts';
import { passes, riskOf } from './risk.ts';
import type { StoredCloud } from './storage.ts';
import type { CloudTools } from './tools.ts';

export interface AgentCommandsOptions {
  readonly accounts: CloudAccounts;
  readonly tools: CloudTools;
  readonly approvals: Approvals;
  readonly workspaces: Pick<Workspaces, 'workspaceOf' | 'find'>;
  /** The engine's folder of data. */
  readonly folder: string;
}

const parseWish = recordOf({ card: str, key: str, tool: oneOf('gcloud', 'aws'), args: listOf(str), cwd: str });
type Wish = ReturnType<typeof parseWish>;

const FREE_SECONDS = 15 * 60;
const LONGEST_PATH = 107;
/** As shells tell that a command may not run. */
const NOT_ALLOWED = 126;
const MARKS: Readonly<Record<CloudOutcome, string>> = {
  ran: '✓',
  refused: '⊘',
  unanswered: '…',
  notRun: '!',
  stopped: '■',
};

interface Joined {
  readonly workspace: string;
  readonly title: string;
  readonly account: StoredCloud;
}

/** To the agent's side of a command. */
interface Link {
  readonly client: Socket;
  /** Answers false when the agent's side has enough for now. */
  send(message: object): boolean;
  readonly lines: NodeJS.EventEmitter;
  /** The agent no longer waits. */
  readonly signal: AbortSignal;
}

export class AgentCommands {
  private readonly options: AgentCommandsOptions;
  private readonly folder: string;
  private readonly socket: string;
  private readonly secret: Buffer;

  constructor(options: AgentCommandsOptions) {
    this.options = options;
    this.secret = secretIn(join(options.folder, 'tools.key'));
    this.folder = join(options.folder, 'agent-tools');
    this.socket = join(options.folder, 'tools.sock');
    if (!this.works) return;
    this.writeTools();
    rmSync(this.socket, { force: true });
    const server = createServer((client) => void this.serve(client).catch(report));
    server.on('error', report);
    server.listen(this.socket, () => chmodSync(this.socket, 0o600)).unref();
  }

  /** A socket's path has a limit. Where it is passed, agents keep to the computer's own tools. */
  private get works(): boolean {
    return process.platform !== 'win32' && Buffer.byteLength(this.socket) <= LONGEST_PATH;
  }

  /** How a card's agent is started so that it finds these tools first. */
  start(card: string, command: readonly string[]): { command: readonly string[]; env: Record<string, string> } {
    if (!this.works) return { command, env: {} };
    return {
      // the shell's start-up files make up the path, so it is changed behind them
      command: ['sh', '-c', 'PATH=$0:$PATH; export PATH; exec "$@"', this.folder, ...command],
      env: { KESTRUN_CARD: card, KESTRUN_CARD_KEY: this.keyOf(card) },
    };
  }

  private keyOf(card: string): string {
    return createHmac('sha256', this.secret).update(card).digest('hex');
  }

  private writeTools(): void {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const client = join(this.folder, 'client.cjs');
    writeFileSync(client, `(${agentTool.toString()})();\n`, { mode: 0o600 });
    for (const tool of ['gcloud', 'aws']) {
      const line = [process.execPath, client, this.socket, tool].map((word) => quoted(word, 'sh')).join(' ');
      writeFileSync(join(this.folder, tool), `#!/bin/sh\nexec ${line} "$@"\n`, { mode: 0o700 });
    }
  }

  private async serve(client: Socket): Promise<void> {
    client.on('error', () => {}); // the agent has stopped its command
    const gone = new AbortController();
    client.on('close', () => gone.abort());
    const lines = createInterface({ input: client });
    const send = (message: object): boolean => !client.writable || client.write(`${JSON.stringify(message)}\n`);
    const first = (await once(lines, 'line', { signal: gone.signal }).catch(() => null)) as [string] | null;
    if (!first) return;
    const wish = parseWish(JSON.parse(first[0]), 'command');
    const joined = this.isGenuine(wish) ? this.joinedTo(wish) : null;
    if (!joined) return void send({ own: true });
    const { access } = joined.account;
    const risk = riskOf(wish.tool, wish.args);
    const asks = !passes(risk, effectiveMode(access), access.askDestructive);
    const refusal = asks ? await this.ask(joined, wish, risk, gone.signal) : null;
    if (refusal === null) return this.run(joined, wish, asks, { client, send, lines, signal: gone.signal });
    send({ err: base64(`Kestrun: ${refusal}\n`) });
    send({ exit: NOT_ALLOWED });
  }

  private isGenuine({ card, key }: Wish): boolean {
    const [given, own] = [Buffer.from(key), Buffer.from(this.keyOf(card))];
    return given.length === own.length && timingSafeEqual(given, own);
  }

  /** The account of the tool's provider whose card is joined to the agent's. */
  private joinedTo({ card, tool }: Wish): Joined | null {
    const { workspaces, accounts } = this.options;
    const workspace = workspaces.find(workspaces.workspaceOf(card) ?? '');
    const node = workspace?.nodes.find(({ id }) => id === card);
    if (!workspace || !node) return null;
    const ends = workspace.connections.flatMap(({ from, to }) => (from === card ? to : to === card ? from : []));
    const found = workspace.nodes
      .filter(({ id }) => ends.includes(id))
      .flatMap(({ cloud }) => (cloud && accounts.find(cloud.account)) ?? [])
      .find(({ provider }) => provider === tool);
    return found ? { workspace: workspace.id, title: node.title, account: found } : null;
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

  private async run({ account, title }: Joined, wish: Wish, askedPerson: boolean, link: Link): Promise<void> {
    const { accounts, tools } = this.options;
    const done = (outcome: CloudOutcome, code: number | null): void => {
      this.log(account, title, wish, { outcome, code, askedPerson });
      link.send({ exit: code ?? 1 });
    };
    try {
      const own = await accounts.providerOf(account).environment(account);
      const { program, environment } = await tools.start(wish.tool, own);
      const child = spawn(program, wish.args, { env: environment, cwd: wish.cwd, signal: link.signal });
      const { stdin, stdout, stderr } = child;
      stdout.on('data', (bytes: Buffer) => link.send({ out: base64(bytes) }) || holdBack(stdout, link.client));
      stderr.on('data', (bytes: Buffer) => link.send({ err: base64(bytes) }) || holdBack(stderr, link.client));
      stdin.on('error', () => {}); // it did not read to the end
      const readsOn = (): void => void link.send({ reads: true });
      link.lines.on('line', (text: string) => {
        const { in: bytes, end } = fieldsOf(JSON.parse(text));
        if (typeof bytes === 'string') stdin.write(Buffer.from(bytes, 'base64'), readsOn);
        if (end) stdin.end();
      });
      readsOn();
      child.on('error', () => {}); // told by its end
      child.on('close', (code) => done(link.signal.aborted ? 'stopped' : code === null ? 'notRun' : 'ran', code));
    } catch (error) {
      link.send({ err: base64(`Kestrun: ${(error as Error).message}\n`) });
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

const base64 = (bytes: string | Buffer): string => Buffer.from(bytes as string).toString('base64');

/** Agents outlive the engine, and so do the keys that they were given. */
function secretIn(file: string): Buffer {
  if (existsSync(file)) return readFileSync(file);
  const secret = randomBytes(32);
  writeFileSync(file, secret, { mode: 0o600 });
  return secret;
}

const lineOf = ({ tool, args }: Wish): string =>
  [tool, ...args.map((word) => (/^[\w@%+=:,./-]+$/.test(word) ? word : quoted(word, 'sh')))].join(' ');
