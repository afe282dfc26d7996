import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Intent } from '../../shared/intents.ts';
import { paneCards } from '../../shared/panes.ts';
import { intersects } from '../../shared/rects.ts';
import { parseSavedGroupsList } from '../../shared/saved-groups.ts';
import { LOCAL } from '../../shared/target.ts';
import type { Frame, Node } from '../../shared/workspace.ts';
import { CardConversations } from '../agents/card-conversations.ts';
import { Attachments } from '../attachments/index.ts';
import { LocalMachine } from '../terminals/machine.ts';
import { Workspaces } from '../workspaces/index.ts';
import { SavedGroups } from './index.ts';

let folder: string;
let workspaces: Workspaces;
let known: CardConversations;
let saved: SavedGroups;
let files: Attachments;
let home: string;
let away: string;

beforeEach(() => {
  folder = mkdtempSync('/tmp/ks-');
  mkdirSync(join(folder, 'agent'));
  const db = new Database(':memory:');
  const events = { send: () => {} };
  workspaces = new Workspaces(db, events);
  known = new CardConversations(db);
  files = new Attachments({ db, workspaces, folder });
  const machine = new LocalMachine({ PATH: process.env.PATH!, HOME: folder });
  const place = { machine, home: folder };
  saved = new SavedGroups({
    ...{ db, workspaces, events, folder, files },
    terminals: {
      places: { of: () => Promise.resolve(place), isConnected: () => true },
      keeperFor: () => Promise.resolve({ directory: () => Promise.resolve('/srv/loja') }),
    } as never,
    agents: {
      known,
      remember: ({ id }) => Promise.resolve(known.set(id, { agent: 'claude', account: null, conversation: 'talk' })),
      conversationFile: (_place, _terminal, id) => Promise.resolve(existsSync(talk(id)) ? talk(id) : null),
    },
  });
  home = workspaces.create('Loja', '', null);
  away = workspaces.create('Site', '', null);
});
afterEach(() => rmSync(folder, { recursive: true }));

const talk = (id: string) => join(folder, 'agent', `${id}.jsonl`);
const send = (intent: Intent, to = home) => workspaces.intent(to, workspaces.open(to).rev, intent);
const nodes = (of: string) => workspaces.find(of)!.nodes;
const list = () => parseSavedGroupsList(JSON.parse(JSON.stringify(saved.list())));
const at = (x: number, y = 0): Frame => ({ x, y, w: 100, h: 100 });

const terminal = (x: number, agent: string, more = {}) =>
  send({ kind: 'createTerminal', frame: at(x), target: LOCAL, title: agent, agent, ...more }).node!;

const note = () => send({ kind: 'createNote', frame: at(0), text: 'nota' }, away).node!;

/** A Maestro with a shell beside it, joined by a cable and in one tab, and two notes in a folder. */
function team(): string {
  const maestro = terminal(0, 'claude', { maestro: true });
  const shell = terminal(200, 'shell');
  const notes = [400, 600].map((x) => send({ kind: 'createNote', frame: at(x), text: `nota ${x}` }).node!);
  send({ kind: 'connectNodes', from: maestro, to: shell, connectionKind: 'agentLink' });
  send({ kind: 'fold', nodes: notes, active: notes[1] });
  const { group } = send({ kind: 'groupNodes', nodes: [maestro, shell, ...notes], name: 'Equipe' });
  send({ kind: 'tabsSplit', card: shell, beside: maestro, side: 'right' });
  return group!;
}

const save = (group: string, close = false, more = {}) =>
  saved.save({ workspace: home, group, name: ' ', details: '', listedIn: home, close, ...more });

test('a group that was saved and closed comes back whole, clear of what stands there', async () => {
  const { id } = await save(team(), true);
  expect(nodes(home)).toEqual([]);
  expect(list().groups).toMatchObject([{ id, name: 'Equipe', workspace: home, conversations: 1 }]);
  send({ kind: 'createNote', frame: at(0), text: 'fica' }, away);

  const visible = { x: -400, y: -300, w: 1200, h: 800 };
  const opened = await saved.open({ id, workspace: away, visible });
  const { groups, connections, folders, nodes: all, tabs } = workspaces.find(away)!;
  const back = all.filter((node) => node.group === opened.group);
  const [maestro, shell, closed, open] = back as [Node, Node, Node, Node];
  expect(back.map((node) => node.id)).toEqual(opened.nodes);
  expect(groups[opened.group]).toBe('Equipe');
  expect(shell.frame.x - maestro.frame.x).toBe(200);
  expect(maestro.terminal!.maestro).toBe(true);
  expect(shell.terminal!.directory).toBe('/srv/loja');
  expect(open.note!.text).toBe('nota 600');
  expect(connections).toMatchObject([{ from: maestro.id, to: shell.id }]);
  expect(paneCards(tabs!.groups[opened.group]!.tabs[0]!)).toEqual([maestro.id, shell.id]);
  expect(Object.values(folders!)).toMatchObject([{ active: open.id, order: [closed.id, open.id] }]);
  expect(known.get(maestro.id)!.conversation).toBe('talk');
  const stays = all.find((node) => node.note?.text === 'fica')!.frame;
  expect([maestro, shell, open].filter(({ frame }) => intersects(frame, stays))).toEqual([]);
});

test('a group that is laid out to be read is saved as it rests', async () => {
  const card = terminal(0, 'shell');
  const { group } = send({ kind: 'groupNodes', nodes: [card], name: 'Equipe' });
  const seen = { frontmost: true, workspace: home, lifted: [], standard: [card], selection: [], visible: null };
  workspaces.screen = { ...seen, area: undefined, resting: { [card]: at(700) } };
  await save(group!);
  expect(list().groups[0]!.nodes[0]!.frame).toEqual(at(700));
});

test('a conversation is in one card at a time; a copy begins new ones', async () => {
  const group = team();
  const { id } = await save(group);
  expect(saved.live(id)).toMatchObject({ workspace: home });
  await expect(saved.open({ id, workspace: away })).rejects.toThrow('já está aberto');
  const copy = await saved.open({ id, workspace: away, asCopy: true });
  expect(known.get(copy.nodes[0]!)).toBeNull();
  expect(list().links).toEqual([{ workspace: home, group, saved: id }]);

  send({ kind: 'ungroup', group }); // its agent still holds the conversation
  expect(saved.live(id).nodes).toHaveLength(1);
  send({ kind: 'deleteNodes', nodes: nodes(home).map((node) => node.id) });
  expect(saved.live(id)).toEqual({ workspace: null, nodes: [] });
  send({ kind: 'undo' });
  expect(saved.live(id).workspace).toBe(home);
});

test('an opening can be taken back until the cards have changed, and a closing too', async () => {
  const { id } = await save(team(), true);
  send({ kind: 'undo' });
  expect(nodes(home)).toHaveLength(4);
  send({ kind: 'redo' });
  const first = await saved.open({ id, workspace: home });
  send({ kind: 'raiseNode', node: first.nodes[0]! });
  saved.undoOpen(home, first.nodes);
  expect(nodes(home)).toEqual([]);

  const second = await saved.open({ id, workspace: home });
  send({ kind: 'setNoteText', node: second.nodes[2]!, text: 'mudei' });
  expect(() => saved.undoOpen(home, second.nodes)).toThrow('mudaram');
  expect(nodes(home)).toHaveLength(4);
});

test('saving again updates the same group, and a conversation that its agent threw away is put back', async () => {
  writeFileSync(talk('talk'), 'olá\n');
  const group = team();
  const { id } = await save(group);
  send({ kind: 'createNote', frame: at(0, 300), text: 'nova' });
  send({ kind: 'groupNodes', nodes: [nodes(home).at(-1)!.id, nodes(home)[0]!.id], name: 'Equipe' });
  const again = await save(nodes(home)[0]!.group!, true, { replacing: id, name: 'Time', details: 'da loja' });
  expect(again.id).toBe(id);
  expect(list().groups).toMatchObject([{ id, name: 'Time', details: 'da loja' }]);
  await vi.waitFor(() => expect(list().copying).toEqual([]));
  rmSync(talk('talk'));
  await saved.open({ id, workspace: away });
  expect(readFileSync(talk('talk'), 'utf8')).toBe('olá\n');
});

test('a deleted workspace hands its groups on; a deleted group lies readable in the trash', async () => {
  writeFileSync(talk('talk'), 'olá\n');
  const { id } = await save(team(), true);
  await vi.waitFor(() => expect(list().copying).toEqual([]));
  saved.leave({ id: home, name: 'Loja', icon: '', color: null }, away);
  workspaces.delete(home);
  expect(list().groups).toMatchObject([{ workspace: away, cameFrom: 'Loja' }]);

  const twin = await save(send({ kind: 'groupNodes', nodes: [note(), note()], name: 'Equipe' }, away).group!, false, {
    workspace: away,
  });
  await Promise.all([saved.delete(id), saved.delete(twin.id)]);
  expect(list().groups).toEqual([]);
  expect(readdirSync(join(folder, '.local/share/Trash/files'))).toHaveLength(2);
  const trashed = join(folder, '.local/share/Trash/files/Equipe');
  expect(readFileSync(join(trashed, 'nota 400.md'), 'utf8')).toBe('nota 400');
  expect(readFileSync(join(trashed, 'conversations/talk.jsonl'), 'utf8')).toBe('olá\n');
  expect(readdirSync(join(folder, 'saved-groups'))).toEqual([]);
});

test('a text comes back as it was when its group was saved, whatever was written since', async () => {
  writeFileSync(join(folder, 'plano.txt'), 'antes');
  await files.add(home, { kind: 'addFiles', at: { x: 0, y: 0 }, paths: [join(folder, 'plano.txt')] });
  await files.settled();
  const textOf = (node: Node) => (files.locate(node) as { path: string }).path;
  const { group } = send({ kind: 'groupNodes', nodes: [nodes(home)[0]!.id], name: 'Planos' });
  const { id } = await save(group!);
  writeFileSync(textOf(nodes(home)[0]!), 'depois');
  for (const text of ['antes', 'antes']) {
    const opened = await saved.open({ id, workspace: away, asCopy: true });
    await files.settled();
    const card = nodes(away).find((node) => node.id === opened.nodes[0])!;
    expect(readFileSync(textOf(card), 'utf8')).toBe(text);
    writeFileSync(textOf(card), 'na cópia');
  }
});
