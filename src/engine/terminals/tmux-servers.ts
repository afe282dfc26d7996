/** Where the two tmux servers of a machine are found. */
export interface TmuxServers {
  /** The options that name the app's own socket. */
  readonly socket: readonly string[];
  /** The person's socket, where it is not at the usual place. */
  readonly personal?: string;
}

export type ServerName = 'ours' | 'theirs';

/** The options that name a server's socket. */
export function socketOf({ socket, personal }: TmuxServers, server: ServerName): readonly string[] {
  if (server === 'ours') return socket;
  return personal ? ['-S', personal] : [];
}
