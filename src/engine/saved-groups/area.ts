import { listOf, optional } from '../../shared/record.ts';
import { bool, ProtocolError, str } from '../../shared/validate.ts';
import { parseFrame } from '../../shared/workspace.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import type { SavedGroups } from './saved-groups.ts';

function parseName(value: unknown, path: string): string {
  const name = str(value, path);
  if (name.trim() === '') throw new ProtocolError(`${path}: esperava um nome`);
  return name;
}

const SAVE = {
  workspace: str,
  group: str,
  name: str,
  details: str,
  listedIn: str,
  replacing: optional(str),
  close: bool,
};
const OPEN = { id: str, workspace: str, asCopy: optional(bool), visible: optional(parseFrame) };

export function savedGroupsArea(saved: SavedGroups): EngineArea {
  return {
    features: ['savedGroups'],
    methods: {
      'savedGroups.list': method(noParams, () => saved.list()),
      'savedGroups.save': method(params(SAVE), (wish) => saved.save(wish)),
      'savedGroups.live': method(params({ id: str }), ({ id }) => saved.live(id)),
      'savedGroups.open': method(params(OPEN), (wish) => saved.open(wish)),
      'savedGroups.undoOpen': method(params({ workspace: str, nodes: listOf(str) }), ({ workspace, nodes }) =>
        saved.undoOpen(workspace, nodes),
      ),
      'savedGroups.edit': method(params({ id: str, name: parseName, details: str }), ({ id, name, details }) =>
        saved.edit(id, name, details),
      ),
      'savedGroups.move': method(params({ id: str, workspace: str }), ({ id, workspace }) => saved.move(id, workspace)),
      'savedGroups.delete': method(params({ id: str }), ({ id }) => saved.delete(id)),
    },
  };
}
