export { machineArea } from './area.ts';
export type { Facts, RemoteMachine } from './host.ts';
export type { Forward, Port } from './host-ports.ts';
export { Machines } from './machines.ts';
