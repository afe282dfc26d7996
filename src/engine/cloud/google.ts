/*
 * Runs gcloud for one stored account at a time. The login, look and project calls each build the
 * environment that points the tool at the account's own folder, hand it to the shared runner, and
 * turn the exit code and output into an answer. No state of an account is held in the object, so
 * two accounts differ only by the environment their commands carry.
 */
import { join } from 'node:path';
import type { CloudProject } from '../../shared/cloud.ts';
import { fieldsOf } from '../../shared/validate.ts';
import { EngineError } from '../method.ts';
import type { Result } from '../run-program.ts';
import { jsonOf, type CloudProvider, type Look } from './provider.ts';
import type { StoredCloud } from './storage.ts';
import { complaint, failedLook } from './tool-words.ts';
import type { CloudTools } from './tools.ts';

/** The person may look for their password. */
const LOGIN_MS = 650_000;

export class GoogleCloud implements CloudProvider {
  readonly tool = 'gcloud';
  private readonly tools: CloudTools;
  private readonly folder: string;

  /** `folder` holds one folder for each account. */
  constructor(tools: CloudTools, folder: string) {
    this.tools = tools;
    this.folder = folder;
  }

  environment({ id, project, region, applicationDefault }: StoredCloud): Promise<Record<string, string>> {
    const folder = join(this.folder, id);
    // A missing project or region leaves its variables out altogether, because spreading null or
    // false adds no key.
    return Promise.resolve({
      CLOUDSDK_CONFIG: folder,
      CLOUDSDK_CORE_DISABLE_PROMPTS: '1',
      CLOUDSDK_CORE_CHECK_GCE_METADATA: 'false', // a machine at Google has an account of its own
      ...(applicationDefault && {
        GOOGLE_APPLICATION_CREDENTIALS: join(folder, 'application_default_credentials.json'), // for libraries
      }),
      ...(project && { CLOUDSDK_CORE_PROJECT: project, GOOGLE_CLOUD_PROJECT: project }),
      ...(region && { CLOUDSDK_COMPUTE_REGION: region }),
    });
  }

  async login(account: StoredCloud, signal: AbortSignal): Promise<Result> {
    const { GOOGLE_APPLICATION_CREDENTIALS: _, ...env } = await this.environment(account); // it is about to be made
    const more = account.applicationDefault ? ['--update-adc'] : [];
    return this.tools.run('gcloud', ['auth', 'login', '--brief', ...more], { env, signal, timeout: LOGIN_MS });
  }

  async look(account: StoredCloud): Promise<Look> {
    const env = await this.environment(account);
    const token = await this.tools.run('gcloud', ['auth', 'print-access-token'], { env }); // asks Google
    if (token.code !== 0) return failedLook('gcloud', token);
    // Reached only when a token was given. This command reads the configuration and would name an
    // account even after its login had ended, so it cannot come first.
    const who = await this.tools.run('gcloud', ['config', 'get-value', 'account'], { env });
    return { state: 'valid', email: who.stdout.trim() || null };
  }

  isOpen(): boolean {
    return false; // much can be asked without a project
  }

  async projects(account: StoredCloud): Promise<CloudProject[]> {
    const args = ['projects', 'list', '--format=json(projectId,name)', '--sort-by=projectId', '--limit=500'];
    const answer = await this.tools.run('gcloud', args, { env: await this.environment(account) });
    // Output that is not JSON becomes null here and ends in the same error as a failed exit, while
    // an empty array is a good answer with no projects.
    const found = jsonOf(answer.stdout);
    if (answer.code !== 0 || !Array.isArray(found)) throw new EngineError('failed', complaint(answer));
    return found.map(fieldsOf).flatMap(({ projectId, name }): CloudProject[] => {
      // An entry without a string id is dropped; one with only the id acme is shown under the name
      // acme.
      if (typeof projectId !== 'string') return [];
      return [{ id: projectId, name: typeof name === 'string' ? name : projectId, group: null }];
    });
  }
}
