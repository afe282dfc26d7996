/*
 * Lets the window read and steer the alerts: each request is parsed here and handed to the one
 * Attention, which holds the state. Conversations and the judge's presence come from outside,
 * through `session` and `tasks`. Greeting and disposal are passed on as well.
 */
import { oneOf, withDefault } from '../../shared/record.ts';
import { bool, str } from '../../shared/validate.ts';
import type { TasksAgent } from '../agents/tasks-agent.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import type { Attention } from './attention.ts';

/** `session` answers the conversation that a card is in. */
export function attentionArea(
  attention: Attention,
  session: (card: string) => Promise<string | null>,
  tasks: Pick<TasksAgent, 'isThere'>,
): EngineArea {
  // Settings that name no judge are taken as "agent".
  const judge = withDefault<'agent' | 'rules', 'agent'>(oneOf('agent', 'rules'), 'agent');
  const parseSettings = params({ enabled: bool, asking: bool, done: bool, background: bool, judge });
  const card = params({ node: str });
  return {
    features: ['attention', 'alertSettings', 'backgroundWatch', 'alertDiagnostic'],
    methods: {
      'attention.list': method(noParams, () => {
        attention.greet(); // a page that was loaded again has lost what it was told, such as who works
        return { items: attention.items };
      }),
      'attention.clear': method(card, ({ node }) => attention.clear(node)),
      'attention.settings': method(parseSettings, async (settings) => {
        // The settings hold before the agent is looked for, so they do not wait for that answer.
        attention.set(settings);
        // With "rules" the agent is not looked for and judgeFound is false, so false alone does
        // not mean that it is missing.
        return { judge: settings.judge, judgeFound: settings.judge === 'agent' && (await tasks.isThere()) };
      }),
      'attention.session': method(card, async ({ node }) => ({ session: (await session(node)) ?? undefined })),
      'attention.diagnostic': method(card, ({ node }) => ({ text: attention.diagnostic(node) })),
    },
    greet: () => attention.greet(),
    dispose: () => attention.dispose(),
  };
}
