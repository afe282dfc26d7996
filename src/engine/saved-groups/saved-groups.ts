// Groups of cards that are kept to be opened again, in any workspace. A saved group is a copy: what happens to the cards on
// the canvas afterwards does not touch it. A conversation is different: it goes on in one card at a time.

import { randomUUID } from 'node:crypto';
import { cpSync, existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Database } from 'better-sqlite3';
import type { Summary } from '../../shared/answers.ts';
import { codingAgent } from '../../shared/coding-agents.ts';
import { nodeOf } from '../../shared/folders.ts';
import { removeNodes } from '../../shared/remove-nodes.ts';
import { report } from '../../shared/report.ts';
import type { SavedLive, SavedOpened } from '../../shared/saved-groups.ts';
import { LOCAL } from '../../shared/target.ts';
import type { Frame, Node, Workspace } from '../../shared/workspace.ts';
import { trashFolder } from '../agents/account-folders.ts';
import type { Agents } from '../agents/index.ts';
import type { Attachments } from '../attachments/index.ts';
import { told, type Events } from '../method.ts';
import { readableFolder } from '../readable-folder.ts';
import type { Terminals } from '../terminals/index.ts';
import { inList, type Launch, type Workspaces } from '../workspaces/index.ts';
import { ConversationCopies, type SavedConversation } from './conversation-copies.ts';
import { cardsOf, openCards, type OpenedCards, type SavedCards } from './saved-cards.ts';
import { sessionsNow } from './sessions-now.ts';
import { SavedStorage, type StoredGroup } from './storage.ts';

export interface SavedGroupsOptions {
  readonly db: Database;
  readonly workspaces: Workspaces;
  readonly events: Events;
  /** The engine's folder of data. */
  readonly folder: string;
  readonly terminals: Pick<Terminals, 'keeperFor' | 'places'>;
  readonly agents: Pick<Agents, 'remember' | 'known' | 'conversationFile'>;
  /** The engine's copies of the files on the canvases. */
  readonly files: Pick<Attachments, 'settled' | 'frozen'>;
}

export interface SaveWish {
  readonly workspace: string;
  readonly group: string;
  readonly name: string;
  readonly details: string;
  readonly listedIn: string;
  readonly replacing?: string;
  /** The cards leave the canvas, and their sessions end. */
  readonly close: boolean;
}

export interface OpenWish {
  readonly id: string;
  readonly workspace: string;
  /** With new conversations, and apart from the saved group. */
  readonly asCopy?: boolean;
  /** The part of the world on screen. */
  readonly visible?: Frame;
}

/** What a person changes in a card; the rest changes by itself while a card settles. */
const BY_HAND = ['frame', 'group', 'note', 'text', 'drawing'] as const satisfies (keyof Node)[];

/** Nobody waits for the copy of a very large file. The group then knows only where the original lies. */
const FILES_MS = 5000;

/** How many openings can be taken back. */
const MOST_OPENED = 20;

export class SavedGroups {
  private readonly options: SavedGroupsOptions;
  private readonly storage: SavedStorage;
  private readonly copies: ConversationCopies;
  private readonly copying = new Set<string>();
  /** Cards as they were when they were opened, by the first one's id. */
  private readonly opened = new Map<string, readonly Node[]>();

  constructor(options: SavedGroupsOptions) {
    const { db, workspaces, terminals, agents } = options;
    this.options = options;
    this.storage = new SavedStorage(db);
    this.copies = new ConversationCopies({
      places: terminals.places,
      conversationFile: agents.conversationFile.bind(agents),
    });
    workspaces.changed.on(({ before, after }) => this.follow(before, after));
    workspaces.listed.on(() => this.announce());
  }

  list(): object {
    const { workspaces } = this.options;
    const listed = workspaces.list().map(({ id }) => id);
    const all = new Set([...listed, ...workspaces.archived().map(({ id }) => id)]);
    const links = this.storage.links();
    const open = links.size === 0 ? [] : listed.flatMap((id) => workspaces.find(id) ?? []);
    return {
      groups: this.storage.all().map(({ cards, savedAt, workspace, ...group }) => ({
        ...group,
        workspace: all.has(workspace) ? workspace : (listed[0] ?? workspace), // nobody else could list it
        savedAt: new Date(savedAt).toISOString(),
        nodes: cards.nodes.map(inList),
        connections: cards.connections,
        conversations: conversationsOf(cards).length,
      })),
      copying: [...this.copying],
      links: open.flatMap(({ id: workspace, nodes }) =>
        [...new Set(nodes.map((node) => node.group))].flatMap((group) => {
          const saved = group === null ? undefined : links.get(group);
          return saved === undefined ? [] : [{ workspace, group, saved }];
        }),
      ),
    };
  }

  async save({ workspace: id, group, name, details, listedIn, replacing, close }: SaveWish): Promise<{ id: string }> {
    const { workspaces, agents } = this.options;
    const present = (): Workspace => {
      const workspace = this.workspaceOf(id);
      if (workspace.nodes.some((node) => node.group === group)) return workspace;
      throw told('failed', 'O grupo não existe mais.');
    };
    const members = present().nodes.filter((node) => node.group === group);
    const folders = await sessionsNow(id, members, { ...this.options, remember: (card) => agents.remember(card) });
    await Promise.race([this.options.files.settled(), pause(FILES_MS, null, { ref: false })]);
    const { groups } = present(); // it may have changed meanwhile
    const cards = this.asTheyAre(
      cardsOf(workspaces.atRest(id), group, (node) => this.launchOf(node)),
      folders,
    );
    const old = replacing === undefined ? null : this.storage.get(replacing);
    const saved = old?.id ?? randomUUID();
    this.storage.put({
      id: saved,
      name: name.trim() || groups[group] || 'Grupo',
      details: details.trim(),
      workspace: workspaces.find(listedIn) ? listedIn : id,
      cameFrom: old?.cameFrom ?? null,
      savedAt: Date.now(),
      cards,
    });
    this.storage.link(group, saved);
    const gone = new Set(cards.nodes.map((node) => node.id));
    if (close) workspaces.step(id, 'close', (draft) => removeNodes(draft, gone));
    this.copyConversations(saved, cards).catch(report);
    this.announce();
    return { id: saved };
  }

  /** The cards that were saved as this group, were opened from it, or have gone on with one of its conversations. */
  live(id: string): SavedLive {
    const { workspaces, agents } = this.options;
    const conversations = new Set(conversationsOf(this.get(id).cards).map((conversation) => conversation.id));
    const links = this.storage.links();
    const isLive = (node: Node): boolean => {
      if (node.group !== null && links.get(node.group) === id) return true;
      const own = node.terminal && (agents.known.get(node.id)?.conversation ?? workspaces.launch(node.id).conversation);
      return own != null && conversations.has(own);
    };
    for (const workspace of [...workspaces.list(), ...workspaces.archived()]) {
      const nodes = workspaces.find(workspace.id)!.nodes.filter(isLive);
      if (nodes.length > 0) return { workspace: workspace.id, nodes: nodes.map((node) => node.id) };
    }
    return { workspace: null, nodes: [] };
  }

  async open({ id, workspace, asCopy = false, visible }: OpenWish): Promise<SavedOpened> {
    const { workspaces } = this.options;
    if (!asCopy) await this.copies.putBack(this.folderOf(id), conversationsOf(this.get(id).cards));
    if (!asCopy && this.live(id).workspace !== null) {
      throw told('refused', 'O grupo já está aberto. Abra uma cópia dele.');
    }
    const { cards, name } = this.get(id);
    let made!: OpenedCards;
    workspaces.step(workspace, 'reopen', (draft) => {
      made = openCards(draft, cards, name, visible);
      if (asCopy) return made.launches;
      this.storage.link(made.group, id);
      return this.takeUp(cards, made.ids);
    });
    const nodes = [...made.ids];
    this.opened.set(
      nodes[0]!,
      nodes.map((node) => workspaces.node(workspace, node)!),
    );
    if (this.opened.size > MOST_OPENED) this.opened.delete(this.opened.keys().next().value!);
    this.announce();
    return { workspace, nodes, group: made.group };
  }

  undoOpen(workspace: string, ids: readonly string[]): void {
    const { workspaces } = this.options;
    const then = this.opened.get(ids[0] ?? '');
    const now = this.workspaceOf(workspace);
    const untouched = then?.every((node) => {
      const present = nodeOf(now, node.id);
      return present && BY_HAND.every((field) => present[field] === node[field]);
    });
    if (!then || !untouched) throw told('refused', 'Os cartões mudaram desde então.');
    const gone = new Set(then.map((node) => node.id));
    workspaces.step(workspace, 'close', (draft) => removeNodes(draft, gone));
    this.opened.delete(then[0]!.id);
  }

  edit(id: string, name: string, details: string): void {
    this.get(id);
    this.storage.edit(id, name.trim(), details.trim());
    this.announce();
  }

  move(id: string, workspace: string): void {
    this.get(id);
    this.workspaceOf(workspace);
    this.storage.move(id, workspace);
    this.announce();
  }

  /** Into the system's trash. What was opened from it stays. */
  async delete(id: string): Promise<void> {
    const { folder, terminals, workspaces } = this.options;
    const { cards, ...group } = this.get(id);
    const { launches, nodes } = cards;
    const whole = await readableFolder(folder, {
      name: group.name,
      file: 'group.json',
      record: { ...group, ...cards },
      nodes,
      drawing: (card) => {
        const kept = launches[nodes.findIndex((node) => node.id === card)]?.drawing;
        return kept === undefined ? null : workspaces.drawingFile(kept);
      },
    });
    const conversations = this.folderOf(id);
    if (existsSync(conversations)) cpSync(conversations, join(whole, 'conversations'), { recursive: true });
    await trashFolder(await terminals.places.of(LOCAL), whole);
    this.storage.drop(id);
    rmSync(conversations, { recursive: true, force: true });
    this.announce();
  }

  /** The workspace goes for good; the groups that it lists do not. */
  leave({ id, name }: Summary, to: string | null): void {
    const goal = to !== null && to !== id && this.options.workspaces.find(to) ? to : id;
    if (this.storage.leave(id, name, goal)) this.announce();
  }

  /** Agents go on in their conversations as if their cards had only been away. */
  private takeUp({ nodes, launches }: SavedCards, ids: readonly string[]): ReadonlyMap<string, Launch> {
    return new Map(
      nodes.map(({ terminal }, index) => {
        const { conversation, ...launch } = launches[index]!;
        const agent = codingAgent(terminal?.agent);
        if (!agent || conversation === undefined) return [ids[index]!, launches[index]!];
        const account = terminal!.account ?? null;
        this.options.agents.known.set(ids[index]!, { agent, account, conversation });
        return [ids[index]!, launch];
      }),
    );
  }

  /** The terminals start again in the folders that they are in, and texts stay as they are now. */
  private asTheyAre(cards: SavedCards, folders: ReadonlyMap<string, string>): SavedCards {
    const nodes = cards.nodes.map((node) => {
      const { terminal, file } = node;
      const directory = folders.get(node.id);
      return {
        ...node,
        ...(terminal && directory && { terminal: { ...terminal, directory } }),
        ...(file && { file: this.options.files.frozen(file) }),
      };
    });
    return { ...cards, nodes };
  }

  /** What a new card needs to go on where this one is. */
  private launchOf(node: string): Launch {
    const { workspaces, agents } = this.options;
    const known = agents.known.get(node);
    if (known) return known.conversation === null ? {} : { conversation: known.conversation };
    const { session: _session, ...launch } = workspaces.launchOfCopy(node);
    return launch;
  }

  private async copyConversations(id: string, cards: SavedCards): Promise<void> {
    const conversations = conversationsOf(cards);
    const folder = this.folderOf(id);
    if (conversations.length === 0 && !existsSync(folder)) return;
    this.copying.add(id);
    await this.copies.keep(folder, conversations).finally(() => {
      this.copying.delete(id);
      this.announce();
    });
  }

  /** A linked group may have come to a canvas, or left it. */
  private follow(before: Workspace, after: Workspace): void {
    const holds = ({ nodes }: Workspace, group: string): boolean => nodes.some((node) => node.group === group);
    const groups = [...this.storage.links().keys()];
    if (groups.some((group) => holds(before, group) !== holds(after, group))) this.announce();
  }

  private get(id: string): StoredGroup {
    const saved = this.storage.get(id);
    if (!saved) throw told('missing', 'O grupo salvo não existe mais.');
    return saved;
  }

  private workspaceOf(id: string): Workspace {
    const found = this.options.workspaces.find(id);
    if (!found) throw told('missing', 'O workspace não existe mais.');
    return found;
  }

  private folderOf(id: string): string {
    return join(this.options.folder, 'saved-groups', id);
  }

  private announce(): void {
    this.options.events.send('savedGroups.changed', {});
  }
}

const conversationsOf = ({ nodes, launches }: SavedCards): SavedConversation[] =>
  nodes.flatMap(({ terminal }, index) => {
    const id = launches[index]?.conversation;
    return terminal && id !== undefined ? [{ id, terminal }] : [];
  });
