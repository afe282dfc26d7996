// What is used of the library that speaks with servers. Only the copy for Windows brings it.
declare module 'ssh2' {
  import type { Duplex, Readable } from 'node:stream';

  interface Key {
    readonly type: string;
    readonly comment: string;
    getPublicSSH(): Buffer;
  }
  export interface Channel extends Duplex {
    readonly stderr: Readable;
    setWindow(rows: number, cols: number, height: number, width: number): void;
    close(): void;
  }
  type Opened = (error: Error | undefined, channel: Channel) => void;
  export interface Client extends NodeJS.EventEmitter {
    connect(how: object): void;
    end(): void;
    destroy(): void;
    setNoDelay(): void;
    exec(command: string, how: object, opened: Opened): void;
    forwardOut(fromHost: string, fromPort: number, host: string, port: number, opened: Opened): void;
    openssh_forwardInStreamLocal(path: string, done: (error?: Error) => void): void;
  }
  const library: {
    readonly Client: new () => Client;
    readonly utils: { parseKey(key: string | Buffer, passphrase?: string): Key | Error };
  };
  export default library;
}
