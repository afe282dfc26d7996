import { removeNodes } from '../../shared/remove-nodes.ts';
import { parseTarget } from '../../shared/target.ts';
import { obj, str } from '../../shared/validate.ts';
import { method, type EngineArea } from '../method.ts';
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
      'sessions.list': method(
        (value) => parseTarget(obj(value, 'params').target, 'params.target'),
        (target) => sessions.list(target),
      ),
      'sessions.end': method(
        (value) => {
          const { target, session } = obj(value, 'params');
          return { target: parseTarget(target, 'params.target'), session: str(session, 'params.session') };
        },
        async ({ target, session }) => {
          for (const { workspace, id } of await sessions.end(target, session)) {
            workspaces.change(workspace, (draft) => removeNodes(draft, new Set([id])));
          }
        },
      ),
    },
  };
}
