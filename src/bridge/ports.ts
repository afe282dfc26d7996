// Gives the page the ends of its message ports. The other ends lie in a worker: see there.
import type { TerminalPortOffer } from '../shared/bridge.ts';
import { PORTS_SCRIPT } from '../shared/page-link.ts';

type ScriptPolicy = { createScriptURL(path: string): string };
type TrustedTypes = { createPolicy(name: string, rules: ScriptPolicy): ScriptPolicy };

let carrier: Worker | undefined;

function startCarrier(): Worker {
  const { trustedTypes } = window as { trustedTypes?: TrustedTypes };
  const rules = { createScriptURL: () => PORTS_SCRIPT };
  const policy = trustedTypes?.createPolicy('kestrun-ports', rules) ?? rules;
  const worker = new Worker(policy.createScriptURL(''));
  worker.onmessage = () => worker.postMessage(null); // the page has come to what it was sent before
  return worker;
}

export function openPort(id: number, key: string, channel: number): void {
  const { port1: ours, port2: theirs } = new MessageChannel();
  const worker = (carrier ??= startCarrier());
  worker.postMessage(id, [ours]);
  addEventListener('message', watch, true);
  window.postMessage({ kestTerminalPort: { key, channel } }, '*', [theirs]);

  /** A port does not hear when its other end closes, so the page's end tells of it. */
  function watch({ source, data, ports: [port] }: MessageEvent<Partial<TerminalPortOffer> | null>): void {
    if (source !== window || data?.kestTerminalPort?.key !== key || !port) return;
    removeEventListener('message', watch, true);
    port.close = () => {
      MessagePort.prototype.close.call(port);
      worker.postMessage(id);
    };
  }
}
