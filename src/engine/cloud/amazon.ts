// AWS keeps its settings in files that variables name, but the tokens of a sign-in always in the home folder: the tool gets
// a home of its own. The browser must not, or it would open without the person's cookies.

import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { CloudProject } from '../../shared/cloud.ts';
import { splitRole } from '../../shared/cloud-rules.ts';
import { report } from '../../shared/report.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { EngineError, told } from '../method.ts';
import type { Result } from '../run-program.ts';
import { jsonOf, type CloudProvider, type Look } from './provider.ts';
import type { StoredCloud } from './storage.ts';
import { complaint, failedLook } from './tool-words.ts';
import type { CloudTools } from './tools.ts';

const LOGIN_MS = 650_000;
/** A company may have hundreds of accounts, and each question starts a program. */
const AT_ONCE = 6;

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
    const secret = auth === 'accessKey' ? await this.secret(id) : null;
    return {
      HOME: home,
      AWS_CONFIG_FILE: this.settingsFile(awsOf(account), home),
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

  isOpen(account: StoredCloud): boolean {
    return awsOf(account).aws.auth === 'sso' && !splitRole(account.project);
  }

  /** Who is signed in only shows in a role: without one chosen, the first that was offered tells. */
  async look(account: StoredCloud): Promise<Look> {
    const project = this.isOpen(account) ? (account.projects?.[0]?.id ?? null) : account.project;
    const env = await this.environment({ ...account, project });
    const answer = await this.tools.run('aws', ['sts', 'get-caller-identity', '--output', 'json'], { env });
    if (answer.code !== 0) return failedLook('aws', answer);
    const { Arn: arn, Account: number } = fieldsOf(jsonOf(answer.stdout));
    const person = String(arn ?? '')
      .split('/')
      .at(-1)!;
    const email = person.includes('@') ? person : String(arn ?? '') || null;
    return { state: 'valid', email, ...(typeof number === 'string' && { accountId: number }) };
  }

  /** The accounts and roles that the company's sign-on offers. An account that does not answer is left out. */
  async projects(account: StoredCloud): Promise<CloudProject[]> {
    const { auth, ssoRegion } = awsOf(account).aws;
    if (auth !== 'sso') return [];
    const env = await this.environment(account);
    const accessToken = await this.accessToken(account);
    const ask = async (what: string, input: object): Promise<Readonly<Record<string, unknown>>> => {
      // a token in a command line could be read by every program, and the tool reads this text twice, so no pipe will do
      const file = join(this.folder, account.id, `${randomUUID()}.json`);
      writeFileSync(file, JSON.stringify({ ...input, accessToken }), { mode: 0o600 });
      const args = ['sso', what, '--cli-input-json', `file://${file}`, '--output', 'json', '--region', ssoRegion ?? ''];
      const answer = await this.tools.run('aws', args, { env }).finally(() => rmSync(file, { force: true }));
      if (answer.code !== 0) throw new EngineError('failed', complaint(answer));
      return fieldsOf(jsonOf(answer.stdout));
    };
    const { accountList } = await ask('list-accounts', {});
    const accounts = (Array.isArray(accountList) ? accountList : []).map(fieldsOf);
    const listed: CloudProject[][] = accounts.map(() => []);
    const waiting = accounts.entries();
    const askNext = async (): Promise<void> => {
      for (const [index, { accountId, accountName }] of waiting) {
        const { roleList } = await ask('list-account-roles', { accountId }).catch(
          (error: unknown): { roleList?: unknown } => {
            report(error);
            return {};
          },
        );
        const group = [accountName, accountId].filter(Boolean).join(' · ');
        listed[index] = (Array.isArray(roleList) ? roleList : []).map(fieldsOf).map(({ roleName }) => ({
          ...{ id: `${String(accountId)}/${String(roleName)}`, name: String(roleName), group },
        }));
      }
    };
    await Promise.all(Array.from({ length: AT_ONCE }, askNext));
    return listed.flat();
  }

  /** The sign-on's own token. The tool renews it, but only to work in a role, and be it one that nobody has. */
  private async accessToken(account: StoredCloud): Promise<string> {
    const folder = join(this.folder, account.id, '.aws/sso/cache');
    if (isOver(tokenIn(folder))) {
      const env = await this.environment({ ...account, project: '000000000000/none' });
      await this.tools.run('aws', ['sts', 'get-caller-identity'], { env });
    }
    const token = tokenIn(folder);
    if (token === null) throw told('refused', 'Entre primeiro na conta.');
    return token.accessToken;
  }

  /** Each text has a file of its own: another role may be chosen while a command in the last one still starts. */
  private settingsFile({ project, region, aws }: Account, home: string): string {
    mkdirSync(home, { recursive: true, mode: 0o700 });
    if (aws.auth === 'login') {
      const file = join(home, 'config');
      writeFileSync(file, '', { mode: 0o600, flag: 'a' }); // the tool itself writes into it when the person signs in
      return file;
    }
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
    const text = `${lines.join('\n')}\n`;
    const file = join(home, `config-${createHash('sha256').update(text).digest('hex').slice(0, 16)}`);
    if (!existsSync(file)) {
      writeFileSync(`${file}.new`, text, { mode: 0o600 });
      renameSync(`${file}.new`, file);
    }
    return file;
  }
}

const awsOf = (account: StoredCloud): Account => {
  if (account.aws) return account as Account;
  throw told('refused', 'Esta conta não é da AWS.');
};

interface Token {
  readonly accessToken: string;
  readonly expiresAt: unknown;
}

const isOver = (token: Token | null): boolean => token !== null && Date.parse(String(token.expiresAt)) <= Date.now();

/** The tool leaves it among other files. */
function tokenIn(folder: string): Token | null {
  try {
    const files = readdirSync(folder).filter((file) => file.endsWith('.json'));
    const found = files.map((file) => fieldsOf(jsonOf(readFileSync(join(folder, file), 'utf8'))));
    return (found.find(({ accessToken }) => typeof accessToken === 'string') as Token | undefined) ?? null;
  } catch {
    return null;
  }
}
