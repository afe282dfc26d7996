// What the person lets an agent do with the messenger in a web page. Nothing else decides it.
//
//   the card's switch   off: nothing of the page can be read or done
//   reading             as long as the switch is on
//   a message           the card's choice: at once, after asking, or never
//   anything else       clicks, keys, scripts: after asking, once for as long as the engine runs
import type { Chat } from '../../shared/messenger.ts';
import type { Node } from '../../shared/workspace.ts';
import type { Approvals } from '../approvals.ts';
import { joinedCards, type Workspaces } from '../workspaces/index.ts';
import { plainLine } from './strangers.ts';

/** An agent at a web page. */
export interface Use {
  readonly workspace: string;
  /** The agent's card. */
  readonly agent: string;
  /** The card of the page. */
  readonly portal: string;
  readonly signal: AbortSignal;
}

const READING: readonly string[] = ['text', 'shot', 'chats', 'messages'];

const named = ({ id, title }: Node): { node: string; title: string } => ({ node: id, title });

export class MessengerConsent {
  private readonly approvals: Pick<Approvals, 'ask'>;
  private readonly workspaces: Pick<Workspaces, 'find'>;
  /** What the person has allowed until the engine ends. */
  private readonly allowed = new Set<string>();

  constructor(approvals: Pick<Approvals, 'ask'>, workspaces: Pick<Workspaces, 'find'>) {
    this.approvals = approvals;
    this.workspaces = workspaces;
  }

  /** Both cards as they are now: the person may have changed their mind since the agent began. */
  cards({ workspace, agent, portal }: Use): { readonly asker: Node; readonly shell: Node } {
    const found = this.workspaces.find(workspace);
    const asker = found?.nodes.find(({ id }) => id === agent);
    const shell = found && joinedCards(found, agent).find(({ id }) => id === portal);
    if (!asker || !shell) throw new Error('nothing was done: the portal is not joined to this terminal any more');
    if (!shell.browser?.whatsapp) {
      throw new Error(
        'nothing was done: the person does not let agents use this WhatsApp. They can allow it in the menu of its card',
      );
    }
    return { asker, shell };
  }

  /** Both cards, when messages may be sent at all. */
  senders(use: Use): ReturnType<MessengerConsent['cards']> {
    const cards = this.cards(use);
    if (cards.shell.browser!.agentSend === 'blocked') {
      throw new Error('nothing was sent: the person lets agents read this WhatsApp, and not send messages');
    }
    return cards;
  }

  async toUse(use: Use, op: string, args: object): Promise<void> {
    const { asker, shell } = this.cards(use);
    if (READING.includes(op)) return;
    const command = [op, ...Object.values(args).map(String)].join(' ');
    await this.ask(use, { asker, shell, how: 'whatsappControl', command }, `${asker.id} ${shell.id}`);
  }

  async toSend(use: Use, chat: Chat, text: string): Promise<void> {
    const { asker, shell } = this.senders(use);
    if (shell.browser!.agentSend === 'free') return;
    const command = `${nameOf(chat)}\n\n${text}`;
    await this.ask(use, { asker, shell, how: 'whatsapp', command }, `${asker.id} ${shell.id} ${chat.id}`);
  }

  private async ask(
    { workspace, signal }: Use,
    { asker, shell, how, command }: { asker: Node; shell: Node; how: 'whatsapp' | 'whatsappControl'; command: string },
    grant: string,
  ): Promise<void> {
    if (this.allowed.has(grant)) return;
    const about = { kind: 'agentCommand', asker: named(asker), shell: named(shell), machine: '' } as const;
    const answer = await this.approvals.ask(workspace, { ...about, how, command }, signal);
    mustAgree(answer);
    if (answer === 'session') this.allowed.add(grant);
  }
}

export function mustAgree(answer: string | null): void {
  if (answer === null) throw new Error('nothing was done: the person has not answered');
  if (answer === 'refuse') throw new Error('nothing was done: the person refused it');
}

/** People choose their names themselves, so the person also sees the number. */
export function nameOf({ id, name }: Chat): string {
  const [, number] = /^(\d+)@c\.us$/.exec(id) ?? [];
  const shown = plainLine(name);
  return number && !shown.replaceAll(/\D/g, '').includes(number) ? `${shown} (+${number})` : shown;
}
