export { machineArea } from './area.ts';
export type { Facts, Forward, Port } from './client.ts';
export type { RemoteMachine } from './host.ts';
export { Machines } from './machines.ts';
