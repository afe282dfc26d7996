/*
 * Ties the names of history and workspace requests to calls on one `History` and on the archive
 * and sessions it carries. Each entry pairs a description of its parameters with a handler that
 * passes the fields on, at times under other names. No state is kept here, and failures of the
 * calls are not caught, so they reach whoever runs the method.
 */
import { optional } from '../../shared/record.ts';
import { parseTarget } from '../../shared/target.ts';
import { bool, str, strings } from '../../shared/validate.ts';
import { parseFrame } from '../../shared/workspace.ts';
import { parseAgent, parseConversation } from '../agents/agent-area.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import type { History } from './history.ts';

/**
 * Shared by `history.tail` and `history.resume`. The first renames `conversation` to `id`, as the
 * search expects it; the second passes it on unchanged.
 */
const CONVERSATION = {
  target: parseTarget,
  agent: parseAgent,
  conversation: parseConversation,
  account: optional(str),
};
/**
 * A card is named together with its workspace, because the `History` calls take both.
 */
const CARD = { workspace: str, node: str };

/**
 * `archive` and `sessions` are taken from `history` once, here; replacing them on it later would
 * not change these handlers.
 */
export function historyArea(history: History): EngineArea {
  const { archive, sessions } = history;
  return {
    features: ['history'],
    methods: {
      'history.list': method(params({ workspace: str, connect: bool }), ({ workspace, connect }) =>
        history.list(workspace, connect),
      ),
      'history.reopen': method(
        params({ workspace: str, nodes: strings, into: optional(str), visible: optional(parseFrame) }),
        (wish) => history.reopen(wish),
      ),
      'history.rename': method(params({ ...CARD, title: str }), ({ workspace, node, title }) =>
        history.rename(workspace, node, title),
      ),
      'history.forget': method(params(CARD), ({ workspace, node }) => history.forget(workspace, node)),
      'history.stop': method(params(CARD), ({ workspace, node }) => history.stop(workspace, node)),
      'history.sessions': method(params({ scan: bool }), ({ scan }) => sessions.list(scan)),
      'history.tail': method(params(CONVERSATION), async ({ conversation: id, ...place }) => ({
        messages: await sessions.tail({ id, ...place }),
      })),
      'history.resume': method(
        params({ ...CONVERSATION, workspace: str, folder: str, title: str, chat: bool, frame: parseFrame }),
        ({ folder, ...card }) => sessions.resume({ ...card, directory: folder }),
      ),
      'workspace.archived': method(noParams, () => ({ workspaces: archive.list() })),
      'workspace.archive': method(params({ id: str, stopAgents: bool }), ({ id, stopAgents }) =>
        archive.archive(id, stopAgents),
      ),
      'workspace.restore': method(params({ id: str }), ({ id }) => archive.restore(id)),
      'workspace.delete': method(params({ id: str, savedGroupsTo: optional(str) }), ({ id, savedGroupsTo }) =>
        archive.delete(id, savedGroupsTo),
      ),
    },
  };
}
