// Makes functions of `kestNative`, each for one channel of the main process. Each takes the type of what it stands for.
import { ask, say, subscribe } from './link.ts';

export const asks = <F>(channel: string): F => ((...args: unknown[]) => ask(channel, args)) as F;
export const tells = <F>(channel: string): F => ((...args: unknown[]) => say('tell', channel, args)) as F;
export const hears = <F>(channel: string): F =>
  ((listener: (payload: unknown) => void) => subscribe(channel, listener)) as F;
