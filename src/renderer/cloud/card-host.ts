import type { CloudAccount, CloudMode, CloudProject } from '../../shared/cloud.ts';
import type { CloudCard } from './card.ts';

export interface AccessTerms {
  readonly askDestructive: boolean;
  /** Seconds; null has no end. */
  readonly duration?: number | null;
  readonly untilQuit?: true;
}

/** What the cards of cloud accounts ask of the window. They hold no account themselves: all cards of one show the same. */
export interface CloudCardHost {
  /** The cards that are to be told of changes. */
  readonly cards: Set<CloudCard>;
  /** null: it is gone. undefined: the engine has not told yet. */
  account(id: string): CloudAccount | null | undefined;
  login(id: string): void;
  cancelLogin(): void;
  setAccess(id: string, mode: CloudMode, terms: AccessTerms): void;
  setProject(id: string, project: string): void;
  projects(id: string): Promise<readonly CloudProject[]>;
  remove(card: CloudCard): void;
  edit(id: string): void;
}
