import { arr, num, obj, optStr, ProtocolError, str, strings } from '../../shared/validate.ts';
import { parseIntent } from '../../shared/intents.ts';
import { method, type EngineArea } from '../method.ts';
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
  'undo',
  'copyNodes',
  'reorder',
  'move',
  'workspaceEdit',
];

const parseId = (value: unknown) => str(obj(value, 'params').id, 'params.id');
const parseMove = (value: unknown) => str(obj(value, 'params').move, 'params.move');

function parseName(value: unknown, path: string): string {
  const name = str(value, path).trim();
  if (name === '') throw new ProtocolError(`${path}: esperava um nome`);
  return name;
}

function parseLook(value: unknown) {
  const { name, icon, color } = obj(value, 'params');
  return {
    name: parseName(name, 'params.name'),
    icon: optStr(icon, 'params.icon') ?? '',
    color: optStr(color, 'params.color'),
  };
}

const parseNodes = (value: unknown) => {
  const { workspace, nodes } = obj(value, 'params');
  return { workspace: str(workspace, 'params.workspace'), nodes: strings(nodes, 'params.nodes') };
};

export function workspaceArea(workspaces: Workspaces): EngineArea {
  return {
    features: FEATURES,
    methods: {
      'workspace.list': method(
        () => null,
        () => ({ workspaces: workspaces.list() }),
      ),
      'workspace.open': method(parseId, (id) => workspaces.open(id)),
      'workspace.create': method(parseLook, ({ name, icon, color }) => ({ id: workspaces.create(name, icon, color) })),
      'workspace.update': method(
        (value) => ({ id: parseId(value), ...parseLook(value) }),
        (summary) => workspaces.update(summary),
      ),
      'workspace.order': method(
        (value) => strings(arr(obj(value, 'params').ids, 'params.ids'), 'params.ids'),
        (ids) => workspaces.order(ids),
      ),
      'workspace.intent': method(
        (value) => {
          const { rev, intent } = obj(value, 'params');
          return { id: parseId(value), rev: num(rev, 'params.rev'), intent: parseIntent(intent, 'params.intent') };
        },
        ({ id, rev, intent }) => workspaces.intent(id, rev, intent),
      ),
      'workspace.move': method(
        (value) => {
          const { from, to, nodes } = obj(value, 'params');
          return {
            from: str(from, 'params.from'),
            to: str(to, 'params.to'),
            nodes: strings(nodes, 'params.nodes'),
          };
        },
        ({ from, to, nodes }) => workspaces.moves.move(from, to, nodes),
      ),
      'workspace.move.undo': method(parseMove, (move) => workspaces.moves.undo(move)),
      'workspace.move.finish': method(parseMove, (move) => workspaces.moves.finish(move)),
      'nodes.copy': method(parseNodes, ({ workspace, nodes }) => ({ clip: workspaces.copy(workspace, nodes) })),
      'view.state': method(parseViewState, (state) => {
        workspaces.screen = state;
      }),
    },
    clientGone() {
      workspaces.moves.finishAll();
      workspaces.screen = null;
    },
  };
}
