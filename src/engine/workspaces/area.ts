/*
 * Maps the window's requests about workspaces to calls on one Workspaces object. A request's
 * parameters go through the parsers given beside its method, and the handler gets the parsed
 * values. The area keeps no state of its own: what the window shows is put on `workspaces.screen`,
 * and `looked` tells the listeners of it.
 */
import { parseIntent } from '../../shared/intents.ts';
import { listOf, type FieldTable } from '../../shared/record.ts';
import { num, optStr, ProtocolError, str, strings } from '../../shared/validate.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import { parseViewState } from './view-state.ts';
import type { Workspaces } from './workspaces.ts';

const FEATURES = [
  'raise',
  'groups',
  'groupPin',
  'folders',
  'cables',
  'dock',
  'blur',
  'board',
  'undo',
  'copyNodes',
  'reorder',
  'move',
  'workspaceEdit',
  'tabs',
];

/**
 * Trims before it tests, so a name of blanks is refused and `" Casa "` becomes `"Casa"`.
 */
function parseName(value: unknown, path: string): string {
  const name = str(value, path).trim();
  if (name === '') throw new ProtocolError(`${path}: esperava um nome`);
  return name;
}

/**
 * Shared by create and update, so both take the same fields under the same rules. `satisfies`
 * checks the table but keeps each parser's own result type for the handlers.
 */
const LOOK = {
  name: parseName,
  icon: (value: unknown, path: string): string => optStr(value, path) ?? '',
  color: optStr,
} satisfies FieldTable;

export function workspaceArea(workspaces: Workspaces): EngineArea {
  return {
    features: FEATURES,
    methods: {
      'workspace.list': method(noParams, () => ({ workspaces: workspaces.list() })),
      'workspace.open': method(params({ id: str }), ({ id }) => workspaces.open(id)),
      'workspace.create': method(params(LOOK), ({ name, icon, color }) => ({
        id: workspaces.create(name, icon, color),
      })),
      'workspace.update': method(params({ id: str, ...LOOK }), (summary) => workspaces.update(summary)),
      'workspace.order': method(params({ ids: listOf(str) }), ({ ids }) => workspaces.order(ids)),
      'workspace.intent': method(params({ id: str, rev: num, intent: parseIntent }), ({ id, rev, intent }) =>
        intent.kind === 'addFiles' ? workspaces.addFiles(id, intent) : workspaces.intent(id, rev, intent),
      ),
      'workspace.move': method(params({ from: str, to: str, nodes: strings }), ({ from, to, nodes }) =>
        workspaces.moves.move(from, to, nodes),
      ),
      'workspace.move.undo': method(params({ move: str }), ({ move }) => workspaces.moves.undo(move)),
      'workspace.move.finish': method(params({ move: str }), ({ move }) => workspaces.moves.finish(move)),
      'nodes.copy': method(params({ workspace: str, nodes: strings }), ({ workspace, nodes }) => ({
        clip: workspaces.copy(workspace, nodes),
      })),
      'view.state': method(parseViewState, (state) => {
        // Set before `looked` is emitted, so that a listener reading `screen` finds the new state.
        workspaces.screen = state;
        workspaces.looked.emit();
      }),
    },
    // Ends the moves still open and clears the screen before telling the listeners, who then find
    // null.
    clientGone() {
      workspaces.moves.finishAll();
      workspaces.screen = null;
      workspaces.looked.emit();
    },
  };
}
