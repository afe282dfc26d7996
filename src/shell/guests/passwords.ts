// Servers that ask for a name and a password before they show anything, as routers and dashboards do. The browser refuses
// such a page; then the requests to its server are watched, and the question comes here when it is loaded again.
import type { Session } from '../pipe.ts';

/** Null: the person gives none. Else name and password, with a colon between them. */
type Ask = (server: string, answer: (text: string | null) => void) => void;

export class ServerPasswords {
  private readonly session: Session;
  private readonly servers = new Set<string>();

  constructor(session: Session, ask: Ask) {
    this.session = session;
    session.on('Fetch.authRequired', ({ requestId, authChallenge: { origin } }) => {
      ask(new URL(origin).host, (text) => {
        const [, username = text ?? '', password = ''] = /^([^:]*):(.*)$/s.exec(text ?? '') ?? [];
        const given = { response: 'ProvideCredentials' as const, username, password };
        const authChallengeResponse = text === null ? { response: 'CancelAuth' as const } : given;
        session.tell('Fetch.continueWithAuth', { requestId, authChallengeResponse });
      });
    });
    session.on('Fetch.requestPaused', ({ requestId }) => session.tell('Fetch.continueRequest', { requestId }));
  }

  /** The page was refused. Answers whether it is worth another attempt. */
  refused(address: string): boolean {
    const { origin } = new URL(address);
    if (this.servers.has(origin)) return false;
    this.servers.add(origin);
    const patterns = [...this.servers].map((server) => ({ urlPattern: `${server}/*` }));
    this.session.tell('Fetch.enable', { patterns, handleAuthRequests: true });
    return true;
  }
}
