/*
 * Turns the setup and the agent installs into methods that can be called by name. Parameters are
 * parsed before a handler sees them, and the handlers only pass them on to the two objects given
 * to `areaOf`.
 */
import { oneOf } from '../../shared/record.ts';
import { TOOLS, type RunWish } from '../../shared/setup.ts';
import { parseTarget } from '../../shared/target.ts';
import { obj } from '../../shared/validate.ts';
import { parseAgent } from '../agents/agent-area.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import { parseSide } from '../terminals/index.ts';
import type { AgentInstalls } from './agent-installs.ts';
import type { Setup } from './setup.ts';

const parseTool = oneOf(...TOOLS);
const parsePurpose = oneOf('install', 'signIn');
const parseSize = params({ cols: parseSide, rows: parseSide });

function parseRun(value: unknown) {
  const { purpose, tool, agent } = obj(value, 'params');
  // The purpose decides which other field is read: with 'install' only `tool` is parsed, with
  // 'signIn' only `agent`, so the one that does not belong is never checked.
  const wish: RunWish =
    parsePurpose(purpose, 'params.purpose') === 'install'
      ? { purpose: 'install', tool: parseTool(tool, 'params.tool') }
      : { purpose: 'signIn', agent: parseAgent(agent, 'params.agent') };
  // `cols` and `rows` stand beside the purpose in the same object, not in one of their own.
  return { wish, size: parseSize(value) };
}

export function areaOf(setup: Setup, installs: AgentInstalls): EngineArea {
  return {
    features: ['setup'],
    methods: {
      'setup.status': method(noParams, () => setup.status()),
      'setup.refresh': method(noParams, () => setup.refresh()),
      'setup.finish': method(noParams, () => setup.finish()),
      'setup.stop': method(noParams, () => setup.stop()),
      'setup.run': method(parseRun, ({ wish, size }) => setup.start(wish, size)),
      'agents.check': method(params({ target: parseTarget, agent: parseAgent }), async ({ target, agent }) => ({
        installed: await installs.has(target, agent),
      })),
    },
    dispose: () => setup.stop(),
  };
}
