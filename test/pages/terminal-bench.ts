// oxlint-disable-next-line typescript/triple-slash-reference -- the page tests have no folder of their own for ambient types
/// <reference path="./styles.d.ts" />
// A terminal card on a page of its own, with the other end of its port in the test's hands.

import '../../src/renderer/styles/tokens.css';
import '../../src/renderer/styles/fonts.css';
import '../../src/renderer/styles/kit.css';
import '../../src/renderer/styles/canvas.css';
import '../../src/renderer/styles/terminal.css';
import { afterEach, expect, vi } from 'vitest';
import { TerminalCard } from '../../src/renderer/terminals/card.ts';
import type { EngineReply } from '../../src/shared/protocol.ts';
import type { Node, TerminalSpec } from '../../src/shared/workspace.ts';

interface Attach {
  readonly key: string;
  readonly node: string;
  readonly cols: number;
  readonly rows: number;
  readonly retry?: true;
}

/** The engine's end of one attached channel. */
export class FarEnd {
  readonly messages: unknown[] = [];
  typed = '';
  private readonly port: MessagePort;

  constructor(port: MessagePort) {
    this.port = port;
    port.onmessage = ({ data }) => {
      if (data instanceof Uint8Array) this.typed += new TextDecoder().decode(data);
      else this.messages.push(data);
    };
  }

  print(output: string | Uint8Array): void {
    this.port.postMessage(typeof output === 'string' ? new TextEncoder().encode(output) : output);
  }

  tell(message: object): void {
    this.port.postMessage(message);
  }

  orders(): unknown[] {
    return this.messages.map((message) => (message as { t: unknown }).t);
  }
}

/** What the card asked of the main process, and the answers that the test gives. */
export const bench = {
  attaches: [] as Attach[],
  ends: [] as FarEnd[],
  clipboard: [] as string[],
  opened: [] as string[],
  /** The next attaches fail with these codes; then they succeed. */
  refusals: [] as string[],
  /** Attaches wait until the test lets them go on. */
  hold: undefined as Promise<void> | undefined,
  request: (_method: string, _params: unknown): EngineReply | Promise<EngineReply> => ({
    err: { code: 'unsupported', msg: '' },
  }),
  get end(): FarEnd {
    return this.ends.at(-1)!;
  },
};

Object.assign(window, {
  kestNative: {
    request: async (method: string, params: unknown) => bench.request(method, params),
    writeClipboard: (text: string) => void bench.clipboard.push(text),
    openExternal: async (url: string) => bench.opened.push(url) > 0,
    openPath: async (path: string) => bench.opened.push(path) > 0,
    attach: async (request: Attach) => {
      bench.attaches.push(request);
      const code = bench.refusals.shift();
      await bench.hold;
      if (code) return { err: { code, msg: `mensagem de ${code}` } };
      const { port1, port2 } = new MessageChannel();
      bench.ends.push(new FarEnd(port2));
      window.postMessage({ kestTerminalPort: { key: request.key, channel: bench.ends.length } }, '*', [port1]);
      return { ok: { channel: bench.ends.length } };
    },
  },
});

await document.fonts.load('13px "Geist Mono"'); // the window waits for it too: cells are measured from it

const world = document.body.appendChild(document.createElement('div'));
world.style.cssText = 'position: absolute; inset: 0 auto auto 0; transform-origin: 0 0';
const cards: TerminalCard[] = [];

afterEach(() => {
  for (const card of cards.splice(0)) card.dispose();
  Object.assign(bench, { attaches: [], ends: [], clipboard: [], opened: [], refusals: [], hold: undefined });
  world.style.transform = '';
  vi.useRealTimers();
});

export function makeCard(spec: Partial<TerminalSpec> = {}, zoom = 1): TerminalCard {
  const terminal = { target: { kind: 'local' }, agent: null, chat: false, color: null, ...spec } as const;
  const id = `node-${cards.length}`;
  const frame = { x: 10, y: 10, w: 500, h: 260 };
  const node: Node = { id, kind: 'terminal', frame, z: 0, title: 'Shell', group: null, terminal };
  const card = new TerminalCard(node, 'workspace');
  cards.push(card);
  card.setActive(true);
  world.style.transform = `scale(${zoom})`;
  world.append(card.el);
  card.mounted();
  return card;
}

export async function liveCard(spec: Partial<TerminalSpec> = {}, zoom = 1): Promise<TerminalCard> {
  const card = makeCard(spec, zoom);
  card.setEngine(true);
  await vi.waitFor(() => expect(card.state).toBe('live'));
  return card;
}

/** Prints and waits until it is on the screen. */
export async function show(card: TerminalCard, output: string): Promise<void> {
  const { received } = card.stats;
  bench.end.print(output);
  await vi.waitFor(() => {
    expect(card.stats.received).toBe(received + new TextEncoder().encode(output).length);
    expect(card.output.inflight).toBe(0);
  });
}
