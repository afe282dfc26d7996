import { parseScene } from '../../shared/drawings.ts';
import { optional } from '../../shared/record.ts';
import { fieldsOf, num, obj, str } from '../../shared/validate.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import type { AgentDrawing } from './agent-drawing.ts';
import type { Drawings } from './drawings.ts';

export { AgentDrawing } from './agent-drawing.ts';
export { Drawings } from './drawings.ts';

const asItIs = (value: unknown): unknown => value;

export function drawingArea(drawings: Drawings, agents: AgentDrawing): EngineArea {
  return {
    features: ['draw'],
    methods: {
      'draw.load': method(params({ workspace: str, node: str }), ({ workspace, node }) =>
        drawings.load(workspace, node),
      ),
      'draw.save': method(
        params({ workspace: str, node: str, rev: num, scene: parseScene }),
        ({ workspace, node, rev, scene }) => drawings.save(workspace, node, rev, scene),
      ),
      'draw.host': method(noParams, () => agents.host()),
      'draw.reply': method(params({ id: str, ok: optional(asItIs), err: optional(obj) }), ({ id, ok, err }) =>
        agents.reply(id, ok, err ? String(fieldsOf(err).msg) : null),
      ),
    },
    clientGone: () => agents.clientGone(),
  };
}
