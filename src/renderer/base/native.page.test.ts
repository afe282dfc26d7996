import { afterEach, expect, test } from 'vitest';
import type { AttachRequest } from '../../shared/bridge.ts';
import { attachRun, attachTerminal } from './native.ts';

type Answer = { ok: { channel: number } } | { err: { code: string; msg: string } };

const place = { workspace: 'w', node: 'n', cols: 80, rows: 24 };
const page = window as unknown as { kestNative?: object };

afterEach(() => delete page.kestNative);

function main(attach: (request: AttachRequest) => Promise<Answer>): void {
  page.kestNative = { attach };
}

function offer(key: string, channel: number): MessagePort {
  const { port1, port2 } = new MessageChannel();
  window.postMessage({ kestTerminalPort: { key, channel } }, '*', [port2]);
  return port1;
}

const later = (ms: number) => new Promise((done) => setTimeout(done, ms));

for (const first of ['port', 'answer']) {
  test(`each of two terminals gets its own port when the ${first} comes first`, async () => {
    let channel = 0;
    main(async ({ key }) => {
      const own = ++channel;
      if (first === 'port') offer(key, own);
      else setTimeout(() => offer(key, own), 20);
      await later(own === 1 ? 20 : 0);
      return { ok: { channel: own } };
    });
    const outcomes = await Promise.all([attachTerminal(place), attachTerminal(place)]);
    const port = expect.any(MessagePort);
    expect(outcomes).toEqual([
      { channel: 1, port },
      { channel: 2, port },
    ]);
  });
}

test('a refusal comes back in words for the person, and a port that nobody waits for is let go', async () => {
  const asked: AttachRequest[] = [];
  main(async (request) => {
    asked.push(request);
    return { err: { code: 'lost', msg: 'sem conexão com o motor' } };
  });
  expect(await attachRun({ purpose: 'install', tool: 'git' }, 80, 24)).toEqual({
    error: { code: 'lost', msg: 'O motor do Kestrun parou. Ele volta sozinho: tente de novo em instantes.' },
  });
  expect(asked).toMatchObject([{ key: expect.stringMatching(/^setup:./), workspace: '', node: '' }]);
  const told = new Promise((settle) => {
    offer(asked[0]!.key, 7).onmessage = ({ data }) => settle(data);
  });
  expect(await told).toEqual({ t: 'detach' });
});
