// What each intent changes. The window applies it at once to what it shows, the engine to what it keeps; kinds that make
// cards, copies or steps back have no rule here, since only the engine can know their outcome.

import { PRINCIPAL } from './agent-accounts.ts';
import type { IntentResult } from './answers.ts';
import { linesMoved, relayoutArrows } from './arrows.ts';
import { applyBoardIntent } from './board-apply.ts';
import type { BrowserInfo } from './card-specs.ts';
import { changeNode, changeNodes, draftOf, without, type Draft } from './draft.ts';
import { FilePath } from './file-paths.ts';
import {
  addToFolder,
  dropGroupNames,
  fold,
  isCard,
  joinGroup,
  nodeOf,
  openTab,
  setShownFrame,
  setShownFrames,
  spread,
  takeOutOfFolder,
  withFolderMates,
} from './folders.ts';
import type { Intent, IntentOf } from './intents.ts';
import { applyMaestroIntent } from './maestro.ts';
import { PROVISIONAL } from './provisional.ts';
import { rounded } from './rects.ts';
import { removeNodes } from './remove-nodes.ts';
import { keepSinglePlaces, setDock, setPinned } from './single-places.ts';
import {
  activateTab,
  dropOnTabs,
  makeTabsGroup,
  moveCardsToGroup,
  setSplitFractions,
  setWorkspaceView,
  showTabs,
  splitTabMoving,
  unsplit,
} from './tabs.ts';
import type { Node, Workspace } from './workspace.ts';

export { BOARD_INTENTS } from './board-apply.ts';

const LONGEST_PAGE_TITLE = 80;

/**
 * Stands in until the engine's id is known. It is built from the card ids in their order, so the
 * same intent gives the same id each time: a and b give '~g:a,b'. The letter keeps a folder of the
 * same cards apart from a group.
 */
const provisional = (...ids: readonly string[]) => `${PROVISIONAL}g:${ids.join(',')}`;
const provisionalFolder = (...ids: readonly string[]) => `${PROVISIONAL}f:${ids.join(',')}`;

/**
 * The workspace after the intent. The one given stays as it is; what the intent leaves alone is shared by both. For a kind
 * whose outcome only the engine knows, the answer is the very workspace given.
 */
export function applyIntent(workspace: Workspace, intent: Intent, result?: IntentResult): Workspace {
  // Rules may replace fields and list entries of the draft, but must not write into a node or
  // other record, since those are still shared with the workspace given.
  const draft = draftOf(workspace);
  // A rule that finds nothing to do returns undefined and counts as applied, so a new workspace
  // object does not prove that something changed.
  if (apply(draft, intent, result) === UNKNOWN) return workspace;
  // Runs after every rule, not just setDock and setPinned, since folding or grouping can also
  // bring cards together that may not both keep their place.
  keepSinglePlaces(draft, workspace.nodes);
  // Comes last, so that arrows are laid out against the final frames. Frames are compared by
  // identity: an equal copy sets off a layout too, but ends that would move by no more than 0.5
  // stay as they are.
  if (hasMoved(workspace, draft)) relayoutArrows(draft);
  return draft;
}

/** Typing in a note leaves everything where it is. */
const hasMoved = (before: Workspace, { nodes, folders }: Workspace): boolean =>
  folders !== before.folders || nodes.some(({ frame }, index) => frame !== before.nodes[index]?.frame);

const UNKNOWN = Symbol('only the engine knows the outcome');

function apply(draft: Draft, intent: Intent, result: IntentResult | undefined): void | typeof UNKNOWN {
  switch (intent.kind) {
    case 'moveNodes':
      setShownFrames(draft, new Map(intent.moves.map(({ node, frame }) => [node, frame])));
      // A line that moves without any of its cards loses both bindings. This has to happen before
      // the arrows are laid out, or the layout would pull the line straight back to its card.
      return linesMoved(
        draft,
        intent.moves.map((move) => move.node),
      );
    case 'renameNode':
      // A portal renamed by hand is marked as named, which is what makes portalChanged keep its
      // title later.
      return changeNode(draft, intent.node, (node) => ({
        ...node,
        title: intent.title,
        ...(node.browser && { browser: { ...node.browser, named: true } }),
      }));
    case 'archiveNodes':
    case 'discardNodes':
    case 'deleteNodes':
      return removeNodes(draft, new Set(intent.nodes));
    case 'raiseNode': {
      // One above the highest z, counted from 0. With two cards at 3, top is 4; a card already at
      // 3 is left alone, so raising it again and again does not drive the numbers up.
      const top = draft.nodes.reduce((highest, node) => Math.max(highest, node.z), 0) + 1;
      return changeNode(draft, intent.node, (node) => (node.z === top - 1 ? node : { ...node, z: top }));
    }
    case 'setBlurred': {
      const ids = new Set(intent.nodes);
      return changeNodes(
        draft,
        (node) => ids.has(node.id) && isCard(node),
        (node) => (intent.blurred ? { ...node, blurred: true } : without(node, 'blurred')),
      );
    }
    case 'setPinned':
      return setPinned(draft, intent);
    case 'setDock':
      return setDock(draft, intent);
    case 'arrange':
      if (!result?.arranged) return UNKNOWN;
      return setShownFrames(draft, new Map(Object.entries(result.arranged.frames)));

    case 'setPortal':
      return changeNode(draft, intent.node, (node) =>
        node.browser ? portalChanged(node, node.browser, intent) : node,
      );
    case 'setFileTree': {
      const { node: id, tree, frame } = intent;
      // Without this check, the frame would also be given to a card that is no tree.
      if (!nodeOf(draft, id)?.fileTree) return;
      changeNode(draft, id, (node) => ({ ...node, fileTree: tree, title: rootTitle(tree.root) }));
      if (frame) setShownFrame(draft, id, frame);
      return;
    }
    case 'setNoteText':
      // The order of the spreads counts: null is just the colour for a card without a note yet, a
      // colour already there replaces it, and the new text goes over the old.
      return changeNode(draft, intent.node, (node) => ({
        ...node,
        note: { color: null, ...node.note, text: intent.text },
      }));
    case 'setNoteStyle': {
      const { color, fontSize } = intent;
      return changeNode(draft, intent.node, (node) => {
        if (!node.note) return node;
        // Held to 9..32, so 40 gives 32 and 3 gives 9. When no size is sent this is false, which
        // spreads to nothing and keeps the old size.
        const size = fontSize !== undefined && { fontSize: Math.min(Math.max(rounded(fontSize), 9), 32) };
        return { ...node, note: { ...node.note, ...(color !== undefined && { color }), ...size } };
      });
    }
    case 'setChatMode':
      return changeNode(draft, intent.node, (node) =>
        node.terminal ? { ...node, terminal: { ...node.terminal, chat: intent.chat } } : node,
      );
    case 'setTerminalAccount': {
      // The principal account is stored as no account at all, so the field is taken away instead
      // of being filled.
      const account = intent.account === PRINCIPAL || intent.account === '' ? {} : { account: intent.account };
      return changeNode(draft, intent.node, (node) =>
        node.terminal ? { ...node, terminal: { ...without(node.terminal, 'account'), ...account } } : node,
      );
    }
    case 'setFileView':
      return changeNode(draft, intent.node, (node) => {
        if (!node.file?.text) return node;
        return { ...node, file: intent.editor ? { ...node.file, editor: true } : without(node.file, 'editor') };
      });

    case 'connectNodes':
      return connectNodes(draft, intent, result?.connection);
    case 'disconnect':
      draft.connections = draft.connections.filter((cable) => !intent.connections.includes(cable.id));
      return;
    case 'groupNodes':
      return groupNodes(draft, intent, result?.group);
    case 'ungroup':
      return ungroup(draft, intent);
    case 'renameGroup':
      if (Object.hasOwn(draft.groups, intent.group)) draft.groups = { ...draft.groups, [intent.group]: intent.name };
      return;
    case 'groupsReorder': {
      const used = new Set(draft.nodes.map((node) => node.group));
      // Groups without a card drop out: with cards in g alone, ['x', 'g'] becomes ['g']. If none
      // is left, the field itself goes.
      const order = intent.order.filter((id) => used.has(id));
      if (order.length > 0) draft.groupOrder = order;
      else delete draft.groupOrder;
      return;
    }

    case 'fold':
      fold(draft, intent.nodes, intent.active, result?.folder ?? provisionalFolder(...intent.nodes));
      return;
    case 'spread':
      return spread(draft, intent.folder);
    case 'addToFolder':
      addToFolder(draft, intent.nodes, intent.target, result?.folder ?? provisionalFolder(intent.target));
      return;
    case 'takeOutOfFolder':
      return takeOutOfFolder(draft, intent.node, intent.frame);
    case 'openTab':
      return openTab(draft, intent.node);

    case 'tabsSetView':
      return setWorkspaceView(draft, intent.view, intent.selected, intent.inView);
    case 'tabsShowGroup':
      return showTabs(draft, intent.group);
    case 'tabsActivate':
      return activateTab(draft, intent.card);
    case 'tabsSplit': {
      // Passed as a function, so the tab rules ask for an id just when they need a new group.
      const newGroup = () => result?.group ?? provisional(intent.card);
      return splitTabMoving(draft, intent.card, intent.beside, intent.side, newGroup);
    }
    case 'tabsUnsplit':
      return unsplit(draft, intent.card);
    case 'tabsSetFractions':
      return setSplitFractions(draft, intent.fractions, intent.path, intent.card, 0);
    case 'tabsMoveToGroup':
      return moveCardsToGroup(draft, intent.cards, intent.group, () => result?.group ?? provisional(...intent.cards));
    case 'tabsMakeGroup':
      makeTabsGroup(draft, intent.name, intent.cards, () => result?.group ?? provisional(...intent.cards));
      return;
    case 'tabsDropOnTabs':
      return dropOnTabs(draft, intent.cards, () => result?.group ?? provisional(...intent.cards));

    case 'setMaestro':
    case 'setRole':
    case 'setAgentCommands':
      return applyMaestroIntent(draft, intent);

    case 'setText':
    case 'setDrawing':
    case 'moveArrowEnd':
      return applyBoardIntent(draft, intent);
    default:
      // A new kind without a case ends here too, and the workspace then stays as it was.
      return UNKNOWN;
  }
}

function portalChanged(node: Node, browser: BrowserInfo, intent: IntentOf<'setPortal'>): Node {
  const { profile, whatsapp, agentSend, url, device, target } = intent;
  const title = intent.title?.trim().slice(0, LONGEST_PAGE_TITLE) ?? '';
  // Naming works once: on a portal that is already named, both this and titled are false, so its
  // title stays whatever the intent says.
  const namedNow = intent.named === true && title !== '' && !browser.named;
  // a card that the person has named keeps its name when the page's title changes
  const titled = namedNow || (url !== undefined && title !== '' && !browser.named);
  // Taken out so that an intent with whatsapp false removes the field, while one that does not
  // mention it keeps the old value.
  const { whatsapp: _, ...rest } = browser;
  // Device and target are read just when a url comes with them; a new url without a device sets
  // the device back to null.
  return {
    ...node,
    ...(titled && { title }),
    browser: {
      ...rest,
      ...((whatsapp ?? browser.whatsapp) && { whatsapp: true }),
      ...(profile !== undefined && { profile }),
      ...(agentSend && { agentSend }),
      ...(url !== undefined && { url, device: device ?? null, ...(target && { target }) }),
      ...(namedNow && { named: true }),
    },
  };
}

/** What a file tree is called: the last folder of its path. */
export const rootTitle = (root: string): string => FilePath.name(root);

function connectNodes(draft: Draft, intent: IntentOf<'connectNodes'>, named: string | undefined): void {
  const { from, to, connectionKind: kind } = intent;
  // Direction is part of the provisional id: '~a>b' and '~b>a' are two cables.
  const id = named ?? `${PROVISIONAL}${from}>${to}`;
  if (!nodeOf(draft, from) || !nodeOf(draft, to) || draft.connections.some((cable) => cable.id === id)) return;
  draft.connections = [...draft.connections, { id, from, to, kind }];
}

function groupNodes(draft: Draft, intent: IntentOf<'groupNodes'>, named: string | undefined): void {
  const nodes = new Map(draft.nodes.map((node) => [node.id, node]));
  // Cards that share a folder go along, so that a folder is not split between groups. Ids without
  // a node drop out.
  const members = withFolderMates(draft, intent.nodes).flatMap((id) => nodes.get(id) ?? []);
  if (members.length === 0) return;
  const groups = new Set(members.map((node) => node.group));
  const [joined] = [...groups].filter((group) => group !== null);
  const ids = members.map((node) => node.id);
  // Loose cards count as null in the set. {g, null} is one group plus loose cards, so they join g;
  // {null}, {g} and {g, h} all make a new group.
  const group = named ?? (groups.size === 2 && groups.has(null) ? joined! : provisional(...ids));
  joinGroup(draft, ids, group);
  // A group that is joined takes the new name as well.
  draft.groups = { ...draft.groups, [group]: intent.name };
  dropGroupNames(draft);
}

function ungroup(draft: Draft, { nodes, group }: IntentOf<'ungroup'>): void {
  // An empty list still takes this branch and does not fall through to the group.
  if (nodes) joinGroup(draft, withFolderMates(draft, nodes), null);
  else {
    // The check for null keeps loose cards out of the match.
    changeNodes(
      draft,
      (node) => node.group !== null && node.group === group,
      (node) => ({ ...node, group: null }),
    );
  }
  dropGroupNames(draft);
}
