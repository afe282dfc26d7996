/*
 * Plays through a race when a card goes from chat to terminal. The engine's reply to the switch is
 * held back while the terminal is refused, then let go, and the terminal must attach once more by
 * itself.
 */
import { expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../../test/pages/window-stage.ts';
import type { EngineReply } from '../../../shared/protocol.ts';

test('a terminal that was refused because its card still showed the chat opens once the engine knows better', async () => {
  const engine = new PageEngine();
  const spec = { target: { kind: 'local' as const }, agent: 'claude', chat: true, color: null };
  engine.set(workspaceOf([terminal('login', { terminal: spec })], { id: 'a' }));
  const attach = vi.fn(async () => ({ err: { code: 'refused', msg: 'O agente trabalha.' } }));
  engine.native.attach = attach;
  engine.answers['chat.attach'] = () => ({ ok: {} });
  const app = await openWindow(engine);
  engine.ready(['chat']);
  await vi.waitFor(() => expect(app.canvas.current?.terminals[0]?.showsChat).toBe(true));
  const [card] = app.canvas.current!.terminals;

  // Does nothing until the intent arrives, when it becomes the function that lets the reply go.
  let hear = () => {};
  engine.answers['workspace.intent'] = async (params) => {
    await new Promise<void>((resolve) => (hear = resolve));
    // Removed before the request is passed on, or the bridge would find this same answer again and
    // wait once more.
    delete engine.answers['workspace.intent'];
    return (engine.bridge.request as (method: string, params: unknown) => Promise<EngineReply>)(
      'workspace.intent',
      params,
    );
  };
  app.intents.send(app.canvas.current!, { kind: 'setChatMode', node: 'login', chat: false });
  // it asks once more when its screen has loaded
  await vi.waitFor(() =>
    expect([card!.el.querySelector('.xterm') !== null, card!.phase.kind]).toEqual([true, 'failed']),
  );
  // Forgets the refused attempts, so that only an attach after the release is counted.
  attach.mockClear();
  hear();
  await vi.waitFor(() => expect(attach).toHaveBeenCalledOnce());
});
