// The accounts of coding agents, as the engine last listed them. A change goes to the engine, and shows here only when its
// event brings the new list.

import { accountAgent, type AgentAccount, parseAccounts } from '../../shared/agent-accounts.ts';
import type { Disposer } from '../../shared/disposers.ts';
import type { EngineReply } from '../../shared/protocol.ts';
import { Signal } from '../../shared/signal.ts';
import { sameTarget, type Target } from '../../shared/target.ts';
import type { EngineApi } from '../base/api.ts';
import { readable, reasonText } from '../base/engine-text.ts';
import { has } from '../base/features.ts';
import { native } from '../base/native.ts';

export class AgentAccounts {
  /** In the order in which they were made. */
  accounts: readonly AgentAccount[] = [];
  /** The engine has told its list at least once. */
  known = false;
  private readonly replaced = new Signal<void>();
  private answered!: () => void;
  private readonly answer = new Promise<void>((resolve) => (this.answered = resolve));
  private readonly api: EngineApi;

  constructor(api: EngineApi) {
    this.api = api;
  }

  get enabled(): boolean {
    return has('agentAccounts');
  }

  byId(id: string | null | undefined): AgentAccount | null {
    return (id && this.accounts.find((account) => account.id === id)) || null;
  }

  of(agent: string | null | undefined, target: Target): AgentAccount[] {
    const known = accountAgent(agent);
    return this.accounts.filter((account) => account.agent === known && sameTarget(account.target, target));
  }

  defaultOf(agent: string | null | undefined, target: Target): AgentAccount | null {
    return this.of(agent, target).find(({ isDefault }) => isDefault) ?? null;
  }

  /** Runs it once the engine has told its list, or has refused to: at once, but for the first moments after the start. */
  whenKnown(work: () => void): void {
    if (this.known || !this.enabled) work();
    else void this.answer.then(work);
  }

  onChange(listener: () => void): Disposer {
    return this.replaced.on(listener);
  }

  /** A refusal leaves the list as it stands. */
  async load(): Promise<void> {
    if (!this.enabled) return this.replace([]);
    const reply = await this.api.request('agents.accounts.list', {});
    if ('ok' in reply) this.replace(parseAccounts(reply.ok));
    this.answered();
  }

  /** The payload of `agents.accounts.changed`. */
  receive(payload: unknown): void {
    if (this.enabled) this.replace(parseAccounts(payload));
  }

  request(method: string, params: unknown): Promise<EngineReply> {
    return this.api.request(method, params);
  }

  /** What went wrong, or nothing. The key goes by way of the main process: no page may send one to the engine. */
  async setKey(id: string, key: string): Promise<string | null> {
    try {
      const reply = readable(await native().setAgentAccountKey(id, key));
      return 'err' in reply ? reply.err.msg : null;
    } catch (error) {
      return reasonText(error);
    }
  }

  private replace(accounts: readonly AgentAccount[]): void {
    this.accounts = accounts;
    this.known = true;
    this.answered();
    this.replaced.emit();
  }
}
