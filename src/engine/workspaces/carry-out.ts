// What the engine makes of an intent: the shared rules, with ids of its own in place of provisional ones, and the kinds
// that only it can carry out.

import { randomUUID } from 'node:crypto';
import type { IntentResult } from '../../shared/answers.ts';
import { applyIntent } from '../../shared/apply-intent.ts';
import { changeNode, draftOf } from '../../shared/draft.ts';
import { folderOf, nodeOf } from '../../shared/folders.ts';
import type { Intent } from '../../shared/intents.ts';
import { provisionalIds } from '../../shared/provisional.ts';
import type { Workspace } from '../../shared/workspace.ts';
import { told } from '../method.ts';
import { addCopies, clipOf, paste, type Clip } from './copies.ts';
import { addNewNode, isMaking, type Sources as CardSources } from './new-nodes.ts';
import type { Launch } from './storage.ts';

export interface Outcome {
  readonly after: Workspace;
  /** What the answer tells beside the revision. */
  readonly answer: Omit<IntentResult, 'rev'>;
  /** How new terminals start, by card. */
  readonly launches?: ReadonlyMap<string, Launch>;
}

export interface Sources extends CardSources {
  clip(id: string): Clip | null;
}

/**
 * Intents that make a card come first, then the kinds handled here, and the rest falls to
 * `applyRule`. Nothing is stored: the caller gets the new state, the answer and the launches
 * together, or an error.
 */
export function carryOut(workspace: Workspace, intent: Intent, sources: Sources): Outcome {
  if (isMaking(intent)) {
    const draft = draftOf(workspace);
    const made = addNewNode(draft, intent, sources);
    if (!made) throw told('refused', 'O cartão não está em uma pasta.');
    const { node, launch } = made;
    // A card without a launch gives an empty map, since `new Map(undefined)` has no entries.
    return { after: draft, answer: { node: node.id }, launches: new Map(launch && [[node.id, launch]]) };
  }
  switch (intent.kind) {
    case 'duplicateNodes': {
      const draft = draftOf(workspace);
      // Duplicating is copying and adding in one step: the clip is taken from the workspace as it
      // was and added to the draft.
      const { ids, launches } = addCopies(draft, clipOf(workspace, intent.nodes, sources.launch));
      return { after: draft, answer: { nodes: ids }, launches };
    }
    case 'pasteNodes': {
      const clip = sources.clip(intent.clip);
      if (!clip) throw told('refused', 'Os cartões copiados não existem mais.');
      const draft = draftOf(workspace);
      const { ids, launches } = paste(draft, clip, intent.visible);
      return { after: draft, answer: { nodes: ids }, launches };
    }
    case 'setDrawLook': {
      const draft = draftOf(workspace);
      // A card of another kind is handed back as it is, and the answer is the same empty one.
      changeNode(draft, intent.node, (node) =>
        node.kind === 'draw' ? { ...node, draw: { look: intent.look } } : node,
      );
      return { after: draft, answer: {} };
    }
    default:
      return applyRule(workspace, intent);
  }
}

const unsupported = () => told('unsupported', 'Este motor ainda não faz essa mudança.');

/** What the window waits for a name of. */
const NAMED: Partial<Record<Intent['kind'], 'connection' | 'group' | 'folder'>> = {
  connectNodes: 'connection',
  groupNodes: 'group',
  tabsMakeGroup: 'group',
  fold: 'folder',
  addToFolder: 'folder',
};

/**
 * Works by trial: the rule runs once to see whether it makes something new, and if so runs again
 * with an id from the engine.
 */
function applyRule(workspace: Workspace, intent: Intent): Outcome {
  // A cable between the two cards in either direction counts. With one from A to B, connecting B
  // to A changes nothing and answers with the id of the cable that is there.
  const joined = intent.kind === 'connectNodes' && joining(workspace, intent.from, intent.to);
  if (joined) return { after: workspace, answer: { connection: joined.id } };

  const tried = applyIntent(workspace, intent);
  // Compares identity, not content: getting the very same object back means that the rules did
  // nothing with this intent.
  if (tried === workspace) throw unsupported();
  if (provisionalIds(tried, workspace).length === 0) return { after: tried, answer: joinedBy(tried, intent) };
  const id = randomUUID();
  // Starts again from `workspace`, not from `tried`, which already holds the provisional ids. One
  // id serves for all three names, and NAMED picks the one to answer with.
  const after = applyIntent(workspace, intent, { rev: 0, connection: id, group: id, folder: id });
  // the intent itself may carry an id that the window made up
  if (provisionalIds(after, workspace).length > 0) throw told('refused', 'O grupo não existe mais.');
  // `fold` answers `{ folder: id }` and `connectNodes` answers `{ connection: id }`; a kind
  // missing from NAMED answers with an empty object.
  const name = NAMED[intent.kind];
  return { after, answer: name ? { [name]: id } : {} };
}

function joining(workspace: Workspace, one: string, other: string) {
  return workspace.connections.find(({ from, to }) => (from === one && to === other) || (from === other && to === one));
}

/** The group or folder that was there already and has taken the cards in. */
function joinedBy(after: Workspace, intent: Intent): Outcome['answer'] {
  if (intent.kind === 'groupNodes') {
    // Takes the first card that has a group after the change. The loose `!= null` passes over
    // cards that are gone as well as those without a group.
    const group = intent.nodes.map((id) => nodeOf(after, id)?.group).find((id) => id != null);
    return group ? { group } : {};
  }
  if (intent.kind === 'addToFolder') {
    const folder = folderOf(after, intent.target);
    return folder === null ? {} : { folder };
  }
  return {};
}
