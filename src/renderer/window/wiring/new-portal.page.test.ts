/*
 * Opens a whole window on a page engine and checks how the origin of a link and its address
 * together decide whether a portal takes it.
 */
import { expect, test, vi } from 'vitest';
import { terminal, workspaceOf } from '../../../../test/cards.ts';
import { openWindow, PageEngine } from '../../../../test/pages/window-stage.ts';
import { cardHooks } from '../../cards/card-hooks.ts';

test('what a program on a server calls localhost opens in a portal there, all else in the browser', async () => {
  const target = { kind: 'host', alias: 'web' } as const;
  const shell = { target, agent: 'shell', chat: false, color: null };
  const engine = new PageEngine();
  engine.set(workspaceOf([terminal('there', { terminal: shell }), terminal('here')], { id: 'a' }));
  const app = await openWindow(engine);
  engine.ready(['portals']);
  await vi.waitFor(() => expect(app.canvas.current?.id).toBe('a'));
  const shows = (id: string, url: string) => cardHooks.showThere!(app.canvas.current!.cards.get(id)!, url);
  const url = 'http://127.0.0.1:8000/';
  // Loopback from a local terminal and a public page from the server are both declined; only
  // loopback from the server's terminal is taken.
  expect([shows('here', url), shows('there', 'https://example.com/'), shows('there', url)]).toEqual([
    false,
    false,
    true,
  ]);
  // The intent may follow later than the answer, hence the wait. The one-element array also proves
  // that the two declined links created nothing.
  await vi.waitFor(() => expect(engine.intents).toMatchObject([{ kind: 'createPortal', target, url }]));
});
