import { removeNodes } from '../../shared/remove-nodes.ts';
import { parseTarget } from '../../shared/target.ts';
import { str } from '../../shared/validate.ts';
import { method, params, type EngineArea } from '../method.ts';
import type { Workspaces } from '../workspaces/index.ts';
import type { Sessions } from './sessions.ts';

export interface SessionAreaOptions {
  readonly sessions: Sessions;
  readonly workspaces: Pick<Workspaces, 'change'>;
}

export function sessionArea({ sessions, workspaces }: SessionAreaOptions): EngineArea {
  return {
    features: ['adopt'],
    methods: {
      'sessions.list': method(params({ target: parseTarget }), ({ target }) => sessions.list(target)),
      'sessions.end': method(params({ target: parseTarget, session: str }), async ({ target, session }) => {
        for (const { workspace, id } of await sessions.end(target, session)) {
          workspaces.change(workspace, (draft) => removeNodes(draft, new Set([id])));
        }
      }),
    },
  };
}
