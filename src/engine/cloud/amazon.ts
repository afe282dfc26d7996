// AWS keeps its settings in files that variables name, but the tokens of a sign-in always in the home folder: the tool gets
// a home of its own. The browser must not, or it would open without the person's cookies.

import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { CloudProject } from '../../shared/cloud.ts';
import { splitRole } from '../../shared/cloud-rules.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { EngineError } from '../method.ts';
import type { Result } from '../run-program.ts';
import { complaint, isAway, jsonOf, type CloudProvider, type Look } from './provider.ts';
import type { StoredCloud } from './storage.ts';
import type { CloudTools } from './tools.ts';

const LOGIN_MS = 650_000;
const REFUSED = /InvalidClientTokenId|SignatureDoesNotMatch|AuthFailure|UnrecognizedClient/;
const LOGGED_OUT = /unable to locate credentials|no credentials|token for .* does not exist/i;

type Account = StoredCloud & { readonly aws: NonNullable<StoredCloud['aws']> };

export class AmazonCloud implements CloudProvider {
  readonly tool = 'aws';
  private readonly tools: CloudTools;
  private readonly folder: string;
  private readonly secret: (account: string) => Promise<string | null>;

  /** `folder` holds one folder for each account. */
  constructor(tools: CloudTools, folder: string, secret: (account: string) => Promise<string | null>) {
    this.tools = tools;
    this.folder = folder;
    this.secret = secret;
  }

  async environment(account: StoredCloud): Promise<Record<string, string>> {
    const { id, region } = account;
    const { auth, accessKeyId } = awsOf(account).aws;
    const home = join(this.folder, id);
    this.writeSettings(awsOf(account), home);
    const secret = auth === 'accessKey' ? await this.secret(id) : null;
    return {
      HOME: home,
      AWS_CONFIG_FILE: join(home, 'config'),
      AWS_SHARED_CREDENTIALS_FILE: join(home, 'credentials'),
      AWS_LOGIN_CACHE_DIRECTORY: join(home, 'login'),
      AWS_PAGER: '',
      AWS_EC2_METADATA_DISABLED: 'true',
      BROWSER: `env HOME='${homedir()}' xdg-open %s`,
      ...(region && { AWS_REGION: region }),
      ...(secret !== null && { AWS_ACCESS_KEY_ID: accessKeyId ?? '', AWS_SECRET_ACCESS_KEY: secret }),
    };
  }

  async login(account: StoredCloud, signal: AbortSignal): Promise<Result> {
    const env = { AWS_REGION: 'us-east-1', ...(await this.environment(account)) }; // without one the tool asks for it
    const args = awsOf(account).aws.auth === 'sso' ? ['sso', 'login', '--sso-session', 'kestrun'] : ['login'];
    return this.tools.run('aws', args, { env, signal, timeout: LOGIN_MS });
  }

  async look(account: StoredCloud): Promise<Look> {
    const { auth } = awsOf(account).aws;
    const isOpen = auth === 'sso' && !splitRole(account.project); // signed in, with no role chosen yet
    const [first] = isOpen ? await this.projects(account).catch(() => []) : [];
    if (isOpen && !first) return { state: 'loggedOut' };
    const env = await this.environment(first ? { ...account, project: first.id } : account);
    const answer = await this.tools.run('aws', ['sts', 'get-caller-identity', '--output', 'json'], { env });
    if (answer.code !== 0) {
      if (isAway(answer)) return { state: 'unreachable' };
      if (REFUSED.test(answer.stderr)) return { state: 'expired', message: complaint(answer) };
      return LOGGED_OUT.test(answer.stderr) ? { state: 'loggedOut' } : { state: 'expired' };
    }
    const { Arn: arn, Account: number } = fieldsOf(jsonOf(answer.stdout));
    const person = String(arn ?? '')
      .split('/')
      .at(-1)!;
    const accountId = typeof number === 'string' ? number : null;
    const email = person.includes('@') ? person : String(arn ?? '') || null;
    return { state: 'valid', email, more: { aws: { ...awsOf(account).aws, ...(!isOpen && { accountId }) } } };
  }

  /** The accounts and roles that the company's sign-on offers. */
  async projects(account: StoredCloud): Promise<CloudProject[]> {
    const { auth, ssoRegion } = awsOf(account).aws;
    if (auth !== 'sso') return [];
    const env = await this.environment(account);
    const accessToken = tokenIn(join(this.folder, account.id, '.aws/sso/cache'));
    if (accessToken === null) throw new EngineError('refused', 'Entre primeiro na conta.');
    const ask = async (what: string, input: object): Promise<Readonly<Record<string, unknown>>> => {
      // the token must not stand in a command line, which every program can read
      const args = ['sso', what, '--cli-input-json', 'file:///dev/stdin', '--output', 'json'];
      const answer = await this.tools.run('aws', [...args, '--region', ssoRegion ?? ''], {
        ...{ env, input: JSON.stringify({ ...input, accessToken }) },
      });
      if (answer.code !== 0) throw new EngineError('failed', complaint(answer));
      return fieldsOf(jsonOf(answer.stdout));
    };
    const { accountList } = await ask('list-accounts', {});
    const accounts = (Array.isArray(accountList) ? accountList : []).map(fieldsOf);
    const listed = await Promise.all(
      accounts.map(async ({ accountId, accountName }) => {
        const { roleList } = await ask('list-account-roles', { accountId });
        const group = [accountName, accountId].filter(Boolean).join(' · ');
        return (Array.isArray(roleList) ? roleList : []).map(fieldsOf).map(({ roleName }) => ({
          ...{ id: `${String(accountId)}/${String(roleName)}`, name: String(roleName), group },
        }));
      }),
    );
    return listed.flat();
  }

  private writeSettings({ project, region, aws }: Account, home: string): void {
    mkdirSync(home, { recursive: true, mode: 0o700 });
    const role = splitRole(project);
    const lines = [
      '[default]',
      ...(region ? [`region = ${region}`] : []),
      ...(aws.auth === 'sso'
        ? [
            'sso_session = kestrun',
            ...(role ? [`sso_account_id = ${role.account}`, `sso_role_name = ${role.role}`] : []),
            '[sso-session kestrun]',
            `sso_start_url = ${aws.ssoStartUrl ?? ''}`,
            `sso_region = ${aws.ssoRegion ?? ''}`,
            'sso_registration_scopes = sso:account:access',
          ]
        : []),
    ];
    const file = join(home, 'config');
    if (aws.auth !== 'login') return writeFileSync(file, `${lines.join('\n')}\n`, { mode: 0o600 });
    writeFileSync(file, '', { mode: 0o600, flag: 'a' }); // the tool itself writes into it when the person signs in
  }
}

const awsOf = (account: StoredCloud): Account => {
  if (account.aws) return account as Account;
  throw new EngineError('refused', 'Esta conta não é da AWS.');
};

/** The sign-on's own token, which the tool leaves among others. */
function tokenIn(folder: string): string | null {
  try {
    const files = readdirSync(folder).filter((file) => file.endsWith('.json'));
    const found = files.map((file) => fieldsOf(jsonOf(readFileSync(join(folder, file), 'utf8'))));
    const token = found.find(({ accessToken }) => typeof accessToken === 'string')?.accessToken;
    return (token as string | undefined) ?? null;
  } catch {
    return null;
  }
}
