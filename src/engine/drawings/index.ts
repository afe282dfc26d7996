/*
 * Offers the drawings to the window as methods, and takes in the window's part of the calls that
 * go the other way. Loading and saving are handed to `Drawings` once their parameters are parsed.
 * `drawingCalls` makes the channel for asking a window to draw; given to `drawingArea`, it gets
 * the window's replies and hears when the window is gone.
 */
import { parseScene } from '../../shared/drawings.ts';
import { optional } from '../../shared/record.ts';
import { fieldsOf, num, obj, str } from '../../shared/validate.ts';
import { method, noParams, params, type EngineArea, type Events } from '../method.ts';
import { WindowCalls } from '../window-calls.ts';
import type { Drawings } from './drawings.ts';

export { Drawings } from './drawings.ts';

/** Only the whiteboard itself knows how to draw: the window does it, on the card's own page or on a hidden one. */
export const drawingCalls = (events: Events): WindowCalls =>
  new WindowCalls({ events, event: 'draw.call', subject: 'drawings', patience: 30_000 });

/**
 * A drawn result may have any shape, so `ok` passes through unchecked, while `id` and `err` are
 * parsed.
 */
const asItIs = (value: unknown): unknown => value;

export function drawingArea(drawings: Drawings, agents: WindowCalls): EngineArea {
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
        agents.reply(id, ok, err ? String(fieldsOf(err).msg) : undefined),
      ),
    },
    clientGone: () => agents.clientGone(),
  };
}
