// How a server is reached: with the system's ssh, or with a library where that cannot share a connection.
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import type { Result } from '../run-program.ts';
import type { PtyEvents, Terminal } from '../terminals/pty.ts';
import type { Size } from '../terminals/session.ts';
import type { Secrets } from './secrets.ts';
import type { ServerSettings } from './server-book.ts';

/** What the server tells of itself. */
export interface Facts {
  /** The person's login shell there. */
  readonly shell: string;
  readonly home: string;
  /** It has tmux, in which sessions outlive the connection. */
  readonly tmux: boolean;
}

export interface Session {
  readonly facts: Facts;
  readonly isOpen: boolean;
  /** Resolves when the connection has ended, for whatever reason. */
  readonly ended: Promise<unknown>;
  close(): void;
}

export interface Login {
  readonly server: ServerSettings;
  /** The server through which this one is reached; it is connected already. */
  readonly jump: { readonly alias: string; readonly client: Client } | null;
  readonly secrets: Secrets;
  /** The fingerprint of the key that the person trusts. */
  readonly trusted: string | null;
  /** Terminals and commands may use this connection. */
  readonly shared: boolean;
  readonly signal: AbortSignal;
}

export interface Port {
  readonly host: string;
  readonly port: number;
}

export interface Forward {
  /** Whoever connects to this socket speaks with the port there. Only the person's own account can. */
  readonly socket: string;
  close(): void;
}

/** Ports that a server reaches, its own and those of its network, over the connection that is open. */
export interface Ports {
  /** It ends with the connection. */
  forward(port: Port): Promise<Forward>;
  /** Whoever connects to this socket on the server speaks with the one here. It ends with the connection. */
  lead(there: string, here: string): Promise<boolean>;
  /** Whether anything listens there. */
  isOpen(port: Port): Promise<boolean>;
}

/** Each `command` is a line for the login shell there, and goes over the shared connection. */
export interface Client {
  /** Whether commands still find the connection that was opened. */
  readonly isThere: boolean;
  readonly ports: Ports;
  logIn(login: Login): Promise<Session>;
  open(command: string, size: Size, events: PtyEvents): Terminal;
  start(command: string): ChildProcessWithoutNullStreams;
  run(command: string, input?: Uint8Array): Promise<Result>;
}

export interface ClientOptions {
  /** The server's own. */
  readonly folder: string;
  /** The folder of all servers, where the program is that asks for passwords. */
  readonly programs: string;
  /** Opens the connection when there is none. */
  reach(): Promise<unknown>;
}
