import { listOf, optional, recordOf, type Parser } from '../../shared/record.ts';
import { parseSaid } from '../../shared/said.ts';
import { parseTarget } from '../../shared/target.ts';
import { num, ProtocolError, str } from '../../shared/validate.ts';
import { method, noParams, params, type EngineArea } from '../method.ts';
import type { WindowCalls } from '../window-calls.ts';
import type { PortalProfiles } from './profiles.ts';
import type { Tunnels } from './tunnels.ts';

export interface PortalAreaOptions {
  readonly calls: WindowCalls;
  readonly profiles: PortalProfiles;
  readonly tunnels: Tunnels;
  /** Whether there still is a card or a profile of that id. */
  isKnown(id: string): boolean;
}

const LONGEST_NAME = 80;

const profileName: Parser<string> = (value, path) => {
  const name = str(value, path).trim();
  if (name === '') throw new ProtocolError(`${path}: esperava um nome`);
  if (name.length > LONGEST_NAME || /\p{Cc}/u.test(name)) throw new ProtocolError(`${path}: nome inválido`);
  return name;
};

/** It comes to stand in a command line of ssh. */
const hostName: Parser<string> = (value, path) => {
  const host = str(value, path).replace(/^\[(.*)\]$/, '$1');
  if (/^[\w:][\w.:-]{0,252}$/.test(host)) return host;
  throw new ProtocolError(`${path}: endereço inválido`);
};

const portNumber: Parser<number> = (value, path) => {
  const port = num(value, path);
  if (Number.isInteger(port) && port >= 1 && port <= 65535) return port;
  throw new ProtocolError(`${path}: a porta vai de 1 a 65535`);
};

const PLACE = { target: parseTarget, host: hostName, port: portNumber };

const parseTunnel = params({
  node: str,
  target: parseTarget,
  host: optional(hostName),
  port: optional(portNumber),
  outlet: optional(recordOf({ port: portNumber, key: str })),
});

const parseReply = params({ id: str, ok: optional((value) => value), err: optional(recordOf({ msg: parseSaid })) });

export function portalArea({ calls, profiles, tunnels, isKnown }: PortalAreaOptions): EngineArea {
  return {
    features: ['portals', 'portalProfiles'],
    methods: {
      'portal.host': method(noParams, () => calls.host()),
      'portal.reply': method(parseReply, ({ id, ok, err }) => calls.reply(id, ok, err?.msg)),
      'portal.tunnel': method(parseTunnel, async ({ node, target, host, port, outlet }) => {
        const to = host !== undefined && port !== undefined ? { host, port } : null;
        return { port: await tunnels.open(node, target, to, outlet) };
      }),
      'portal.release': method(params({ node: str }), ({ node }) => tunnels.release(node)),
      'portal.gone': method(params({ ids: listOf(str) }), ({ ids }) => ({ ids: ids.filter((id) => !isKnown(id)) })),
      'portal.probe': method(params(PLACE), async (place) => ({ open: await tunnels.isOpen(place) })),
      'portal.profiles.list': method(noParams, () => ({ profiles: profiles.all })),
      'portal.profiles.create': method(params({ name: profileName }), ({ name }) => ({ id: profiles.create(name) })),
      'portal.profiles.rename': method(params({ id: str, name: profileName }), ({ id, name }) =>
        profiles.rename(id, name),
      ),
      'portal.profiles.delete': method(params({ id: str }), ({ id }) => profiles.delete(id)),
    },
    clientGone: () => {
      calls.clientGone();
      tunnels.closeAll();
    },
    dispose: () => tunnels.closeAll(),
  };
}
