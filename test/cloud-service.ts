// AWS and Google behind their real tools: a proxy on this computer that answers in their place, with a certificate of its own.
// Who asks is known by the login alone, so a command on the wrong account shows.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer as createProxy, type IncomingMessage, type Server } from 'node:http';
import { createServer } from 'node:https';
import { connect, type AddressInfo, type Socket } from 'node:net';
import { delimiter, join } from 'node:path';

/**
 * Gives `sts` and `s3` both without a region and in `us-east-1`, and the two sign-on hosts in the
 * region only. A host that is missing here is missing from the certificate too, so a tool would
 * refuse the connection.
 */
const AWS = ['sts', 's3', ...['sts', 's3', 'oidc', 'portal.sso'].map((name) => `${name}.us-east-1`)].map(
  (name) => `${name}.amazonaws.com`,
);
const GOOGLE = ['accounts.google.com', 'oauth2.googleapis.com', 'cloudresourcemanager.googleapis.com'];

/** The programs of that name on this computer. */
const installed = (name: string): string[] =>
  (process.env.PATH ?? '').split(delimiter).flatMap((folder) => {
    // Keeps the order of `PATH`, so the first hit is the one that a shell would run.
    const path = join(folder, name);
    return existsSync(path) ? path : [];
  });

/**
 * Runs the program to ask: `aws-cli/2.40.1` passes, `aws-cli/1.32.0` does not.
 */
const isSecond = (aws: string): boolean =>
  /aws-cli\/2/.test(spawnSync(aws, ['--version'], { encoding: 'utf8' }).stdout);

const [gcloud] = installed('gcloud');
const aws = installed('aws');
/**
 * A second version counts even when an older one comes before it in `PATH`, which is why all of
 * them are gathered.
 */
const second = aws.find(isSecond);

export const REAL = { gcloud, aws: second ?? aws[0] };
/** A company's sign-on needs the second version of the AWS CLI. */
export const hasSignOn = second !== undefined;

/** Follows a sign-in as a person in the browser would: straight to the end. */
const BROWSER = `
const asked = new URL(process.argv[2]).searchParams;
const back = new URL(asked.get('redirect_uri') ?? process.exit());
back.search = new URLSearchParams({ code: 'code', state: asked.get('state'), scope: asked.get('scope') ?? '' });
fetch(back).catch(() => {});
`;

/**
 * Header, claims and an empty object where the signature would be. Nothing is signed, so this
 * serves a reader that takes the claims without checking them.
 */
const jwt = (claims: object): string =>
  [{ alg: 'none' }, claims, {}].map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.');

interface Asked {
  /** The key or token of who asks. */
  readonly key: string;
  readonly query: URLSearchParams;
  readonly body: URLSearchParams;
}

interface Answer {
  readonly status?: number;
  /** A text is XML. */
  readonly body: unknown;
}

const SESSION_OVER: Answer = { status: 401, body: { message: 'Session token not found or invalid' } };

/**
 * In seconds, one hour ahead. Where milliseconds are wanted, as for role credentials, the caller
 * multiplies by 1000.
 */
const soon = (): number => Math.floor(Date.now() / 1000) + 3600;

/**
 * Wraps the fields the way AWS's query services do, in a result inside a response, both named
 * after the action. Texts are not escaped, so they must hold no `&` or `<`.
 */
const xml = (action: string, fields: Readonly<Record<string, string>>): Answer => {
  const told = Object.entries(fields).map(([name, text]) => `<${name}>${text}</${name}>`);
  return { body: `<${action}Response><${action}Result>${told.join('')}</${action}Result></${action}Response>` };
};

/**
 * `start` has to finish before `env` or `program` is used, as it fills in the proxy's address and
 * makes the home. A tool then asks the proxy for a tunnel, each tunnel ends at the one local HTTPS
 * service, and `answer` picks the reply by the host and path that the tool believes it is talking
 * to. Tests change `accounts` and `isOver` between requests and read `asked` afterwards.
 */
export class CloudService {
  /** A home in which the person's shell finds the real tools. */
  readonly home = mkdtempSync('/tmp/kcs-');
  /** What was asked: host, address, and the key or token that it was asked with. */
  readonly asked: string[] = [];
  /** What the company's sign-on offers: names by number. */
  accounts: Readonly<Record<string, string>> = {};
  /** No sign-in counts any more. */
  isOver = false;
  /** How many sign-ons there were; only the last one's token counts. */
  private tokens = 0;
  private readonly servers: Server[] = [];
  /**
   * Both ends of each open tunnel, kept so that `dispose` can cut them.
   */
  private readonly sockets = new Set<Socket>();

  async start(): Promise<this> {
    const [key, cert] = [join(this.home, 'key.pem'), join(this.home, 'cert.pem')];
    // Tools compare the host they asked for with these names, so one certificate has to carry all
    // of them.
    const names = [...AWS, ...GOOGLE].map((host) => `DNS:${host}`).join();
    const how = ['req', '-x509', '-newkey', 'rsa:2048', '-nodes', '-days', '2', '-subj', '/CN=stand-in'];
    execFileSync('openssl', [...how, '-addext', `subjectAltName=${names}`, '-keyout', key, '-out', cert], {
      stdio: 'ignore',
    });
    const service = createServer({ key: readFileSync(key), cert: readFileSync(cert) }, (request, response) => {
      // The body comes in pieces, and the reply is worked out only when all of them are there,
      // since the form fields are parsed as a whole.
      const pieces: Buffer[] = [];
      request.on('data', (piece: Buffer) => pieces.push(piece));
      request.on('end', () => {
        const { status = 200, body } = this.answer(request, Buffer.concat(pieces).toString());
        response.writeHead(status, { 'content-type': typeof body === 'string' ? 'text/xml' : 'application/json' });
        response.end(typeof body === 'string' ? body : JSON.stringify(body));
      });
    });
    // Only tunnels are served; a plain request through the proxy gets a 404.
    const proxy = createProxy((_, response) => response.writeHead(404).end());
    // The service listens first, because each tunnel needs its port.
    const port = await this.listen(service);
    proxy.on('connect', (_: IncomingMessage, client: Socket) => {
      // The host that was asked for is ignored here. The client hears `200` only once the inner
      // connection stands, and then begins its TLS handshake with the service through it.
      const inner = connect(port, '127.0.0.1', () => client.write('HTTP/1.1 200 OK\r\n\r\n'));
      for (const socket of [client, inner]) {
        this.sockets.add(socket);
        // A socket error without a listener would end the whole test process. The `close` that
        // follows an error takes the socket off the list.
        socket.on('error', () => {}).on('close', () => this.sockets.delete(socket));
      }
      client.pipe(inner).pipe(client);
    });
    this.proxy = `http://127.0.0.1:${await this.listen(proxy)}`;
    this.writeHome(cert);
    return this;
  }

  private proxy = '';

  /** Everything that a person may have set up for accounts of their own, all of it wrong here. */
  get env(): Record<string, string> {
    const cert = join(this.home, 'cert.pem');
    return {
      ...{ HOME: this.home, SHELL: '/bin/bash', DISPLAY: ':99', BROWSER: join(this.home, 'bin/xdg-open') },
      ...{ HTTPS_PROXY: this.proxy, AWS_CA_BUNDLE: cert, REQUESTS_CA_BUNDLE: cert },
      ...{ AWS_PROFILE: 'mine', AWS_ACCESS_KEY_ID: 'AKIAMINE', AWS_SECRET_ACCESS_KEY: 'mine', AWS_REGION: 'eu-west-1' },
      ...{ CLOUDSDK_CORE_ACCOUNT: 'me@home.com', CLOUDSDK_CORE_PROJECT: 'my-own', CLOUDSDK_CONFIG: '/nowhere' },
    };
  }

  private async listen(server: Server): Promise<number> {
    this.servers.push(server);
    // Port 0 lets the system choose a free one, so several services can run side by side.
    await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
    return (server.address() as AddressInfo).port;
  }

  private writeHome(_cert: string): void {
    const bin = join(this.home, 'bin');
    mkdirSync(bin);
    writeFileSync(join(this.home, 'browser.cjs'), BROWSER);
    const browser = `#!/bin/sh\nexec '${process.execPath}' '${join(this.home, 'browser.cjs')}' "$1"\n`;
    this.program('xdg-open', browser);
    for (const [name, path] of Object.entries(REAL)) {
      // A tool that is not installed gets no script. The others are called by full path, so the
      // script cannot find itself in `PATH`.
      if (path) this.program(name, `#!/bin/sh\nexec '${path}' "$@"\n`);
    }
    // `bin` is filled in now, while `$PATH` is left for the shell to expand at log-in; `bin` comes
    // first and so wins.
    writeFileSync(join(this.home, '.bash_profile'), `PATH=${bin}:$PATH\n`);
  }

  /** What the person's shell finds first. */
  program(name: string, text: string): void {
    // Replaces a program of the same name, such as the script for a real tool. The mode counts
    // only when the file is new, and a replaced one keeps its own.
    writeFileSync(join(this.home, 'bin', name), text, { mode: 0o755 });
  }

  private answer(request: IncomingMessage, body: string): Answer {
    const host = String(request.headers.host).replace(/:.*/, '');
    const url = new URL(request.url ?? '/', `https://${host}`);
    // Most requests carry their login in `authorization`; the sign-on portal has a header of its
    // own for its token.
    const login = String(request.headers.authorization ?? request.headers['x-amz-sso_bearer_token'] ?? '');
    // A signed AWS request with `Credential=AKIARIGHT/2026…` gives `AKIARIGHT`, as the match stops
    // at the slash. `Bearer google-token` gives `google-token`.
    const key = /Credential=(\w+)/.exec(login)?.[1] ?? login.replace('Bearer ', '');
    this.asked.push(`${host}${request.url} ${key}`);
    if (process.env.KEST_TEST_LOG) console.error(host, request.method, request.url, key, body.slice(0, 300));
    // The first entry whose key begins the host and path wins, so `sts.` covers the host with and
    // without a region. A longer key that shares its start with a shorter one would have to stand
    // before it.
    const found = Object.entries(this.answers).find(([place]) => `${host}${url.pathname}`.startsWith(place));
    return found
      ? found[1]({ key, query: url.searchParams, body: new URLSearchParams(body) })
      : { status: 404, body: {} };
  }

  /**
   * Each entry is a function, so `isOver`, `accounts` and `tokens` are read when a request comes
   * and a change counts from the next one.
   */
  private readonly answers: Readonly<Record<string, (asked: Asked) => Answer>> = {
    'oidc.us-east-1.amazonaws.com/client/register': () => ({
      body: { clientId: 'kestrun', clientSecret: 'x', clientIdIssuedAt: 0, clientSecretExpiresAt: soon() },
    }),
    'oidc.us-east-1.amazonaws.com/device_authorization': () => {
      // The address has no `redirect_uri`, so the browser script just exits. The token below is
      // granted without any sign that the page was opened.
      const page = 'https://device.sso.us-east-1.amazonaws.com/';
      return {
        body: {
          ...{ deviceCode: 'code', userCode: 'CODE', expiresIn: 600, interval: 1 },
          ...{ verificationUri: page, verificationUriComplete: `${page}?user_code=CODE` },
        },
      };
    },
    'oidc.us-east-1.amazonaws.com/token': () =>
      this.isOver
        ? { status: 400, body: { error: 'invalid_grant' } }
        : {
            body: {
              accessToken: `sso-token-${++this.tokens}`,
              tokenType: 'Bearer',
              expiresIn: 3600,
              refreshToken: 'again',
            },
          },
    'portal.sso.us-east-1.amazonaws.com/assignment/accounts': ({ key }) => {
      // After a second sign-on only `sso-token-2` counts, and `sso-token-1` gets the same 401 as a
      // session that is over.
      if (key !== `sso-token-${this.tokens}` || this.isOver) return SESSION_OVER;
      const accountList = Object.entries(this.accounts).map(([accountId, accountName]) => ({ accountId, accountName }));
      return { body: { accountList } };
    },
    'portal.sso.us-east-1.amazonaws.com/assignment/roles': ({ query }) => ({
      body: { roleList: ['Admin', 'Reader'].map((roleName) => ({ roleName, accountId: query.get('account_id') })) },
    }),
    'portal.sso.us-east-1.amazonaws.com/federation/credentials': ({ query }) => {
      if (this.isOver) return SESSION_OVER;
      // The key spells out whom it is for: account 111 with the role Admin gives `ASIA111Admin`.
      // That is how later requests show the account they run on.
      const accessKeyId = `ASIA${query.get('account_id')}${query.get('role_name')}`;
      return {
        body: {
          roleCredentials: { accessKeyId, secretAccessKey: 'x', sessionToken: 'x', expiration: soon() * 1000 },
        },
      };
    },
    'sts.': ({ key }) => {
      // Takes such a key apart again, `ASIA111Admin` into `111` and `Admin`. This works only while
      // role names do not begin with a digit.
      const [, account, role] = /^ASIA(\d+)(\w+)/.exec(key) ?? [];
      if (account)
        return xml('GetCallerIdentity', {
          Account: account,
          Arn: `arn:aws:sts::${account}:assumed-role/${role}/ana@acme.com`,
        });
      // The one key of a person's own that is accepted. Any other, also the `AKIAMINE` that `env`
      // sets, falls through to the 403, so a tool that picked up the wrong login fails visibly.
      if (key === 'AKIARIGHT') return xml('GetCallerIdentity', { Account: '999', Arn: 'arn:aws:iam::999:user/ana' });
      const told =
        '<Code>InvalidClientTokenId</Code><Message>The security token included in the request is invalid.</Message>';
      return { status: 403, body: `<ErrorResponse><Error><Type>Sender</Type>${told}</Error></ErrorResponse>` };
    },
    's3.': ({ key }) => ({
      body: `<ListAllMyBucketsResult><Buckets><Bucket><Name>of-${key.toLowerCase()}</Name><CreationDate>2026-01-01T00:00:00.000Z</CreationDate></Bucket></Buckets></ListAllMyBucketsResult>`,
    }),
    'cloudresourcemanager.googleapis.com/v1/projects': () => ({
      body: { projects: [{ projectId: 'acme-prod', name: 'Produção', lifecycleState: 'ACTIVE' }] },
    }),
    'oauth2.googleapis.com/token': () =>
      this.isOver
        ? { status: 400, body: { error: 'invalid_grant', error_description: 'Token has been expired or revoked.' } }
        : {
            body: {
              ...{ access_token: 'google-token', refresh_token: 'again', expires_in: 3600, token_type: 'Bearer' },
              id_token: jwt({
                email: 'ana@acme.com',
                sub: '1',
                aud: 'x',
                iss: 'https://accounts.google.com',
                exp: soon(),
              }),
            },
          },
  };

  dispose(): void {
    // Closing a server only stops new connections and waits for the open ones, so the tunnels are
    // cut first.
    for (const socket of this.sockets) socket.destroy();
    for (const server of this.servers) server.close();
    rmSync(this.home, { recursive: true, force: true });
  }
}
