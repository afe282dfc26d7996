// The cards and board items that an intent makes.

import { randomUUID } from 'node:crypto';
import { PRINCIPAL } from '../../shared/agent-accounts.ts';
import { rootTitle } from '../../shared/apply-intent.ts';
import { isLinear, lineFrame, routedEnds } from '../../shared/arrows.ts';
import { bindingAt, clampSize, clampWidth, drawingTitle, textTitle } from '../../shared/board-apply.ts';
import { parseDrawingInfo, parseFileTree, parseTextInfo } from '../../shared/card-specs.ts';
import { codingAgent } from '../../shared/coding-agents.ts';
import type { Draft } from '../../shared/draft.ts';
import { drawnNodes, folderOf, nodeOf, openTab, setFolders, tabs } from '../../shared/folders.ts';
import type { Intent, IntentOf } from '../../shared/intents.ts';
import { bringTabs, resolvedTabs, single, tabIndex } from '../../shared/tabs.ts';
import type { Target } from '../../shared/target.ts';
import type { Frame, Node, TerminalSpec } from '../../shared/workspace.ts';
import { sameProgram, type AdoptedSession, type Launch } from './storage.ts';

/**
 * `launch` is absent where the intent says nothing of how a program starts, as for notes and
 * shapes.
 */
export interface NewNode {
  readonly node: Node;
  readonly launch?: Launch;
}

/** What a card must know to show a session that runs already. */
export interface Adoption {
  /**
   * Goes into the launch; the other fields go onto the card.
   */
  readonly session: AdoptedSession;
  readonly agent: string;
  readonly directory: string;
  readonly title: string;
}

/** What only the other areas of the engine know. */
export interface Sources {
  launch(node: string): Launch;
  /** Throws when no such session runs there. */
  adoption(target: Target, session: string): Adoption;
  /** Throws for an account that is gone. */
  cloudName(account: string): string;
}

/**
 * The type of making intents is derived from this list, so a kind added here also needs its case
 * in `newNode`.
 */
const MAKING = [
  'createTerminal',
  'installAgent',
  'adoptSession',
  'createNote',
  'createFileTree',
  'createPortal',
  'createDrawCard',
  'createCloudCard',
  'addText',
  'addShape',
  'newTab',
] as const satisfies Intent['kind'][];

export type MakingIntent = IntentOf<(typeof MAKING)[number]>;

/**
 * The cast widens the list to strings, because `includes` on the literal tuple would not accept
 * other kinds.
 */
export const isMaking = (intent: Intent): intent is MakingIntent => (MAKING as readonly string[]).includes(intent.kind);

/** Adds the card that the intent asks for; null when there is no place for it. */
export function addNewNode(draft: Draft, intent: MakingIntent, sources: Sources): NewNode | null {
  // Only `newTab` can answer null. The draft is still untouched at this point, also when one of
  // the sources throws.
  const made = intent.kind === 'newTab' ? newTab(draft, intent, sources.launch) : newNode(draft, intent, sources);
  if (!made) return null;
  const { node } = made;
  // The card must be in the draft before it gets its tab, as both ways of joining look things up
  // there. Texts and shapes come without a group and are not joined to tabs.
  draft.nodes.push(node);
  if (intent.kind === 'newTab') joinFolder(draft, node.id, intent.node);
  else if ('insertAfter' in intent || 'group' in intent) joinTabs(draft, node, intent.insertAfter);
  return made;
}

/** Above every other node. */
export const topmost = (draft: Draft): number => draft.nodes.reduce((top, node) => Math.max(top, node.z), 0) + 1;

/**
 * Builds the common fields without adding the card. A group that no card of the draft belongs to
 * is dropped, so a late intent does not revive it.
 */
function blank(draft: Draft, kind: string, frame: Frame, title: string, group: string | null = null): Node {
  const held = group !== null && draft.nodes.some((node) => node.group === group);
  return { id: randomUUID(), kind, frame, z: topmost(draft), title, group: held ? group : null };
}

/** A card made outside of the rules here, with the place that the intent gives it in the tabs view. */
export function newCard(
  draft: Draft,
  card: Pick<Node, 'kind' | 'frame' | 'title'> & Partial<Node>,
  { group, insertAfter }: { readonly group?: string | null | undefined; readonly insertAfter?: string | undefined },
): string {
  // The card's own fields come last and win, even over the id, height and group that `blank`
  // chose.
  const node = { ...blank(draft, card.kind, card.frame, card.title, group), ...card };
  draft.nodes.push(node);
  // A group of null counts as given and still leads to `joinTabs`; with both left out the tabs are
  // not touched.
  if (group !== undefined || insertAfter !== undefined) joinTabs(draft, node, insertAfter);
  return node.id;
}

/**
 * Builds the card and leaves the draft as it is; `addNewNode` puts it in.
 */
function newNode(draft: Draft, intent: Exclude<MakingIntent, { kind: 'newTab' }>, sources: Sources): NewNode {
  switch (intent.kind) {
    case 'createTerminal':
      return newTerminal(draft, intent);
    case 'installAgent': {
      const { frame, target, title, group } = intent;
      const terminal = { target, agent: null, chat: false, color: null };
      return { node: { ...blank(draft, 'terminal', frame, title, group), terminal } };
    }
    case 'adoptSession': {
      const { frame, target, session: name, group } = intent;
      // `name` is what the intent calls the session, `session` the record that the launch needs.
      // This throws if it no longer runs.
      const { session, agent, directory, title } = sources.adoption(target, name);
      const terminal = { target, agent, chat: false, color: null, directory };
      return { node: { ...blank(draft, 'terminal', frame, title, group), terminal }, launch: { session } };
    }
    case 'createNote':
      return {
        node: { ...blank(draft, 'note', intent.frame, '', intent.group), note: { text: intent.text, color: null } },
      };
    case 'createFileTree': {
      const { frame, target, root, group } = intent;
      const fileTree = parseFileTree({ target, root });
      return { node: { ...blank(draft, 'fileTree', frame, rootTitle(root), group), fileTree } };
    }
    case 'createPortal': {
      const { frame, target, url = null, title = '' } = intent;
      const browser = { target, url, device: null, named: false };
      return { node: { ...blank(draft, 'browser', frame, title, intent.group), browser } };
    }
    case 'createDrawCard':
      return { node: { ...blank(draft, 'draw', intent.frame, '', intent.group), draw: { look: 'sketch' } } };
    case 'createCloudCard': {
      const { frame, account, group } = intent;
      return { node: { ...blank(draft, 'cloud', frame, sources.cloudName(account), group), cloud: { account } } };
    }
    case 'addText': {
      // The title is taken from the parsed text, and the size is brought into its range
      // afterwards.
      const text = parseTextInfo(intent);
      const title = textTitle(text.text);
      return { node: { ...blank(draft, 'text', intent.frame, title), text: { ...text, size: clampSize(text.size) } } };
    }
    case 'addShape':
      return { node: newShape(draft, intent) };
  }
}

/**
 * What the card shows goes into the terminal, what starts the program into the launch.
 */
function newTerminal(draft: Draft, intent: IntentOf<'createTerminal'>): NewNode {
  const { frame, target, title, directory, maestro, icon, account, autoName } = intent;
  const { command, conversation, continueLast } = intent;
  // An agent that is not a coding agent becomes null if there is a command, say `htop`, and a
  // shell if there is none. An empty directory counts as missing too. Optional fields that are
  // empty leave no key at all, and the principal account is not noted.
  const terminal: TerminalSpec = {
    target,
    // no agent at all stands for another program
    agent: codingAgent(intent.agent) ?? (command ? null : 'shell'),
    chat: intent.chat === true,
    color: intent.color ?? null,
    directory: directory || '~', // the card tells where it is
    ...(maestro && { maestro }),
    ...(icon && { icon }),
    ...(account && account !== PRINCIPAL && { account }),
    ...(autoName && { autoName }),
  };
  return {
    node: { ...blank(draft, 'terminal', frame, title, intent.group), terminal },
    launch: {
      ...(command && { command }),
      ...(conversation && { conversation }),
      ...(continueLast && { continueLast }),
    },
  };
}

function newShape(draft: Draft, intent: IntentOf<'addShape'>): Node {
  const { from, to, startTarget, endTarget } = intent;
  const plain = parseDrawingInfo(intent);
  // The width is clamped first because `lineFrame` below computes with it.
  const drawing = { ...plain, width: clampWidth(plain.width) };
  const titled = (frame: Frame) => blank(draft, 'drawing', frame, drawingTitle(drawing));
  if (!isLinear(drawing)) {
    // The drag may go in any direction: from 50, 20 to 10, 60 gives a frame at 10, 20 that is 40
    // wide and 40 high.
    const [x, y] = [Math.min(from.x, to.x), Math.min(from.y, to.y)];
    return { ...titled({ x, y, w: Math.abs(from.x - to.x), h: Math.abs(from.y - to.y) }), drawing };
  }
  const drawn = drawnNodes(draft);
  const at = (id: string | undefined) => drawn.get(id ?? '');
  // The bindings are found from where the drag began and ended; routing then sets the real ends
  // from them.
  const bindings = { start: bindingAt(at(startTarget), from), end: bindingAt(at(endTarget), to) };
  const [start, end] = routedEnds(bindings, [from, to], at);
  // The frame follows the routed ends, not the drag, so that frame and points belong together.
  const { frame, points } = lineFrame(start!, end!, drawing.width);
  // The bindings come after the drawing, to replace whatever start and end were parsed with it.
  return { ...titled(frame), drawing: { ...drawing, ...bindings, points } };
}

/** A card for the folder that holds the one named: a terminal like the folder's, a shell in the same place, or a note. */
function newTab(
  draft: Draft,
  { node: id, make }: IntentOf<'newTab'>,
  launchOf: (node: string) => Launch,
): NewNode | null {
  const key = folderOf(draft, id);
  const beside = nodeOf(draft, id);
  // A card outside of any folder, or one that is gone, has no place for a new tab.
  if (key === null || !beside) return null;
  const { frame } = draft.folders![key]!;
  // Decided before a terminal is looked for, so a folder of notes alone can get another note.
  if (make === 'note') {
    return { node: { ...blank(draft, 'note', frame, '', beside.group), note: { text: '', color: null } } };
  }
  // The card that was asked stands first and is the model if it is a terminal; otherwise it is the
  // first terminal in the order of the tabs. That the card appears twice does no harm to the
  // search.
  const cards = [id, ...tabs(draft, key)].map((card) => nodeOf(draft, card));
  const like = cards.find((card) => card?.terminal);
  // Without a terminal in the folder, neither a shell nor a terminal of the same kind has a model.
  if (!like?.terminal) return null;
  const { target, agent, color, directory, account, icon } = like.terminal;
  // What both kinds of terminal share. A missing directory stays missing instead of becoming an
  // undefined key.
  const place = { target, chat: false, ...(directory !== undefined && { directory }) };
  const added = (title: string, terminal: TerminalSpec): Node => ({
    ...blank(draft, 'terminal', frame, title, beside.group),
    terminal,
  });
  // A shell takes over the place alone: no account, colour, icon or launch.
  if (make === 'shell') return { node: added('Shell', { ...place, agent: 'shell', color: null }) };
  const same: TerminalSpec = { ...place, agent, color, ...(account && { account }), ...(icon && { icon }) };
  return { node: added(like.title, same), launch: sameProgram(launchOf(like.id)) };
}

/** Right after the card whose tab asked for it, and open. */
function joinFolder(draft: Draft, id: string, after: string): void {
  // There is a folder, as `newTab` has answered null otherwise.
  const key = folderOf(draft, after)!;
  const folder = draft.folders![key]!;
  // With the order a, b, c and the tab asked for at b, the new card n gives a, b, n, c.
  const order = folder.order.toSpliced(folder.order.indexOf(after) + 1, 0, id);
  // The folder must list the card before `openTab` can open it there.
  setFolders(draft, { ...draft.folders, [key]: { ...folder, order } });
  openTab(draft, id);
}

/** A tab of its own right after the one that holds the card named. The window opens it, unless the person has gone on elsewhere. */
function joinTabs(draft: Draft, { id, group }: Node, after: string | undefined): void {
  const entry = resolvedTabs(draft, group);
  // The new card is in the draft already and may be among the resolved tabs, so it is taken out
  // first and cannot appear twice.
  const others = entry.tabs.filter((tab) => tab.card !== id);
  // Without a card to follow, or if that one has no tab in this group, nothing is saved and the
  // resolved order stands.
  const at = after === undefined ? -1 : tabIndex({ tabs: others }, after);
  if (at >= 0) bringTabs(draft, group, { ...entry, tabs: others.toSpliced(at + 1, 0, single(id)) });
}
