export { machineArea } from './area.ts';
export type { Facts, RemoteMachine } from './host.ts';
export { Machines } from './machines.ts';
