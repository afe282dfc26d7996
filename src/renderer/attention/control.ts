// Spreads what the engine tells of alerts and work to all that shows it, and takes the person to the cards that wait.
import { parseAttention, type AttentionItem, type Effect, type Work } from '../../shared/attention.ts';
import { report } from '../../shared/report.ts';
import type { AlertSettings } from '../../shared/settings.ts';
import type { EngineApi } from '../base/api.ts';
import { has } from '../base/features.ts';
import type { Board } from '../canvas/board.ts';
import { Bell, type BellHost } from './bell.ts';
import { CardDirectory } from './directory.ts';
import type { Effects } from './effects.ts';
import type { BellRow } from './rows.ts';
import { AttentionState } from './state.ts';

export interface AttentionHost extends Pick<BellHost, 'parent' | 'workspace' | 'current' | 'closeOthers'> {
  readonly api: EngineApi;
  readonly effects: Effects;
  readonly boards: ReadonlyMap<string, Board>;
  ready(): boolean;
  settings(): AlertSettings;
  beep(): void;
  /** The workspaces of the list. */
  workspaces(): readonly string[];
  goTo(workspace: string, card: string): void;
  /** Alerts or work have changed: whatever shows them beside the cards is drawn anew. */
  changed(): void;
}

/** Every key typed in a card clears it, also one that shows no alert: the engine may be about to raise one. */
const BLIND_CLEAR_MS = 1000;

export class AttentionControl {
  readonly state = new AttentionState();
  readonly directory: CardDirectory;
  readonly bell: Bell;
  readonly effects: Effects;
  private readonly host: AttentionHost;
  private readonly clearsSent = new Map<string, number>();
  /** As the engine last asked for it. */
  private badge = 0;

  constructor(host: AttentionHost) {
    const { api, boards } = host;
    this.host = host;
    this.effects = host.effects;
    this.directory = new CardDirectory(api, {
      view: (id) => boards.get(id)?.store.view ?? null,
      ids: () => boards.keys(),
    });
    this.directory.onChange = () => {
      this.bell.render();
      host.changed();
    };
    this.bell = new Bell({
      ...host,
      state: this.state,
      directory: this.directory,
      open: (row) => this.openRow(row),
      clearAll: () => this.state.items.forEach(({ node }) => this.clear(node)),
      next: () => this.next(),
    });
  }

  /** The engine's features may have changed. */
  offer(): void {
    if (!has('attention')) this.state.reset();
    this.bell.setEnabled(has('attention'));
    this.changed();
  }

  async load(): Promise<void> {
    if (!has('attention')) return;
    const reply = await this.host.api.request('attention.list', {});
    if ('ok' in reply) this.setItems(parseAttention(reply.ok));
  }

  setItems(items: readonly AttentionItem[]): void {
    this.state.setItems(items);
    this.changed();
  }

  setWork(work: Work): void {
    this.state.setWork(work);
    this.changed();
  }

  /** The engine has gone: what worked may have stopped. */
  park(): void {
    this.state.resetWork();
    this.changed();
  }

  effect(effect: Effect): void {
    if (effect.kind === 'sound' && this.host.settings().sound) this.playSound();
    if (effect.kind !== 'badge') return;
    this.badge = effect.count;
    this.showBadge();
  }

  playSound(): void {
    if (this.host.settings().soundKind === 'system') this.host.beep();
    else void this.effects.sound();
  }

  showBadge(): void {
    this.effects.badge(this.host.settings().badge ? this.badge : 0);
  }

  /** The person uses the card. */
  clear(card: string): void {
    const { api, ready } = this.host;
    if (!has('attention') || !ready()) return;
    const had = this.state.clearLocal(card) !== null;
    const now = performance.now();
    if (!had && now - (this.clearsSent.get(card) ?? -Infinity) < BLIND_CLEAR_MS) return;
    this.clearsSent.set(card, now);
    if (had) this.changed();
    const answered = api.request('attention.clear', { node: card }).then((reply) => {
      if (!had) return;
      this.state.cleared(card);
      if ('err' in reply) return this.load();
    });
    answered.catch(report);
  }

  /** Goes to the card that waits longest, in whatever workspace it is. */
  next(): void {
    const [oldest] = this.state.oldestFirst();
    if (oldest) this.openRow(oldest);
  }

  /** The list of workspaces has been loaded. */
  listed(): void {
    const listed = this.host.workspaces();
    this.directory.keepOnly(listed);
    this.directory.ensure(listed);
  }

  private openRow({ node, workspace, kind }: Pick<BellRow, 'node' | 'workspace' | 'kind'>): void {
    if (kind !== 'working') this.clear(node);
    this.host.goTo(workspace, node);
  }

  private changed(): void {
    const { state, host } = this;
    for (const board of host.boards.values()) board.applySignals();
    if (has('attention')) {
      const waiting = state.items;
      const listed = new Set(host.workspaces());
      const workspaces = [...waiting.map(({ workspace }) => workspace), ...state.workingWorkspaces];
      this.directory.ensure(
        workspaces.filter((id) => listed.has(id)),
        [...waiting.map(({ node }) => node), ...state.workingCards],
      );
    }
    this.bell.render();
    host.changed();
  }
}
