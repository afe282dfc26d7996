// The programs of ours that agents find before the computer's own. Each hands its command to this process, with a key that
// tells from which card it comes, and prints what it is sent.
import { createHmac, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { isPipeName } from '../../shared/engine-place.ts';
import { listOf, optional, recordOf } from '../../shared/record.ts';
import { report } from '../../shared/report.ts';
import { str } from '../../shared/validate.ts';
import type { Target } from '../../shared/target.ts';
import type { WithTools } from '../agents/agent-starts.ts';
import { keyIn } from '../key-file.ts';
import { ownEndpoint } from '../own-endpoint.ts';
import { Afar, type AfarOptions } from './afar.ts';
import { agentTool } from './client.ts';
import { findingFirst, ProgramFolder } from './program-folder.ts';
import { WindowsProgramFolder } from './windows-program-folder.ts';

const parseCommand = recordOf({ card: str, key: str, tool: str, args: listOf(str), cwd: str, account: optional(str) });
const LONGEST_PATH = 107;

/** Whoever runs a server could fill this process with commands that never end. No text that is longer goes to the window. */
const MOST_BYTES_AFAR = 16 * 1024 * 1024;
const MOST_CALLS_AFAR = 100;

/** One command of an agent, and the way to its side: `out` and `err` take base64, `exit` ends it, `reads` asks for input. */
export interface ToolCall {
  readonly card: string;
  readonly args: readonly string[];
  readonly cwd: string;
  /** The cloud account that the agent names, by `KESTRUN_ACCOUNT`; empty when it names none. */
  readonly account: string;
  readonly client: Socket;
  /** Answers false when the agent's side has enough for now. */
  send(message: object): boolean;
  readonly lines: NodeJS.EventEmitter;
  /** The agent no longer waits. */
  readonly signal: AbortSignal;
  /** The agent runs on a server, whose administrator can act as its card. */
  readonly isAfar: boolean;
}

/** Answers false to leave the command to the computer's own program of that name. */
export type AgentTool = (call: ToolCall) => Promise<boolean>;

export const base64 = (bytes: string | Uint8Array): string => Buffer.from(bytes as string).toString('base64');

export class AgentTools {
  private readonly folder: ProgramFolder;
  private readonly socket: string;
  private readonly secret: Buffer;
  private readonly tools: ReadonlyMap<string, AgentTool>;
  private readonly afar: Afar;

  /** `folder`: the engine's folder of data. Of the tools, agents on servers have `kest` alone. */
  constructor(folder: string, tools: Readonly<Record<string, AgentTool>>, host: AfarOptions['host']) {
    this.tools = new Map(Object.entries(tools));
    this.secret = keyIn(join(folder, 'tools.key')); // agents outlive the engine, and so do the keys that they were given
    this.folder = process.platform === 'win32' ? new WindowsProgramFolder(folder) : new ProgramFolder(folder);
    this.socket = ownEndpoint(folder, 'tools');
    const socket = ownEndpoint(folder, 'afar');
    this.afar = new Afar({ socket, id: this.keyOf('').slice(0, 8), host });
    if (!this.works) return;
    this.writePrograms();
    this.listen(this.socket, false);
    this.listen(socket, true);
  }

  private listen(socket: string, isAfar: boolean): void {
    const hasFile = !isPipeName(socket);
    if (hasFile) rmSync(socket, { force: true });
    const server = createServer((client) => {
      this.serve(client, isAfar).catch((error: unknown) => {
        report(error);
        client.destroy(); // nobody would answer any more
      });
    });
    server.on('error', report);
    if (isAfar) server.maxConnections = MOST_CALLS_AFAR;
    server.listen(socket, () => hasFile && chmodSync(socket, 0o600)).unref();
  }

  /** A socket's path has a limit. Where it is passed, agents keep to the computer's own tools. */
  get works(): boolean {
    return Buffer.byteLength(this.socket) <= LONGEST_PATH;
  }

  /** Where an agent on this machine finds them; null where it has none. */
  async folderOn(target: Target): Promise<string | null> {
    if (!this.works) return null;
    return target.kind === 'local' ? this.folder.path : this.afar.folderOn(target.alias);
  }

  /** How a card's agent is started so that it finds these programs first. */
  async start(card: string, command: readonly string[], target: Target): Promise<WithTools> {
    const folder = await this.folderOn(target);
    if (folder === null) return { command, env: {} };
    const found = target.kind === 'local' ? this.folder.with(command) : findingFirst(folder, command);
    return { ...found, env: { ...found.env, KESTRUN_CARD: card, KESTRUN_CARD_KEY: this.keyOf(card) } };
  }

  private keyOf(card: string): string {
    return createHmac('sha256', this.secret).update(card).digest('hex');
  }

  private writePrograms(): void {
    const client = join(this.folder.path, 'client.cjs');
    for (const tool of this.tools.keys()) this.folder.write(tool, [process.execPath, client, this.socket, tool]);
    writeFileSync(client, `(${agentTool.toString()})();\n`, { mode: 0o600 });
  }

  private async serve(client: Socket, isAfar: boolean): Promise<void> {
    client.on('error', () => {}); // the agent has stopped its command
    const gone = new AbortController();
    client.on('close', () => gone.abort());
    if (isAfar) client.on('data', () => client.bytesRead > MOST_BYTES_AFAR && client.destroy());
    const lines = createInterface({ input: client });
    const send = (message: object): boolean => !client.writable || client.write(`${JSON.stringify(message)}\n`);
    const first = (await once(lines, 'line', { signal: gone.signal }).catch(() => null)) as [string] | null;
    if (!first) return;
    const { card, key, tool, args, cwd, account = '' } = parseCommand(JSON.parse(first[0]), 'command');
    send({}); // from now on the command may have had an effect
    const isOffered = this.isGenuine(card, key) && (!isAfar || tool === 'kest');
    const run = isOffered ? this.tools.get(tool) : undefined;
    const served = await run?.({ card, args, cwd, account, client, send, lines, signal: gone.signal, isAfar });
    if (!served) send({ own: true });
  }

  private isGenuine(card: string, key: string): boolean {
    const [given, own] = [Buffer.from(key), Buffer.from(this.keyOf(card))];
    return given.length === own.length && timingSafeEqual(given, own);
  }
}
