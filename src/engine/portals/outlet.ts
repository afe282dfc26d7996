// What pages of a server want of other machines, where this computer has a proxy: the main process knows the way there.
import { request } from 'node:http';
import type { Socket } from 'node:net';
import type { Port } from '../machines/index.ts';

export interface Outlet {
  readonly port: number;
  readonly key: string;
}

export function throughOutlet({ port, key }: Outlet, to: Port): Promise<Socket> {
  const path = `${to.host.includes(':') ? `[${to.host}]` : to.host}:${to.port}`;
  const headers = { host: path, 'proxy-authorization': key };
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port, method: 'CONNECT', path, headers, agent: false })
      .on('connect', (_, far) => resolve(far))
      .on('response', () => reject(new Error('no outlet')))
      .on('error', reject)
      .end();
  });
}
