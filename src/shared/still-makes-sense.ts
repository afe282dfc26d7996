// When the engine's workspace has moved on, a waiting intent is checked against it before it is sent again: what has gone
// is left out, and an intent with nothing left to change is dropped.

import { boardStillMakesSense } from './board-apply.ts';
import { folderOf } from './folders.ts';
import type { Intent } from './intents.ts';
import type { Workspace } from './workspace.ts';

/**
 * Gives one of three results: the very same intent when a check on its single target passes, a
 * copy with a shortened list when part of a list is left, or null when nothing is left. The
 * workspace is only read, and the intent passed in keeps its own list.
 */
export function stillMakesSense(intent: Intent, workspace: Workspace): Intent | null {
  const nodes = new Set(workspace.nodes.map((node) => node.id));
  const exists = (id: string) => nodes.has(id);
  const keptIf = (sense: boolean) => (sense ? intent : null);

  switch (intent.kind) {
    case 'moveNodes': {
      const moves = intent.moves.filter((move) => exists(move.node));
      return moves.length > 0 ? { ...intent, moves } : null;
    }
    case 'setBlurred':
    case 'archiveNodes':
    case 'discardNodes':
    case 'deleteNodes':
    case 'groupNodes':
    case 'fold':
    case 'arrange':
    case 'addToFolder': {
      // The target decides first: without it the intent is dropped even when every card to be
      // added is still there.
      if (intent.kind === 'addToFolder' && !exists(intent.target)) return null;
      const left = intent.nodes.filter(exists);
      return left.length > 0 ? { ...intent, nodes: left } : null;
    }
    case 'renameNode':
    case 'raiseNode':
    case 'setPinned':
    case 'setNoteText':
    case 'setChatMode':
    case 'setTerminalAccount':
    case 'setFileView':
    case 'setNoteStyle':
    case 'setDock':
    case 'setFileTree':
    case 'setPortal':
    case 'setMaestro':
    case 'setRole':
    case 'setAgentCommands':
      return keptIf(exists(intent.node));
    case 'connectNodes': {
      const { from, to } = intent;
      // A cable counts in both directions, so an intent from a to b is dropped when a cable from b
      // to a is there already.
      const joined = workspace.connections.some(
        (cable) => (cable.from === from && cable.to === to) || (cable.from === to && cable.to === from),
      );
      return keptIf(exists(from) && exists(to) && !joined);
    }
    case 'disconnect': {
      const held = new Set(workspace.connections.map((cable) => cable.id));
      const connections = intent.connections.filter((id) => held.has(id));
      return connections.length > 0 ? { ...intent, connections } : null;
    }
    case 'ungroup': {
      // Without a list of nodes the intent stands or falls with its group, and having neither
      // gives null. An empty list is still a list and ends in null below.
      if (!intent.nodes) return keptIf(intent.group !== undefined && groupExists(workspace, intent.group));
      const left = intent.nodes.filter(exists);
      return left.length > 0 ? { ...intent, nodes: left } : null;
    }
    case 'renameGroup':
      return keptIf(groupExists(workspace, intent.group));
    case 'spread':
      return keptIf(Object.hasOwn(workspace.folders ?? {}, intent.folder));
    case 'takeOutOfFolder':
    case 'openTab':
    case 'newTab':
      return keptIf(exists(intent.node) && folderOf(workspace, intent.node) !== null);
    case 'tabsActivate':
    case 'tabsUnsplit':
    case 'tabsSetFractions':
      return keptIf(exists(intent.card));
    case 'tabsSplit':
      return keptIf(exists(intent.card) && exists(intent.beside));
    case 'tabsMoveToGroup':
    case 'tabsMakeGroup':
    case 'tabsDropOnTabs': {
      const cards = intent.cards.filter(exists);
      return cards.length > 0 ? { ...intent, cards } : null;
    }
    default:
      return boardStillMakesSense(intent, workspace);
  }
}

function groupExists(workspace: Workspace, group: string): boolean {
  // Either sign is enough: a group without a name is found through its nodes, and a named one
  // through its entry even with no nodes.
  return Object.hasOwn(workspace.groups, group) || workspace.nodes.some((node) => node.group === group);
}
